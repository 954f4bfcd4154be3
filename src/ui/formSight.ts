import { clamp } from '../lib/rubberBand';

/** A part of a form that must be visible, and the band between header and keyboard, in screen coordinates. */
export interface FormSight {
  top: number;
  height: number;
  /** Height of what follows it and should be visible as well, such as a hint or the next button. */
  below: number;
  bandTop: number;
  bandBottom: number;
}

/** How far the form has to scroll to show the part whole in the band, and as much of what follows as still fits. */
export function sightScrollFor({ top, height, below, bandTop, bandBottom }: FormSight): number {
  const room = top - bandTop;
  return room < 0 ? room : clamp(top + height + below - bandBottom, 0, room);
}
