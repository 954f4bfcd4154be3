import { makeMutable } from 'react-native-reanimated';
import { normalizeSlotAction, SLOT_NONE } from '../db/composerSlots';
import { editKindOf, originalTextOf, type SessionRow } from '../store/sessionSelectors';
import type { RootState } from '../store/state';
import { actionEnabledForRow } from './actionRules';
import { flapEditDress, type PillDress } from './pillDress';

/** Which controls the edit flap shows, for the UI thread. They stay those of the last edit while the flap leaves. */
export const flapDressSV = makeMutable<PillDress | null>(null);
/** 1 from the end of an edit until the flap has left. */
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

/** Gives the flap the controls that fit a row, before its edit reaches the store. */
export function dressFlapFor(state: RootState, row: SessionRow): void {
  flapLeavingSV.set(0);
  flapDressSV.set(rowDressFor(state, row));
}
