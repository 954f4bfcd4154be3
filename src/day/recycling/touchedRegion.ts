import type { DayRow } from '../../daylist/dayRow';
import {
  BOOKMARK_LABEL_SLOP_X,
  BOOKMARK_LABEL_SLOP_Y,
  isCheckboxHit,
  ROW_CONTENT_INSET,
} from '../../daylist/rowHitTest';
import { CHECKBOX_SIZE, ROW_HEIGHT } from '../../ui/uiConstants';

interface LabelSize {
  width: number;
  height?: number;
}

/** Whether a point of a bookmark's row is on its label, by the size that this was last measured with. */
function isBookmarkLabelHit(x: number, yInRow: number, label: LabelSize | null | undefined): boolean {
  if (!label || !(label.width > 0)) return false;
  return (
    x >= ROW_CONTENT_INSET - BOOKMARK_LABEL_SLOP_X &&
    x <= ROW_CONTENT_INSET + label.width + BOOKMARK_LABEL_SLOP_X &&
    Math.abs(yInRow - ROW_HEIGHT / 2) <= (label.height ?? 0) / 2 + BOOKMARK_LABEL_SLOP_Y
  );
}

/** Which part of a row lies under a finger: `x` is from the page's left edge, `yInRow` from the row's top. */
export function touchedRegion(
  { _kind }: Pick<DayRow, '_kind'>,
  x: number,
  yInRow: number,
  label: LabelSize | null | undefined,
): 'checkbox' | 'label' | 'surface' {
  if (_kind === 'task' && isCheckboxHit(x, yInRow, ROW_HEIGHT, CHECKBOX_SIZE)) return 'checkbox';
  if (_kind === 'bookmark' && isBookmarkLabelHit(x, yInRow, label)) return 'label';
  return 'surface';
}
