import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet, View } from 'react-native';
import { PRESET_COLORS } from '../store/listNames';
import { onColorFor } from '../ui/colorContrast';
import { hapticImpact } from '../ui/haptics';
import { CheckmarkStrokeIcon } from '../ui/icons';

interface ColorPaletteProps {
  /** The colour that is marked as selected. If it is not one of the presets, no colour is marked. */
  selectedColor: string | null;
  onColorChange(color: string): void;
}

export function ColorPalette({ selectedColor, onColorChange }: ColorPaletteProps) {
  const { t } = useTranslation();
  return (
    <View style={styles.grid} role="radiogroup">
      {PRESET_COLORS.map((color, index) => (
        <Pressable
          key={color}
          role="radio"
          aria-checked={color === selectedColor}
          aria-label={t('newListPane.colorA11y', { index: index + 1, count: PRESET_COLORS.length })}
          onPress={() => {
            hapticImpact('light');
            onColorChange(color);
          }}
          style={[styles.circle, { backgroundColor: color }, color === selectedColor && styles.selected]}
        >
          {color === selectedColor && <CheckmarkStrokeIcon size={14} color={onColorFor(color)} />}
        </Pressable>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  grid: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'center',
    alignSelf: 'center',
    width: 228,
    gap: 12,
    paddingVertical: 8,
  },
  circle: { width: 28, height: 28, borderRadius: 14, alignItems: 'center', justifyContent: 'center' },
  selected: { borderWidth: 2.5, borderColor: 'rgba(0,0,0,0.25)' },
});
