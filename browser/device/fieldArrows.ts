import { textFieldIn } from './typingField';

const COVERED = '[aria-hidden="true"], [data-covered]';

/**
 * The arrows above an iPhone's keyboard lead from text field to text field, as the tab key does, but no event comes before
 * them: so the fields that another layer covers are out of their way while somebody writes.
 */
export function keepArrowsOnTop(): void {
  document.addEventListener('focusin', () => {
    const dialog = [...document.querySelectorAll('[aria-modal="true"]')].at(-1);
    for (const part of document.querySelectorAll('input, textarea, [contenteditable="true"]')) {
      const field = textFieldIn(part);
      if (!field) continue;
      const isCovered = !!field.closest(COVERED) || dialog?.contains(field) === false;
      if (isCovered === field.tabIndex >= 0) field.tabIndex = isCovered ? -1 : 0;
    }
  });
}
