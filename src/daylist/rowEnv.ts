import { reminderDueMs } from '../notifications/reminderDates';
import type { UserLookup } from '../sharing/userResolver';
import { selectCanReorderRow, selectIsViewerForResource } from '../store/sharingRights';
import type { RootState } from '../store/state';
import type { Theme } from '../ui/colorThemes';
import { formatTimeOfDay } from '../ui/timeOfDay';
import { newRowDotInk } from './NewRowDot';
import type { RowEnv } from './rowFragments';

export interface RowEnvInputs {
  t: RowEnv['t'];
  language: string;
  todayDate: string;
  /** Rows show times of day, so they must be formatted again when the time zone changes. */
  timeZone: string;
  theme: Theme;
  lists: RootState['lists']['lists'];
  roleByResourceId: RootState['sharing']['roleByResourceId'];
  sharedWithMe: RootState['sharing']['sharedWithMe'];
  userOf: UserLookup;
}

function formatTime(time: string): string {
  const due = reminderDueMs(time);
  return Number.isFinite(due) ? formatTimeOfDay(new Date(due)) : '';
}

function makeRowEnv(inputs: RowEnvInputs): RowEnv {
  const { t, language, todayDate, theme, lists, roleByResourceId, sharedWithMe, userOf } = inputs;
  const colors = new Map(lists.map(({ id, color }) => [id, color || null]));
  const inks = new Map<string | null, string>();
  const rights = { sharing: { roleByResourceId: roleByResourceId ?? {}, sharedWithMe } } as RootState;
  return {
    t,
    language,
    todayDate,
    colorOf: (listId) => (listId && colors.get(listId)) || null,
    isViewer: (row) => selectIsViewerForResource(rights, row.listId),
    canReorder: (row) => selectCanReorderRow(rights, row),
    dotInkOf(color) {
      const ink = inks.get(color) ?? newRowDotInk(color, theme);
      inks.set(color, ink);
      return ink;
    },
    formatTime,
    userOf,
  };
}

let last: { inputs: RowEnvInputs; env: RowEnv } | null = null;

/**
 * Returns the same environment to all pages until an input changes. The pages share the cached rows, and a new
 * environment makes all of these obsolete.
 */
export function rowEnvFor(inputs: RowEnvInputs): RowEnv {
  const names = Object.keys(inputs) as Array<keyof RowEnvInputs>;
  if (!last || names.some((name) => last?.inputs[name] !== inputs[name])) last = { inputs, env: makeRowEnv(inputs) };
  return last.env;
}
