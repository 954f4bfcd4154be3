import { type RefObject, useCallback, useEffect, useImperativeHandle, useLayoutEffect, useRef, useState } from 'react';
import { Text, useWindowDimensions, View } from 'react-native';
import { type SharedValue, useAnimatedReaction } from 'react-native-reanimated';
import { MAX_ROW_TEXT } from '../db/fieldForms';
import i18n from '../i18n/i18n';
import type { ComposerFieldCommands } from '../platform/composerField';
import { device } from '../platform/device';
import { toast } from '../ui/toast';
import { userText } from '../ui/typography';
import { FieldKeyboardProbe } from './FieldKeyboardProbe';
import { composerFieldAvailable } from './fieldContract';
import {
  FIELD_FONT_SIZE,
  FIELD_FRAME_HEIGHT,
  FIELD_LINE_HEIGHT,
  FIELD_MAX_LINES,
  FIELD_PADDING_VERTICAL,
  fieldFontScale,
} from './fieldMetrics';
import { holdFieldNode } from './fieldNodes';
import { noteFieldHand, useFieldProbe } from './fieldProbe';
import { nextRevision, rangeEdit } from './fieldRevision';
import { focusedInputs } from './focusedInputs';
import { PILL_FLAP, type PillPlace } from './pillDress';
import type { ComposerFieldHandle } from './sessionField';

const BEHIND_NOTICE = 'The installed app is older than its logic; rebuild it to type here.';

/** "submit" keeps the focus in the field after the return key. */
export type SubmitBehavior = 'submit' | 'blurAndSubmit';

export interface FieldInks {
  ink: string;
  placeholderInk: string;
}

export interface ComposerFieldProps {
  fieldRef: RefObject<ComposerFieldHandle | null>;
  /** Kept equal to the field's text. */
  textRef: { current: string };
  pill: PillPlace;
  /** Reports the tag that names the field in keyboard events. On unmount, `tag` is 0 and `previous` the old tag. */
  onTag(tag: number, previous: number): void;
  onFocus(): void;
  onBlur(text: string): void;
  onChangeText(text: string): void;
  onSelectionChange(start: number, end: number): void;
  onSubmit(text: string): void;
  onPasteMedia(event: { suppressedText: string }): void;
  onSize(height: number, lines: number, fitsInline: boolean): void;
  submitBehavior: SubmitBehavior;
  sizeSV: SharedValue<number>;
  /** 1 while the text does not fit beside the controls, which then get a row of their own. */
  rowSV: SharedValue<number>;
  /** 1 while the field shows only one line of its text. */
  restSV: SharedValue<number>;
  /** Overrides `ink` and `placeholderInk` from the UI thread, without a render. */
  inks?: SharedValue<FieldInks | null>;
  ink: string;
  placeholderInk: string;
  caretInk: string;
  placeholder: string;
  placeholderRoll: number;
  placeholderStay: number;
  capitalize: 'sentences' | 'characters';
  editable: boolean;
  acceptsMedia: boolean;
  inlineWidth: number;
  reduceMotion: boolean;
  right: number;
  nativeID: string;
  accessibilityLabel?: string;
  onLockedPress?(): void;
}

function NativeComposerField({ isProbed, ...props }: ComposerFieldProps & { isProbed: boolean }) {
  const { fieldRef, textRef, pill, onTag, submitBehavior, sizeSV, rowSV, restSV, inks } = props;
  const { View: Field } = device().composerField!;
  const view = useRef<ComposerFieldCommands>(null);
  const focused = useRef(false);
  const tagNow = () => view.current?.tag ?? 0;
  const { fontScale } = useWindowDimensions();
  const [seed] = useState(() => JSON.stringify({ t: '', r: nextRevision() }));

  useImperativeHandle(fieldRef, (): ComposerFieldHandle => {
    const write = (text: string, caret = -1) => {
      textRef.current = text;
      view.current?.write(text, nextRevision(), caret, caret);
    };
    return {
      focus: () => view.current?.focus(),
      blur: () => view.current?.blur(),
      isFocused: () => focused.current,
      present: ({ text, ink, capitalize = 'sentences', focus = false }) => {
        textRef.current = text;
        if (view.current) noteFieldHand('present', { pill, length: text.length, focus });
        view.current?.present(text, nextRevision(), ink ?? null, capitalize, focus);
      },
      write: (text, options) => write(text, options?.caret),
      clear: () => write(''),
      edit: (text, caret = -1) => {
        const { start, end, text: inserted } = rangeEdit(textRef.current, text);
        textRef.current = text;
        view.current?.replaceRange(start, end, inserted, caret, nextRevision());
      },
      recoverSuppressedPaste: () => view.current?.recoverSuppressedPaste(),
    };
  }, [textRef, pill]);

  useLayoutEffect(() => {
    const field = view.current;
    const tag = field?.tag ?? 0;
    textRef.current = '';
    focusedInputs.register(field);
    const release = holdFieldNode(pill, view);
    onTag(tag, 0);
    noteFieldHand('mount', { pill });
    return () => {
      release();
      focusedInputs.unregister(field);
      onTag(0, tag);
      noteFieldHand('unmount', { pill });
    };
  }, [pill, textRef, onTag]);

  const { editable } = props;
  const lastEditable = useRef(editable);
  useEffect(() => {
    if (lastEditable.current === editable) return;
    lastEditable.current = editable;
    noteFieldHand('editable', { pill, editable });
  }, [editable, pill]);

  useAnimatedReaction(
    () => restSV.get() === 1,
    (resting, before) => {
      if (resting !== before) view.current?.setRestLine(resting);
    },
  );
  useAnimatedReaction(
    () => inks?.get() ?? null,
    (now, before) => {
      if (now && (now.ink !== before?.ink || now.placeholderInk !== before?.placeholderInk))
        view.current?.setInks(now.ink, now.placeholderInk);
    },
  );

  return (
    <Field
      ref={view}
      seed={seed}
      ink={props.ink}
      placeholderInk={props.placeholderInk}
      caretInk={props.caretInk}
      placeholder={props.placeholder}
      placeholderRoll={props.placeholderRoll}
      placeholderStay={props.placeholderStay}
      capitalize={props.capitalize}
      editable={props.editable}
      acceptsMedia={props.acceptsMedia}
      maxLines={FIELD_MAX_LINES}
      inlineWidth={props.inlineWidth}
      fontScale={fieldFontScale(fontScale)}
      reduceMotion={props.reduceMotion}
      probe={isProbed}
      right={props.right}
      height={FIELD_FRAME_HEIGHT}
      nativeID={props.nativeID}
      accessibilityLabel={props.accessibilityLabel}
      onFieldChange={({ text, start, end }) => {
        if (text.length === MAX_ROW_TEXT && textRef.current.length < MAX_ROW_TEXT)
          toast.info(i18n.t('composer.textFull', { limit: MAX_ROW_TEXT.toLocaleString(i18n.language) }));
        textRef.current = text;
        noteFieldHand('change', { pill, text, start, end });
        props.onChangeText(text);
      }}
      onFieldSelection={({ start, end }) => props.onSelectionChange(start, end)}
      onFieldSize={({ height, lines, fitsInline }) => {
        sizeSV.set(height);
        rowSV.set(fitsInline ? 0 : 1);
        noteFieldHand('size', { pill, height, lines, fitsInline });
        props.onSize(height, lines, fitsInline);
      }}
      onFieldFocus={() => {
        focused.current = true;
        focusedInputs.focused(view.current);
        noteFieldHand('focus', { pill, tag: tagNow() });
        props.onFocus();
      }}
      onFieldBlur={({ text }) => {
        focused.current = false;
        focusedInputs.blurred(view.current);
        noteFieldHand('blur', { pill, text, tag: tagNow() });
        props.onBlur(text);
      }}
      onFieldSubmit={({ text }) => {
        noteFieldHand('submit', { pill, text });
        props.onSubmit(text);
        if (submitBehavior !== 'submit') view.current?.blur();
      }}
      onFieldPasteMedia={({ itemCount, suppressedText }) => {
        noteFieldHand('pasteMedia', { pill, itemCount, suppressedText });
        props.onPasteMedia({ suppressedText });
      }}
    />
  );
}

/** Shared by the fields for new tasks and for edits, so that the warning is logged only once. */
let hasWarned = false;

/** Shown in place of the text field when the installed app lacks the native one or has an older version of it. */
function BehindField({ fieldRef, textRef, placeholderInk, onLockedPress }: ComposerFieldProps) {
  useLayoutEffect(() => {
    textRef.current = '';
    if (!hasWarned) console.warn('[ComposerField]', BEHIND_NOTICE);
    hasWarned = true;
  }, [textRef]);
  const keep = useCallback(
    (text: string) => {
      textRef.current = text;
    },
    [textRef],
  );
  useImperativeHandle(
    fieldRef,
    (): ComposerFieldHandle => ({
      focus: () => {},
      blur: () => {},
      isFocused: () => false,
      present: ({ text }) => keep(text),
      write: keep,
      clear: () => keep(''),
      edit: keep,
      recoverSuppressedPaste: () => {},
    }),
    [keep],
  );
  const type = userText(FIELD_FONT_SIZE, {}, { lineHeight: FIELD_LINE_HEIGHT, color: placeholderInk });
  return (
    <View style={{ position: 'absolute', top: 0, left: 0, paddingTop: FIELD_PADDING_VERTICAL }}>
      <Text numberOfLines={1} style={type} onPress={onLockedPress}>
        {BEHIND_NOTICE}
      </Text>
    </View>
  );
}

const fieldFor = (available: boolean) => (available ? NativeComposerField : BehindField);

export function ComposerField(props: ComposerFieldProps) {
  const isProbed = useFieldProbe();
  const [Field] = useState(() => fieldFor(composerFieldAvailable()));
  return (
    <>
      <Field {...props} isProbed={isProbed} />
      {isProbed && props.pill !== PILL_FLAP && <FieldKeyboardProbe />}
    </>
  );
}
