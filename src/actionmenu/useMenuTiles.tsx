import { type ComponentType, type ReactNode, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { shallowEqual, useSelector } from 'react-redux';
import { actionEnabledForDraft } from '../composer/actionRules';
import { useComposerActions } from '../composer/composerActions';
import { normalizeAssigneeIds } from '../db/assignees';
import { useAssignableMembers } from '../sharing/listRoster';
import { displayLabel } from '../sharing/people';
import { useUserResolver } from '../sharing/userResolver';
import { draftOf, editKindOf, sessionLiveOf } from '../store/sessionSelectors';
import { selectIsViewerForItem } from '../store/sharingRights';
import type { RootState } from '../store/state';
import { ArchiveIcon, ArrowToBookmarkIcon, ArrowToLineIcon, type IconProps, ListIcon, PersonIcon } from '../ui/icons';
import { SketchIcon } from '../ui/SketchIcon';
import { editedRow, rowMovesOf } from './menuRow';
import type { MenuSession } from './menuSession';
import { type ActionMenuTile, offeredTiles, type TileKey } from './menuTiles';

const ICON_SIZE = 28;
const SKETCH_SIZE = 52;

const MoveToTopIcon = (look: IconProps) => <ArrowToLineIcon direction="up" {...look} />;
const MoveToBottomIcon = (look: IconProps) => <ArrowToLineIcon direction="down" {...look} />;

const icon = (Icon: ComponentType<IconProps>) => (color: string) => <Icon size={ICON_SIZE} color={color} />;
const sketch = (name: string) => (color: string) => <SketchIcon name={name} size={SKETCH_SIZE} color={color} />;

const GLYPHS: Record<TileKey, (color: string) => ReactNode> = {
  camera: sketch('takePhoto'),
  gallery: sketch('addImage'),
  attach: sketch('attachFile'),
  convertToNote: sketch('toNote'),
  moveToBookmark: icon(ArrowToBookmarkIcon),
  addBookmark: sketch('addDivider'),
  newList: icon(ListIcon),
  assign: icon(PersonIcon),
  moveToTop: icon(MoveToTopIcon),
  pinToggle: sketch('pin'),
  moveToBottom: icon(MoveToBottomIcon),
  archiveToggle: icon(ArchiveIcon),
  share: sketch('share'),
};

const DRAFT_ACTIONS = ['camera', 'gallery', 'attach', 'newNote', 'addBookmark', 'newList', 'assign'] as const;

/**
 * The actions that will be offered for a new task. While nobody writes, the closed sheet already holds their tiles, so
 * that none has to be rendered while the composer opens. Null while the user writes.
 */
function selectOffersAhead(state: RootState): readonly string[] | null {
  const { nonPersistent } = state;
  if (sessionLiveOf(nonPersistent)) return null;
  const draft = draftOf(nonPersistent);
  return DRAFT_ACTIONS.filter((action) => actionEnabledForDraft(state, draft, action));
}

/** A flat record, so that `shallowEqual` avoids a render when nothing in it has changed. */
function selectRowFacts(state: RootState) {
  const item = state.nonPersistent.tempTask;
  const row = editedRow(state);
  const { top, bottom, nextBookmark } = rowMovesOf(state);
  return {
    isDraft: item.type === 'draft' || !sessionLiveOf(state.nonPersistent),
    kind: editKindOf(item),
    isViewer: selectIsViewerForItem(state, item),
    canMoveToTop: !!top,
    canMoveToBottom: !!bottom,
    hasNextBookmark: !!nextBookmark,
    bookmarkLabel: nextBookmark?.label ?? '',
    isPinned: !!row?.pinned,
    isArchived: !!row?.archivedDate,
    // Without an account there is nobody to share with.
    canShare: state.auth.isAuthenticated && (row?.kind === 'note' || !!row?.listId),
  };
}

function useAssignLabel(): string {
  const { t } = useTranslation();
  const assignees = useSelector((state: RootState) => state.nonPersistent.tempTask.assigneeUserIds);
  const resolve = useUserResolver();
  const ids = normalizeAssigneeIds(assignees);
  if (ids.length > 1) return t('assign.countLabel', { count: ids.length });
  const person = resolve(ids[0]);
  return (person && displayLabel(person)) || t('actionMenu.assign');
}

/** The actions that fit the item being written or edited, in the order of the grid. */
export function useMenuTiles(menu: MenuSession): ActionMenuTile[] {
  const { t } = useTranslation();
  const facts = useSelector(selectRowFacts, shallowEqual);
  const listId = useSelector((state: RootState) => state.nonPersistent.tempTask.listId);
  const hasPeople = useAssignableMembers(listId).length > 0;
  const assignLabel = useAssignLabel();
  const { handlers, enabledFor: enabledNow } = useComposerActions({ committedRef: menu.committedRef });
  const offersAhead = useSelector(selectOffersAhead, shallowEqual);
  const enabledFor = useMemo(
    () => (offersAhead ? (action: string) => offersAhead.includes(action) : enabledNow),
    [offersAhead, enabledNow],
  );

  return useMemo(() => {
    const bookmark = facts.bookmarkLabel || t('bookmarkRow.untitled');
    const actions: Record<TileKey, Pick<ActionMenuTile, 'label' | 'accessibilityLabel' | 'onPress'>> = {
      camera: { label: t('actionMenu.camera'), onPress: handlers.camera },
      gallery: { label: t('actionMenu.gallery'), onPress: handlers.gallery },
      attach: { label: t('actionMenu.attach'), onPress: handlers.attach },
      convertToNote: {
        label: t(facts.isDraft ? 'actionMenu.newNote' : 'actionMenu.convertToNote'),
        onPress: handlers.newNote,
      },
      moveToBookmark: {
        label: bookmark,
        accessibilityLabel: t('actionMenu.moveToBookmark', { label: bookmark }),
        onPress: menu.row.onMoveToBookmarkPress,
      },
      addBookmark: { label: t('actionMenu.addBookmark'), onPress: () => menu.openPane('bookmark') },
      newList: { label: t('actionMenu.newList'), onPress: () => menu.openPane('newList') },
      assign: { label: assignLabel, onPress: () => menu.openPane('assign') },
      moveToTop: { label: t('actionMenu.moveToTop'), onPress: menu.row.onMoveToTopPress },
      pinToggle: {
        label: t(facts.isPinned ? 'actionMenu.unpin' : 'actionMenu.pinToTop'),
        onPress: menu.row.onPinTogglePress,
      },
      moveToBottom: { label: t('actionMenu.moveToBottom'), onPress: menu.row.onMoveToBottomPress },
      archiveToggle: {
        label: t(facts.isArchived ? 'actionMenu.unarchive' : 'actionMenu.archive'),
        onPress: menu.row.onArchiveTogglePress,
      },
      share: { label: t('actionMenu.share'), onPress: menu.row.onSharePress },
    };
    return offeredTiles({ ...facts, hasPeople, enabledFor }).map((key) => ({
      key,
      glyph: GLYPHS[key],
      ...actions[key],
    }));
  }, [facts, hasPeople, assignLabel, handlers, enabledFor, menu, t]);
}
