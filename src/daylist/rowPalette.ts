import { withAlpha } from '../ui/colorContrast';
import type { Theme } from '../ui/colorThemes';
import { ROW_PRESS_TINT_DARK, ROW_PRESS_TINT_LIGHT } from './rowPressTint';

// All colours of a row: those that come from the theme, and those that are the same in every theme.

const DONE_TITLE_INK_LIGHT = 'rgba(22,22,26,0.4)';
const DONE_TITLE_INK_DARK = 'rgba(255,255,255,0.4)';
export const ON_MEDIA_INK = '#FFFFFF';
const CHIP_BADGE_FILL = '#0086FF';
const CHIP_UPLOAD_SCRIM = 'rgba(0,0,0,0.35)';
const CHIP_FAILED_SCRIM = 'rgba(220,53,69,0.7)';
/** The peak opacity of the band that crosses a row on its completion. */
export const SWEEP_PEAK_LIGHT = 0.3;
export const SWEEP_PEAK_DARK = 0.42;
/** The opacity of a row's flash. */
const ROW_HIGHLIGHT_STRENGTH = 0.15;

/** The props through which the list views get their colours. */
const ROW_PALETTE_PROPS = [
  'inkColor',
  'doneInkColor',
  'secondaryInkColor',
  'hintInkColor',
  'muteInkColor',
  'linkInkColor',
  'ringColor',
  'lineColor',
  'ruleColor',
  'overdueFillColor',
  'overdueInkColor',
  'pageColor',
  'placeholderColor',
  'avatarFillColor',
  'onMediaColor',
  'chipBadgeColor',
  'uploadScrimColor',
  'failedScrimColor',
  'pressTintColor',
  'sweepColor',
  'flashColor',
] as const;

export type RowPalette = Record<(typeof ROW_PALETTE_PROPS)[number], string>;

const palettes = new WeakMap<Theme, RowPalette>();

/** Cached, so that all pages share one palette for a theme. */
export function rowPaletteFor(theme: Theme): RowPalette {
  let palette = palettes.get(theme);
  if (!palette) palettes.set(theme, (palette = paletteFor(theme)));
  return palette;
}

function paletteFor({ dark, colors }: Theme): RowPalette {
  return {
    inkColor: colors.textPrimary,
    doneInkColor: dark ? DONE_TITLE_INK_DARK : DONE_TITLE_INK_LIGHT,
    secondaryInkColor: colors.textSecondary,
    hintInkColor: colors.textHint,
    muteInkColor: colors.textMute,
    linkInkColor: colors.accentInk,
    ringColor: colors.checkbox,
    lineColor: colors.border,
    ruleColor: colors.separator,
    overdueFillColor: colors.overdueFill,
    overdueInkColor: colors.overdueInk,
    pageColor: colors.background,
    placeholderColor: colors.surfaceSecondary,
    avatarFillColor: colors.red,
    onMediaColor: ON_MEDIA_INK,
    chipBadgeColor: CHIP_BADGE_FILL,
    uploadScrimColor: CHIP_UPLOAD_SCRIM,
    failedScrimColor: CHIP_FAILED_SCRIM,
    pressTintColor: dark ? ROW_PRESS_TINT_DARK : ROW_PRESS_TINT_LIGHT,
    sweepColor: withAlpha(colors.accent, dark ? SWEEP_PEAK_DARK : SWEEP_PEAK_LIGHT),
    flashColor: withAlpha(colors.accent, ROW_HIGHLIGHT_STRENGTH),
  };
}
