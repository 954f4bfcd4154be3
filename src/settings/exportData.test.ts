import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openTestApp, type TestApp } from '../../tests/testApp';
import { initI18n } from '../i18n/i18n';
import { AuthManager } from '../sync/authManager';
import { wipeLocalUserData } from '../sync/localWipe';
import { _setActiveToastRef, type ToastOperations } from '../ui/toast';
import { exportData } from './exportData';

const OFFLINE = "Couldn't prepare export. Check your connection and try again.";
const FILE = '/files/tolvo-export-2026-12-24.json';

let app: TestApp;
let toasts: string[];
const answer =
  (body: object, status = 200) =>
  async () =>
    Response.json(body, { status });
const success = answer({ success: true, data: { tasks: [], name: 'Anna' } });

beforeEach(async () => {
  initI18n('en');
  // In the phone's time zone it is already the next day.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-23T22:30:00Z') });
  toasts = [];
  _setActiveToastRef({ error: (title: string) => String(toasts.push(title)) } as Partial<ToastOperations> as never);
  app = await openTestApp();
  await AuthManager.setTokens('access', 'refresh');
  await AuthManager.setUser({ id: 'anna', email: 'anna@example.com' });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const exportsKept = () => [...app.device.files.texts.keys()].filter((path) => path.endsWith('.json'));

test('the file holds the answer as it came, and takes the place of earlier ones', async () => {
  vi.stubGlobal('fetch', success);
  app.device.files.texts.set('/files/tolvo-eksportas-2026-01-02.json', '{}').set('/files/mine.json', '{}');
  await exportData();
  expect(app.device.files.texts.get(FILE)).toBe('{\n  "tasks": [],\n  "name": "Anna"\n}');
  expect(exportsKept()).toEqual(['/files/mine.json', FILE]);
  expect(app.device.seen.openedDocuments).toEqual([`file://${FILE}`]);

  await wipeLocalUserData();
  expect(exportsKept()).toEqual(['/files/mine.json']);
});

test.each([
  { failure: 'a refusal', fetch: answer({ success: false, error: 'Not today.' }, 403), toast: 'Not today.' },
  { failure: 'an answer without an export', fetch: answer({ success: true }), toast: OFFLINE },
  { failure: 'no connection', fetch: async () => Promise.reject(new Error('Network request failed')), toast: OFFLINE },
])('$failure leaves no file', async ({ fetch, toast }) => {
  vi.stubGlobal('fetch', fetch);
  await exportData();
  expect([toasts, exportsKept()]).toEqual([[toast], []]);
});

test('a sign-out during the export leaves nothing behind', async () => {
  vi.stubGlobal('fetch', async () => {
    await AuthManager.clearTokens();
    return success();
  });
  await exportData();
  expect([toasts, exportsKept(), app.device.seen.openedDocuments]).toEqual([[], [], []]);
});
