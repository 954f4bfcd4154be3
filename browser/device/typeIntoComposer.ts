import { COMPOSER_FIELD_MARK, textFieldIn } from './typingField';

function inSight(field: HTMLElement): boolean {
  const { x, y, width, height } = field.getBoundingClientRect();
  return document.elementFromPoint(x + width / 2, y + height / 2) === field;
}

/** At a desk nobody clicks first: what is typed while no field has the focus goes into the composer, if it can be seen. */
export function typeIntoComposer(): void {
  document.addEventListener('keydown', (event) => {
    const { key, ctrlKey, metaKey, altKey } = event;
    if (key.length !== 1 || key === ' ' || ctrlKey || metaKey || altKey) return;
    if (textFieldIn(document.activeElement)) return;
    const fields = document.querySelectorAll<HTMLElement>(`[${COMPOSER_FIELD_MARK}]`);
    [...fields].find((field) => textFieldIn(field) && inSight(field))?.focus({ preventScroll: true });
  });
}
