import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet, useWindowDimensions, View } from 'react-native';
import { withAlpha } from '../ui/colorContrast';
import { hapticImpact } from '../ui/haptics';
import { useTheme } from '../ui/useTheme';
import { activityAlpha, activityColumns, CELL_GAP, cellSide } from './activityGrid';
import { type DayCount, formatDayLabel } from './userStats';

const HEAT = { light: '#dc3f30', dark: '#e84a3a' };

interface HeatmapProps {
  days: DayCount[];
  /** Null when no day is selected. */
  selectedDate: string | null;
  onSelect(date: string | null): void;
}

/** A square for each day and a column for each week. The more was done on a day, the stronger its colour. */
export function Heatmap({ days, selectedDate, onSelect }: HeatmapProps) {
  const { t } = useTranslation();
  const { dark, colors } = useTheme();
  const side = cellSide(useWindowDimensions().width);
  const max = Math.max(0, ...days.map(({ count }) => count || 0));
  const cell = { width: side, height: side };
  return (
    <View style={styles.grid}>
      {activityColumns(days).map((week, column) => (
        <View key={column} style={styles.week}>
          {week.map((day, row) => {
            if (!day) return <View key={row} style={cell} />;
            const { date, count } = day;
            const alpha = activityAlpha(count, max);
            const isSelected = date === selectedDate;
            return (
              <Pressable
                key={row}
                role="button"
                aria-label={t('stats.activity.dayDetail', { date: formatDayLabel(date), count })}
                aria-pressed={isSelected}
                // The Tab key reaches only days on which something was done.
                tabIndex={alpha ? 0 : -1}
                onPress={() => {
                  hapticImpact('light');
                  onSelect(isSelected ? null : date);
                }}
                style={[
                  cell,
                  styles.day,
                  { backgroundColor: alpha ? withAlpha(dark ? HEAT.dark : HEAT.light, alpha) : colors.line3 },
                  isSelected && { borderWidth: 1.5, borderColor: colors.text },
                ]}
              />
            );
          })}
        </View>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  grid: { flexDirection: 'row', justifyContent: 'center', gap: CELL_GAP },
  week: { gap: CELL_GAP },
  day: { borderRadius: 2 },
});
