// The app is made for a phone's screen. On a wide one it runs in an inner document of that size.
const WIDEST_PHONE = 500;
/** While somebody drags the window's edge its size changes all the time. */
const RESIZE_REST_MS = 400;

export function needsPhoneFrame(): boolean {
  if (self !== top) return false;
  // A phone held sideways stays a phone.
  const phone = matchMedia('(pointer: coarse)').matches && Math.min(innerWidth, innerHeight) < WIDEST_PHONE;
  return innerWidth > WIDEST_PHONE && !phone;
}

const TEXT_FIELD = 'textarea, input:is([type=text], [type=email], [type=password], [type=search], :not([type]))';

/** Also what waits in a field, and what a camera has taken: a new start would lose both. */
function isBusy({ activeElement, body }: Document): boolean {
  if (activeElement?.matches(`${TEXT_FIELD}, [contenteditable]`) || body.querySelector('video')) return true;
  const fields = body.querySelectorAll<HTMLInputElement | HTMLTextAreaElement>(TEXT_FIELD);
  return [...fields].some((field) => field.value && field.checkVisibility());
}

/** A phone's screen never changes its size, so the app reads it only once: in a window of another height it starts anew. */
function restartWhenResized(frame: HTMLIFrameElement): void {
  let height = frame.clientHeight;
  let rest: ReturnType<typeof setTimeout>;
  const settle = () => {
    if (frame.clientHeight === height) return;
    // A soft keyboard that takes a part of the window gives it back.
    if (frame.contentDocument && isBusy(frame.contentDocument)) {
      rest = setTimeout(settle, RESIZE_REST_MS);
      return;
    }
    height = frame.clientHeight;
    frame.contentWindow?.location.reload();
  };
  addEventListener('resize', () => {
    clearTimeout(rest);
    rest = setTimeout(settle, RESIZE_REST_MS);
  });
}

export function showPhoneFrame(): void {
  const frame = document.createElement('iframe');
  frame.title = 'Tolvo';
  frame.src = location.href;
  const focus = () => frame.contentWindow?.focus();
  // Else the keys would go to this page until the first click.
  frame.onload = focus;
  addEventListener('focus', focus);
  addEventListener('mousedown', (event) => {
    event.preventDefault();
    focus();
  });
  document.body.replaceChildren(frame);
  restartWhenResized(frame);
}
