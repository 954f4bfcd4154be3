import { useNavigation } from '@react-navigation/native';
import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet, View } from 'react-native';
import { ChevronIcon, CrossIcon } from '../ui/icons';
import { useTheme } from '../ui/useTheme';

const SIZE = 36;

export function BackButton() {
  const navigation = useNavigation();
  const { t } = useTranslation();
  const { colors } = useTheme();
  return (
    <View style={styles.back}>
      <Pressable onPress={() => navigation.goBack()} role="button" aria-label={t('common.back')}>
        <ChevronIcon size={SIZE} color={colors.icon} style={styles.turned} />
      </Pressable>
    </View>
  );
}

export function CloseButton() {
  const navigation = useNavigation();
  const { t } = useTranslation();
  const { colors } = useTheme();
  return (
    <Pressable style={styles.close} onPress={() => navigation.goBack()} role="button" aria-label={t('common.close')}>
      <CrossIcon size={SIZE} color={colors.icon} />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  back: { height: SIZE, marginLeft: 8 },
  turned: { transform: [{ rotate: '180deg' }] },
  close: { marginHorizontal: 8 },
});
