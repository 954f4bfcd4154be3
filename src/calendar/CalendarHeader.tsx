import { memo, type Ref, useImperativeHandle } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet, View } from 'react-native';
import Animated, { type SharedValue } from 'react-native-reanimated';
import { useDispatch } from 'react-redux';
import { BellBadge } from '../notifications/bell';
import { useBell } from '../notifications/useBell';
import { setYearlyCalendarVisible } from '../store/sessionSlice';
import { SyncStatusIndicator } from '../sync/SyncStatusIndicator';
import { hapticImpact } from '../ui/haptics';
import { GearIcon } from '../ui/icons';
import { usePressShrink } from '../ui/pressShrink';
import { HOME_HEADER_HEIGHT } from '../ui/uiConstants';
import { useTheme } from '../ui/useTheme';
import { HeaderTouch } from './HeaderTouch';
import { GEAR_GLYPH_SIZE, headerGlyphStroke, INBOX_GLYPH_SIZE, InboxGlyph } from './headerGlyphs';
import {
  HOME_HEADER_DATE_HEIGHT,
  HOME_HEADER_DATE_MARGIN_TOP,
  HOME_HEADER_DATE_PADDING_VERTICAL,
} from './headerMetrics';
import { MonthDrum, useMonthDrum } from './MonthDrum';
import { TrailingModeButton } from './TrailingModeButton';
import { WeekdayNamesRow } from './WeekdayNamesRow';
import { yearViewAvailable } from './YearViewHost';

// How far the touch area of each button extends beyond its icon. Neighbouring areas meet in the gaps.
const BELL_REACH = { left: 10, right: 7, top: 10, bottom: 10 };
const TRAILING_REACH = { left: 5, right: 6, top: 10, bottom: 10 };
const GEAR_REACH = { left: 6, right: 11, top: 11, bottom: 11 };

export interface CalendarHeaderHandle {
  playDayChangeAnimation(change?: { monthChanged?: boolean }): void;
}

interface CalendarHeaderProps {
  ref?: Ref<CalendarHeaderHandle>;
  /** The month that the calendar shows, as year × 12 + month. */
  month: number;
  /** The calendar's page, counted in months from today's month. */
  pageIndex?: number;
  /** The day pager's `translateX`. */
  daySyncNode?: SharedValue<number>;
  navigation: { navigate(screen: 'Notifications' | 'Settings'): void };
  current?: string;
  numberOfDays?: number;
  disabledDaysIndexes?: readonly number[];
}

function Bell({ onPress }: { onPress(): void }) {
  const { colors } = useTheme();
  const { bell, badge, count, label } = useBell();
  if (!bell) return null;

  return (
    <HeaderTouch onPress={onPress} reach={BELL_REACH} place={styles.bell} aria-label={label}>
      <View>
        <InboxGlyph size={INBOX_GLYPH_SIZE} strokeWidth={headerGlyphStroke(INBOX_GLYPH_SIZE)} color={colors.textDim} />
        <BellBadge badge={badge} count={count} fill={colors.red} />
      </View>
    </HeaderTouch>
  );
}

/** A component of its own, so that it does not re-render with the month whenever the calendar's page turns. */
const HeaderButtons = memo(function HeaderButtons({ navigation }: Pick<CalendarHeaderProps, 'navigation'>) {
  const { colors } = useTheme();
  const { t } = useTranslation();
  const open = (screen: 'Notifications' | 'Settings') => () => {
    hapticImpact('light');
    navigation.navigate(screen);
  };
  return (
    <View style={styles.buttons}>
      <SyncStatusIndicator />
      <Bell onPress={open('Notifications')} />
      <TrailingModeButton containerStyle={styles.trailing} hitSlop={TRAILING_REACH} />
      <HeaderTouch
        onPress={open('Settings')}
        reach={GEAR_REACH}
        place={styles.gear}
        aria-label={t('navigation.settings')}
      >
        <GearIcon size={GEAR_GLYPH_SIZE} strokeWidth={headerGlyphStroke(GEAR_GLYPH_SIZE)} color={colors.textDim} />
      </HeaderTouch>
    </View>
  );
});

/** The top of the home screen: the month shown, buttons to other screens, and the weekday names. */
export const CalendarHeader = memo(function CalendarHeader(props: CalendarHeaderProps) {
  const { ref, month, pageIndex = 0, daySyncNode, navigation, ...partialWeek } = props;
  const dispatch = useDispatch();
  const { slideStyle, roll } = useMonthDrum(pageIndex);
  const { shrink, ...press } = usePressShrink();
  useImperativeHandle(ref, () => ({
    playDayChangeAnimation({ monthChanged = false } = {}) {
      if (monthChanged) roll(1);
    },
  }));

  const openYear = () => {
    hapticImpact('light');
    dispatch(setYearlyCalendarVisible(true));
  };
  const hasYear = yearViewAvailable();
  return (
    <View style={styles.header}>
      <View style={styles.dateRow}>
        <View role="heading" aria-level={1} style={styles.month}>
          <Pressable
            {...press}
            onPress={openYear}
            disabled={!hasYear}
            role={hasYear ? 'button' : undefined}
            style={styles.month}
          >
            <Animated.View style={[styles.drum, shrink]}>
              <MonthDrum month={month} slideStyle={slideStyle} />
            </Animated.View>
          </Pressable>
        </View>
        <HeaderButtons navigation={navigation} />
      </View>
      <WeekdayNamesRow {...partialWeek} daySyncNode={daySyncNode} />
    </View>
  );
});

const styles = StyleSheet.create({
  header: { height: HOME_HEADER_HEIGHT },
  dateRow: {
    height: HOME_HEADER_DATE_HEIGHT,
    marginTop: HOME_HEADER_DATE_MARGIN_TOP,
    paddingHorizontal: HOME_HEADER_DATE_PADDING_VERTICAL,
    flexDirection: 'row',
    justifyContent: 'space-between',
    alignItems: 'center',
  },
  month: { height: '100%', justifyContent: 'center', flexShrink: 1 },
  drum: { flexShrink: 1 },
  buttons: { height: '100%', flexDirection: 'row', alignItems: 'center' },
  bell: { marginTop: -3, marginRight: 12 },
  trailing: { marginTop: -3, marginRight: 10 },
  gear: { marginTop: -3, marginLeft: 2 },
});
