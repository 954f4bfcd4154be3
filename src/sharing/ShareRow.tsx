import { type NavigationProp, useNavigation } from '@react-navigation/native';
import type { ReactNode } from 'react';
import { Pressable, StyleSheet } from 'react-native';
import type { RootRoutes } from '../app/routes';
import { hapticImpact } from '../ui/haptics';
import { ChevronIcon } from '../ui/icons';
import { useTheme } from '../ui/useTheme';
import { FaceLines } from './FaceLines';
import type { ResourceType } from './records';

interface ShareRowProps {
  share: { resourceType: ResourceType; resourceId: string };
  face: ReactNode;
  title: string;
  detail: string;
}

/** One share in an overview. A press opens the page that manages it. */
export function ShareRow({ share: { resourceType, resourceId }, ...lines }: ShareRowProps) {
  const navigation = useNavigation<NavigationProp<RootRoutes>>();
  const { colors } = useTheme();
  return (
    <Pressable
      role="button"
      onPress={() => {
        hapticImpact('light');
        navigation.navigate('ManageShare', { resourceType, resourceId });
      }}
      style={({ pressed }) => [styles.row, pressed && { backgroundColor: colors.highlight }]}
    >
      <FaceLines {...lines}>
        <ChevronIcon color={colors.textDim} />
      </FaceLines>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  row: { paddingHorizontal: 14, paddingVertical: 10 },
});
