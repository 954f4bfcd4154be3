import { frontLayer, HIDDEN, isHidden, OVERLAY, SCREEN, watchHiddenParts } from './hiddenParts';
import { isSeen } from './isSeen';
import { nearestFirst } from './nearestFirst';
import { originOf } from './toastControls';
import { isTabbing, textFieldIn } from './typingField';

/** By then an opened layer is drawn. */
const LAYER_DRAWN_MS = 100;
/** By then what takes the focus itself has done so, and what was deleted is hidden. */
const SETTLED_MS = 200;

const isReachable = (element: HTMLElement) => isSeen(element) && !isHidden(element);

const CONTROL = '[tabindex="0"]';

/** Where a control is, or was when it had the focus. */
interface Place {
  control: HTMLElement;
  /** The control and all that it lies in. */
  around: HTMLElement[];
  /** The control, where the focus came from to one that soon goes, and what is of its kind, the nearest first. */
  next: HTMLElement[];
}

function placeOf(control: HTMLElement): Place {
  const around: HTMLElement[] = [];
  for (let part: HTMLElement | null = control; part; part = part.parentElement) around.push(part);
  const kin = document.querySelectorAll<HTMLElement>(`[role="${control.role}"]${CONTROL}`);
  const parts = [...new Set([control, ...kin])].map((element) => {
    const { top, left } = element.getBoundingClientRect();
    return { element, top, left };
  });
  const others = nearestFirst(parts, parts[0]).map(({ element }) => element);
  return { control, around, next: [control, ...originOf(control), ...others] };
}

/** What takes the focus from a control that is gone: something next to it, or else what has come in its place. */
function heirOf({ around, next }: Place): HTMLElement | undefined {
  for (const part of around) {
    const controls = [...part.querySelectorAll<HTMLElement>(CONTROL)].filter(
      // A toast stays for as long as it has the focus, and keeps the next one waiting.
      (control) => !textFieldIn(control) && !control.closest('[data-above-all]'),
    );
    const heir = [...next.filter((control) => part.contains(control)), ...controls].find(isReachable);
    if (heir) return heir;
  }
}

/** A screen's accessible name is what is read out of its heading. */
function nameScreen(screen: HTMLElement): void {
  const heading = screen.querySelector('h1, h2')?.cloneNode(true) as HTMLElement | undefined;
  if (!heading) return;
  for (const part of heading.querySelectorAll(HIDDEN)) part.remove();
  screen.setAttribute('role', 'group');
  screen.setAttribute('aria-label', heading.getAttribute('aria-label') ?? heading.textContent);
}

/**
 * A screen reader says where the focus is, and goes on from there. Not to a button, which the key that is still held would
 * press.
 */
function enter(layer: HTMLElement): void {
  if (!layer.matches(OVERLAY)) nameScreen(layer);
  layer.tabIndex = -1;
  layer.focus({ preventScroll: true });
}

/** Once it is seen. Not away from a field, such as one that keeps the keyboard for the layer. */
function enterFront(kind: string): void {
  const layer = frontLayer(kind);
  const active = document.activeElement;
  if (!layer || layer.contains(active) || textFieldIn(active)) return;
  if (isSeen(layer)) enter(layer);
  else setTimeout(enterFront, LAYER_DRAWN_MS, kind);
}

/**
 * Focus management: the focus is never in what is covered or out of sight. For who gets about by keys or with a screen
 * reader, a layer that opens takes it, and once that has left, the focus returns to where it was below. If that control or
 * the focused one is gone, it goes to what is next. Gives what to call when a layer of a kind has opened.
 */
export function createFocusReturn(): (kind: string) => void {
  /** What the tab key or a screen reader last reached; null after a step into a text field or a press elsewhere. */
  let control: HTMLElement | null = null;
  /** The user gets about by finger or mouse now, not by keys. */
  let isPointed = true;
  document.addEventListener(
    'keydown',
    ({ key }) => {
      if (key === 'Tab') isPointed = false;
    },
    true,
  );
  document.addEventListener('focusin', ({ target }) => {
    if (!(target instanceof HTMLElement)) return;
    if (textFieldIn(target)) {
      if (isTabbing()) control = null;
      return;
    }
    // A layer that opens takes it by itself, also after a finger was in a field.
    if (target.tabIndex < 0) return;
    control = target;
    isPointed = false;
    // From its own bar the browser leads to the first control of the page, whatever covers that.
    if (isHidden(target)) stayNear(placeOf(target));
  });
  document.addEventListener(
    'pointerdown',
    ({ target }) => {
      // A screen reader first gives the focus to what it presses. A finger gives it to fields alone.
      if (control && control === document.activeElement && control.contains(target as Node)) return;
      control = null;
      isPointed = true;
    },
    true,
  );

  let rescue: ReturnType<typeof setTimeout> | undefined;
  /** Of several places the one counts that a layer has uncovered. */
  const stayNear = (place: Place, isUncovered = false) => {
    if (rescue !== undefined && !isUncovered) return;
    clearTimeout(rescue);
    rescue = setTimeout(() => {
      rescue = undefined;
      const active = document.activeElement as HTMLElement;
      if (isPointed || (active !== document.body && isReachable(active))) return;
      // It comes back once what was busy is done.
      if (place.control.isConnected && place.control.matches(':disabled')) stayNear(place);
      else heirOf(place)?.focus({ preventScroll: true });
    }, SETTLED_MS);
  };
  document.addEventListener('focusout', ({ target, relatedTarget }) => {
    if (relatedTarget || isPointed || !(target instanceof HTMLElement) || textFieldIn(target)) return;
    const place = placeOf(target);
    // What is busy can't hold it, and what is taken out of the page loses it right before.
    const isBusy = target.matches(':disabled');
    setTimeout(() => {
      if (isBusy || !target.isConnected) stayNear(place);
    });
  });

  /** Where the focus was in what is covered now. */
  const lastPlaces = new WeakMap<Element, Place>();
  const leave = (part: HTMLElement) => {
    const active = document.activeElement as HTMLElement;
    if (part.contains(active)) {
      const place = placeOf(active);
      const layer = frontLayer(`${OVERLAY}, ${SCREEN}`);
      if (layer && !layer.contains(part)) {
        lastPlaces.set(part, place);
        enter(layer);
      } else {
        active.blur();
        stayNear(place);
      }
    } else if (control && part.contains(control)) lastPlaces.set(part, placeOf(control));
  };
  const comeBack = (part: HTMLElement) => {
    const place = lastPlaces.get(part);
    lastPlaces.delete(part);
    const active = document.activeElement;
    // What closes may still hold the focus, while a text field elsewhere has just been given it.
    if (!place || (textFieldIn(active) && !isHidden(active))) return;
    if (isReachable(place.control)) place.control.focus({ preventScroll: true });
    else stayNear(place, true);
  };
  watchHiddenParts((hidden, shown) => {
    shown.forEach(comeBack);
    hidden.forEach(leave);
  });

  return (kind) => {
    setTimeout(() => {
      if (!isPointed || isHidden(document.activeElement)) enterFront(kind);
    }, LAYER_DRAWN_MS);
  };
}
