import { useSelector } from 'react-redux';
import { isListSharedWithMe } from '../db/listOrder';
import { selectIsResourceShared, selectIsViewerForResource } from './sharingRights';
import type { RootState } from './state';

// Hooks for the signed-in user's rights.

type Id = string | null | undefined;

/**
 * Whether the list belongs to somebody else. The list's `ownerId` is enough to tell, since the share itself may not
 * have been fetched yet.
 */
export function useIsSharedWithMe(list: { id: string; ownerId?: string | null } | null | undefined): boolean {
  return useSelector((state: RootState) => isListSharedWithMe(list, state.sharing.roleByResourceId));
}

export function useIsResourceShared(resourceId: Id): boolean {
  return useSelector((state: RootState) => selectIsResourceShared(state, resourceId));
}

/** Whether the user is only a viewer of the list, or of the note itself. A note can be shared without its list. */
export function useIsViewerResource(listId: Id, noteId?: Id): boolean {
  return useSelector(
    (state: RootState) => selectIsViewerForResource(state, listId) || selectIsViewerForResource(state, noteId),
  );
}
