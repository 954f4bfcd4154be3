const TELEMETRY_ENABLED_DEFAULT = false;

/** A user who was never asked has not agreed. */
export function resolveTelemetryEnabled(stored: boolean | null | undefined): boolean {
  return stored ?? TELEMETRY_ENABLED_DEFAULT;
}
