import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { appShown, openHome, startPhone, startServer } from './browser';

let server: Awaited<ReturnType<typeof startServer>>;
beforeAll(async () => {
  server = await startServer();
});
afterAll(() => server.stop());

test('every switch of the settings changes what it names, and a reload keeps it', async () => {
  const phone = await startPhone();
  onTestFinished(() => phone.close());
  const page = await openHome(phone, server.address);
  const showSettings = () => page.evaluate(() => (globalThis as any).__tolvoTest.showScreen('Settings'));
  const settings = () =>
    page.evaluate(
      () => ({ ...(globalThis as any).__tolvoTest.getStore().getState().settings }) as Record<string, unknown>,
    );
  await showSettings();

  const switches = {
    'Short list names': 'shortListNames',
    Sounds: 'soundEnabled',
    Haptics: 'hapticsEnabled',
    'Edit on tap': 'editOnTap',
    'separate notes': 'separateNotes',
    'Hide completed tasks': 'hideCompletedMobile',
    'Show days carried over': 'showTrailingDays',
    'Daily summary': 'dailyNotificationEnabled',
    'Share diagnostics': 'telemetryEnabledMobile',
  };
  const before = await settings();
  for (const name of Object.keys(switches)) await page.getByRole('switch', { name, exact: true }).tap();
  const changed = await settings();
  for (const field of Object.values(switches)) expect(!!changed[field], field).toBe(!before[field]);

  await page.getByRole('button', { name: /^Language/ }).tap();
  await page.getByRole('radio', { name: 'Lietuvių' }).tap();
  await page.getByRole('heading', { name: 'Kalba' }).first().waitFor();
  await page.evaluate(() => (globalThis as any).__tolvoTest.stored());
  await page.reload();
  await appShown(page);
  await showSettings();
  await page.getByRole('switch', { name: 'Garsai', exact: true }).waitFor();
  const stored = await settings();
  for (const field of Object.values(switches)) expect(!!stored[field], field).toBe(!before[field]);
});
