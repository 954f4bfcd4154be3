import { isSeen } from '../isSeen';
import { nearestFirst } from './nearestFirst';
import { textFieldIn } from './typingField';

/** By then an opened dialog is drawn. */
const DIALOG_DRAWN_MS = 100;
const MOST_FRAMES = 30;
/** By then what takes the focus itself has done so, and what was deleted is hidden. */
const SETTLED_MS = 200;

const isHidden = (element: Element | null) => !!element?.closest('[aria-hidden="true"]');

const isReachable = (element: HTMLElement) =>
  isSeen(element) && !element.closest('[aria-hidden="true"], [data-covered]');

const CONTROL = '[tabindex="0"]';

/** The controls of its kind, those around it first: one of them gets the focus when it is gone. */
function neighboursOf(control: HTMLElement): HTMLElement[] {
  const parts = [...document.querySelectorAll<HTMLElement>(`[role="${control.role}"]${CONTROL}`)].map((element) => {
    const { top, left } = element.getBoundingClientRect();
    return { element, top, left };
  });
  const own = parts.find(({ element }) => element === control);
  if (!own) return [];
  const others = nearestFirst(parts, own);
  const nearest = new Set<HTMLElement>();
  for (let around = control.parentElement; around; around = around.parentElement)
    for (const { element } of others) if (around.contains(element)) nearest.add(element);
  return [...nearest];
}

interface Place {
  control: HTMLElement;
  neighbours: HTMLElement[];
}

const placeOf = (control: HTMLElement): Place => ({ control, neighbours: neighboursOf(control) });

/** A screen reader goes on where the focus is. Not to a button, which the key that is still held would press. */
function enterDialog(): void {
  const dialog = [...document.querySelectorAll<HTMLElement>('[aria-modal="true"]')].at(-1);
  if (!dialog || dialog.contains(document.activeElement)) return;
  dialog.tabIndex = -1;
  dialog.focus({ preventScroll: true });
}

/**
 * For who gets about by keys: an opened dialog takes the focus, and when a layer or a screen closes, the focus goes
 * back to the control that it was opened from. Where that control or the focused one has been deleted, it goes to what
 * is next. Gives a follower for each of the two, to be told their number at each change.
 */
export function createFocusReturn(): () => (depth: number) => void {
  /** What the tab key last reached. From a text field on its way nothing is opened that would lead back to it. */
  let control: HTMLElement | null = null;
  /** A finger or the mouse has ended the journey of the keys. */
  let isPointed = true;
  let lastKey = '';
  document.addEventListener(
    'keydown',
    ({ key }) => {
      lastKey = key;
      if (key === 'Tab') isPointed = false;
    },
    true,
  );
  document.addEventListener('focusin', ({ target }) => {
    if (!(target instanceof HTMLElement)) return;
    if (textFieldIn(target)) {
      if (lastKey === 'Tab') control = null;
      return;
    }
    control = target;
    isPointed = false;
  });
  document.addEventListener(
    'pointerdown',
    () => {
      control = null;
      isPointed = true;
    },
    true,
  );

  let rescue: ReturnType<typeof setTimeout> | undefined;
  /** Of several layers that close at once the last one counts, which was under the others. */
  const stayNear = ({ neighbours }: Place) => {
    clearTimeout(rescue);
    rescue = setTimeout(() => {
      const active = document.activeElement as HTMLElement;
      if (isPointed || (active !== document.body && isReachable(active))) return;
      const next =
        neighbours.find(isReachable) ?? [...document.querySelectorAll<HTMLElement>(CONTROL)].find(isReachable);
      next?.focus({ preventScroll: true });
    }, SETTLED_MS);
  };
  document.addEventListener('focusout', ({ target, relatedTarget }) => {
    if (relatedTarget || isPointed || !(target instanceof HTMLElement) || textFieldIn(target)) return;
    const place = placeOf(target);
    // What is taken out of the page loses the focus right before.
    setTimeout(() => {
      if (!target.isConnected) stayNear(place);
    });
  });

  const returnTo = (place: Place, frames = MOST_FRAMES) => {
    const { control: origin } = place;
    const active = document.activeElement;
    // What closes may still hold the focus, while a text field elsewhere has just been given it.
    if (isPointed || (textFieldIn(active) && !isHidden(active))) return;
    if (!origin.isConnected || isHidden(origin)) {
      stayNear(place);
    } else if (!isSeen(origin)) {
      // The screen below a closing one is drawn a few frames later.
      if (frames) requestAnimationFrame(() => returnTo(place, frames - 1));
    } else {
      origin.focus({ preventScroll: true });
    }
  };

  return () => {
    const openedFrom: Array<Place | null> = [];
    return (depth) => {
      if (depth > openedFrom.length) {
        while (depth > openedFrom.length) openedFrom.push(control && placeOf(control));
        if (!isPointed) setTimeout(enterDialog, DIALOG_DRAWN_MS);
        return;
      }
      const [origin] = openedFrom.splice(depth);
      if (origin) setTimeout(returnTo, 0, origin);
    };
  };
}
