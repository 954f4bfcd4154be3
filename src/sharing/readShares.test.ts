import { expect, test } from 'vitest';
import { displayLabel } from './people';
import { sharingStateFromSnapshot } from './sharingSlice';

test.each([
  { damage: 'nothing but the id', entry: { resourceId: 'list' } },
  { damage: 'null for every record', entry: { resourceId: 'list', members: null, owner: null, invitedBy: null } },
  {
    damage: 'names that are none',
    entry: {
      resourceId: 'list',
      members: [null, 'Ona', { displayName: {} }],
      owner: { username: 7 },
      invitedBy: { email: [] },
    },
  },
])('a share with $damage can be shown all the same', ({ entry }) => {
  const { ownedShares, sharedWithMe, invites } = sharingStateFromSnapshot({
    ownedShares: [entry],
    sharedWithMe: [entry],
    invites: [entry],
  });
  const people = [...ownedShares, ...sharedWithMe].flatMap(({ members }) => [...members]);
  expect([...people, sharedWithMe[0].owner, invites[0].invitedBy].map(displayLabel).join('')).toBe('');
});
