import { type NavigationProp, useNavigation } from '@react-navigation/native';
import { type ReactNode, useCallback, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useSelector } from 'react-redux';
import type { RootRoutes } from '../app/routes';
import { effectiveListSortKey, isListSharedWithMe, sortKeyAtEnd } from '../db/listOrder';
import { resolveListSortMode, sortPickTargetFor, userSortPick } from '../db/listPrefRules';
import type { List } from '../db/records';
import i18n from '../i18n/i18n';
import { getCurrentDateTimeString } from '../lib/dates';
import { newId } from '../lib/ids';
import { keyBetween } from '../lib/sortKeys';
import { device } from '../platform/device';
import { getState, getStore } from '../store/access';
import { addList, setListSortMode, setListUserPrefs, updateList } from '../store/listsSlice';
import refs, { bustSortCaches } from '../store/refManager';
import {
  clearTempTaskProps,
  setComposerMenuVisible,
  setListReorderMode,
  setModalSheetVisible,
  setScheduleMenuVisible,
} from '../store/sessionSlice';
import { setSortMode } from '../store/settingsSlice';
import type { RootState, TolvoStore } from '../store/state';
import type { BottomSheetHandle } from '../ui/BottomSheet';
import { flattenOver } from '../ui/colors';
import { hapticImpact } from '../ui/haptics';
import { LIST_FILTER_ALL, MAX_LISTS } from '../ui/metrics';
import { type Theme, useTheme } from '../ui/theme';
import { useDeleteListFlow } from './deleteOrLeave';
import { compositeOver } from './filterBar';
import { ListEditSheet, type ListEdits, pickPlaceholder } from './ListEditSheet';
import { firstUnusedPresetColor, listDisplayName } from './listNames';
import { FilterPillMenu } from './PillMenu';
import type { PillExits } from './pillExit';
import {
  PILL_MENU_ADD_AFTER,
  PILL_MENU_DELETE,
  PILL_MENU_EDIT,
  PILL_MENU_RENAME,
  PILL_MENU_REORDER,
  PILL_MENU_SHARE,
  PILL_MENU_TOGGLE_HIDDEN,
  type PillAnchor,
  type PillMenuRequest,
} from './pillMenuRules';
import { listInitials } from './shortNames';
import { activeFilterIndexOf, type ListFilter } from './slidingIndicator';

export interface PillMenuBar {
  filterList: readonly ListFilter[];
  allCount: number;
  countByList: Readonly<Record<string, number>>;
  unseenListIds: ReadonlySet<string>;
  exits: PillExits;
  /** Makes a new list the active filter as soon as its pill is there. */
  selectOnceShown(listId: string): void;
}

export interface PillMenuHost {
  /** For a pill's long press. */
  onMenuOpen(filter: ListFilter, anchor: PillAnchor): void;
  /** The menu and the sheets; drawn last in the bar. */
  elements: ReactNode;
}

const isAllFilter = (filter: ListFilter): filter is typeof LIST_FILTER_ALL => filter.id === LIST_FILTER_ALL.id;

/** The pill as the bar draws it at this moment. */
export function menuRequestFor(
  filter: ListFilter,
  anchor: PillAnchor,
  bar: Pick<PillMenuBar, 'filterList' | 'allCount' | 'countByList' | 'unseenListIds'>,
  { colors }: Theme,
  state: RootState,
): PillMenuRequest {
  const list = isAllFilter(filter) ? null : filter;
  const { roleByResourceId } = state.sharing;
  const { sortMode: allSortMode, shortListNames } = state.settings;
  const isActive =
    bar.filterList[activeFilterIndexOf(bar.filterList, state.nonPersistent.activeFilterId)]?.id === filter.id;
  const sortTarget = sortPickTargetFor(list, roleByResourceId) as PillMenuRequest['sortTarget'];
  const activeBase = list
    ? compositeOver(list.color, 0.2, colors.background)
    : flattenOver(colors.highlight, colors.background);
  return {
    filter,
    anchor,
    isAll: !list,
    currentSortMode: list
      ? resolveListSortMode({
          userSortMode: list.userSortMode,
          listSortMode: list.sortMode,
          allSortMode,
          sharedWithMe: isListSharedWithMe(list, roleByResourceId),
        })
      : allSortMode,
    sortTarget,
    userSortMode: list && sortTarget === 'pref' ? userSortPick(list) : null,
    pillBg: flattenOver(colors.pillFill, isActive ? activeBase : colors.background),
    dotColor: list?.color ?? colors.textDim,
    labelColor: (isActive && list?.color) || colors.text,
    count: list ? (bar.countByList[list.id] ?? 0) : bar.allCount,
    isNew: !!list && bar.unseenListIds.has(list.id),
    initials: list && shortListNames && !isActive ? listInitials(listDisplayName(list, i18n.t)) : null,
  };
}

/** Stores a sort mode where it belongs; the mode already in force changes nothing, so that the day keeps its order. */
export function pickSortMode({ dispatch, getState }: TolvoStore, filter: ListFilter, mode: string | null): void {
  const { lists, sharing, settings, app } = getState();
  const list = isAllFilter(filter) ? null : (lists.lists.find(({ id }) => id === filter.id) ?? filter);
  const target = sortPickTargetFor(list, sharing.roleByResourceId);
  const inForce =
    !list || target === 'device'
      ? settings.sortMode
      : target === 'pref'
        ? userSortPick(list)
        : list.sortMode || settings.sortMode;
  if (mode === inForce) return;

  bustSortCaches(app.selectedDate);
  if (!list) {
    if (mode) dispatch(setSortMode(mode));
  } else if (target === 'pref') dispatch(setListUserPrefs({ id: list.id, sortMode: mode }));
  else dispatch(setListSortMode({ id: list.id, sortMode: mode }));
}

export function toggleHiddenFromAll({ dispatch, getState }: TolvoStore, list: List): void {
  const change = { id: list.id, hiddenFromAll: !list.hiddenFromAll };
  const isShared = isListSharedWithMe(list, getState().sharing.roleByResourceId);
  dispatch(isShared ? setListUserPrefs(change) : updateList(change));
}

function sortKeyAfter(list: List | null, lists: readonly List[]): string {
  if (!list) return sortKeyAtEnd(lists);
  const index = lists.findIndex(({ id }) => id === list.id);
  const next = index < 0 ? undefined : lists[index + 1];
  try {
    return keyBetween(effectiveListSortKey(list), next ? effectiveListSortKey(next) : null);
  } catch {
    // Two lists with the same key, or with one that is no key, leave no place between them.
    return sortKeyAtEnd(lists);
  }
}

/** The record that the edit sheet completes; nothing is stored before it saves. */
export function newListAfter(list: List | null, lists: readonly List[]): List {
  return {
    id: newId(),
    color: firstUnusedPresetColor(lists),
    list: '',
    sortKey: sortKeyAfter(list, lists),
    sortKeyUpdatedAt: getCurrentDateTimeString(),
  };
}

/** Only what belongs to a live session: a draft that was set aside earlier is the user's text. */
function endComposerSession({ dispatch, getState }: TolvoStore): void {
  const { composerMenuVisible, currentlyEditingTaskId } = getState().nonPersistent;
  if (!composerMenuVisible && !currentlyEditingTaskId) return;
  dispatch(setScheduleMenuVisible(false));
  dispatch(setComposerMenuVisible(false));
  dispatch(clearTempTaskProps());
  refs.clearComposerText?.();
  device().keyboard?.dismiss();
}

interface EditRequest {
  list: List;
  isNew: boolean;
  placeholder: string;
  autoFocusName?: boolean;
}

/** What a long press on a pill leads to: the menu, the sheets of its choices, and the pill's way out. */
export function usePillMenuHost(bar: PillMenuBar): PillMenuHost {
  const { t } = useTranslation();
  const theme = useTheme();
  const navigation = useNavigation<NavigationProp<RootRoutes>>();
  const [menu, setMenu] = useState<PillMenuRequest | null>(null);
  const [edit, setEdit] = useState<EditRequest | null>(null);
  const editSheet = useRef<BottomSheetHandle>(null);
  const hasCreated = useRef(false);

  const listCount = useSelector((state: RootState) => state.lists.lists.length);
  const isSignedIn = useSelector((state: RootState) => state.auth.isAuthenticated);

  const { exits, selectOnceShown } = bar;
  const dismissHost = useCallback(() => editSheet.current?.dismiss(), []);
  const { startDelete, sheetElement } = useDeleteListFlow({ dismissHost, exitPill: exits.exitPill });

  const latest = useRef({ bar, theme });
  useEffect(() => {
    latest.current = { bar, theme };
  });
  const onMenuOpen = useCallback((filter: ListFilter, anchor: PillAnchor) => {
    const { bar, theme } = latest.current;
    if (bar.exits.isExiting(String(filter.id))) return;
    hapticImpact('heavy');
    setMenu(menuRequestFor(filter, anchor, bar, theme, getState()));
  }, []);

  const isEditing = !!edit;
  useEffect(() => {
    if (!isEditing) return;
    getStore()?.dispatch(setModalSheetVisible(true));
    editSheet.current?.present();
  }, [isEditing]);

  const openNewListAfter = (list: List) => {
    const { lists } = getState().lists;
    if (lists.length >= MAX_LISTS) return;
    setEdit({ list: newListAfter(list, lists), isNew: true, placeholder: pickPlaceholder(), autoFocusName: true });
  };

  const onAction = (list: List, action: number) => {
    const store = getStore();
    if (!store) return;
    const existing = { list, isNew: false, placeholder: t('editLists.placeholder') };
    if (action === PILL_MENU_RENAME) setEdit({ ...existing, autoFocusName: true });
    else if (action === PILL_MENU_EDIT) setEdit(existing);
    else if (action === PILL_MENU_ADD_AFTER) openNewListAfter(list);
    else if (action === PILL_MENU_DELETE) startDelete(list);
    else if (action === PILL_MENU_REORDER) store.dispatch(setListReorderMode(true));
    else if (action === PILL_MENU_TOGGLE_HIDDEN) toggleHiddenFromAll(store, list);
    else if (action === PILL_MENU_SHARE)
      navigation.navigate('ManageShare', { resourceType: 'list', resourceId: list.id });
  };

  const onSave = (id: string, changes: ListEdits) => {
    const store = getStore();
    if (!store || !edit) return;
    if (!edit.isNew) {
      store.dispatch(updateList({ id, ...changes }));
      return;
    }
    hasCreated.current = true;
    store.dispatch(addList({ ...edit.list, ...changes }));
    selectOnceShown(id);
  };

  const onDismiss = () => {
    setEdit(null);
    const store = getStore();
    if (!store) return;
    store.dispatch(setModalSheetVisible(false));
    if (hasCreated.current) endComposerSession(store);
    hasCreated.current = false;
  };

  const elements = (
    <>
      <FilterPillMenu
        menu={menu}
        canAdd={listCount < MAX_LISTS}
        canReorder={listCount > 1}
        canShare={isSignedIn}
        onAction={onAction}
        onSelectSort={(filter, mode) => {
          const store = getStore();
          if (store) pickSortMode(store, filter, mode);
        }}
        onClose={() => setMenu(null)}
      />
      <ListEditSheet
        ref={editSheet}
        list={edit?.list ?? null}
        isNew={!!edit?.isNew}
        placeholder={edit?.placeholder ?? ''}
        autoFocusName={edit?.autoFocusName}
        isLast={false}
        onSave={onSave}
        onDelete={startDelete}
        onDismiss={onDismiss}
      />
      {sheetElement}
    </>
  );
  return { onMenuOpen, elements };
}
