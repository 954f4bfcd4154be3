import type { IncomingMessage, Server } from 'node:http';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import type { Sessions } from './sessions';
import type { Store } from './store';
import type { Session, Tables } from './tables';
import { visitorOf } from './visitors';

const PING_MS = 25_000;
const TOKEN_REFUSED = 4001;
const SIGNED_OUT = 1000;
/** An app that starts has fetched its shares before its channel is open, on a slow line long before. */
const START_MS = 30_000;

export type Frame = { type: string } & Record<string, unknown>;

interface Client {
  socket: WebSocket;
  session: Session;
  clientId: string;
  answered: boolean;
}

interface Receivers {
  accountId?: string;
  clientId?: string;
  exceptClientId?: string | null;
}

/** The sockets through which devices hear of news while their app is open. */
export class LiveChannel {
  readonly #clients = new Set<Client>();
  // Devices only ever send pongs.
  readonly #server = new WebSocketServer({ noServer: true, maxPayload: 4096 });
  /** Who was told in the last moments that a share has changed. No pull tells of it. */
  #shareNews: Array<{ at: number; receivers: Receivers }> = [];
  readonly #pings = setInterval(() => this.#ping(), PING_MS);
  /** Whether others have changed what a device has not pulled yet. */
  isBehind: (session: Session, clientId: string) => boolean = () => false;

  constructor(
    private readonly store: Store,
    private readonly tables: Tables,
    private readonly sessions: Sessions,
  ) {}

  listen(server: Server, path: string): void {
    server.on('upgrade', (request: IncomingMessage, socket: Duplex, head: Buffer) => {
      const [asked, query] = request.url!.split('?');
      if (asked !== path || visitorOf(request.headers) === 'foreign page') return socket.destroy();
      this.#server.handleUpgrade(request, socket, head, (opened) => this.#welcome(opened, new URLSearchParams(query)));
    });
  }

  /** Goes out once the changes that it tells of are stored. */
  send(frame: Frame, receivers: Receivers): void {
    this.store.afterCommit(() => {
      if (frame.type === 'share_changed') this.#shareNews = [...this.#lateShareNews(), { at: Date.now(), receivers }];
      const text = JSON.stringify(frame);
      for (const { socket } of this.#receivers(receivers)) socket.send(text);
    });
  }

  /** Tells devices that their session has ended, and why. */
  kick(accountId: string, reason: string, exceptClientId: string | null = null): void {
    this.send({ type: 'session_kicked', reason }, { accountId, exceptClientId });
    this.store.afterCommit(() => this.close(SIGNED_OUT, 'signed out', { accountId, exceptClientId }));
  }

  close(code: number, reason: string, receivers: Receivers): void {
    for (const { socket } of this.#receivers(receivers)) socket.close(code, reason);
  }

  closeSession(sessionId: string): void {
    for (const { socket, session } of this.#clients)
      if (session.id === sessionId) socket.close(TOKEN_REFUSED, 'signed out');
  }

  stop(): void {
    clearInterval(this.#pings);
    for (const { socket } of this.#clients) socket.terminate();
  }

  #lateShareNews() {
    return this.#shareNews.filter(({ at }) => Date.now() - at < START_MS);
  }

  #receivers({ accountId, clientId, exceptClientId }: Receivers): Client[] {
    return [...this.#clients].filter(
      (client) =>
        (!accountId || client.session.accountId === accountId) &&
        (!clientId || client.clientId === clientId) &&
        (!exceptClientId || client.clientId !== exceptClientId),
    );
  }

  #welcome(socket: WebSocket, query: URLSearchParams): void {
    socket.on('error', () => socket.terminate());
    const session = this.sessions.authenticate(query.get('token') ?? '');
    const clientId = query.get('clientId');
    // Refused only now: a browser shows the page no reason for a refused upgrade.
    if (!session || !clientId) {
      socket.close(TOKEN_REFUSED, 'token refused');
      return;
    }

    if (session.clientId !== clientId) this.tables.sessions.put(session.id, { ...session, clientId });
    const client: Client = { socket, session, clientId, answered: true };
    this.#clients.add(client);
    socket.on('close', () => this.#clients.delete(client));
    socket.on('pong', () => (client.answered = true));
    socket.send(JSON.stringify({ type: 'connected', clientId, serverBuild: 'local' }));
    // What changed while the channel was closed was told to nobody here.
    if (this.isBehind(session, clientId)) socket.send(JSON.stringify({ type: 'changes', changes: [] }));
    if (this.#lateShareNews().some(({ receivers }) => this.#receivers(receivers).includes(client)))
      socket.send(JSON.stringify({ type: 'share_changed' }));
  }

  /** The app's own ping keeps the device awake; the protocol's, which every browser answers, finds lost connections. */
  #ping(): void {
    for (const client of this.#clients) {
      if (!client.answered) {
        client.socket.terminate();
        continue;
      }
      client.answered = false;
      client.socket.ping();
      client.socket.send(JSON.stringify({ type: 'ping' }));
    }
  }
}
