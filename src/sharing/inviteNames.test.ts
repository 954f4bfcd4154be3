import { expect, test } from 'vitest';
import type { NotificationItem } from '../notifications/records';
import { inviteNames, pendingShareIds } from './inviteNames';
import type { ShareInvite } from './records';

const invite = (shareId: string, resourceName?: string | null) => ({ shareId, resourceName }) as ShareInvite;
const told = (shareId: string, body: string) =>
  ({ type: 'share_invite', body, data: { shareId } }) as unknown as NotificationItem;

test.each([
  { from: 'the invitation', items: [told('s', 'Old')], invites: [invite('s', ' Home ')], name: 'Home' },
  { from: 'the notification', items: [told('s', 'Home'), told('s', 'Older')], invites: [invite('s')], name: 'Home' },
  {
    from: 'neither, when the service says that there is none',
    items: [told('s', 'Old')],
    invites: [invite('s', null)],
  },
  { from: 'neither, without an invitation of that share', items: [told('other', 'Old')], invites: [invite('s')] },
])('the name of a share comes from $from', ({ items, invites, name }) => {
  expect(inviteNames(items, invites).get('s')).toBe(name);
});

test('an invitation without a share waits for nothing', () => {
  expect([...pendingShareIds([invite('s'), invite('')])]).toEqual(['s']);
});
