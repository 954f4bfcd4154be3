import { useNavigation, useRoute } from '@react-navigation/native';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { useTheme } from '../ui/theme';
import { FONTS } from '../ui/typography';

/** Stands on a route whose screen does not exist yet: its name and a way back. */
export function PlaceholderScreen({ onLeave }: { onLeave?: () => void }) {
  const navigation = useNavigation();
  const { name } = useRoute();
  const { colors } = useTheme();
  const leave = () => {
    onLeave?.();
    if (navigation.canGoBack()) navigation.goBack();
  };
  return (
    <View style={[styles.screen, { backgroundColor: colors.background }]}>
      <Text style={[styles.title, { color: colors.textPrimary }]} accessibilityRole="header">
        {name.replace(/([a-z])([A-Z])/g, '$1 $2')}
      </Text>
      <Pressable accessibilityRole="button" onPress={leave} hitSlop={12}>
        <Text style={[styles.back, { color: colors.accent }]}>Back</Text>
      </Pressable>
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 16 },
  title: { fontFamily: FONTS.sans.semibold, fontSize: 22 },
  back: { fontFamily: FONTS.sans.medium, fontSize: 16 },
});
