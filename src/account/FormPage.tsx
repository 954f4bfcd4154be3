import { useState } from 'react';
import { Pressable, StyleSheet, Text, type TextInputProps } from 'react-native';
import { useSelector } from 'react-redux';
import type { RootState } from '../store/state';
import { FormError, FormField, KeyboardAvoidingScreen, type KeyboardAvoidingScreenProps } from '../ui/formParts';
import { hapticImpact } from '../ui/haptics';
import { FONTS, MAX_FONT_MULTIPLIER, sans } from '../ui/typography';
import { useTheme } from '../ui/useTheme';

// Components shared by the sign-in and sign-up forms. Those that all forms use are in `ui/formParts`.

interface FormPageProps extends Pick<KeyboardAvoidingScreenProps, 'bottomOffset' | 'children'> {
  title: string;
  subtitle: string;
}

export function FormPage({ title, subtitle, bottomOffset, children }: FormPageProps) {
  const { colors } = useTheme();
  const { error, isLoading } = useSelector((state: RootState) => state.auth);
  // Counts the attempts, so that the same error after another attempt is shown and read out again.
  const [attempt, setAttempt] = useState({ isLoading, count: 0 });
  if (attempt.isLoading !== isLoading) setAttempt({ isLoading, count: attempt.count + (isLoading ? 0 : 1) });
  return (
    <KeyboardAvoidingScreen bottomOffset={bottomOffset} centred>
      <Text
        style={[styles.title, { color: colors.text }]}
        role="heading"
        aria-level={1}
        maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}
      >
        {title}
      </Text>
      <Text style={[styles.subtitle, { color: colors.textDim }]}>{subtitle}</Text>
      <FormError key={attempt.count} text={error} />
      {children}
    </KeyboardAvoidingScreen>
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
  title: { fontFamily: FONTS.display, fontSize: 34, textAlign: 'center' },
  subtitle: { ...sans(15), textAlign: 'center', marginBottom: 16 },
  link: { alignSelf: 'center', paddingVertical: 8 },
  linkText: sans(15, '500'),
  pressed: { opacity: 0.6 },
  note: { ...sans(12), textAlign: 'center' },
});
