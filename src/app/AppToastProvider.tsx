import { type ReactNode, useMemo } from 'react';
import { useSelector } from 'react-redux';
import type { RootState } from '../store/state';
import { ToastProvider } from '../ui/ToastProvider';
import { summaryHeightFor } from '../ui/toastGeometry';
import { CALENDAR_HEIGHT, HOME_HEADER_HEIGHT } from '../ui/uiConstants';
import { useTheme } from '../ui/useTheme';

const CARD_HEIGHT = summaryHeightFor(HOME_HEADER_HEIGHT, CALENDAR_HEIGHT);

export function AppToastProvider({ children }: { children: ReactNode }) {
  const { chromeFill, text, textDim, accent, red, accentInk } = useTheme().colors;
  const hapticsEnabled = useSelector((state: RootState) => !!state.settings.hapticsEnabled);
  const palette = useMemo(
    () => ({ surface: chromeFill, ink: text, mutedInk: textDim, brand: accent, danger: red, accentInk }),
    [chromeFill, text, textDim, accent, red, accentInk],
  );
  return (
    <ToastProvider cardHeight={CARD_HEIGHT} palette={palette} hapticsEnabled={hapticsEnabled}>
      {children}
    </ToastProvider>
  );
}
