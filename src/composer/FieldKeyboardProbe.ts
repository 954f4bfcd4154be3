import { useEffect } from 'react';
import { makeMutable } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { device } from '../platform/device';
import { composerInputTagSV, flapInputTagSV, liveKeyboardHeightSV } from '../ui/uiSharedValues';
import { noteFieldHand } from './fieldProbe';
import {
  type DragRecord,
  dragReleased,
  type KeyboardRecord,
  keyboardDragged,
  keyboardMoved,
  keyboardStarted,
} from './keyboardRecords';

const moveSV = makeMutable<KeyboardRecord | null>(null);
const dragSV = makeMutable<DragRecord | null>(null);

function begin(target: number, height: number): void {
  'worklet';
  const now = Date.now();
  const live = liveKeyboardHeightSV.get();
  const drag = dragSV.get();
  dragSV.set(null);
  if (drag) scheduleOnRN(noteFieldHand, 'drag', dragReleased(drag, live, height, now));
  const tags = { dockTag: composerInputTagSV.get(), flapTag: flapInputTagSV.get() };
  moveSV.set(keyboardStarted({ target, height, live, now, ...tags }));
}

function end(height: number): void {
  'worklet';
  const move = moveSV.get();
  if (!move) return;
  const ended = { ...move, endedAfter: Date.now() - move.startedAt, end: height };
  moveSV.set(ended);
  scheduleOnRN(noteFieldHand, 'keyboard', ended);
}

/** Draws nothing. Records the keyboard's moves for all text fields while the field probe, a debugging aid, is on. */
export function FieldKeyboardProbe(): null {
  useEffect(() => {
    const following = device().keyboard?.follow({
      onStart: ({ target, height }) => {
        'worklet';
        begin(target, height);
      },
      onMove: ({ height }) => {
        'worklet';
        const move = moveSV.get();
        if (move) moveSV.set(keyboardMoved(move, height, liveKeyboardHeightSV.get(), Date.now()));
      },
      onInteractive: ({ height }) => {
        'worklet';
        dragSV.set(keyboardDragged(dragSV.get(), height, Date.now()));
      },
      onEnd: ({ height }) => {
        'worklet';
        end(height);
      },
    });
    return () => following?.remove();
  }, []);
  return null;
}
