import { expect, test } from 'vitest';
import { confirmStatus, newPasswordChecks } from './passwordRules';

test.each([
  ['secret12', '', 'empty'],
  ['', '', 'empty'],
  ['secret12', 'secret12', 'match'],
  ['secret12', 'secr', 'typing'],
  ['secret12', 'secret123', 'mismatch'],
  ['secret12', 'Secr', 'mismatch'],
  ['', 's', 'mismatch'],
])('%j confirmed by %j: %s', (password, confirmation, status) => {
  expect(confirmStatus(password, confirmation)).toBe(status);
});

test.each([
  ['secret1', undefined, { longEnough: false, ok: false }],
  ['secret12', undefined, { longEnough: true, ok: true }],
  ['secret12', 'secret12', { differsFromCurrent: false, ok: false }],
  ['', undefined, { differsFromCurrent: false, ok: false }],
  ['x'.repeat(128), 'secret12', { withinMax: true, ok: true }],
  ['x'.repeat(129), undefined, { withinMax: false, ok: false }],
])('%j in place of %j', (newPassword, currentPassword, checks) => {
  expect(newPasswordChecks({ newPassword, confirmPassword: newPassword, currentPassword })).toMatchObject(checks);
});
