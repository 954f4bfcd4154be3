import { StyleSheet } from 'react-native';
import { PlainView } from '../ui/Plain';
import { ZONE_RULE_INSET } from './rowMetrics';

/** The line that divides pinned rows from the others, drawn at the bottom of the last pinned row. */
export function ZoneRule({ color }: { color: string }) {
  return <PlainView style={[styles.rule, { backgroundColor: color }]} />;
}

const styles = StyleSheet.create({
  rule: {
    position: 'absolute',
    bottom: 0,
    left: ZONE_RULE_INSET,
    right: ZONE_RULE_INSET,
    height: StyleSheet.hairlineWidth,
    pointerEvents: 'none',
  },
});
