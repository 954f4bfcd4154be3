import { StackActions, useNavigation } from '@react-navigation/native';
import { useEffect } from 'react';
import { device } from '../platform/device';
import { hapticImpact } from '../ui/haptics';
import { useStableHandlers } from '../ui/useStableHandlers';
import type { CameraVisit } from './cameraVisit';

/** The ways on which this one screen is left. On any other, such as a reset, nobody can be asked. */
const LEAVES_SCREEN = ['POP', 'GO_BACK'];

/** Whoever leaves with takes in the tray is asked first, on whatever way. */
export function useCameraLeaving(visit: CameraVisit) {
  const navigation = useNavigation();
  const ways = useStableHandlers({
    leaveCamera: () => {
      visit.isLeaving = true;
      // This very screen, wherever in the stack it is by now.
      navigation.dispatch((state) => ({ ...StackActions.pop(), target: state.key }));
    },
    closeCamera: () => {
      hapticImpact('light');
      void visit.confirmDiscard(ways.leaveCamera);
    },
  });

  useEffect(() => {
    const removal = navigation.addListener('beforeRemove', (event) => {
      const { action } = event.data;
      if (visit.isLeaving || !visit.holdsSomething || !LEAVES_SCREEN.includes(action.type)) return;
      event.preventDefault();
      void visit.confirmDiscard(() => navigation.dispatch(action));
    });
    const back = device().back.onPress(() => {
      // Another screen may have opened above.
      if (!navigation.isFocused()) return false;
      ways.closeCamera();
      return true;
    });
    return () => {
      removal();
      back.remove();
    };
  }, [navigation, visit, ways]);
  return ways;
}
