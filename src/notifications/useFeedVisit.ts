import { useNavigation } from '@react-navigation/native';
import { useEffect, useRef } from 'react';
import { device } from '../platform/device';
import { refetchSharingState } from '../sharing/sharingState';
import { markNotificationsRead, refetchNotifications } from './notificationFeed';
import { setNotificationsScreenFocused } from './notificationToasts';

const ignore = () => {
  // Failed requests need no handling here: the store records them in the status of the feed and of the shares.
};

/** Refreshes the feed when its screen opens. When the user leaves the screen, marks the new notifications as read. */
export function useFeedVisit(newIds: ReadonlySet<string>): void {
  const navigation = useNavigation();
  const shown = useRef(newIds);
  useEffect(() => {
    shown.current = newIds;
  }, [newIds]);

  useEffect(() => {
    refetchNotifications().catch(ignore);
    refetchSharingState().catch(ignore);
  }, []);

  useEffect(() => {
    /** False while another screen covers this one. Nobody has seen yet what arrives then, so it stays unread. */
    let isInFront = false;
    const follow = (focused: boolean) => {
      isInFront = focused;
      setNotificationsScreenFocused(focused);
    };
    const markSeen = () => {
      if (isInFront && shown.current.size) void markNotificationsRead([...shown.current]);
    };
    const leave = () => {
      markSeen();
      follow(false);
    };
    follow(navigation.isFocused());
    const stopFocus = navigation.addListener('focus', () => follow(true));
    const stopBlur = navigation.addListener('blur', leave);
    const lifecycle = device().lifecycle.onChange((state) => {
      if (state === 'background') markSeen();
    });
    return () => {
      stopFocus();
      stopBlur();
      lifecycle.remove();
      leave();
    };
  }, [navigation]);
}
