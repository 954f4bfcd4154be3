import { memo, useDeferredValue, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet, View } from 'react-native';
import { GestureDetector } from 'react-native-gesture-handler';
import { type SharedValue, useAnimatedReaction } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { useSelector } from 'react-redux';
import type { AnyGesture } from '../ui/gestureTypes';
import { menuGridFoldSV } from '../ui/uiSharedValues';
import { HeaderHintCover } from './HeaderHintCover';
import { ModeBadge } from './ModeBadge';
import { MonthDrum, useMonthDrum } from './MonthDrum';
import { PICK_HINT_KEYS, type PickKind, selectPickKind } from './pickKind';

interface CalendarPickHintProps {
  progress: SharedValue<number>;
  topInset: number;
  /** The month that the calendar shows, as year × 12 + month. */
  month: number;
  pageIndex: number;
  daySyncNode: SharedValue<number>;
  /** The gesture of the month's button. It keeps a tap on the button from ending the writing session. */
  monthGesture: AnyGesture;
  /** Opens or folds the month, on a screen that has room only for a week. */
  onMonthPress(): void;
}

/** Whether the calendar is folded because the screen has no room for the month. */
function useIsFoldedForRoom(): boolean {
  const [isFolded, setFolded] = useState(false);
  useAnimatedReaction(
    () => menuGridFoldSV.get() === 1,
    (now, before) => {
      if (now !== (before ?? false)) scheduleOnRN(setFolded, now);
    },
  );
  return isFolded;
}

interface PickHintProps extends CalendarPickHintProps {
  kind: PickKind | null;
}

const PickHint = memo(function PickHint(props: PickHintProps) {
  const { kind, progress, topInset, month, pageIndex, daySyncNode, monthGesture, onMonthPress } = props;
  const { t } = useTranslation();
  const { slideStyle } = useMonthDrum(pageIndex);
  // Keeps the last text while the cover fades out.
  const [lastKind, setLastKind] = useState<PickKind>('task');
  if (kind && kind !== lastKind) setLastKind(kind);
  const hintKey = PICK_HINT_KEYS[kind ?? lastKind];
  const isFolded = useIsFoldedForRoom();
  const drum = <MonthDrum month={month} slideStyle={slideStyle} chevron={isFolded} />;
  return (
    <HeaderHintCover
      progress={progress}
      topInset={topInset}
      title={
        isFolded ? (
          <GestureDetector gesture={monthGesture}>
            <View style={styles.month}>
              <Pressable role="button" onPress={onMonthPress}>
                {drum}
              </Pressable>
            </View>
          </GestureDetector>
        ) : (
          drum
        )
      }
      isTitlePressed={isFolded}
      hint={hintKey && <ModeBadge label={t(hintKey)} active={!!kind} />}
      active={!!kind}
      withWeekdays
      daySyncNode={daySyncNode}
    />
  );
});

/**
 * Covers the header while the user picks a day for the item being written. Its updates are deferred, so that a turned
 * page and the action sheet, which opens at the same time, render first.
 */
export const CalendarPickHint = memo(function CalendarPickHint({ month, pageIndex, ...rest }: CalendarPickHintProps) {
  const kind = useDeferredValue(useSelector(selectPickKind));
  return <PickHint {...rest} kind={kind} month={useDeferredValue(month)} pageIndex={useDeferredValue(pageIndex)} />;
});

const styles = StyleSheet.create({ month: { flexShrink: 1 } });
