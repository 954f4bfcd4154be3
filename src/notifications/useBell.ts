import { useTranslation } from 'react-i18next';
import { shallowEqual, useSelector } from 'react-redux';
import { selectSharingInviteCount } from '../store/sharingRights';
import type { RootState } from '../store/state';
import { type BellState, bellState } from './bell';
import { selectNotificationsUnreadCount } from './notificationsSlice';

const LABELS = {
  count: 'notifications.bellUnread',
  dot: 'notifications.bellInvite',
  none: 'notifications.bell',
} as const;

export const selectWaiting = (state: RootState) => ({
  signedIn: state.auth.isAuthenticated,
  unreadCount: selectNotificationsUnreadCount(state),
  pendingInvites: selectSharingInviteCount(state),
});

/** The state of the bell, with its label for screen readers. */
export function useBell(): BellState & { label: string } {
  const { t } = useTranslation();
  const state = bellState(useSelector(selectWaiting, shallowEqual));
  return { ...state, label: t(LABELS[state.badge], { count: state.count }) };
}
