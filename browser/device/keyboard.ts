import { useImperativeHandle } from 'react';
import type { Keyboard, TolvoKeyboardDrag } from '../../src/platform/keyboard';
import { KeyboardReports } from './keyboardReports';
import { COMPOSER_FIELD_MARK, focusLosses, onTypingMoved, stopTyping, typingField } from './typingField';

const HEIGHT_KEY = 'tolvo.keyboardHeight';
const LARGEST_SHARE = 0.5;
const tags = new WeakMap<object, number>();
let lastTag = 0;

export function tagOf(field: unknown): number {
  if (!field || typeof field !== 'object') return 0;
  if (!tags.has(field)) tags.set(field, ++lastTag);
  return tags.get(field)!;
}

function measureBottomInset(): number {
  const probe = document.createElement('div');
  probe.style.cssText = 'position:fixed;visibility:hidden;padding-bottom:env(safe-area-inset-bottom)';
  document.body.append(probe);
  const inset = Number.parseFloat(getComputedStyle(probe).paddingBottom) || 0;
  probe.remove();
  return inset;
}

interface VirtualKeyboard extends EventTarget {
  overlaysContent: boolean;
  boundingRect: DOMRect;
}

/** The page keeps its size under a soft keyboard: the app lifts what must stay in sight by itself. */
function watchSoftKeyboard(moved: (height: number) => void): void {
  const { virtualKeyboard } = navigator as { virtualKeyboard?: VirtualKeyboard };
  if (virtualKeyboard) {
    virtualKeyboard.overlaysContent = true;
    virtualKeyboard.addEventListener('geometrychange', () => moved(virtualKeyboard.boundingRect.height));
    return;
  }
  const { visualViewport } = window;
  visualViewport?.addEventListener('resize', () => {
    window.scrollTo(0, 0);
    moved(Math.max(0, Math.round(innerHeight - visualViewport.height)));
  });
}

/** `?keyboard=320` in the address pretends one of that height. */
function pretendedHeight(): number {
  const asked = Number(new URLSearchParams(location.search).get('keyboard'));
  return asked > 0 ? Math.min(asked, Math.round(innerHeight * LARGEST_SHARE)) : 0;
}

export function createKeyboard(): { keyboard: Keyboard; keyboardDrag: TolvoKeyboardDrag } {
  let bottomInset: number | null = null;
  const reports = new KeyboardReports({
    now: () => performance.now(),
    frame: (run) => void requestAnimationFrame(run),
    after: (ms, run) => void setTimeout(run, ms),
    bottomInset: () => (bottomInset ??= measureBottomInset()),
    knownHeight: () => Number(localStorage.getItem(HEIGHT_KEY)),
    rememberHeight: (height) => localStorage.setItem(HEIGHT_KEY, String(height)),
    blurField: stopTyping,
    // Asked for each field: a flow that goes from one phone's size to the next also changes the keyboard.
    get pretendedHeight() {
      return pretendedHeight();
    },
  });

  // A window that loses the focus keeps its active element, and so does not count as a blur.
  let losses = 0;
  const look = () => {
    const field = typingField();
    const isNewFocus = losses !== focusLosses();
    losses = focusLosses();
    reports.focusMoved(tagOf(field), !!field?.hasAttribute(COMPOSER_FIELD_MARK), isNewFocus);
  };
  // First the field's own news reach the app, in a task of their own; the keyboard comes a frame later.
  onTypingMoved(() => requestAnimationFrame(look));
  watchSoftKeyboard((height) => reports.realKeyboardMoved(height));

  const keyboardDrag: TolvoKeyboardDrag = ({ ref, fallMs }) => {
    useImperativeHandle(ref, () => reports.dragCommands(fallMs), [fallMs]);
    return null;
  };
  return { keyboard: { ...reports.contract, tagOf }, keyboardDrag };
}
