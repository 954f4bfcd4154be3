export interface ApiErrorDetails {
  /** A more precise cause, which some refusals have. */
  reason?: string;
  retryAfterDays?: number;
  window?: string;
  usedBytes?: number;
  quotaBytes?: number;
}

/** The error of every call that was answered with a refusal. Callers branch on `status` and `code`. */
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

/** The status of a refused call; undefined for a failure without an answer. */
export function statusOf(error: unknown): number | undefined {
  return error instanceof ApiError ? error.status : undefined;
}

/**
 * The status of a refusal by the service itself. Answers that come from elsewhere, such as a captive portal, have
 * neither code nor request id. They must never be a reason to drop the user's data.
 */
export function refusalStatus(error: unknown): number | undefined {
  return error instanceof ApiError && (error.code || error.requestId) ? error.status : undefined;
}
