/** Motion that has not gone on for so long has come to rest. */
const REST_MS = 250;
/** More layers than this cost more than they save. */
const MOST_LAYERS = 32;

interface AnimatedStyle {
  transform?: string;
  opacity?: number;
}

interface Motion extends AnimatedStyle {
  moves: boolean;
  fades: boolean;
  changedAt: number;
}

const motions = new Map<HTMLElement, Motion>();
let layerCount = 0;

function letRest(): void {
  const now = performance.now();
  for (const [element, { changedAt }] of motions) {
    if (now - changedAt < REST_MS && element.isConnected) continue;
    motions.delete(element);
    if (!element.dataset.moves) continue;
    delete element.dataset.moves;
    layerCount--;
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
  const moves = motion.moves || motion.transform !== transform;
  const fades = motion.fades || motion.opacity !== opacity;
  if (motion.transform !== transform || motion.opacity !== opacity) motion.changedAt = changedAt;
  const isNew = moves !== motion.moves || fades !== motion.fades;
  Object.assign(motion, { transform, opacity, moves, fades });
  if (!isNew) return;

  if (!element.dataset.moves) {
    if (layerCount >= MOST_LAYERS) return;
    layerCount++;
  }
  element.dataset.moves = moves && fades ? 'both' : moves ? 'place' : 'light';
}
