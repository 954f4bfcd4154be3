import { type NavigationProp, useNavigation } from '@react-navigation/native';
import { type ReactNode, useCallback, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useSelector } from 'react-redux';
import type { RootRoutes } from '../app/routes';
import type { List } from '../db/records';
import { device } from '../platform/device';
import { getState, getStore } from '../store/access';
import { addList, updateList } from '../store/listsSlice';
import refs from '../store/refManager';
import {
  clearTempTaskProps,
  setComposerMenuVisible,
  setListReorderMode,
  setModalSheetVisible,
  setScheduleMenuVisible,
} from '../store/sessionSlice';
import type { RootState, TolvoStore } from '../store/state';
import type { BottomSheetHandle } from '../ui/BottomSheet';
import { hapticImpact } from '../ui/haptics';
import { MAX_LISTS } from '../ui/uiConstants';
import { useTheme } from '../ui/useTheme';
import { useDeleteListFlow } from './deleteOrLeave';
import { FilterPillMenu } from './FilterPillMenu';
import { ListEditSheet, type ListEdits } from './ListEditSheet';
import { newListAfter, pickPlaceholder } from './newList';
import type { PillExits } from './pillExit';
import { menuRequestFor, type PillFacts, pickSortMode, toggleHiddenFromAll } from './pillMenuChoices';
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
import type { ListFilter } from './slidingIndicator';

export interface PillMenuBar extends PillFacts {
  exits: PillExits;
  /** Makes a new list the active filter as soon as its pill is in the bar. */
  selectOnceShown(listId: string): void;
}

export interface PillMenuHost {
  /** Call when a pill was long-pressed. Opens the pill's menu. */
  onMenuOpen(filter: ListFilter, anchor: PillAnchor): void;
  /** The menu and the sheets, to be rendered last in the bar. */
  elements: ReactNode;
}

/**
 * Ends the writing or editing of an item. If no item is open, it does nothing, so that a draft set aside earlier stays.
 */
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

/** Everything that a long press on a pill can lead to: the menu and the sheets that it opens. */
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

  /** Opens the sheet at once: during a delay, a quick tap meant for the sheet would hit the screen behind it. */
  const startEdit = (request: EditRequest) => {
    setEdit(request);
    getStore()?.dispatch(setModalSheetVisible(true));
    editSheet.current?.present();
  };
  const isEditing = !!edit;
  useEffect(() => {
    const store = getStore();
    if (!isEditing || !store) return;
    // Erasing all data resets `modalSheetVisible`. The sheet then closes, since the list that it edits is gone.
    return store.subscribe(() => {
      if (!store.getState().nonPersistent.modalSheetVisible) editSheet.current?.dismiss();
    });
  }, [isEditing]);

  const openNewListAfter = (list: List) => {
    const { lists } = getState().lists;
    if (lists.length >= MAX_LISTS) return;
    startEdit({ list: newListAfter(list, lists), isNew: true, placeholder: pickPlaceholder(), autoFocusName: true });
  };

  const onAction = (list: List, action: number) => {
    const store = getStore();
    if (!store) return;
    const existing = { list, isNew: false, placeholder: t('editLists.placeholder') };
    if (action === PILL_MENU_RENAME) startEdit({ ...existing, autoFocusName: true });
    else if (action === PILL_MENU_EDIT) startEdit(existing);
    else if (action === PILL_MENU_ADD_AFTER) openNewListAfter(list);
    else if (action === PILL_MENU_DELETE) startDelete(list);
    else if (action === PILL_MENU_REORDER) store.dispatch(setListReorderMode(true));
    else if (action === PILL_MENU_TOGGLE_HIDDEN) toggleHiddenFromAll(store, list);
    else if (action === PILL_MENU_SHARE)
      navigation.navigate('ManageShare', { resourceType: 'list', resourceId: list.id });
  };

  const onSave = (id: string, changes: Partial<ListEdits>) => {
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
