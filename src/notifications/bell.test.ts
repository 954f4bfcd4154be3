import { expect, test } from 'vitest';
import { bellState, formatBellCount } from './bell';

test.each([
  {
    who: 'a signed-out user',
    signedIn: false,
    unreadCount: 5,
    pendingInvites: 1,
    bell: false,
    badge: 'none',
    count: 0,
  },
  {
    who: 'unread and invitations',
    signedIn: true,
    unreadCount: 3,
    pendingInvites: 2,
    bell: true,
    badge: 'count',
    count: 3,
  },
  { who: 'invitations alone', signedIn: true, unreadCount: 0, pendingInvites: 2, bell: true, badge: 'dot', count: 0 },
  { who: 'a negative count', signedIn: true, unreadCount: -1, pendingInvites: 0, bell: true, badge: 'none', count: 0 },
])('the bell of $who', ({ who: _, signedIn, unreadCount, pendingInvites, ...expected }) => {
  expect(bellState({ signedIn, unreadCount, pendingInvites })).toEqual(expected);
});

test('a count above nine is cut short', () => {
  expect([9, 10, 125].map(formatBellCount)).toEqual(['9', '9+', '9+']);
});
