import type { ReactElement } from 'react';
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
