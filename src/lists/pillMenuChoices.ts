import { isListSharedWithMe } from '../db/listOrder';
import { resolveListSortMode, sortPickTargetFor, userSortPick } from '../db/listPrefRules';
import type { List } from '../db/records';
import i18n from '../i18n/i18n';
import { listDisplayName } from '../store/listNames';
import { setListSortMode, setListUserPrefs, updateList } from '../store/listsSlice';
import { bustSortCaches } from '../store/refManager';
import { setSortMode } from '../store/settingsSlice';
import type { RootState, TolvoStore } from '../store/state';
import { flattenOver } from '../ui/colorContrast';
import type { Theme } from '../ui/colorThemes';
import { LIST_FILTER_ALL } from '../ui/uiConstants';
import { compositeOver } from './filterBar';
import type { PillAnchor, PillMenuRequest } from './pillMenuRules';
import { listInitials } from './shortNames';
import { activeFilterIndexOf, type ListFilter } from './slidingIndicator';

/** What a pill's menu needs to know from the bar. */
export interface PillFacts {
  filterList: readonly ListFilter[];
  allCount: number;
  countByList: Readonly<Record<string, number>>;
  unseenListIds: ReadonlySet<string>;
}

const isAllFilter = (filter: ListFilter): filter is typeof LIST_FILTER_ALL => filter.id === LIST_FILTER_ALL.id;

/** Describes the pill as it looks now, for the copy of it that the menu shows. */
export function menuRequestFor(
  filter: ListFilter,
  anchor: PillAnchor,
  bar: PillFacts,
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

/**
 * Stores the sort mode on the device, with the list, or in the user's preferences. Does nothing if that mode is already
 * in use, since storing it again would re-sort the day's rows.
 */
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
