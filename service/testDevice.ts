import { randomUUID } from 'node:crypto';
import type { ChangePayload, EntityType, Operation, SyncChange } from '../src/db/records';
import type { ResourceType, Role } from '../src/sharing/records';

export const PASSWORD = 'correct horse';

export async function request(
  port: number,
  method: string,
  path: string,
  body?: unknown,
  token?: string,
): Promise<any> {
  const answer = await fetch(`http://localhost:${port}/api/v1${path}`, {
    method,
    headers: { 'content-type': 'application/json', ...(token && { authorization: `Bearer ${token}` }) },
    body: body === undefined ? undefined : JSON.stringify(body),
  });
  return { status: answer.status, ...((await answer.json()) as Record<string, any>) };
}

export const changeOf = (
  entityType: EntityType,
  entityId: string,
  operation: Operation,
  payload: ChangePayload | null,
  clientTimestamp = new Date().toISOString(),
): SyncChange => ({ entityType, entityId, operation, payload, clientTimestamp });

/** The payload of a task as devices send it, last changed at `at`. */
export function taskPayload(changed: ChangePayload & { at?: string } = {}): ChangePayload {
  const { at = new Date().toISOString(), ...fields } = changed;
  return {
    text: 'Water the plants',
    dateString: '2026-12-22',
    firstDueDate: '2026-12-22',
    createdDate: at,
    updatedDate: at,
    completedDate: null,
    completedUpdatedAt: null,
    completed: false,
    time: null,
    listId: null,
    scheduleOptionId: null,
    sortKey: 'a0',
    sortKeyUpdatedAt: at,
    pinned: false,
    pinnedUpdatedAt: null,
    assigneeUserIds: [],
    assigneesUpdatedAt: null,
    dateStringUpdatedAt: null,
    deletedAt: null,
    ...fields,
  };
}

/** Plays one signed-in device in tests of the service. */
export class TestDevice {
  readonly clientId = randomUUID();
  cursor: string | null = null;

  private constructor(
    public port: number,
    readonly user: { id: string; email: string },
    public tokens: { accessToken: string; refreshToken: string },
  ) {}

  /** Signs up the first time a name is used, signs in afterwards. */
  static async signIn(port: number, name: string): Promise<TestDevice> {
    const login = { email: `${name}@example.com`, password: PASSWORD };
    const signUp = await request(port, 'POST', '/auth/register', { ...login, username: name });
    const { data } = signUp.success ? signUp : await request(port, 'POST', '/auth/login', login);
    return new TestDevice(port, data.user, data);
  }

  call(method: string, path: string, body?: unknown) {
    return request(this.port, method, path, body, this.tokens.accessToken);
  }

  async push(...changes: SyncChange[]) {
    return (await this.call('POST', '/sync/push', { clientId: this.clientId, changes })).data;
  }

  /** Pulls all changes after the device's cursor, page by page. */
  async pull(limit = 500): Promise<SyncChange[]> {
    const changes: SyncChange[] = [];
    for (let hasMore = true; hasMore; ) {
      const { data } = await this.call('POST', '/sync/pull', { cursor: this.cursor, limit });
      changes.push(...data.changes);
      this.cursor = data.cursor;
      hasMore = data.hasMore;
    }
    return changes;
  }

  /** Shares one of the device's lists or notes with another user, who accepts. */
  async share(resourceId: string, other: TestDevice, role: Role, resourceType: ResourceType = 'list') {
    const { data } = await this.call('POST', '/shares', { resourceType, resourceId });
    const member = await this.call('POST', `/shares/${data.share.id}/members`, { userId: other.user.id, role });
    await other.call('POST', `/shares/invites/${member.data.id}/accept`);
    return { shareId: data.share.id as string, memberId: member.data.id as string };
  }
}
