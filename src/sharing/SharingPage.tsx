import { Children, type ReactNode, useEffect } from 'react';
import { ScrollView, StyleSheet, Text } from 'react-native';
import { SettingsCardSection } from '../ui/settingsParts';
import { mono } from '../ui/typography';
import { useTheme } from '../ui/useTheme';
import { refetchSharingState } from './sharingState';
import { useScreenTitle } from './useScreenTitle';

interface SharingPageProps {
  title: string;
  /** Shown in place of the card while there are no rows. */
  emptyText: string;
  /** The rows of the page's only card. */
  children: ReactNode;
}

/** A page that lists shares or invitations from the store. It fetches them anew when it opens. */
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
