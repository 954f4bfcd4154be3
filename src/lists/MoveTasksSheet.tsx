import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import type { List } from '../db/records';
import { listDisplayName } from '../store/listNames';
import { BottomSheet, type BottomSheetHandle } from '../ui/BottomSheet';
import { hapticImpact } from '../ui/haptics';
import { FONTS, sans } from '../ui/typography';
import { useTheme } from '../ui/useTheme';

/** The delay before this sheet opens, so that the sheet from which the user has deleted the list can close first. */
const PRESENT_DELAY_MS = 250;
const SHEET_HEIGHTS = [0.5, 0.9];

interface MoveTasksSheetProps {
  /** The lists to choose from; null keeps the sheet away. */
  destinations: readonly List[] | null;
  onChoose(destination: List): void;
  onDismiss(): void;
}

/** Asks which list takes the tasks of a list that is being deleted. */
export function MoveTasksSheet({ destinations, onChoose, onDismiss }: MoveTasksSheetProps) {
  const { t } = useTranslation();
  const { colors } = useTheme();
  const sheet = useRef<BottomSheetHandle>(null);

  useEffect(() => {
    if (!destinations) return;
    const timer = setTimeout(() => sheet.current?.present(), PRESENT_DELAY_MS);
    return () => clearTimeout(timer);
  }, [destinations]);

  return (
    <BottomSheet ref={sheet} label={t('editLists.moveTasksSheetTitle')} heights={SHEET_HEIGHTS} onDismiss={onDismiss}>
      <View style={styles.body}>
        <Text role="heading" style={[styles.title, { color: colors.text }]}>
          {t('editLists.moveTasksSheetTitle')}
        </Text>
        {destinations?.map((list) => (
          <Pressable
            key={list.id}
            role="button"
            onPress={() => {
              hapticImpact('light');
              sheet.current?.dismiss();
              onChoose(list);
            }}
            style={({ pressed }) => [styles.row, { backgroundColor: pressed ? colors.highlight : colors.bgCanvas }]}
          >
            <View style={[styles.dot, { backgroundColor: list.color ?? colors.textDim }]} />
            <Text style={[styles.name, { color: colors.text }]} numberOfLines={1}>
              {listDisplayName(list, t)}
            </Text>
          </Pressable>
        ))}
      </View>
    </BottomSheet>
  );
}

const styles = StyleSheet.create({
  body: { paddingHorizontal: 20, paddingTop: 8, paddingBottom: 20, gap: 8 },
  title: { fontFamily: FONTS.display, fontSize: 22, textAlign: 'center', marginBottom: 8 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, height: 52, borderRadius: 12, paddingHorizontal: 16 },
  dot: { width: 10, height: 10, borderRadius: 5 },
  name: { ...sans(16), flexShrink: 1 },
});
