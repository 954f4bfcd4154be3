import { StackActions, useNavigation } from '@react-navigation/native';
import { useState } from 'react';
import { StyleSheet, TextInput, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { FormButton, KeyboardAvoidingScreen, NO_OUTLINE } from '../ui/formParts';
import { hapticImpact } from '../ui/haptics';
import { MAX_FONT_MULTIPLIER, mono } from '../ui/typography';
import { useTheme } from '../ui/useTheme';
import { FormLink } from './FormPage';
import { LinkWords } from './LinkWords';
import { editLinkCode, isWholeLinkCode } from './linkCodes';

/** Where the user types a link code that cannot be scanned. */
export function DeviceLinkManualEntryScreen() {
  const navigation = useNavigation();
  const { colors } = useTheme();
  const { top } = useSafeAreaInsets();
  const [code, setCode] = useState('');
  const isWhole = isWholeLinkCode(code);

  const proceed = () => {
    if (!isWhole) return;
    hapticImpact('light');
    navigation.dispatch(StackActions.replace('DeviceLink', { linkCode: code }));
  };
  return (
    <KeyboardAvoidingScreen bottomOffset={90}>
      <View style={[styles.words, { paddingTop: top }]}>
        <LinkWords title="Enter link code" text="Type the 8-character code shown on your other device." />
      </View>
      <TextInput
        aria-label="Link code"
        placeholder="XXXX-XXXX"
        placeholderTextColor={colors.textHint}
        value={code}
        onChangeText={(text) => setCode(editLinkCode(code, text))}
        onSubmitEditing={proceed}
        submitBehavior="submit"
        autoFocus
        autoCapitalize="characters"
        autoCorrect={false}
        autoComplete="off"
        spellCheck={false}
        keyboardType="visible-password"
        enterKeyHint="go"
        cursorColor={colors.accent}
        maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}
        style={[styles.field, { color: colors.text, backgroundColor: colors.surface, borderColor: colors.border }]}
      />
      <FormButton primary busy={false} label="Continue" disabled={!isWhole} onPress={proceed} />
      <FormLink label="Cancel" onPress={() => navigation.goBack()} />
    </KeyboardAvoidingScreen>
  );
}

const styles = StyleSheet.create({
  words: { gap: 12 },
  field: {
    ...mono(22, '600'),
    height: 56,
    borderRadius: 12,
    borderWidth: 1,
    paddingHorizontal: 16,
    textAlign: 'center',
    letterSpacing: 2,
    ...NO_OUTLINE,
  },
});
