import { useIsFocused } from '@react-navigation/native';
import { type ReactNode, type Ref, useEffect, useImperativeHandle, useRef, useState } from 'react';
import { device } from '../platform/device';
import { Portal } from './portal';
import { CLOSE_MS, SheetPanel } from './SheetPanel';
import { Stay } from './stay';

/** The portal host in the app's root that draws all sheets, above every screen. */
export const SHEET_HOST = 'sheets';

export interface BottomSheetHandle {
  present(): void;
  dismiss(): void;
}

export interface BottomSheetProps {
  ref?: Ref<BottomSheetHandle>;
  /** What a screen reader calls the sheet. */
  label: string;
  /** Resting heights, ascending, as fractions of the screen's height. Left out, the sheet is as tall as its content. */
  heights?: number[];
  /** Called when the sheet is fully open and a field may take the focus. */
  onPresented?(): void;
  /** Called once after each showing, however the sheet was closed. */
  onDismiss?(): void;
  children: ReactNode;
}

type Phase = 'away' | 'open' | 'closing';

/** A screen mounts its sheet once, and opens it with `present`. The content exists only while the sheet can be seen. */
export function BottomSheet({ ref, label, heights, onPresented, onDismiss, children }: BottomSheetProps) {
  const [phase, setPhase] = useState<Phase>('away');
  // Sheets lie above all screens. If a link or a toast opens another screen, the sheet waits out of sight, with all that
  // was typed, until its own screen is back.
  const isScreenInFront = useIsFocused();
  const reportDismissal = useRef(onDismiss);
  useEffect(() => {
    reportDismissal.current = onDismiss;
  });

  const [stay] = useState(
    () =>
      new Stay(() => {
        setPhase('away');
        reportDismissal.current?.();
      }),
  );
  useEffect(() => () => stay.end(), [stay]);

  const [handle] = useState<BottomSheetHandle>(() => ({
    present: () => {
      if (stay.enter()) setPhase('open');
    },
    dismiss: () => {
      // With reduced motion the sheet disappears at once.
      if (stay.leave(device().accessibility.reducesMotion() ? 0 : CLOSE_MS)) setPhase('closing');
    },
  }));
  useImperativeHandle(ref, () => handle, [handle]);

  if (phase === 'away') return null;
  return (
    <Portal host={SHEET_HOST}>
      <SheetPanel
        isOpen={phase === 'open' && isScreenInFront}
        label={label}
        heights={heights}
        onPresented={onPresented}
        onClose={handle.dismiss}
      >
        {children}
      </SheetPanel>
    </Portal>
  );
}
