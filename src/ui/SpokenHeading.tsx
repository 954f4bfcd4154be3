import { StyleSheet, View } from 'react-native';

/** An invisible heading by which screen readers name a screen that has no visible title. */
export const SpokenHeading = ({ text }: { text: string }) => (
  <View role="heading" aria-level={1} aria-label={text} style={styles.unseen} />
);

const styles = StyleSheet.create({ unseen: { position: 'absolute' } });
