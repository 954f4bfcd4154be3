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

/** At most three bytes stand for one UTF-16 unit, so this never says too little. */
const mayExceed = (value: unknown, maxBytes: number) => JSON.stringify(value).length * 3 > maxBytes;

export function prepareWireEvent(record: DrainedRecord, { clientId, sessionId, maxBytes }: WireOptions) {
  const payload = readPayload(record.payload);
  const event = { type: record.type, name: record.name, timestamp: record.timestamp, clientId, sessionId, payload };
  if (!mayExceed(event, maxBytes)) return event;

  // The steps before an error are worth less than the error.
  const { breadcrumbs: _breadcrumbs, stack, ...rest } = payload;
  const shorter = { ...event, payload: { ...rest, stack: String(stack ?? '').slice(0, 2000), truncated: true } };
  return mayExceed(shorter, maxBytes) ? { ...event, payload: { truncated: true } } : shorter;
}
