import { BookmarkRow } from './BookmarkRow';
import { CompletedToggle } from './CompletedToggle';
import type { FaceProps } from './faceProps';
import { NoteRow } from './NoteRow';
import { TaskRow } from './TaskRow';

interface RowFaceProps extends FaceProps {
  /** As the user has just asked for it, which the row itself may not say yet. */
  completed: boolean;
}

/** What a row shows, whatever places and moves it. */
export function RowFace({ row, setting, editing, completed }: RowFaceProps) {
  if (row.k === 'task') return <TaskRow row={row} setting={setting} editing={editing} completed={completed} />;
  if (row.k === 'note') return <NoteRow row={row} setting={setting} editing={editing} />;
  if (row.k === 'bookmark') return <BookmarkRow row={row} setting={setting} editing={editing} />;
  return <CompletedToggle row={row} setting={setting} />;
}
