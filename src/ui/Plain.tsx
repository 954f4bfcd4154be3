import type { ComponentType, ReactNode } from 'react';
import { type Role, type StyleProp, Text, type TextStyle, View, type ViewStyle } from 'react-native';

// Boxes and texts that only show something. Where very many are drawn at once, the parts of a view that measure it and
// hand touches on cost more than all the rest; a page has lighter ones in their place.

interface PlainProps {
  nativeID?: string;
  role?: Role;
  tabIndex?: 0 | -1;
  /** Nothing in it can be touched, focused or read out. */
  inert?: boolean;
  children?: ReactNode;
}

export interface PlainViewProps extends PlainProps {
  style?: StyleProp<ViewStyle>;
}

export interface PlainTextProps extends PlainProps {
  style?: StyleProp<TextStyle>;
  numberOfLines?: number;
}

/** What lies absolute in it needs it to say `position: 'relative'`. */
export const PlainView: ComponentType<PlainViewProps> = View;
export const PlainText: ComponentType<PlainTextProps> = Text;
/** A part of a plain text. */
export const PlainSpan: ComponentType<PlainTextProps> = Text;
