import { SHAPES } from './iconShapes';
import { Drawing } from './icons';

const SKETCHES = {
  takePhoto: SHAPES.camera,
  addImage: SHAPES.photos,
  attachFile: SHAPES.paperclip,
  toNote: SHAPES.note,
  addDivider: SHAPES.bookmark,
  pin: SHAPES.pin,
  share: SHAPES.share,
};

/** @offered The names of all `SketchIcon`s, for an overview that shows each of them. */
export const SKETCH_ICON_NAMES = Object.keys(SKETCHES);

/** Icons of the action tiles. They include a margin: at 52 points the drawing is as large as a normal icon of 28. */
export function SketchIcon({ name, size = 56, color }: { name: string; size?: number; color: string }) {
  const shape = SKETCHES[name as keyof typeof SKETCHES];
  return shape ? <Drawing shape={shape} margin={10.3} size={size} color={color} /> : null;
}
