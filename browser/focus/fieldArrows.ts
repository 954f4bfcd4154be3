import { PASSED_OVER } from './hiddenParts';
import { TEXT_FIELD, textFieldIn } from './typingField';

/**
 * The arrows above an iPhone's keyboard lead from text field to text field, as the tab key does, but no event comes before
 * them: so the fields that the tab key passes over are out of their way while somebody writes.
 */
export function keepArrowsOnTop(): void {
  const keep = () => {
    for (const part of document.querySelectorAll(TEXT_FIELD)) {
      const field = textFieldIn(part);
      if (!field) continue;
      const isPassedOver = !!field.closest(PASSED_OVER);
      if (isPassedOver === field.tabIndex >= 0) field.tabIndex = isPassedOver ? -1 : 0;
    }
  };
  document.addEventListener('focusin', keep);
  // What lies under a field is often hidden only after that has the focus.
  new MutationObserver(keep).observe(document, { subtree: true, attributeFilter: ['aria-hidden'] });
}
