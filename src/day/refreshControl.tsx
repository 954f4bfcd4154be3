import { useState } from 'react';
import { syncNow } from '../sync/syncEngine';
import { hapticSelection } from '../ui/haptics';
import { ListRefreshControl } from '../ui/ListRefreshControl';
import { FILTERS_HEIGHT } from '../ui/uiConstants';
import type { DayRows } from './dayRows';

/** The spinner shows at least this long. */
const REFRESH_MIN_MS = 600;

/** A pull lets completed rows fall into their zone, and syncs. */
export function useRefreshControl({ theme, listScrollOffsetY }: DayRows, resetSortCaches: () => void) {
  const [refreshing, setRefreshing] = useState(false);
  const [refreshFromPull] = useState(() => async () => {
    hapticSelection();
    setRefreshing(true);
    resetSortCaches();
    const shown = new Promise<void>((resolve) => setTimeout(resolve, REFRESH_MIN_MS));
    // The sync indicator tells of a failure.
    await Promise.all([syncNow('both').catch(() => {}), shown]);
    setRefreshing(false);
  });
  return (
    <ListRefreshControl
      refreshing={refreshing}
      onRefresh={() => void refreshFromPull()}
      scrollOffset={listScrollOffsetY}
      progressViewOffset={FILTERS_HEIGHT}
      tintColor={theme.colors.textSecondary}
      progressBackgroundColor={theme.colors.chromeFill}
    />
  );
}
