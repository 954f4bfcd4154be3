import { Pressable, StyleSheet, Text } from 'react-native';
import { sans } from './typography';
import { useTheme } from './useTheme';

interface SheetButtonProps {
  label: string;
  fill?: string;
  ink: string;
  onPress(): void;
}

/** A wide button at the end of a sheet's form. */
export function SheetButton({ label, fill, ink, onPress }: SheetButtonProps) {
  const { colors } = useTheme();
  return (
    <Pressable
      role="button"
      onPress={onPress}
      style={({ pressed }) => [
        styles.button,
        { backgroundColor: fill ?? (pressed ? colors.highlight : 'transparent') },
        fill && pressed && styles.pressedFill,
      ]}
    >
      <Text style={[sans(16, '600'), { color: ink }]}>{label}</Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  button: { height: 48, borderRadius: 12, alignItems: 'center', justifyContent: 'center' },
  pressedFill: { opacity: 0.8 },
});
