import { StyleSheet, View } from 'react-native';

/** An invisible heading that names a screen without a written title for screen readers. */
export const SpokenHeading = ({ text }: { text: string }) => (
  <View role="heading" aria-level={1} aria-label={text} style={styles.unseen} />
);

const styles = StyleSheet.create({ unseen: { position: 'absolute' } });
