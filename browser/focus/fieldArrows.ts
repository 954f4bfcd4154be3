import { PASSED_OVER } from './hiddenParts';
import { TEXT_FIELD, textFieldIn } from './typingField';

/**
 * The arrows above an iPhone's keyboard move between text fields like the Tab key, but without an event beforehand. So
 * the fields that the Tab key would skip are taken out of the tab order in advance.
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
  // Runs again whenever parts are hidden or shown: what lies under a new layer is often hidden only after the layer's
  // field has taken the focus.
  new MutationObserver(keep).observe(document, { subtree: true, attributeFilter: ['aria-hidden'] });
}
