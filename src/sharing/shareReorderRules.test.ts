import { expect, test } from 'vitest';
import type { OwnedShare, ReorderPolicy, Role } from './records';
import { canReorderFor, reorderOverrideFor, showsReorderControls } from './shareReorderRules';

test.each<[policy: ReorderPolicy | null, role: Role, own: boolean | null, mayReorder: boolean]>([
  ['everyone', 'editor', null, true],
  ['owner', 'editor', null, false],
  ['everyone', 'editor', false, false],
  ['owner', 'editor', true, true],
  ['everyone', 'viewer', true, false],
  [null, 'editor', null, false],
])('under "%s" a(n) %s whose exception is %s: %s', (policy, role, canReorder, mayReorder) => {
  expect(canReorderFor({ role, canReorder }, policy)).toBe(mayReorder);
});

test.each([
  ['everyone', null, false],
  ['owner', true, null],
  [null, true, null],
] as const)('under "%s" a switch turned on is stored as %s, turned off as %s', (policy, on, off) => {
  expect([reorderOverrideFor(true, policy), reorderOverrideFor(false, policy)]).toEqual([on, off]);
});

test.each([{ resourceType: 'note' }, { members: [] }, { reorderPolicy: 'somebody' }])(
  'a share with %o has no order to keep',
  (changed) => {
    const share = { resourceType: 'list', members: [{ status: 'declined' }], reorderPolicy: 'owner' };
    expect(showsReorderControls(share as OwnedShare)).toBe(true);
    expect(showsReorderControls({ ...share, ...changed } as OwnedShare)).toBe(false);
  },
);
