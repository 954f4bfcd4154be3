import { useSelector } from 'react-redux';
import { isListSharedWithMe } from '../db/listOrder';
import { selectIsResourceShared, selectIsViewerForResource } from './sharingRights';
import type { RootState } from './state';

// Hooks for the signed-in user's rights.

type Id = string | null | undefined;

/** True for another owner's list also before its share has been fetched. */
export function useIsSharedWithMe(list: { id: string; ownerId?: string | null } | null | undefined): boolean {
  return useSelector((state: RootState) => isListSharedWithMe(list, state.sharing.roleByResourceId));
}

export function useIsResourceShared(resourceId: Id): boolean {
  return useSelector((state: RootState) => selectIsResourceShared(state, resourceId));
}

/** Whether the user may only view the list, or the note, which can be shared by itself. */
export function useIsViewerResource(listId: Id, noteId?: Id): boolean {
  return useSelector(
    (state: RootState) => selectIsViewerForResource(state, listId) || selectIsViewerForResource(state, noteId),
  );
}
