import { Component, type ReactNode, useDeferredValue, useEffect, useMemo, useReducer, useState } from 'react';
import { StyleSheet } from 'react-native';
import Animated from 'react-native-reanimated';
import { useSelector } from 'react-redux';
import { whenStill } from '../lib/idle';
import { hasReminder } from '../notifications/reminderDates';
import { getState } from '../store/access';
import { editKindOf } from '../store/sessionSelectors';
import { selectIsViewerForItem } from '../store/sharingRights';
import { onSheetBodyRelease, sheetBodyHeld } from '../store/sheetBodyHold';
import type { RootState } from '../store/state';
import { PANE, useLayer } from '../ui/layer';
import { menuSurfaceTokens, useSessionListColor } from '../ui/sessionSurfaces';
import { MenuGrid, type MenuGridProps } from './MenuGrid';
import { MenuPane } from './MenuPanes';
import { type MenuSession, useMenuSession, useReminderDate } from './menuSession';
import { useMenuTiles } from './useMenuTiles';
import { usePaneSlide } from './usePaneSlide';

const IDLE_WAIT_MS = 3000;

/** Becomes true at the first idle moment after the app's start. */
function useIdleOnce(): boolean {
  const [idle, setIdle] = useState(false);
  useEffect(() => whenStill(() => setIdle(true), { within: IDLE_WAIT_MS }), []);
  return idle;
}

/** Does not render its children again while `held` is true. */
class Still extends Component<{ held: boolean; children: ReactNode }> {
  override shouldComponentUpdate({ held }: { held: boolean }): boolean {
    return !held;
  }
  override render(): ReactNode {
    return this.props.children;
  }
}

/** Makes the back button and Escape lead from a pane to the grid, and from the grid to the keyboard. */
function useBackOut(menu: MenuSession, open: boolean, showsPane: boolean): void {
  useLayer(open, menu.leave);
  useLayer(open && showsPane, () => {
    if (getState().nonPersistent.actionMenuPane === 'reminder') menu.reminder.onPaneBack();
    else menu.openPane('actions');
  });
}

interface MenuBodyProps extends Pick<MenuGridProps, 'onTilesHeight'> {
  /** The sheet's height while it is not pulled up. */
  seat: number;
  bottomInset: number;
}

/** The content of the sheet: the grid of actions, and the pane that slides over it. */
export function MenuBody({ seat, bottomInset, onTilesHeight }: MenuBodyProps) {
  'use no memo';
  const menu = useMenuSession();
  const { open, pushedPane, isLeaving, gridStyle, paneStyle } = usePaneSlide();
  useBackOut(menu, open, !!pushedPane && !isLeaving);

  const tiles = useMenuTiles(menu);
  // Renders the grid only after the app's first paint, unless the sheet is already open.
  const hasGrid = useDeferredValue(true, open);
  const isIdle = useIdleOnce();
  const showsReminder = useSelector((state: RootState) => {
    const item = state.nonPersistent.tempTask;
    return (isIdle || !!item.id) && editKindOf(item) === 'task' && !selectIsViewerForItem(state, item);
  });
  const isSet = useSelector((state: RootState) => hasReminder(state.nonPersistent.tempTask));
  const date = useReminderDate(menu);
  const panel = useSessionListColor();
  const tokens = useMemo(() => menuSurfaceTokens(panel), [panel]);

  const [, drawAgain] = useReducer((count: number) => count + 1, 0);
  useEffect(() => onSheetBodyRelease(drawAgain), []);

  const look = { menu, tokens, bottomInset };
  return (
    <>
      <Animated.View style={[styles.grid, gridStyle]} aria-hidden={!open || (!!pushedPane && !isLeaving)}>
        {/* A closed sheet that still moves with the keyboard must not change its content on the way. */}
        <Still held={!open && sheetBodyHeld()}>
          {hasGrid && (
            <MenuGrid
              {...look}
              seat={seat}
              tiles={tiles}
              reminder={showsReminder ? { date, isSet } : null}
              onTilesHeight={onTilesHeight}
            />
          )}
        </Still>
      </Animated.View>
      {pushedPane && (
        <Animated.View
          {...PANE}
          key={pushedPane}
          style={[StyleSheet.absoluteFill, styles.pane, { backgroundColor: tokens.panel }, paneStyle]}
          pointerEvents={isLeaving ? 'none' : 'auto'}
          aria-hidden={!open || isLeaving}
        >
          <MenuPane {...look} pane={pushedPane} />
        </Animated.View>
      )}
    </>
  );
}

const styles = StyleSheet.create({
  grid: { width: '100%' },
  pane: { alignItems: 'center' },
});
