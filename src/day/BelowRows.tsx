import { useMemo } from 'react';
import { StyleSheet, View } from 'react-native';
import type { SharedValue } from 'react-native-reanimated';
import { AllClearItem } from '../daylist/AllClearItem';
import { type LiveStyle, LiveView } from '../daylist/LiveView';
import type { useDayListPage } from './useDayListPage';

interface BelowRowsProps {
  page: ReturnType<typeof useDayListPage>;
  /** How far it is from its place below the list. */
  below: SharedValue<number>;
}

/** What follows the rows of a page when all is done, or stands in their place when there are none. */
export function BelowRows({ page, below }: BelowRowsProps) {
  const { shownRows, allClearItem, listEmptyComponent, onAllClearEntered } = page;
  const live = useMemo<LiveStyle>(
    () => ({ follows: [below], now: () => ({ transform: below.get() ? [{ translateY: below.get() }] : [] }) }),
    [below],
  );
  if (!shownRows.length) return <View style={styles.empty}>{listEmptyComponent}</View>;
  if (!allClearItem) return null;
  return (
    <LiveView live={live}>
      <AllClearItem item={allClearItem} onEntered={onAllClearEntered} />
    </LiveView>
  );
}

const styles = StyleSheet.create({ empty: { flexGrow: 1 } });
