import type { ComponentType, ReactNode } from 'react';
import { type Role, type StyleProp, Text, type TextStyle, View, type ViewStyle } from 'react-native';

// Views and texts that only show something. Where very many are drawn at once, most of a normal view's cost is in
// measuring it and handling touches, so a browser gets bare elements instead (`Plain.web`).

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

/** Needs `position: 'relative'` when it contains absolutely positioned views. */
export const PlainView: ComponentType<PlainViewProps> = View;
export const PlainText: ComponentType<PlainTextProps> = Text;
/** A part of a `PlainText` with a style of its own. */
export const PlainSpan: ComponentType<PlainTextProps> = Text;
