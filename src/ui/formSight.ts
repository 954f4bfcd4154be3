import { clamp } from '../lib/rubberBand';

/** Where a part of a form is on the screen, and the band between header and keyboard in which it must show. */
export interface FormSight {
  top: number;
  height: number;
  /** Height of the area below the part that should be visible as well, such as a hint or the next button. */
  below: number;
  bandTop: number;
  bandBottom: number;
}

/** How far the form has to scroll so that its part shows between header and keyboard, with as much below it as fits. */
export function sightScrollFor({ top, height, below, bandTop, bandBottom }: FormSight): number {
  const room = top - bandTop;
  return room < 0 ? room : clamp(top + height + below - bandBottom, 0, room);
}
