import { type RefObject, useEffect, useState } from 'react';
import { type ScrollView, TextInput } from 'react-native';
import { useSharedValue } from 'react-native-reanimated';
import { device } from '../platform/device';
import { SCREEN_HEIGHT } from './metrics';

/** Between a focused field and the keyboard. */
const FIELD_GAP = 16;

interface FocusedField {
  measureInWindow(report: (x: number, y: number, width: number, height: number) => void): void;
}

/** Keeps the focused field of a sheet or form in sight while the keyboard is up, with `gap` points free below it. */
export function useSheetKeyboard(scroller: RefObject<ScrollView | null>, scrollY: RefObject<number>, gap = FIELD_GAP) {
  const heightSV = useSharedValue(0);
  const [covered, setCovered] = useState(0);

  useEffect(() => {
    const revealField = (keyboardTop: number) => {
      const field = TextInput.State.currentlyFocusedInput() as FocusedField | null;
      field?.measureInWindow((_x, y, _width, height) => {
        const hidden = y + height + gap - keyboardTop;
        if (hidden > 0) scroller.current?.scrollTo({ y: scrollY.current + hidden, animated: true });
      });
    };
    const following = device().keyboard?.follow({
      onStart: ({ height }) => setCovered(height),
      onMove: ({ height }) => heightSV.set(height),
      onInteractive: ({ height }) => heightSV.set(height),
      onEnd: ({ height }) => {
        heightSV.set(height);
        if (height > 0) revealField(SCREEN_HEIGHT - height);
      },
    });
    return () => following?.remove();
  }, [scroller, scrollY, gap, heightSV]);

  return { heightSV, covered };
}
