import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import type { Attachment } from '../db/records';
import { keyed } from '../lib/keyed';
import { compareText } from '../lib/sortKeys';
import type { RootState } from '../store/state';

/** An attachment's database row. While its file is being prepared, `previewUri` is the picture to show in its place. */
export type AttachmentRecord = Attachment & { previewUri?: string | null };

type Lists = Record<string, AttachmentRecord[]>;

export interface AttachmentsState {
  byTaskId: Lists;
  /** The attachments of tasks still being written. */
  draftByDraftId: Lists;
  /** Ids of deleted attachments whose delete can still be undone. */
  held: Record<string, true>;
}

const initialState: AttachmentsState = { byTaskId: keyed(), draftByDraftId: keyed(), held: keyed() };

const byOrder = (a: Attachment, b: Attachment) =>
  a.sortOrder - b.sortOrder || compareText(a.createdDate, b.createdDate);

function place(lists: Lists, ownerId: string, record: AttachmentRecord): void {
  lists[ownerId] ??= [];
  const list = lists[ownerId];
  const index = list.findIndex((other) => byOrder(other, record) > 0);
  list.splice(index < 0 ? list.length : index, 0, record);
}

/** Removes a record from its list, and the list as well once it is empty. */
function take(lists: Lists, ownerId: string, id: string): AttachmentRecord | undefined {
  const index = lists[ownerId]?.findIndex((record) => record.id === id) ?? -1;
  if (index < 0) return undefined;
  const [record] = lists[ownerId].splice(index, 1);
  if (!lists[ownerId].length) delete lists[ownerId];
  return record;
}

const findIn = (lists: Lists, ownerId: string, id: string) => lists[ownerId]?.find((record) => record.id === id);

/** Finds the placeholder that a finished file replaces, in a draft's or a task's list. Undefined if it was deleted. */
export function placeholderOf(state: AttachmentsState, { id, taskId }: Attachment) {
  const inDraft = findIn(state.draftByDraftId, taskId, id);
  const record = inDraft ?? findIn(state.byTaskId, taskId, id);
  return record && { record, inDraft: !!inDraft };
}

export const attachmentSlice = createSlice({
  name: 'attachments',
  initialState,
  reducers: {
    setAttachments(state, { payload = [] }: PayloadAction<AttachmentRecord[] | undefined>) {
      const byTaskId: Lists = keyed();
      for (const record of payload) {
        if (!state.held[record.id] && !state.draftByDraftId[record.taskId])
          (byTaskId[record.taskId] ??= []).push(record);
      }
      // Keeps the placeholders of files still being prepared: the payload does not contain these files yet.
      for (const list of Object.values(state.byTaskId))
        for (const record of list)
          if (record.status === 'pending' && !findIn(byTaskId, record.taskId, record.id))
            place(byTaskId, record.taskId, record);
      state.byTaskId = byTaskId;
    },

    /** Like `setAttachments`, but leaves all tasks alone that are not in the payload. */
    setTaskAttachments(state, { payload }: PayloadAction<Lists>) {
      for (const [taskId, records] of Object.entries(payload)) {
        if (state.draftByDraftId[taskId]) continue;
        const shown = records.filter(({ id }) => !state.held[id]);
        const lists: Lists = { [taskId]: shown };
        for (const record of state.byTaskId[taskId] ?? [])
          if (record.status === 'pending' && !findIn(lists, taskId, record.id)) place(lists, taskId, record);
        if (shown.length) state.byTaskId[taskId] = shown;
        else delete state.byTaskId[taskId];
      }
    },

    insertAttachment(state, { payload }: PayloadAction<AttachmentRecord>) {
      if (!state.held[payload.id]) place(state.byTaskId, payload.taskId, payload);
    },

    pushDraftAttachment(state, { payload }: PayloadAction<{ draftId: string; attachment: AttachmentRecord }>) {
      place(state.draftByDraftId, payload.draftId, payload.attachment);
    },

    finalizeAttachment(state, { payload: { attachment } }: PayloadAction<{ attachment: AttachmentRecord }>) {
      if (state.held[attachment.id]) return;
      const found = placeholderOf(state, attachment);
      if (!found) return;
      Object.assign(found.record, attachment);
      delete found.record.previewUri;
    },

    removeAttachmentPlaceholder(state, { payload }: PayloadAction<{ id: string; ownerId: string }>) {
      const { id, ownerId } = payload;
      // Without its hold, a placeholder that the user has deleted does not come back at an undo.
      if (!take(state.draftByDraftId, ownerId, id) && !take(state.byTaskId, ownerId, id)) delete state.held[id];
    },

    deleteAttachment(state, { payload }: PayloadAction<{ taskId: string; id: string }>) {
      if (take(state.byTaskId, payload.taskId, payload.id)) state.held[payload.id] = true;
    },

    deleteDraftAttachment(state, { payload }: PayloadAction<{ draftId: string; id: string }>) {
      if (take(state.draftByDraftId, payload.draftId, payload.id)) state.held[payload.id] = true;
    },

    restoreAttachment(
      state,
      { payload: { attachment, draftId } }: PayloadAction<{ attachment: AttachmentRecord; draftId?: string | null }>,
    ) {
      delete state.held[attachment.id];
      const lists = draftId ? state.draftByDraftId : state.byTaskId;
      const ownerId = draftId || attachment.taskId;
      if (!findIn(lists, ownerId, attachment.id)) place(lists, ownerId, attachment);
    },

    /** Removes the record of an attachment that is no longer on this phone. Unlike a delete, this has no undo. */
    forgetAttachment(state, { payload }: PayloadAction<Pick<AttachmentRecord, 'id' | 'taskId'>>) {
      take(state.byTaskId, payload.taskId, payload.id);
    },

    releaseAttachment(state, { payload }: PayloadAction<string>) {
      delete state.held[payload];
    },

    moveDraftAttachmentsToTask(state, { payload }: PayloadAction<{ draftId: string; realTaskId: string }>) {
      const { draftId, realTaskId } = payload;
      for (const record of state.draftByDraftId[draftId] ?? [])
        place(state.byTaskId, realTaskId, { ...record, taskId: realTaskId });
      delete state.draftByDraftId[draftId];
    },

    setAttachmentUploadFields(
      state,
      { payload }: PayloadAction<{ taskId: string; id: string; fields: Partial<AttachmentRecord> }>,
    ) {
      const record = findIn(state.byTaskId, payload.taskId, payload.id);
      if (!record) return;
      const { sortOrder } = record;
      Object.assign(record, payload.fields);
      if (record.sortOrder !== sortOrder) state.byTaskId[payload.taskId].sort(byOrder);
    },
  },
});

export const {
  setAttachments,
  setTaskAttachments,
  insertAttachment,
  pushDraftAttachment,
  finalizeAttachment,
  removeAttachmentPlaceholder,
  deleteAttachment,
  deleteDraftAttachment,
  restoreAttachment,
  forgetAttachment,
  releaseAttachment,
  moveDraftAttachmentsToTask,
  setAttachmentUploadFields,
} = attachmentSlice.actions;

// One shared empty list: a new one at each call would re-render every screen without attachments.
const NONE: AttachmentRecord[] = [];

export function selectAttachmentsForTask(state: RootState, taskId: string): AttachmentRecord[] {
  return state.attachments.byTaskId[taskId] ?? NONE;
}

export function selectDraftAttachments(state: RootState, draftId: string): AttachmentRecord[] {
  return state.attachments.draftByDraftId[draftId] ?? NONE;
}

export function selectAttachmentCount(state: RootState, id: string): number {
  return selectAttachmentsForTask(state, id).length || selectDraftAttachments(state, id).length;
}

export default attachmentSlice.reducer;
