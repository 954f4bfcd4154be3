import type { Store, ThunkDispatch, UnknownAction } from '@reduxjs/toolkit';
import type { AttachmentsState } from '../attachments/attachmentsSlice';
import type { AppSettings } from '../db/records';
import type { NotificationsState } from '../notifications/notificationsSlice';
import type { UnseenState } from '../notifications/unseenSlice';
import type { SharingState } from '../sharing/sharingSlice';
import type { AuthState } from '../sync/authSlice';
import type { AppDayState } from './appDaySlice';
import type { BookmarksState } from './bookmarksSlice';
import type { ListsState } from './listsSlice';
import type { NotesState } from './notesSlice';
import type { ScheduleState } from './scheduleSlice';
import type { SessionState } from './sessionSlice';
import type { TasksState } from './tasksSlice';

export interface RootState {
  tasks: TasksState;
  app: AppDayState;
  nonPersistent: SessionState;
  settings: AppSettings;
  lists: ListsState;
  schedule: ScheduleState;
  auth: AuthState;
  attachments: AttachmentsState;
  notes: NotesState;
  bookmarks: BookmarksState;
  sharing: SharingState;
  notifications: NotificationsState;
  unseen: UnseenState;
}

/** `dispatch` returns undefined when the viewer gate has refused the action. */
export type TolvoStore = Omit<Store<RootState>, 'dispatch'> & {
  dispatch: ThunkDispatch<RootState, undefined, UnknownAction>;
};
