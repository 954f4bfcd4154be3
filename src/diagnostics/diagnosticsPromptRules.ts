import type { RootState } from '../store/state';

/** The moment must stay quiet for this long before the question is asked. */
export const PROMPT_SETTLE_MS = 600;
export const PRIVACY_POLICY_URL = 'https://tolvo.app/privacy';

export interface PromptInputs {
  stored: boolean | null | undefined;
  isAuthenticated: boolean;
  hasCompletedOnboarding: boolean;
  pullLanded: boolean;
  initialSyncOverlayVisible: boolean;
  homeFocused: boolean;
  sessionLive: boolean;
}

const isUnset = (stored: boolean | null | undefined) => stored == null;

/** Everything but the screen and the session in the way. */
const mayAsk = (inputs: Omit<PromptInputs, 'homeFocused' | 'sessionLive'>) =>
  isUnset(inputs.stored) &&
  inputs.isAuthenticated &&
  inputs.hasCompletedOnboarding &&
  inputs.pullLanded &&
  !inputs.initialSyncOverlayVisible;

export function shouldAskDiagnostics(inputs: PromptInputs): boolean {
  return mayAsk(inputs) && inputs.homeFocused && !inputs.sessionLive;
}

export function promptInputsOf({ settings, auth, nonPersistent }: RootState) {
  return {
    stored: settings.telemetryEnabledMobile,
    isAuthenticated: auth.isAuthenticated,
    hasCompletedOnboarding: settings.hasCompletedOnboarding,
    pullLanded: nonPersistent.syncPullLanded,
    initialSyncOverlayVisible: nonPersistent.initialSyncOverlayVisible,
  };
}

/** An open composer holds the question back. */
export function selectSessionHoldsDiagnostics(state: RootState): boolean {
  return mayAsk(promptInputsOf(state)) && state.nonPersistent.composerMenuVisible;
}

/** A user who swipes the question away has answered it. */
export function refusalOnDismiss(inputs: {
  stored: boolean | null | undefined;
  isAuthenticated: boolean;
  closedByApp: boolean;
}): boolean {
  return !inputs.closedByApp && isUnset(inputs.stored) && inputs.isAuthenticated;
}
