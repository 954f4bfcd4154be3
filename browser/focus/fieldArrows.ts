import { PASSED_OVER } from './hiddenParts';
import { TEXT_FIELD, textFieldIn } from './typingField';

/**
 * The arrows above an iPhone's keyboard lead from text field to text field, as the tab key does, but no event comes before
 * them: so the fields that the tab key passes over are out of their way while somebody writes.
 */
export function keepArrowsOnTop(): void {
  document.addEventListener('focusin', () => {
    for (const part of document.querySelectorAll(TEXT_FIELD)) {
      const field = textFieldIn(part);
      if (!field) continue;
      const isPassedOver = !!field.closest(PASSED_OVER);
      if (isPassedOver === field.tabIndex >= 0) field.tabIndex = isPassedOver ? -1 : 0;
    }
  });
}
