import { StyleSheet } from 'react-native';
import { EyeOffIcon, LockIcon, SharedIcon } from '../ui/icons';

interface PillGlyphsProps {
  isViewer: boolean;
  isShared: boolean;
  isHidden: boolean;
  color: string;
}

/** The icons before a list's name: read-only or shared, and hidden from "All". */
export function PillGlyphs({ isViewer, isShared, isHidden, color }: PillGlyphsProps) {
  return (
    <>
      {isViewer ? (
        <LockIcon size={12} color={color} style={styles.glyph} />
      ) : (
        isShared && <SharedIcon size={12} color={color} style={styles.glyph} />
      )}
      {isHidden && <EyeOffIcon size={13} color={color} style={styles.glyph} />}
    </>
  );
}

const styles = StyleSheet.create({ glyph: { marginRight: 6, flexShrink: 0 } });
