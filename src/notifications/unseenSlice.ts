import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import { keyed } from '../lib/keyed';
import type { RootState } from '../store/state';
import type { UnseenEntry } from './records';

export type UnseenMark = Omit<UnseenEntry, 'entityId'>;

export interface UnseenState {
  /** Items that others added and the user has not seen yet. */
  byId: Record<string, UnseenMark>;
  status: 'idle' | 'loading' | 'ready' | 'error';
}

const initialState: UnseenState = { byId: keyed(), status: 'idle' };

const ENTITY_TYPES = ['task', 'note', 'bookmark'];

const isUsable = (item: UnseenEntry) =>
  typeof item?.entityId === 'string' &&
  ENTITY_TYPES.includes(item.entityType) &&
  typeof item.listId === 'string' &&
  typeof item.addedAt === 'string';

const sameMark = (a: UnseenMark | undefined, b: UnseenMark) =>
  a?.entityType === b.entityType &&
  a.listId === b.listId &&
  a.addedByUserId === b.addedByUserId &&
  a.addedAt === b.addedAt;

export const unseenSlice = createSlice({
  name: 'unseen',
  initialState,
  reducers: {
    setUnseenStatus(state, { payload }: PayloadAction<UnseenState['status']>) {
      state.status = payload;
    },
    /** Unchanged marks stay the same objects, so that selectors that depend on them are not recomputed. */
    unseenLoaded(state, { payload }: PayloadAction<UnseenEntry[]>) {
      const loaded = new Map(payload.filter(isUsable).map((item) => [item.entityId, item]));
      for (const id of Object.keys(state.byId)) if (!loaded.has(id)) delete state.byId[id];
      for (const [id, { entityType, listId, addedByUserId, addedAt }] of loaded) {
        const mark: UnseenMark = {
          entityType,
          listId,
          addedByUserId: typeof addedByUserId === 'string' ? addedByUserId : null,
          addedAt,
        };
        if (!sameMark(state.byId[id], mark)) state.byId[id] = mark;
      }
      state.status = 'ready';
    },
    unseenSeen(state, { payload }: PayloadAction<string[]>) {
      for (const id of payload) delete state.byId[id];
    },
    clearUnseen: () => initialState,
  },
});

export const { setUnseenStatus, unseenLoaded, unseenSeen, clearUnseen } = unseenSlice.actions;

export const selectUnseenById = (state: RootState) => state.unseen.byId;
/** @offered Whether the marks of new rows have been loaded, are loading, or could not be loaded. */
export const selectUnseenStatus = (state: RootState) => state.unseen.status;

export default unseenSlice.reducer;
