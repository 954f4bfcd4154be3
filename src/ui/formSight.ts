import { clamp } from '../lib/rubberBand';

/** Something in a form that must be seen, and the band that neither the header nor the keyboard covers; places on the screen. */
export interface FormSight {
  top: number;
  height: number;
  /** What follows it and should be seen as well, such as a hint or the next button. */
  below: number;
  bandTop: number;
  bandBottom: number;
}

/** How far the form scrolls so that it stands whole in the band, with as much of what follows as then still fits. */
export function sightScrollFor({ top, height, below, bandTop, bandBottom }: FormSight): number {
  const room = top - bandTop;
  return room < 0 ? room : clamp(top + height + below - bandBottom, 0, room);
}
