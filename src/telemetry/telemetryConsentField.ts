/** The user's answer on this kind of client, among the settings. */
export const TELEMETRY_CONSENT_FIELD = 'telemetryEnabledMobile';
/** The answers that other kinds of client keep; this device never applies them. */
export const TELEMETRY_CONSENT_FIELDS_OTHER_PLATFORMS = ['telemetryEnabledWeb', 'telemetryEnabledDesktop'];
const TELEMETRY_ENABLED_DEFAULT = false;

/** A user who was never asked has not agreed. */
export function resolveTelemetryEnabled(stored: boolean | null | undefined): boolean {
  return stored ?? TELEMETRY_ENABLED_DEFAULT;
}
