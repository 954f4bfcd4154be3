import { StyleSheet, View } from 'react-native';

/** Says what a screen is that has no written title. */
export const SpokenHeading = ({ text }: { text: string }) => (
  <View role="heading" aria-level={1} aria-label={text} style={styles.unseen} />
);

const styles = StyleSheet.create({ unseen: { position: 'absolute' } });
