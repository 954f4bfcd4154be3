import { useEffect, useMemo, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { Easing, useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated';
import { useSelector } from 'react-redux';
import { selectActionMenuDirty } from '../store/sessionSelectors';
import { CheckmarkStrokeIcon, type IconProps } from '../ui/icons';
import type { MenuSurfaceTokens } from '../ui/sessionSurfaces';
import { LiftedBlock } from './LiftedBlock';
import { MenuTile } from './MenuTile';
import type { MenuSession } from './menuSession';
import type { ActionMenuTile } from './menuTiles';
import { ReminderStrip } from './ReminderStrip';
import { SheetChevron } from './SheetChevron';
import { splitTiles } from './sheetTiles';
import { useSheetDetails } from './useSheetDetails';
import { useSheetExpansion } from './useSheetExpansion';

const ARMING = { duration: 150, easing: Easing.out(Easing.quad) };

const DoneIcon = (look: IconProps) => <CheckmarkStrokeIcon strokeWidth={2} {...look} />;

/** The tile that closes the sheet. It is highlighted once there are changes to keep. */
function DoneTile({ menu, tokens }: { menu: MenuSession; tokens: MenuSurfaceTokens }) {
  const { t } = useTranslation();
  const dirty = useSelector(selectActionMenuDirty);
  const doneArmed = useSharedValue(dirty ? 1 : 0);
  useEffect(() => doneArmed.set(withTiming(dirty ? 1 : 0, ARMING)), [dirty, doneArmed]);
  const armed = useAnimatedStyle(() => ({ opacity: doneArmed.get() }));
  const onDoneTilePress = dirty ? menu.onDonePress : menu.leave;
  const tile: ActionMenuTile = {
    key: 'done',
    label: t('actionMenu.done'),
    accessibilityLabel: t(dirty ? 'actionMenu.confirmChanges' : 'actionMenu.done'),
    glyph: (color) => <DoneIcon size={28} color={color} />,
    onPress: onDoneTilePress,
  };
  return <MenuTile tile={tile} tokens={tokens} armedStyle={armed} />;
}

export interface MenuGridProps {
  menu: MenuSession;
  tiles: readonly ActionMenuTile[];
  /** Null for an item that cannot have a reminder. */
  reminder: { date: Date; isSet: boolean } | null;
  tokens: MenuSurfaceTokens;
  /** The sheet's height while it is not pulled up. */
  seat: number;
  bottomInset: number;
  /** Called with the height of the tiles that show before the sheet is pulled up, without the room below them. */
  onTilesHeight(height: number): void;
}

/** The reminder and the actions that fit the item. Tiles that have no room here show once the sheet is pulled up. */
export function MenuGrid({ menu, tiles, reminder, tokens, seat, bottomInset, onTilesHeight }: MenuGridProps) {
  const details = useSheetDetails();
  const hasDetails = details.length > 0;
  const { seated, lifted, canExpand, gap } = useMemo(() => splitTiles(tiles, { hasDetails }), [tiles, hasDetails]);
  const paddingBottom = 16 + bottomInset;
  const expansion = useSheetExpansion({
    canExpand,
    detailCount: details.length,
    seat,
    paddingBottom,
    bottomInset,
    onTilesHeight,
  });
  const { expanded } = expansion;
  const content = useRef<View>(null);
  return (
    <View ref={content} style={[styles.content, { paddingBottom }]}>
      {/* The room at the top is measured along with the tiles, as both change with the kind of the item. */}
      <View style={{ paddingTop: reminder ? 0 : 16 }} onLayout={expansion.onSeatedLayout}>
        {reminder && (
          <ReminderStrip
            {...reminder}
            tokens={tokens}
            onToggle={menu.reminder.onReminderToggle}
            onPick={menu.reminder.onTimePicked}
            contentRef={content}
          />
        )}
        <View style={styles.grid}>
          {seated.map((tile) => (
            <MenuTile key={tile.key} tile={tile} tokens={tokens} />
          ))}
          {Array.from({ length: gap }, (_, index) => (
            <View key={`gap${index}`} style={styles.gap} />
          ))}
          <DoneTile menu={menu} tokens={tokens} />
        </View>
      </View>
      {canExpand && (
        <LiftedBlock
          tiles={lifted}
          details={details.slice(0, expansion.detailsShown)}
          tokens={tokens}
          expanded={expanded}
          onTilesLayout={expansion.onLiftedLayout}
        />
      )}
      {canExpand && (
        <SheetChevron fits={expansion.chevronShows} expanded={expanded} seat={seat} bottomInset={bottomInset} />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  content: { width: '100%', paddingHorizontal: 20 },
  grid: { flexDirection: 'row', flexWrap: 'wrap', marginHorizontal: -3, marginTop: 9 },
  gap: { width: '25%' },
});
