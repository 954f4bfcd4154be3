import { useState } from 'react';
import { syncNow } from '../sync/syncEngine';
import { hapticSelection } from '../ui/haptics';
import { ListRefreshControl } from '../ui/ListRefreshControl';
import { FILTERS_HEIGHT } from '../ui/uiConstants';
import type { DayRows } from './dayRows';

/** The spinner shows at least this long. */
const REFRESH_MIN_MS = 600;

/** Pull to refresh: syncs, and sorts the page again so that completed rows move to the end. */
export function useRefreshControl({ theme, listScrollOffsetY }: DayRows, resetSortCaches: () => void) {
  const [refreshing, setRefreshing] = useState(false);
  const [refreshFromPull] = useState(() => async () => {
    hapticSelection();
    setRefreshing(true);
    resetSortCaches();
    const shown = new Promise<void>((resolve) => setTimeout(resolve, REFRESH_MIN_MS));
    // Errors are ignored here, as the sync indicator shows them.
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
