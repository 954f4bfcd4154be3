/** An element that has not moved or faded for this long is at rest. */
const REST_MS = 250;
/** The most compositor layers at one time. More of them would cost more than they save. */
const MOST_LAYERS = 32;

interface AnimatedStyle {
  transform?: string;
  opacity?: number;
}

interface Motion extends AnimatedStyle {
  /** Whether the transform has changed since the first frame, and whether the opacity has. */
  moves: boolean;
  fades: boolean;
  changedAt: number;
  /** The value of `data-moves` in page.css; null while the element is no layer. */
  layer: 'place' | 'light' | 'both' | null;
}

const motions = new Map<HTMLElement, Motion>();
let layerCount = 0;

function release(isOver: (motion: Motion) => boolean): void {
  for (const [element, motion] of motions) {
    if (element.isConnected && !isOver(motion)) continue;
    motions.delete(element);
    if (!motion.layer) continue;
    layerCount--;
    delete element.dataset.moves;
  }
}

const rests = ({ changedAt }: Motion) => performance.now() - changedAt >= REST_MS;

/** Releases all layers together: each one that comes or goes makes the browser rebuild the page's layers. */
function letRest(): void {
  const isAtRest = [...motions.values()].every(rests);
  release(() => isAtRest);
  if (motions.size) setTimeout(letRest, REST_MS);
}

/**
 * Called with every animated style that is written. An element that keeps moving or fading becomes a compositor layer
 * until it rests (see page.css): the browser then moves a finished picture instead of updating all layers.
 */
export function noteMotion(element: HTMLElement, { transform, opacity }: AnimatedStyle): void {
  const motion = motions.get(element);
  if (!motion) {
    if (!element.dataset || (transform === undefined && opacity === undefined)) return;
    if (!motions.size) setTimeout(letRest, REST_MS);
    const changedAt = performance.now();
    motions.set(element, { transform, opacity, moves: false, fades: false, changedAt, layer: null });
    return;
  }
  const moved = motion.transform !== transform;
  const faded = motion.opacity !== opacity;
  if (!moved && !faded) return;

  motion.transform = transform;
  motion.opacity = opacity;
  motion.moves ||= moved;
  motion.fades ||= faded;
  motion.changedAt = performance.now();
  if (!motion.layer && layerCount >= MOST_LAYERS) {
    release(rests);
    if (layerCount >= MOST_LAYERS) return;
  }
  const layer = motion.moves && motion.fades ? 'both' : motion.moves ? 'place' : 'light';
  if (layer === motion.layer) return;
  if (!motion.layer) layerCount++;
  motion.layer = layer;
  element.dataset.moves = layer;
}
