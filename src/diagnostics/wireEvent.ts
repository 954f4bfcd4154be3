/** A larger event is cut down rather than refused: its name and time still count. */
export const WIRE_MAX_EVENT_BYTES = 16 * 1024;

export interface DrainedRecord {
  id: string | number;
  type: string;
  name: string;
  timestamp: string;
  payload: string;
  priority?: number;
}

export interface WireOptions {
  clientId: string;
  sessionId: string;
  maxBytes: number;
}

function readPayload(text: string): Record<string, unknown> {
  try {
    const payload = JSON.parse(text);
    return payload && typeof payload === 'object' ? payload : {};
  } catch {
    // The event itself still tells that something happened.
    return {};
  }
}

/** An upper bound, since one UTF-16 code unit takes at most three bytes in UTF-8. */
const mayExceed = (value: unknown, maxBytes: number) => JSON.stringify(value).length * 3 > maxBytes;

export function prepareWireEvent(record: DrainedRecord, { clientId, sessionId, maxBytes }: WireOptions) {
  const payload = readPayload(record.payload);
  const event = { type: record.type, name: record.name, timestamp: record.timestamp, clientId, sessionId, payload };
  if (!mayExceed(event, maxBytes)) return event;

  // The breadcrumbs go first: the error itself is worth more than the steps before it.
  const { breadcrumbs: _breadcrumbs, stack, ...rest } = payload;
  const shorter = { ...event, payload: { ...rest, stack: String(stack ?? '').slice(0, 2000), truncated: true } };
  return mayExceed(shorter, maxBytes) ? { ...event, payload: { truncated: true } } : shorter;
}
