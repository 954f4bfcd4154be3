import { Children, type ReactNode, useEffect } from 'react';
import { ScrollView, StyleSheet, Text } from 'react-native';
import { SettingsCardSection } from '../ui/settingsParts';
import { mono } from '../ui/typography';
import { useTheme } from '../ui/useTheme';
import { refetchSharingState } from './sharingState';
import { useScreenTitle } from './useScreenTitle';

interface SharingPageProps {
  title: string;
  /** Stands in place of the card while there are no rows. */
  emptyText: string;
  /** The rows of its one card. */
  children: ReactNode;
}

/** A page that lists what the store knows of the user's shares, brought up to date when it opens. */
export function SharingPage({ title, emptyText, children }: SharingPageProps) {
  const { colors } = useTheme();
  useScreenTitle(title);
  useEffect(() => void refetchSharingState(), []);
  return (
    <ScrollView style={{ backgroundColor: colors.bgCanvas }} contentContainerStyle={styles.content}>
      {Children.count(children) ? (
        <SettingsCardSection>{children}</SettingsCardSection>
      ) : (
        <Text style={[mono(13), styles.empty, { color: colors.textMute }]}>{emptyText}</Text>
      )}
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  content: { paddingHorizontal: 16, paddingTop: 12, paddingBottom: 24 },
  empty: { textAlign: 'center', marginTop: 28 },
});
