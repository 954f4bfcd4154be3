/** The tint over a pressed row or filter pill, in light and in dark themes. */
export const ROW_PRESS_TINT_LIGHT = 'rgba(60, 40, 20, 0.04)';
export const ROW_PRESS_TINT_DARK = 'rgba(255, 240, 220, 0.04)';
