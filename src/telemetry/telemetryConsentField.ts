/** The setting that stores whether the user has agreed to diagnostics on this kind of client. */
export const TELEMETRY_CONSENT_FIELD = 'telemetryEnabledMobile';
/** The consent settings of other kinds of client, which this device ignores. */
export const TELEMETRY_CONSENT_FIELDS_OTHER_PLATFORMS = ['telemetryEnabledWeb', 'telemetryEnabledDesktop'];
const TELEMETRY_ENABLED_DEFAULT = false;

/** A user who was never asked has not agreed. */
export function resolveTelemetryEnabled(stored: boolean | null | undefined): boolean {
  return stored ?? TELEMETRY_ENABLED_DEFAULT;
}
