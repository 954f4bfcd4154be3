import { createElement } from 'react';
import { StyleSheet } from 'react-native';
import type { PlainTextProps, PlainViewProps } from './Plain';

const BLANK = { backgroundColor: 'transparent', margin: 0, padding: 0, textDecorationLine: 'none' };
const CUT = { maxWidth: '100%', textOverflow: 'ellipsis' };

// React Native Web puts the rules of styles whose names end in "$raw" first, so all other styles override them.
const base = StyleSheet.create({
  plainView$raw: {
    ...BLANK,
    border: '0 solid black',
    boxSizing: 'border-box',
    display: 'flex',
    flexDirection: 'column',
    flexShrink: 0,
    minHeight: 0,
    minWidth: 0,
  } as object,
  plainText$raw: { ...BLANK, display: 'inline', whiteSpace: 'pre-wrap', wordWrap: 'break-word' } as object,
  oneLine: { ...CUT, overflow: 'hidden', whiteSpace: 'nowrap' } as object,
  lines: { ...CUT, display: '-webkit-box', overflow: 'clip', WebkitBoxOrient: 'vertical' } as object,
});

interface Look {
  className?: string;
  style?: object;
}

const resolve = StyleSheet as unknown as (styles: unknown, options: object) => [string | undefined, object | undefined];

/** Memoizes the class names of a style object. Arrays of styles are not kept, since every render makes new ones. */
function remembering(...under: unknown[]): (style: unknown) => Look {
  const known = new WeakMap<object, Look>();
  return (style) => {
    const key = style && !Array.isArray(style) ? (style as object) : null;
    const seen = key && known.get(key);
    if (seen) return seen;
    const [className, inline] = resolve([...under, style], { writingDirection: 'ltr' });
    const look = { className, style: inline };
    if (key) known.set(key, look);
    return look;
  };
}

const viewLook = remembering(base.plainView$raw);
const textLook = remembering(base.plainText$raw);
/** The looks of texts by the number of lines that they are cut to. The first, 0, is for texts that are not cut. */
const cutLooks = [textLook, remembering(base.plainText$raw, base.oneLine)];
const cutLook = (lines: number) =>
  (cutLooks[lines] ??= remembering(base.plainText$raw, base.lines, { WebkitLineClamp: lines }));

export const PlainView = ({ nativeID: id, style, ...props }: PlainViewProps) =>
  createElement('div', { ...props, id, ...viewLook(style) });

export const PlainText = ({ nativeID: id, style, numberOfLines = 0, ...props }: PlainTextProps) =>
  createElement('div', { ...props, id, dir: 'auto', ...cutLook(numberOfLines)(style) });

export const PlainSpan = ({ nativeID: id, style, ...props }: PlainTextProps) =>
  createElement('span', { ...props, id, ...textLook(style) });
