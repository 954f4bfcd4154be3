import { device } from '../platform/device';
import { noteEditorContract } from './editorContract';

let available: boolean | null = null;

/** Whether the installed app contains the native editor. */
function noteEditorAvailable(): boolean {
  available ??= !!device().noteEditor;
  return available;
}

/** Whether this build can show and edit the bodies of notes. */
export function noteEditorEdits(): boolean {
  return noteEditorAvailable() && noteEditorContract() > 0;
}
