import { weakMapMemoize } from '@reduxjs/toolkit';
import { useLayoutEffect, useState } from 'react';
import { StyleSheet, View, type ViewProps } from 'react-native';
import { makeMutable, type SharedValue, useAnimatedReaction } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { useSelector } from 'react-redux';
import type { List } from '../db/records';
import { getState } from '../store/access';
import { selectFallbackList } from '../store/listsSlice';
import {
  draftListIdFor,
  editSessionFieldsFor,
  listColorFor,
  makePillColorSelector,
  makeSessionColorSelector,
  pillColorFor,
  restingWashColorFor,
  type SessionRow,
  surfaceListIdFor,
} from '../store/sessionSelectors';
import type { SessionState } from '../store/sessionSlice';
import type { RootState } from '../store/state';
import { contrastRatio, flattenOver, INK_DARK, INK_LIGHT, onColorFor, parseHexColor, withAlpha } from './colorContrast';
import { PALETTE } from './colorThemes';
import { composerMenuVisibleSV } from './sessionMotion';
import { GRABBER_BLOCK_HEIGHT } from './uiConstants';
import { flapProgressSV } from './uiSharedValues';
import { useTheme } from './useTheme';

// While the user writes, the composer's pill, the action sheet and the strips take the colour of the item's list.

/** Whether the composer's panel takes the colours of the list that the user writes in. */
export const COMPOSER_PANEL_ENABLED = true;
export const PANEL_RADIUS = 40;
export const GRABBER_WIDTH = 36;
export const GRABBER_HEIGHT = 5;
export const GRABBER_PAD_TOP = 8;
export const GRABBER_PAD_BOTTOM = 2;
const GRABBER_ALPHA = 0.28;
/** Space above the composer's pill at rest. While the user writes, the grabber bar replaces that space. */
export const COMPOSER_REST_PAD_TOP = 8;

/** Text colours and fills that are easy to read on one panel colour. */
export interface MenuSurfaceTokens {
  panel: string;
  ink: string;
  inkMuted: string;
  inkFaint: string;
  divider: string;
  tileFill: string;
  glyphInk: string;
  pressedOverlay: string;
  accent: string;
  onAccent: string;
  raisedSurface: string;
  raisedSurfaceSolid: string;
}

export interface SheetFillColors {
  panel: string;
  grabber: string;
}

export interface PillWashColors {
  fill: string;
  ring: string;
  /** Fill of the discs behind the icons in the pill. */
  disc: string;
  textInk: string;
  placeholderInk: string;
}

export interface SessionSurfaces {
  sheet: SheetFillColors;
  pill: PillWashColors;
  ink: string;
  /** Id of the list that the filter bar shows as picked. */
  pick: string | null;
}

/** Colours of the sheet and the pill, null at first. The UI thread reads them: replace a record, never mutate it. */
export const sheetFillSV = makeMutable<SheetFillColors | null>(null);
export const pillWashSV = makeMutable<PillWashColors | null>(null);
export const barPickSV = makeMutable<string | null>(null);
/** The edited row's day, which the dimmed calendar leaves bright. Only set until the store knows of the edit. */
export const calendarHoleAheadSV = makeMutable<{ id: string; cell: unknown } | null>(null);

const mix = (ink: string, panel: string, alpha: number) =>
  parseHexColor(ink) && parseHexColor(panel) ? flattenOver(withAlpha(ink, alpha), panel) : ink;

/** The ink at the lowest opacity with enough contrast, or null. `from` and `to` are opacities in hundredths. */
function lowestAlpha(ink: string, panel: string, contrast: number, from: number, to: number): string | null {
  for (let hundredths = from; hundredths <= to; hundredths++) {
    const alpha = hundredths / 100;
    if (contrastRatio(mix(ink, panel, alpha), panel) >= contrast) return withAlpha(ink, alpha);
  }
  return null;
}

const TEXT_CONTRAST = 4.5;
const MARK_CONTRAST = 3;
const TILE_CONTRAST = 1.08;

/** Memoized for each colour. */
export const menuSurfaceTokens = weakMapMemoize((panel: string): MenuSurfaceTokens => {
  const ink = onColorFor(panel);
  return {
    panel,
    ink,
    inkMuted: lowestAlpha(ink, panel, TEXT_CONTRAST, 55, 99) ?? ink,
    inkFaint: lowestAlpha(ink, panel, MARK_CONTRAST, 55, 99) ?? ink,
    divider: withAlpha(ink, 0.12),
    tileFill:
      lowestAlpha(INK_LIGHT, panel, TILE_CONTRAST, 1, 24) ??
      lowestAlpha(ink, panel, TILE_CONTRAST, 1, 99) ??
      withAlpha(ink, 0.08),
    glyphInk: ink,
    pressedOverlay: withAlpha(ink, 0.08),
    accent: PALETTE.lime,
    onAccent: INK_DARK,
    raisedSurface: withAlpha(ink, 0.1),
    raisedSurfaceSolid: parseHexColor(panel) ? mix(ink, panel, 0.1) : panel,
  };
});

export function grabberInkOf({ ink, panel }: MenuSurfaceTokens): string {
  return flattenOver(withAlpha(ink, GRABBER_ALPHA), panel);
}

export function sheetFillOf(panel: string): SheetFillColors {
  return { panel, grabber: grabberInkOf(menuSurfaceTokens(panel)) };
}

function pillWashOf(ring: string): PillWashColors {
  const tokens = menuSurfaceTokens(ring);
  return {
    fill: tokens.raisedSurfaceSolid,
    ring,
    disc: tokens.panel,
    textInk: tokens.ink,
    placeholderInk: tokens.inkFaint,
  };
}

export function barPickOf(id: string | number | null | undefined): string | null {
  return id === null || id === undefined ? null : String(id);
}

interface SurfacesRequest {
  state: RootState;
  fallbackList: List | null;
  accent: string;
}

function sessionSurfacesFor({ state, fallbackList, accent }: SurfacesRequest): SessionSurfaces {
  const ring = pillColorFor(state, fallbackList, accent);
  const panel = listColorFor({
    listId: surfaceListIdFor(state.nonPersistent, fallbackList?.id ?? null),
    lists: state.lists.lists,
    fallbackList,
    accent,
  });
  return {
    sheet: sheetFillOf(panel),
    pill: pillWashOf(ring),
    ink: onColorFor(ring),
    pick: barPickOf(state.nonPersistent.tempTask?.listId),
  };
}

/** The colours of all surfaces as they will be once the row is being edited. */
export function editSurfacesFor({ state, item, ...rest }: SurfacesRequest & { item: SessionRow }): SessionSurfaces {
  const nonPersistent = { ...state.nonPersistent, ...editSessionFieldsFor(item) };
  return sessionSurfacesFor({ state: { ...state, nonPersistent }, ...rest });
}

/** The composer's height while the user writes. At rest the measured `height` is smaller: the difference is added. */
export function sessionComposerHeight(height: number, sessionLive: boolean): number {
  return sessionLive ? height : height + GRABBER_BLOCK_HEIGHT - COMPOSER_REST_PAD_TOP;
}

export function useActiveListColor({ preferFallbackList = false } = {}): string {
  const { accent } = useTheme().colors;
  return useSelector((state: RootState) => {
    const fallbackList = selectFallbackList(state);
    const listId = surfaceListIdFor(state.nonPersistent, fallbackList?.id ?? null);
    return listColorFor({ listId, lists: state.lists.lists, fallbackList, accent, preferFallbackList });
  });
}

type LiveTest = (session: SessionState) => boolean;

/** The colour of the list that the user writes in. It is kept after writing, while the sheet closes. */
export function useSessionListColor(isLive?: LiveTest): string {
  const { accent } = useTheme().colors;
  const [select] = useState(() => makeSessionColorSelector(selectFallbackList, isLive));
  return useSelector((state: RootState) => select(state, accent));
}

export function usePillSessionColor(isLive?: LiveTest): string {
  const { accent } = useTheme().colors;
  const [select] = useState(() => makePillColorSelector(selectFallbackList, isLive));
  return useSelector((state: RootState) => select(state, accent));
}

const PARKED = 0.001;

interface PillWashProps {
  /** 1 while `pillWashSV` holds the colour of the next draft's list, so that the pill can take it on at once. */
  washReady: SharedValue<number>;
  focusProgress: SharedValue<number>;
}

/** Sets the docked pill's colour. After writing, the pill keeps its colour until it has come to rest. Draws nothing. */
export function PillWash({ washReady, focusProgress }: PillWashProps) {
  const { accent } = useTheme().colors;
  const open = useSelector((state: RootState) => state.nonPersistent.composerMenuVisible);
  const sessionColor = useSelector((state: RootState) => pillColorFor(state, selectFallbackList(state), accent));
  const restingColor = useSelector((state: RootState) => restingWashColorFor(state, selectFallbackList(state), accent));
  const draftListId = useSelector((state: RootState) => {
    const { tempTask, activeFilterId } = state.nonPersistent;
    return draftListIdFor(tempTask, activeFilterId, selectFallbackList(state)?.id ?? null);
  });

  const [held, setHeld] = useState<string | null>(null);
  if (open && held !== sessionColor) setHeld(sessionColor);
  const color = open ? sessionColor : (held ?? restingColor);

  useLayoutEffect(() => pillWashSV.set(pillWashOf(color)), [color]);
  useLayoutEffect(() => {
    if (!open) washReady.set(color === restingColor ? 1 : 0);
  }, [open, color, restingColor, washReady]);
  useLayoutEffect(() => {
    if (!open) barPickSV.set(barPickOf(draftListId));
  }, [open, draftListId]);

  const release = () => {
    if (!getState().nonPersistent.composerMenuVisible) setHeld(null);
  };
  useAnimatedReaction(
    () => composerMenuVisibleSV.get() === 0 && flapProgressSV.get() <= PARKED && focusProgress.get() <= PARKED,
    (parked, before) => {
      if (parked && before === false) scheduleOnRN(release);
    },
  );
  return null;
}

/** The plain surface of the round discs and capsules that lie on the home screen. */
export function ChromeSurfaceComponent({ style, blurred: _blurred, ...rest }: ViewProps & { blurred?: boolean }) {
  const { chromeFill, chromeEdge } = useTheme().colors;
  const chrome = { borderWidth: StyleSheet.hairlineWidth, borderColor: chromeEdge, backgroundColor: chromeFill };
  return <View {...rest} style={[chrome, style]} />;
}
