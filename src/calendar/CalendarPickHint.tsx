import { memo, useDeferredValue, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { SharedValue } from 'react-native-reanimated';
import { useSelector } from 'react-redux';
import { HeaderHintCover } from './HeaderHintCover';
import { ModeBadge } from './ModeBadge';
import { MonthDrum, useMonthDrum } from './MonthDrum';
import { PICK_HINT_KEYS, type PickKind, selectPickKind } from './pickKind';

interface CalendarPickHintProps {
  progress: SharedValue<number>;
  topInset: number;
  /** The month that the calendar shows, counted through. */
  month: number;
  pageIndex: number;
  daySyncNode: SharedValue<number>;
}

const PickHint = memo(function PickHint(props: CalendarPickHintProps) {
  const { progress, topInset, month, pageIndex, daySyncNode } = props;
  const { t } = useTranslation();
  const { slideStyle } = useMonthDrum(pageIndex);
  const kind = useSelector(selectPickKind);
  // The text stays while the cover fades out.
  const [lastKind, setLastKind] = useState<PickKind>('task');
  if (kind && kind !== lastKind) setLastKind(kind);
  const hintKey = PICK_HINT_KEYS[kind ?? lastKind];
  return (
    <HeaderHintCover
      progress={progress}
      topInset={topInset}
      title={<MonthDrum month={month} slideStyle={slideStyle} chevron={false} />}
      hint={hintKey && <ModeBadge label={t(hintKey)} active={!!kind} />}
      active={!!kind}
      withWeekdays
      daySyncNode={daySyncNode}
    />
  );
});

/** Covers the header while a day is picked for what is being written. Mostly hidden, it lets a turned page go first. */
export const CalendarPickHint = memo(function CalendarPickHint({ month, pageIndex, ...rest }: CalendarPickHintProps) {
  return <PickHint {...rest} month={useDeferredValue(month)} pageIndex={useDeferredValue(pageIndex)} />;
});
