import { StyleSheet, type TextStyle, type ViewStyle } from 'react-native';
import { withAlpha } from '../ui/colorContrast';
import { mono, userText } from '../ui/typography';
import { CHECKBOX_SIZE, DRAG_HANDLE_REST_OPACITY, ROW_HEIGHT } from '../ui/uiConstants';
import {
  DRAG_HANDLE_EDGE_INSET,
  DRAG_HANDLE_SIZE,
  ROW_BORDER_WIDTH,
  ROW_CONTENT_INSET,
  ROW_SURFACE_MARGIN,
} from './rowHitTest';
import * as m from './rowMetrics';
import type { RowPalette } from './rowPalette';
import { extraStyle } from './styleExtras';

/** What all rows of a list are drawn with: made once for a palette and a font size, not for each row. */
export interface RowLook {
  palette: RowPalette;
  styles: ReturnType<typeof stylesFor>;
}

let last: { palette: RowPalette; fontScale: number; look: RowLook } | null = null;

export function rowLookFor(palette: RowPalette, fontScale: number): RowLook {
  if (last?.palette !== palette || last.fontScale !== fontScale) {
    const look = { palette, styles: stylesFor(palette, m.rowFontScale(fontScale)) };
    last = { palette, fontScale, look };
  }
  return last.look;
}

const boxed = (side: number) =>
  ({ width: side, height: side, alignItems: 'center', justifyContent: 'center' }) as const;

/** Without `minWidth`, a long word would push the handle out instead of being broken. */
const TITLE_BOX = { flex: 1, minWidth: 0 };
/** The position and shape of anything that covers or underlies a whole row. */
export const ROW_SURFACE: ViewStyle = {
  position: 'absolute',
  top: 0,
  left: ROW_SURFACE_MARGIN,
  right: ROW_SURFACE_MARGIN,
  height: ROW_HEIGHT,
  borderRadius: ROW_HEIGHT / 2,
};
/** The opaque background of a lifted row, which hides the rows below it. Callers add the page's colour. */
export const LIFTED_GROUND: ViewStyle = {
  ...ROW_SURFACE,
  boxShadow: `0 0 ${m.DRAG_LIFT_SHADOW_RADIUS}px rgba(0,0,0,${m.DRAG_LIFT_SHADOW_OPACITY})`,
};

const HANDLE_LINES = { width: 13, height: 6, borderStyle: 'solid', borderTopWidth: 1, borderBottomWidth: 1 } as const;
const relaid = extraStyle<TextStyle>({ textIndent: '0.04px' });

function stylesFor(palette: RowPalette, scale: number) {
  const digits = (size: number, color: string, weight?: string): TextStyle => mono(size * scale, weight, { color });
  return StyleSheet.create({
    surface: {
      position: 'relative',
      flex: 1,
      height: ROW_HEIGHT,
      marginHorizontal: ROW_SURFACE_MARGIN,
      paddingHorizontal: ROW_CONTENT_INSET - ROW_SURFACE_MARGIN,
      borderWidth: ROW_BORDER_WIDTH,
      borderColor: 'transparent',
      borderRadius: m.rowRadius(),
      flexDirection: 'row',
      alignItems: 'center',
    },
    box: { ...boxed(CHECKBOX_SIZE), marginRight: m.CHECKBOX_GAP },

    time: digits(m.TIME_FONT_SIZE, palette.secondaryInkColor),
    timeGap: { marginRight: m.TIME_GAP },
    overdue: {
      marginRight: m.TIME_GAP,
      marginLeft: -m.OVERDUE_PAD_X,
      paddingHorizontal: m.OVERDUE_PAD_X,
      paddingVertical: m.OVERDUE_PAD_Y,
      borderRadius: m.OVERDUE_RADIUS,
      backgroundColor: palette.overdueFillColor,
    },
    overdueTime: digits(m.TIME_FONT_SIZE, palette.overdueInkColor, '600'),

    title: userText(m.TITLE_FONT_SIZE * scale, {}, { color: palette.inkColor, ...TITLE_BOX }),
    // The ellipsis of a cut title keeps its old colour until the next layout, so `relaid` forces one.
    doneTitle: userText(m.TITLE_FONT_SIZE * scale, {}, { color: palette.doneInkColor, ...TITLE_BOX, ...relaid }),
    emptyTitle: userText(m.TITLE_FONT_SIZE * scale, { italic: true }, { color: palette.hintInkColor, ...TITLE_BOX }),
    link: { color: palette.linkInkColor, textDecorationLine: 'underline' },
    doneLink: { color: palette.doneInkColor, textDecorationLine: 'underline' },

    trailing: { marginLeft: m.TRAILING_GAP },
    badge: { ...digits(m.BADGE_FONT_SIZE, palette.secondaryInkColor), ...extraStyle({ whiteSpace: 'nowrap' }) },
    planned: digits(m.BADGE_FONT_SIZE, palette.linkInkColor),

    avatars: { flexDirection: 'row', alignItems: 'center', marginLeft: m.TRAILING_GAP },
    avatar: {
      ...boxed(m.AVATAR_SIZE + 2 * m.AVATAR_RING),
      borderWidth: m.AVATAR_RING,
      borderColor: palette.pageColor,
      borderRadius: m.AVATAR_SIZE / 2 + m.AVATAR_RING,
      backgroundColor: palette.avatarFillColor,
      overflow: 'hidden',
    },
    nextAvatar: { marginLeft: -m.AVATAR_OVERLAP },
    avatarPicture: { width: m.AVATAR_SIZE, height: m.AVATAR_SIZE },
    initial: mono(Math.round(m.AVATAR_SIZE * m.AVATAR_INITIAL_SHARE), '600', { color: palette.onMediaColor }),
    moreAvatars: {
      ...digits(m.AVATAR_OVERFLOW_FONT_SIZE, palette.secondaryInkColor),
      marginLeft: m.AVATAR_OVERFLOW_GAP,
    },

    handleLines: { ...HANDLE_LINES, borderColor: withAlpha(palette.hintInkColor, DRAG_HANDLE_REST_OPACITY) },
    fadingHandleLines: { ...HANDLE_LINES, borderColor: palette.hintInkColor },
    handle: {
      ...boxed(DRAG_HANDLE_SIZE),
      marginRight: DRAG_HANDLE_EDGE_INSET - ROW_CONTENT_INSET - ROW_BORDER_WIDTH,
    },

    divider: {
      height: ROW_HEIGHT,
      flexDirection: 'row',
      alignItems: 'center',
      gap: m.DIVIDER_GAP,
      paddingHorizontal: ROW_CONTENT_INSET,
    },
    dividerLabel: {
      flexShrink: 1,
      maxWidth: `${m.DIVIDER_LABEL_MAX_SHARE * 100}%`,
      flexDirection: 'row',
      alignItems: 'center',
      gap: m.DIVIDER_PENCIL_GAP,
    },
    dividerText: userText(
      m.DIVIDER_FONT_SIZE * scale,
      {},
      { color: palette.secondaryInkColor, letterSpacing: m.DIVIDER_TRACKING, textTransform: 'uppercase' },
    ),
    hintInk: { color: palette.hintInkColor },
    line: { flex: 1, height: StyleSheet.hairlineWidth, backgroundColor: palette.lineColor },
    lineBeforeHandle: { marginRight: m.DIVIDER_LINE_HANDLE_INSET },
    dividerHandle: {
      ...boxed(DRAG_HANDLE_SIZE),
      position: 'absolute',
      top: 0,
      right: m.DIVIDER_HANDLE_EDGE_INSET,
      height: ROW_HEIGHT,
    },

    toggle: {
      height: ROW_HEIGHT,
      flexDirection: 'row',
      alignItems: 'center',
      gap: m.TOGGLE_GAP,
      paddingHorizontal: ROW_CONTENT_INSET,
    },
    toggleText: {
      ...digits(m.TOGGLE_FONT_SIZE, palette.secondaryInkColor),
      letterSpacing: m.TOGGLE_TRACKING,
      marginRight: m.TOGGLE_RULE_GAP - m.TOGGLE_GAP,
    },
  });
}
