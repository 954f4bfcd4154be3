import { type ComponentProps, memo, type ReactNode, useDeferredValue } from 'react';
import { StyleSheet, type ViewStyle } from 'react-native';
import { GestureDetector } from 'react-native-gesture-handler';
import Animated, { type AnimatedStyle } from 'react-native-reanimated';
import { YearCalendar } from '../calendar/YearCalendar';
import type { AnyGesture } from '../ui/gestureTypes';
import { MOVING } from '../ui/moving';
import { Unhurried } from '../ui/Unhurried';
import { useShownMonth } from './useShownMonth';

type YearProps = Omit<ComponentProps<typeof YearCalendar>, 'currentPageMonth'>;

/** The year view follows the month of the calendar. Being hidden most of the time, it re-renders after the calendar. */
const HomeYears = memo(function HomeYears(props: YearProps) {
  return <YearCalendar {...props} currentPageMonth={useDeferredValue(useShownMonth().month)} />;
});

interface YearStageProps {
  gesture: AnyGesture;
  /** Shrinks the whole screen a little while the year view opens. */
  style: AnimatedStyle<ViewStyle>;
  years: YearProps;
  children: ReactNode;
}

/** Holds the home screen, and the year view that comes over it. */
export function YearStage({ gesture, style, years, children }: YearStageProps) {
  return (
    <GestureDetector gesture={gesture} touchAction="pan-y">
      <Animated.View {...MOVING} style={[styles.stage, style]}>
        {children}
        <Unhurried>
          <HomeYears {...years} />
        </Unhurried>
      </Animated.View>
    </GestureDetector>
  );
}

const styles = StyleSheet.create({ stage: { flex: 1 } });
