import { makeMutable } from 'react-native-reanimated';
import { normalizeSlotAction, SLOT_NONE } from '../db/composerSlots';
import { editKindOf, originalTextOf, type SessionRow } from '../store/sessionSelectors';
import type { RootState } from '../store/state';
import { actionEnabledForRow } from './actionRules';
import { flapEditDress, type PillDress } from './pillDress';

/** Which controls the pill for edits shows, for the UI thread. After an edit they stay until the pill has left. */
export const flapDressSV = makeMutable<PillDress | null>(null);
/** 1 from the end of an edit until the pill for edits has left the screen. */
export const flapLeavingSV = makeMutable(0);

function rowDressFor(state: RootState, row: SessionRow): PillDress {
  const action = normalizeSlotAction(state.settings.composerSlotRight, SLOT_NONE);
  const quickLeads = action === 'newTaskPosition';
  return flapEditDress({
    kind: editKindOf(row),
    hasText: !!originalTextOf(row),
    reminder: !!row.scheduleOptionId || !!row.time,
    quickAvailable: !quickLeads && actionEnabledForRow(state, row, action),
    quickLeads,
  });
}

/** Makes the pill for edits show the controls that fit a row, before the row's edit reaches the store. */
export function dressFlapFor(state: RootState, row: SessionRow): void {
  flapLeavingSV.set(0);
  flapDressSV.set(rowDressFor(state, row));
}
