import { useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { resolveAvatarUri } from '../attachments/avatarCache';
import { PersonIcon } from '../ui/icons';
import { Picture } from '../ui/Picture';
import { sans } from '../ui/typography';
import { useTheme } from '../ui/useTheme';
import { initialOf } from './people';

const INK = '#FFFFFF';

export interface UserAvatarProps {
  /** The person's `avatarUrl`. */
  uri?: string | null;
  displayName?: string | null;
  username?: string | null;
  email?: string | null;
  size?: number;
  /** The background of the initial or the icon; the theme's red by default. */
  color?: string;
}

/** The picture that can be drawn for an avatar, or null while there is none. */
function useAvatarPicture(uri: string | null | undefined): string | null {
  const [resolved, setResolved] = useState<{ of: string; picture: string } | null>(null);
  useEffect(() => {
    let isCurrent = true;
    setResolved(null);
    if (uri)
      resolveAvatarUri(uri).then(
        (picture) => {
          if (isCurrent && picture) setResolved({ of: uri, picture });
        },
        // Without a picture, the person's initial is shown.
        () => {},
      );
    return () => {
      isCurrent = false;
    };
  }, [uri]);
  return resolved && resolved.of === uri ? resolved.picture : null;
}

/** A person's picture in a circle; without one the initial of the name, and without a name an icon. */
export function UserAvatar({ uri, displayName, username, email, size = 32, color }: UserAvatarProps) {
  const { colors } = useTheme();
  const picture = useAvatarPicture(uri);
  const [failed, setFailed] = useState<string | null>(null);
  const disc = { width: size, height: size, borderRadius: size / 2 };
  if (picture && picture !== failed)
    return (
      <View style={[styles.disc, disc]}>
        <Picture uri={picture} style={disc} resizeMode="cover" onError={() => setFailed(picture)} />
      </View>
    );

  const initial = initialOf({ displayName, username, email });
  return (
    <View style={[styles.disc, disc, { backgroundColor: color ?? colors.red }]}>
      {initial ? (
        <Text allowFontScaling={false} style={[sans(Math.round(size * 0.42), '600'), styles.initial]}>
          {initial}
        </Text>
      ) : (
        <PersonIcon size={Math.round(size * 0.55)} color={INK} />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  disc: { alignItems: 'center', justifyContent: 'center', overflow: 'hidden' },
  initial: { color: INK },
});
