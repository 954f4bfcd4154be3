import { type ReactNode, useRef, useState } from 'react';
import {
  ActivityIndicator,
  Pressable,
  ScrollView,
  StyleSheet,
  Text,
  TextInput,
  type TextInputProps,
  View,
} from 'react-native';
import Animated, { FadeIn, FadeOut, LinearTransition } from 'react-native-reanimated';
import { useSelector } from 'react-redux';
import type { RootState } from '../store/state';
import { withAlpha } from '../ui/colors';
import { hapticImpact } from '../ui/haptics';
import { useTheme } from '../ui/theme';
import { FONTS, MAX_FONT_MULTIPLIER, sans, userText } from '../ui/typography';
import { useSheetKeyboard } from '../ui/useSheetKeyboard';

// What the sign-in and the sign-up screen are made of.

const SLIDE = LinearTransition.duration(220);
const FIELD_HEIGHT = 50;
const PADDING = 24;
/** The edge shows the focus. */
const NO_OUTLINE = { outlineStyle: 'solid', outlineWidth: 0 } as const;

interface FormPageProps {
  title: string;
  subtitle: string;
  /** Room that stays free between the focused field and the keyboard, for what follows the field. */
  bottomOffset: number;
  children: ReactNode;
}

export function FormPage({ title, subtitle, bottomOffset, children }: FormPageProps) {
  const { colors } = useTheme();
  const error = useSelector((state: RootState) => state.auth.error);
  const scroller = useRef<ScrollView>(null);
  const scrollY = useRef(0);
  const { covered } = useSheetKeyboard(scroller, scrollY, bottomOffset);
  return (
    <ScrollView
      ref={scroller}
      onScroll={({ nativeEvent }) => {
        scrollY.current = nativeEvent.contentOffset.y;
      }}
      scrollEventThrottle={16}
      style={{ backgroundColor: colors.background }}
      contentContainerStyle={[styles.content, { paddingBottom: Math.max(PADDING, covered) }]}
      keyboardShouldPersistTaps="handled"
    >
      <Animated.View style={styles.column} layout={SLIDE}>
        <Text style={[styles.title, { color: colors.text }]} role="heading" maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}>
          {title}
        </Text>
        <Text style={[styles.subtitle, { color: colors.textDim }]}>{subtitle}</Text>
        {!!error && (
          <Animated.View
            entering={FadeIn.duration(180)}
            exiting={FadeOut.duration(140)}
            style={[styles.error, { backgroundColor: withAlpha(colors.red, 0x15 / 255) }]}
            role="alert"
          >
            <Text style={[styles.errorText, { color: colors.red }]}>{error}</Text>
          </Animated.View>
        )}
        {children}
      </Animated.View>
    </ScrollView>
  );
}

interface FormFieldProps extends Omit<TextInputProps, 'style'> {
  /** Stands fixed at the field's left edge. */
  prefix?: string;
  invalid?: boolean;
}

export function FormField({ prefix, invalid = false, ...input }: FormFieldProps) {
  const { colors } = useTheme();
  const isLoading = useSelector((state: RootState) => state.auth.isLoading);
  const [isFocused, setFocused] = useState(false);
  const edge = invalid ? colors.red : isFocused ? colors.accent : colors.border;
  return (
    <View>
      <TextInput
        {...input}
        // The older name of the same wish is all that a page knows.
        blurOnSubmit={input.submitBehavior !== 'submit'}
        aria-label={input.placeholder}
        aria-invalid={invalid}
        readOnly={isLoading}
        placeholderTextColor={colors.textHint}
        selectionColor={colors.accent}
        cursorColor={colors.accent}
        maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}
        onFocus={() => setFocused(true)}
        onBlur={() => setFocused(false)}
        style={[
          styles.field,
          { color: colors.text, backgroundColor: colors.surface, borderColor: edge },
          !!prefix && styles.afterPrefix,
        ]}
      />
      {!!prefix && (
        <Text style={[styles.prefix, { color: colors.textHint }]} aria-hidden>
          {prefix}
        </Text>
      )}
    </View>
  );
}

export function EmailField(props: Pick<TextInputProps, 'value' | 'onChangeText'>) {
  return (
    <FormField
      {...props}
      placeholder="Email"
      autoCapitalize="none"
      autoCorrect={false}
      keyboardType="email-address"
      autoComplete="email"
      enterKeyHint="next"
      submitBehavior="submit"
    />
  );
}

interface FormButtonProps {
  label: string;
  icon?: ReactNode;
  primary?: boolean;
  onPress(): void;
}

export function FormButton({ label, icon, primary = false, onPress }: FormButtonProps) {
  const { colors } = useTheme();
  const isLoading = useSelector((state: RootState) => state.auth.isLoading);
  const look = primary ? { backgroundColor: colors.accent } : { borderWidth: 1, borderColor: colors.border };
  return (
    <Pressable
      onPress={onPress}
      disabled={isLoading}
      role="button"
      aria-label={label}
      aria-busy={primary && isLoading}
      style={({ pressed }) => [styles.button, look, (pressed || (isLoading && !primary)) && styles.pressed]}
    >
      {primary && isLoading ? (
        <ActivityIndicator color={colors.onAccent} />
      ) : (
        <>
          {icon}
          <Text style={[styles.buttonText, { color: primary ? colors.onAccent : colors.text }]}>{label}</Text>
        </>
      )}
    </Pressable>
  );
}

export function FormLink({ label, onPress }: { label: string; onPress(): void }) {
  const { colors } = useTheme();
  const isLoading = useSelector((state: RootState) => state.auth.isLoading);
  const press = () => {
    hapticImpact('light');
    onPress();
  };
  return (
    <Pressable onPress={press} disabled={isLoading} role="link" hitSlop={8} style={styles.link}>
      <Text style={[styles.linkText, { color: colors.accentInk }, isLoading && styles.pressed]}>{label}</Text>
    </Pressable>
  );
}

export function FormNote({ text }: { text: string }) {
  const { colors } = useTheme();
  return <Text style={[styles.note, { color: colors.textMute }]}>{text}</Text>;
}

const styles = StyleSheet.create({
  content: { flexGrow: 1, justifyContent: 'center', padding: PADDING },
  column: { width: '100%', maxWidth: 440, alignSelf: 'center', gap: 12 },
  title: { fontFamily: FONTS.display, fontSize: 34, textAlign: 'center' },
  subtitle: { ...sans(15), textAlign: 'center', marginBottom: 16 },
  error: { borderRadius: 12, paddingHorizontal: 14, paddingVertical: 12 },
  errorText: sans(14, '500'),
  field: {
    ...userText(16),
    height: FIELD_HEIGHT,
    borderRadius: 12,
    borderWidth: 1,
    paddingHorizontal: 16,
    ...NO_OUTLINE,
  },
  afterPrefix: { paddingLeft: 30 },
  prefix: { ...userText(16), position: 'absolute', left: 16, top: 0, lineHeight: FIELD_HEIGHT, pointerEvents: 'none' },
  button: {
    height: FIELD_HEIGHT,
    borderRadius: 12,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 10,
  },
  buttonText: sans(16, '600'),
  pressed: { opacity: 0.6 },
  link: { alignSelf: 'center', paddingVertical: 8 },
  linkText: sans(15, '500'),
  note: { ...sans(12), textAlign: 'center' },
});
