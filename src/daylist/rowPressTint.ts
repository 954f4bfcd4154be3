/** Laid over a row or a filter pill under the finger; one for each kind of theme. */
export const ROW_PRESS_TINT_LIGHT = 'rgba(60, 40, 20, 0.04)';
export const ROW_PRESS_TINT_DARK = 'rgba(255, 240, 220, 0.04)';
