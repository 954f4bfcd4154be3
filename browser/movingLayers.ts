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
}

const motions = new Map<HTMLElement, Motion>();
const layers = new Set<HTMLElement>();

function letRest(): void {
  const now = performance.now();
  for (const [element, { changedAt }] of motions) {
    if (now - changedAt < REST_MS && element.isConnected) continue;
    motions.delete(element);
    if (layers.delete(element)) delete element.dataset.moves;
  }
  if (motions.size) setTimeout(letRest, REST_MS);
}

/**
 * Called with each animated style that is written. What moves or fades for a second frame is a layer of its own until it
 * rests (see page.css): the browser then shifts a finished picture instead of putting all layers of the page together anew.
 */
export function noteMotion(element: HTMLElement, { transform, opacity }: AnimatedStyle): void {
  if (!element.dataset || (transform === undefined && opacity === undefined)) return;
  const changedAt = performance.now();
  const motion = motions.get(element);
  if (!motion) {
    if (!motions.size) setTimeout(letRest, REST_MS);
    motions.set(element, { transform, opacity, moves: false, fades: false, changedAt });
    return;
  }
  const moved = motion.transform !== transform;
  const faded = motion.opacity !== opacity;
  if (!moved && !faded) return;

  const moves = motion.moves || moved;
  const fades = motion.fades || faded;
  Object.assign(motion, { transform, opacity, moves, fades, changedAt });
  if (!layers.has(element) && layers.size >= MOST_LAYERS) return;
  layers.add(element);
  const kind = moves && fades ? 'both' : moves ? 'place' : 'light';
  if (element.dataset.moves !== kind) element.dataset.moves = kind;
}
