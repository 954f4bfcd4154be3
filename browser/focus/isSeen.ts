/** Whether the page draws the element, even if scrolled out of view. Safari before 17.4 lacks `checkVisibility`. */
export const isSeen = (element: Element): boolean =>
  element.getClientRects().length > 0 && getComputedStyle(element).visibility === 'visible';
