export interface ApiErrorDetails {
  /** A finer cause of some refusals. */
  reason?: string;
  retryAfterDays?: number;
  window?: string;
  usedBytes?: number;
  quotaBytes?: number;
}

/** The one failure of a call that reached the service. Callers branch on `status` and `code`. */
export class ApiError extends Error implements ApiErrorDetails {
  override name = 'ApiError';
  reason?: string;
  retryAfterDays?: number;
  window?: string;
  usedBytes?: number;
  quotaBytes?: number;

  constructor(
    message: string,
    readonly status: number,
    readonly code?: string,
    readonly requestId?: string,
    details: ApiErrorDetails = {},
  ) {
    super(message);
    Object.assign(this, details);
  }
}

/** The status of a refused call; undefined for a failure that never reached the service. */
export function statusOf(error: unknown): number | undefined {
  return error instanceof ApiError ? error.status : undefined;
}

/**
 * The status of a refusal by the service itself. A page that answers in its place, as a captive portal does, names no code
 * and no request; what it says of the user's data is no reason to drop any.
 */
export function refusalStatus(error: unknown): number | undefined {
  return error instanceof ApiError && (error.code || error.requestId) ? error.status : undefined;
}
