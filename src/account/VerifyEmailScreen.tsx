import { type ReactNode, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import Animated, { useAnimatedStyle, useSharedValue, withSequence, withTiming } from 'react-native-reanimated';
import { useSelector } from 'react-redux';
import { device } from '../platform/device';
import type { RootState } from '../store/state';
import { useTolvoStore } from '../store/useTolvoStore';
import { fetchAccount } from '../sync/account';
import { resendVerificationEmail } from '../sync/accountApi';
import { statusOf } from '../sync/apiError';
import { hapticImpact, hapticNotification } from '../ui/haptics';
import { FONTS, MAX_FONT_MULTIPLIER, sans } from '../ui/typography';
import { useReduceMotion } from '../ui/useReduceMotion';
import { useTheme } from '../ui/useTheme';
import { bodyAround, resendFailureKey } from './emailVerificationTexts';
import { watchForEmailVerified } from './emailVerificationWatch';
import { PressButton } from './PressButton';
import { signOutOfUnverifiedAccount, useIsSigningOut } from './signOutFlow';

const SHAKE_OFFSETS = [-6, 5, -4, 3, -2, 0];
const SHAKE_STEP_MS = 50;

/** The status line under the buttons. This text shakes when something went wrong. */
function useStatus() {
  const reduceMotion = useReduceMotion();
  const shakeX = useSharedValue(0);
  const [status, setStatus] = useState('');
  const show = (text: string) => {
    setStatus(text);
    if (text) device().accessibility.announce(text);
  };
  const showFailure = (text: string, haptic: 'warning' | 'error') => {
    show(text);
    hapticNotification(haptic);
    if (reduceMotion) return;
    shakeX.set(withSequence(...SHAKE_OFFSETS.map((offset) => withTiming(offset, { duration: SHAKE_STEP_MS }))));
  };
  return { status, shakeX, show, showFailure };
}

/** The only screen that the user sees until the email address is confirmed. `useEmailGateKeeper` then closes it. */
export function VerifyEmailScreen() {
  const { dispatch } = useTolvoStore();
  const { t } = useTranslation();
  const { colors } = useTheme();
  const email = useSelector((state: RootState) => state.auth.user?.email) ?? '';
  const { status, shakeX, show, showFailure } = useStatus();
  const [resendState, setResendState] = useState<'idle' | 'sending' | 'sent'>('idle');
  const [isChecking, setChecking] = useState(false);
  const [isAsking, setAsking] = useState(false);
  const isLeaving = useIsSigningOut() || isAsking;
  const running = useRef({ check: false, resend: false, leave: false });
  const isShown = useRef(false);

  const check = async (loud: boolean) => {
    if (running.current.check) return;
    running.current.check = true;
    if (loud) setChecking(true);
    const fail = (text: string, haptic: 'warning' | 'error') => {
      if (loud && isShown.current) showFailure(text, haptic);
    };
    try {
      const user = await dispatch(fetchAccount()).unwrap();
      if (user.emailVerificationRequired) fail(t('auth.verifyEmail.notYet'), 'warning');
    } catch {
      fail(t('auth.verifyEmail.checkFailed'), 'error');
    }
    running.current.check = false;
    if (loud && isShown.current) setChecking(false);
  };

  const resend = async () => {
    hapticImpact('medium');
    if (running.current.resend) return;
    running.current.resend = true;
    setResendState('sending');
    try {
      const { sent } = await resendVerificationEmail();
      if (!isShown.current) return;
      setResendState(sent === true ? 'sent' : 'idle');
      if (sent === true) {
        show(t('auth.verifyEmail.sent'));
        hapticNotification('success');
      } else {
        // No email is sent if the address is already confirmed. In that case, fetching the account closes this screen.
        void check(false);
      }
    } catch (error) {
      if (!isShown.current) return;
      setResendState('idle');
      showFailure(t(resendFailureKey(error)), statusOf(error) === 429 ? 'warning' : 'error');
    } finally {
      running.current.resend = false;
    }
  };

  const leave = async () => {
    hapticImpact('light');
    if (running.current.leave) return;
    running.current.leave = true;
    setAsking(true);
    await signOutOfUnverifiedAccount(dispatch, email).catch((error) =>
      console.warn('[verifyEmail] could not leave the account', error),
    );
    running.current.leave = false;
    if (isShown.current) setAsking(false);
  };

  const checkByHand = () => {
    hapticImpact('light');
    void check(true);
  };

  const latestCheck = useRef(check);
  useEffect(() => {
    latestCheck.current = check;
  });
  useEffect(() => {
    isShown.current = true;
    const checkSilently = () => void latestCheck.current(false);
    checkSilently();
    const stopWatch = watchForEmailVerified(checkSilently);
    return () => {
      isShown.current = false;
      stopWatch();
    };
  }, []);

  const shaken = useAnimatedStyle(() => ({ transform: [{ translateX: shakeX.get() }] }));
  const { before, after } = bodyAround(t);
  const resendLabel = { idle: 'resend', sending: 'sending', sent: 'sendAgain' } as const;
  const label = (text: string, color: string): ReactNode => <Text style={[styles.label, { color }]}>{text}</Text>;
  return (
    <ScrollView style={{ backgroundColor: colors.background }} contentContainerStyle={styles.content}>
      <View style={styles.column}>
        <Text
          style={[styles.title, { color: colors.text }]}
          role="heading"
          aria-level={1}
          maxFontSizeMultiplier={MAX_FONT_MULTIPLIER}
        >
          {t('auth.verifyEmail.title')}
        </Text>
        <Text style={[styles.body, { color: colors.textDim }]}>
          {before}
          <Text style={[styles.email, { color: colors.text }]}>{email}</Text>
          {after}
        </Text>
        <PressButton
          confirm
          onPress={() => void resend()}
          busy={resendState === 'sending'}
          style={[styles.button, { backgroundColor: colors.accent }]}
        >
          {label(t(`auth.verifyEmail.${resendLabel[resendState]}`), colors.onAccent)}
        </PressButton>
        <PressButton
          onPress={() => void leave()}
          busy={isLeaving}
          style={[styles.button, styles.outlined, { borderColor: colors.border }]}
        >
          {label(t(isLeaving ? 'auth.verifyEmail.signingOut' : 'auth.verifyEmail.different'), colors.text)}
        </PressButton>
        <Animated.View style={[styles.status, shaken]}>
          <Text style={[styles.statusText, { color: colors.textDim }]}>{status}</Text>
        </Animated.View>
        <PressButton onPress={checkByHand} busy={isChecking} style={styles.link}>
          {label(isChecking ? t('auth.verifyEmail.checking') : `${t('auth.verifyEmail.check')} →`, colors.accentInk)}
        </PressButton>
      </View>
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  content: { flexGrow: 1, justifyContent: 'center', padding: 24 },
  column: { width: '100%', maxWidth: 440, alignSelf: 'center', gap: 12 },
  title: { fontFamily: FONTS.display, fontSize: 34, textAlign: 'center' },
  body: { ...sans(16), lineHeight: 23, textAlign: 'center', marginBottom: 16 },
  email: sans(16, '600'),
  button: { height: 50, borderRadius: 12, alignItems: 'center', justifyContent: 'center' },
  outlined: { borderWidth: StyleSheet.hairlineWidth },
  label: sans(16, '600'),
  status: { minHeight: 40, justifyContent: 'center' },
  statusText: { ...sans(14), textAlign: 'center' },
  link: { height: 44, alignItems: 'center', justifyContent: 'center' },
});
