import type { Page } from 'playwright-core';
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

test('lists are added, renamed and reordered by finger and by key, and a reload keeps it', async () => {
  const phone = await startPhone();
  onTestFinished(() => phone.close());
  const page = await openHome(phone, server.address);
  await page.evaluate(() => (globalThis as any).__tolvoTest.showScreen('Settings'));
  await page.getByRole('button', { name: 'Lists', exact: true }).tap();

  const handles = page.getByRole('button', { name: /^Reorder / });
  const order = () => handles.evaluateAll((all) => all.map((handle) => handle.getAttribute('aria-label')?.slice(8)));
  await page.getByRole('button', { name: 'Add new list' }).tap();
  await page.getByRole('textbox').last().fill('Garden');
  await page.getByRole('button', { name: 'Create' }).tap();
  await expect.poll(order).toEqual(['Work', 'Personal', 'Groceries', 'Garden']);

  // Emptying a name keeps it.
  await page.getByRole('button', { name: 'Garden', exact: true }).tap();
  await page.getByRole('textbox').last().fill(' ');
  await page.getByRole('button', { name: 'Save' }).tap();
  await page.getByRole('button', { name: 'Save' }).waitFor({ state: 'detached' });

  await dragBy(page, 'Reorder Garden', -3 * 58);
  await expect.poll(order).toEqual(['Garden', 'Work', 'Personal', 'Groceries']);
  await page.getByRole('button', { name: 'Reorder Work' }).focus();
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('ArrowDown');
  const wanted = ['Garden', 'Personal', 'Groceries', 'Work'];
  await expect.poll(order).toEqual(wanted);

  await page.evaluate(() => (globalThis as any).__tolvoTest.stored());
  await page.goto(`${server.address}/?test`);
  await appShown(page);
  await page.evaluate(() => (globalThis as any).__tolvoTest.showScreen('EditListsSettings'));
  await expect.poll(order).toEqual(wanted);
});

/** With a finger, in steps that a gesture can follow. */
async function dragBy(page: Page, name: string, distance: number): Promise<void> {
  const box = await page.getByRole('button', { name }).boundingBox();
  if (!box) throw new Error(`${name} is not on the page`);
  const finger = await page.context().newCDPSession(page);
  const x = box.x + box.width / 2;
  const y = box.y + box.height / 2;
  await finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x, y }] });
  for (let step = 1; step <= 12; step++)
    await finger.send('Input.dispatchTouchEvent', {
      type: 'touchMove',
      touchPoints: [{ x, y: y + (distance * step) / 12 }],
    });
  await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
}
