import { useEffect, useState } from 'react';
import { type SharedValue, useSharedValue } from 'react-native-reanimated';
import { device } from '../platform/device';

export interface NoteKeyboard {
  /** 0 until the keyboard has fully opened. */
  height: number;
  isShown: boolean;
  heightSV: SharedValue<number>;
  /** How far the keyboard is open, 0 to 1. */
  progressSV: SharedValue<number>;
}

export function useNoteKeyboard(): NoteKeyboard {
  const heightSV = useSharedValue(0);
  const progressSV = useSharedValue(0);
  const fullSV = useSharedValue(0);
  const [shown, setShown] = useState({ height: 0, isShown: false });
  useEffect(() => {
    const { keyboard } = device();
    const move = (height: number) => {
      heightSV.set(height);
      progressSV.set(fullSV.get() ? height / fullSV.get() : 0);
    };
    const subscriptions = [
      keyboard?.listen({
        onDidShow: ({ height = 0 }) => setShown({ height, isShown: true }),
        onDidHide: () => setShown({ height: 0, isShown: false }),
      }),
      keyboard?.follow({
        onStart: ({ height }) => {
          if (height > 0) fullSV.set(height);
        },
        onMove: ({ height }) => move(height),
        onInteractive: ({ height }) => move(height),
        onEnd: ({ height }) => move(height),
      }),
    ];
    return () => {
      for (const subscription of subscriptions) subscription?.remove();
    };
  }, [heightSV, progressSV, fullSV]);
  return { ...shown, heightSV, progressSV };
}
