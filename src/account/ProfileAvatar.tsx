import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { ActivityIndicator, Pressable, StyleSheet, Text, View } from 'react-native';
import { useSelector } from 'react-redux';
import { device } from '../platform/device';
import { UserAvatar } from '../sharing/UserAvatar';
import type { RootState } from '../store/state';
import { useTolvoStore } from '../store/useTolvoStore';
import { confirmAvatar, removeAvatar } from '../sync/account';
import { hapticImpact } from '../ui/haptics';
import { toast } from '../ui/toast';
import { sans } from '../ui/typography';
import { useTheme } from '../ui/useTheme';
import { cleanupAvatarStaging, pickAndPrepareAvatar, uploadPreparedAvatar } from './avatarUpload';
import { logRefusal } from './profileFailure';

const ERROR_KEYS = new Map([
  ['AVATAR_NOT_UPLOADED', 'profile.avatar.errors.notUploaded'],
  ['AVATAR_INVALID_IMAGE', 'profile.avatar.errors.invalidImage'],
  ['AVATAR_TOO_LARGE', 'profile.avatar.errors.tooLarge'],
  ['FILE_TOO_LARGE', 'profile.avatar.errors.tooLarge'],
] as const);

type KnownCode = Parameters<typeof ERROR_KEYS.get>[0];

/** The user's picture, with buttons to change and to remove it. */
export function ProfileAvatar({ onError }: { onError(text: string): void }) {
  const { t } = useTranslation();
  const { dispatch } = useTolvoStore();
  const { colors } = useTheme();
  const user = useSelector((state: RootState) => state.auth.user);
  const [isBusy, setBusy] = useState(false);

  const change = async () => {
    if (isBusy) return;
    hapticImpact('light');
    onError('');
    setBusy(true);
    try {
      const prepared = await pickAndPrepareAvatar();
      if (!prepared) return;
      await uploadPreparedAvatar(prepared);
      await dispatch(confirmAvatar()).unwrap();
      hapticImpact('medium');
      toast.info(t('profile.avatar.updated'));
    } catch (failure) {
      logRefusal('[profile] avatar', failure);
      const code = (failure as { code?: KnownCode }).code;
      onError(t((code && ERROR_KEYS.get(code)) ?? 'profile.avatar.errors.generic'));
    } finally {
      setBusy(false);
      void cleanupAvatarStaging();
    }
  };

  const remove = async () => {
    setBusy(true);
    onError('');
    try {
      await dispatch(removeAvatar()).unwrap();
      hapticImpact('medium');
      toast.info(t('profile.avatar.removed'));
    } catch {
      onError(t('profile.avatar.errors.generic'));
    } finally {
      setBusy(false);
    }
  };

  const askToRemove = () => {
    hapticImpact('light');
    device().alerts.show({
      title: t('profile.avatar.removeTitle'),
      message: t('profile.avatar.removeBody'),
      buttons: [
        { text: t('common.cancel'), style: 'cancel' },
        { text: t('profile.avatar.remove'), style: 'destructive', onPress: () => void remove() },
      ],
    });
  };

  return (
    <View style={styles.block}>
      <UserAvatar
        uri={user?.avatarUrl}
        displayName={user?.displayName}
        username={user?.username}
        email={user?.email}
        size={88}
      />
      <View style={styles.ways}>
        <Pressable
          role="button"
          aria-label={t('profile.avatar.change')}
          aria-busy={isBusy}
          disabled={isBusy}
          hitSlop={8}
          onPress={() => void change()}
        >
          {isBusy ? (
            <ActivityIndicator size="small" color={colors.accentInk} />
          ) : (
            <Text style={[styles.way, { color: colors.accentInk }]}>{t('profile.avatar.change')}</Text>
          )}
        </Pressable>
        {!!user?.avatarUrl && !isBusy && (
          <Pressable role="button" hitSlop={8} onPress={askToRemove}>
            <Text style={[styles.way, { color: colors.textSecondary }]}>{t('profile.avatar.remove')}</Text>
          </Pressable>
        )}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  block: { alignItems: 'center', gap: 10, marginBottom: 4 },
  ways: { flexDirection: 'row', alignItems: 'center', gap: 20, minHeight: 20 },
  way: sans(15, '500'),
});
