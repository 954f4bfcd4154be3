/** The element itself, or the closest one around it, for which `fits` holds. */
export function closestWhere(element: Element | null | undefined, fits: (view: HTMLElement) => boolean) {
  for (let view = element as HTMLElement | null | undefined; view; view = view.parentElement)
    if (fits(view)) return view;
  return null;
}
