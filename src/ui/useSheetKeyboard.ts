import { type RefObject, useCallback, useEffect, useRef, useState } from 'react';
import { Dimensions, type ScrollView, TextInput } from 'react-native';
import { useSharedValue } from 'react-native-reanimated';
import { device } from '../platform/device';
import { sightScrollFor } from './formSight';

/** Gap between a focused field and the keyboard. */
const FIELD_GAP = 16;
/** Gap between a revealed field and the upper edge of the form. */
const TOP_GAP = 8;

const NO_KEYBOARD = Number.POSITIVE_INFINITY;

/** How long a form takes to make room for something new in it, such as a banner. */
const FORM_MOVES_MS = 260;

export interface MeasuredView {
  measureInWindow(report: (x: number, y: number, width: number, height: number) => void): void;
}

const placeOf = (view: MeasuredView) =>
  new Promise<{ top: number; height: number }>((resolve) =>
    view.measureInWindow((_x, top, _width, height) => resolve({ top, height })),
  );

interface SheetKeyboardOptions {
  /** Room that should stay free between the focused field and the keyboard, for a hint or button below the field. */
  below?: number;
  /** Height of a banner that sticks to the form's upper edge while the form scrolls beneath it. */
  banner?: number;
}

/** Keeps the focused field of a sheet or form whole and in sight while the keyboard is up. */
export function useSheetKeyboard(
  scroller: RefObject<ScrollView | null>,
  { below = FIELD_GAP, banner = 0 }: SheetKeyboardOptions = {},
) {
  const heightSV = useSharedValue(0);
  const [covered, setCovered] = useState(0);
  const keyboardTop = useRef(NO_KEYBOARD);

  const reveal = useCallback(
    async (view: MeasuredView | null, room: number) => {
      const form = scroller.current as unknown as (MeasuredView & { getInnerViewRef(): MeasuredView }) | null;
      if (!form || !view) return;
      // The scroll offset is measured: on a busy phone scroll events come late, and the form may still be moving.
      const [band, content, place] = await Promise.all([form, form.getInnerViewRef(), view].map(placeOf));
      const distance = sightScrollFor({
        ...place,
        below: room,
        bandTop: band.top + banner + TOP_GAP,
        bandBottom: Math.min(band.top + band.height, keyboardTop.current),
      });
      if (distance) scroller.current?.scrollTo({ y: band.top - content.top + distance, animated: true });
    },
    [scroller, banner],
  );
  const revealField = useCallback(
    () => void reveal(TextInput.State.currentlyFocusedInput() as MeasuredView | null, below),
    [reveal, below],
  );
  const latestRevealField = useRef(revealField);
  useEffect(() => {
    latestRevealField.current = revealField;
    if (keyboardTop.current === NO_KEYBOARD) return;
    // A new banner may cover the focused field: reveal the field again once the form has made room for the banner.
    const timer = setTimeout(revealField, FORM_MOVES_MS);
    return () => clearTimeout(timer);
  }, [revealField]);

  useEffect(() => {
    const following = device().keyboard?.follow({
      onStart: ({ height }) => setCovered(height),
      onMove: ({ height }) => heightSV.set(height),
      onInteractive: ({ height }) => heightSV.set(height),
      onEnd: ({ height }) => {
        heightSV.set(height);
        // Not computed in `onStart`: a browser's toolbars may appear or hide after it and change the window's height.
        keyboardTop.current = height > 0 ? Dimensions.get('window').height - height : NO_KEYBOARD;
        if (height > 0) latestRevealField.current();
      },
    });
    return () => following?.remove();
  }, [heightSV]);

  return { heightSV, covered, reveal };
}
