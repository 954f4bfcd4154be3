import type { RootState } from '../store/state';

/** The question is shown once all its conditions have been met for this long without a break. */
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

/** All conditions for the question except two: the home screen must be in front, and the composer closed. */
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

/** Whether the question has to wait because the composer is open. */
export function selectSessionHoldsDiagnostics(state: RootState): boolean {
  return mayAsk(promptInputsOf(state)) && state.nonPersistent.composerMenuVisible;
}

/** Whether closing the question counts as a no: it does when the user swiped it away, not when the app closed it. */
export function refusalOnDismiss(inputs: {
  stored: boolean | null | undefined;
  isAuthenticated: boolean;
  closedByApp: boolean;
}): boolean {
  return !inputs.closedByApp && isUnset(inputs.stored) && inputs.isAuthenticated;
}
