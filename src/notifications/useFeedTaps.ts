import { type NavigationProp, useNavigation } from '@react-navigation/native';
import { useEffect, useState } from 'react';
import { returnHome } from '../app/navigation';
import type { RootRoutes } from '../app/routes';
import i18n from '../i18n/i18n';
import { dayListSeam } from '../seams/dayList';
import { getState, getStore } from '../store/access';
import { setSelectedDate } from '../store/appDaySlice';
import { findLiveNote, findLiveTask, revealTask, uncoverTasks } from '../store/rowReveal';
import type { RootState } from '../store/state';
import { pullIntoStore } from '../sync/foregroundPass';
import { hapticImpact } from '../ui/haptics';
import { toast } from '../ui/toast';
import { markNotificationsRead } from './notificationFeed';
import { isUnread, type OpenTarget, type TimelineRow } from './timeline';

/** Whether a shared list or note is on this phone. */
function shareResourceHere(state: RootState, resourceType: string, resourceId: string): boolean {
  if (resourceType === 'list') return state.lists.lists.some(({ id }) => id === resourceId);
  return !!findLiveNote(state, resourceId);
}

function feedTaps(navigation: NavigationProp<RootRoutes>) {
  /** Counts the taps: a newer one cancels an earlier one that is still looking for its task. */
  let tap = 0;

  const openTask = async (taskId: string) => {
    const own = ++tap;
    const isWanted = () => own === tap && navigation.isFocused();
    let task = findLiveTask(getState(), taskId);
    if (!task) {
      // The task may have been assigned only just now, so pull first. If that fails, the task counts as deleted.
      await pullIntoStore().catch(() => {});
      if (!isWanted()) return;
      task = findLiveTask(getState(), taskId);
    }
    if (!task) {
      toast.info(i18n.t('notifications.taskGone'));
      return;
    }
    dayListSeam.call.makeWay();
    revealTask(task);
    returnHome();
  };

  const follow = (target: OpenTarget) => {
    if (target.kind === 'invites') navigation.navigate('ShareInvites');
    else if (target.kind === 'task') void openTask(target.taskId);
    else if (target.kind === 'share') {
      const { resourceType, resourceId } = target;
      if (shareResourceHere(getState(), resourceType, resourceId))
        navigation.navigate('ManageShare', { resourceType, resourceId });
      else toast.info(i18n.t('notifications.shareGone'));
    }
  };

  return {
    openRow(row: TimelineRow, target: OpenTarget | null): void {
      if (!target && !isUnread(row)) return;
      hapticImpact('light');
      if (!row.pending) void markNotificationsRead([row.id]);
      tap++;
      if (target) follow(target);
    },
    openDay(day: string): void {
      hapticImpact('light');
      tap++;
      dayListSeam.call.makeWay();
      if (getState().app.selectedDate !== day) getStore()?.dispatch(setSelectedDate(day));
      uncoverTasks();
      returnHome();
    },
    readBurst(rowId: string): void {
      hapticImpact('light');
      tap++;
      void markNotificationsRead([rowId]);
    },
    openBurstTask(taskId: string): void {
      hapticImpact('light');
      void openTask(taskId);
    },
    stop(): void {
      tap++;
    },
  };
}

/** The feed's tap handlers. They stay the same functions while the screen is mounted. */
export function useFeedTaps() {
  const navigation = useNavigation<NavigationProp<RootRoutes>>();
  const [taps] = useState(() => feedTaps(navigation));
  useEffect(() => () => taps.stop(), [taps]);
  return taps;
}
