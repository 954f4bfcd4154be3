import type { ReactElement } from 'react';
import { BookmarkRow } from './BookmarkRow';
import { CompletedToggle } from './CompletedToggle';
import type { FaceProps } from './faceProps';
import { NoteRow } from './NoteRow';
import { TaskRow } from './TaskRow';

interface RowFaceProps extends FaceProps {
  /** Whether the row shows as completed. Changes at once with the user's tap (optimistic update), before `row` does. */
  completed: boolean;
}

/** The content of a row, the same in every list. The list places and moves it. */
export function RowFace({ row, setting, editing, completed }: RowFaceProps): ReactElement {
  switch (row.k) {
    case 'task':
      return <TaskRow row={row} setting={setting} editing={editing} completed={completed} />;
    case 'note':
      return <NoteRow row={row} setting={setting} editing={editing} />;
    case 'bookmark':
      return <BookmarkRow row={row} setting={setting} editing={editing} />;
    case 'toggle':
      return <CompletedToggle row={row} setting={setting} />;
  }
}
