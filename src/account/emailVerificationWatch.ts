import { getSyncMeta } from '../db/syncMeta';
import { device } from '../platform/device';
import { AuthManager } from '../sync/authManager';
import { EMAIL_RECHECK_MS } from '../sync/emailGate';
import { WebSocketClient } from '../sync/webSocketClient';
import { buildWsUrl } from '../sync/wsUrl';

const WATCH_RETRY_BASE_MS = 5000;
const WATCH_RETRY_MAX_MS = 60_000;

const KICK_REASONS = ['account_deleted', 'address_claimed'];

async function readSession(): Promise<{ token?: string | null; clientId?: string }> {
  let token: string | null | undefined;
  try {
    token = await AuthManager.getAccessToken();
    return { token, clientId: (await getSyncMeta())?.clientId };
  } catch (error) {
    console.warn('[emailVerificationWatch] could not read the session', error);
    return { token };
  }
}

function readFrame(data: unknown): { type?: unknown; reason?: unknown } {
  try {
    return JSON.parse(String(data)) ?? {};
  } catch {
    return {};
  }
}

/**
 * Calls `onSignal` whenever the email address may have been confirmed: when the service says so, when the app comes to
 * the front, and by polling. The caller has to fetch the account to know for sure. Returns the function to stop.
 */
export function watchForEmailVerified(onSignal: () => void): () => void {
  const { lifecycle } = device();
  let stopped = false;
  let socket: WebSocket | null = null;
  let retry: ReturnType<typeof setTimeout> | null = null;
  let attempt = 0;

  const scheduleRetry = () => {
    if (stopped || retry) return;
    retry = setTimeout(connect, Math.min(WATCH_RETRY_BASE_MS * 2 ** attempt, WATCH_RETRY_MAX_MS));
    attempt++;
  };

  const close = () => {
    stopped = true;
    if (retry) clearTimeout(retry);
    retry = null;
    const closing = socket;
    socket = null;
    if (!closing) return;
    closing.onclose = null;
    closing.onmessage = null;
    try {
      closing.close(1000, 'verified or left');
    } catch {
      // If closing the socket fails, it is already closed.
    }
  };

  const receive = ({ data }: { data?: unknown }) => {
    const { type, reason } = readFrame(data);
    if (type === 'email_verified') onSignal();
    if (type !== 'session_kicked') return;
    close();
    const known = KICK_REASONS.find((one) => one === reason) ?? 'session_revoked';
    WebSocketClient.handleSessionKicked(known).catch((error) =>
      console.warn('[emailVerificationWatch] session kick failed', error),
    );
  };

  async function connect(): Promise<void> {
    retry = null;
    if (stopped) return;
    const { token, clientId } = await readSession();
    if (stopped) return;
    if (!token || !clientId) return scheduleRetry();
    let opened: WebSocket;
    try {
      opened = new WebSocket(buildWsUrl(token, clientId));
    } catch {
      return scheduleRetry();
    }
    socket = opened;
    opened.onopen = () => {
      attempt = 0;
    };
    opened.onmessage = receive;
    opened.onclose = () => {
      if (socket === opened) socket = null;
      scheduleRetry();
    };
  }

  const subscription = lifecycle.onChange((state) => {
    if (state === 'active') onSignal();
  });
  const interval = setInterval(() => {
    if (lifecycle.current() === 'active') onSignal();
  }, EMAIL_RECHECK_MS);
  void connect();

  return () => {
    clearInterval(interval);
    subscription.remove();
    close();
  };
}
