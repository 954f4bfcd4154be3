/** Motion that has not gone on for so long has come to rest. */
const REST_MS = 250;
/** More layers than this cost more than they save. */
const MOST_LAYERS = 32;

interface AnimatedStyle {
  transform?: string;
  opacity?: number;
}

interface Motion extends AnimatedStyle {
  /** What has changed since the first frame. */
  moves: boolean;
  fades: boolean;
  changedAt: number;
  /** As page.css names it; null for what is no layer. */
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

/** All together: each layer that comes or goes has the browser put the page together anew. */
function letRest(): void {
  const isAtRest = [...motions.values()].every(rests);
  release(() => isAtRest);
  if (motions.size) setTimeout(letRest, REST_MS);
}

/**
 * Called with each animated style that is written. What moves or fades for a second frame is a compositor layer until it
 * rests (see page.css): the browser then shifts a finished picture instead of putting all layers of the page together anew.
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
