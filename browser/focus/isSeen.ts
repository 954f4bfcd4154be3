/** Whether the page draws the element, also where it is scrolled out of sight. Safari before 17.4 has no `checkVisibility`. */
export const isSeen = (element: Element): boolean =>
  element.getClientRects().length > 0 && getComputedStyle(element).visibility === 'visible';
