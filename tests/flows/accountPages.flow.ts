import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { openHome, startPhone, startServer } from './browser';

const PASSWORD = 'correct horse battery';

let server: Awaited<ReturnType<typeof startServer>>;
beforeAll(async () => {
  server = await startServer();
});
afterAll(() => server.stop());

const showScreen = (page: Page, name: string) =>
  page.evaluate((screen) => (globalThis as any).__tolvoTest.showScreen(screen), name);

const auth = (page: Page) => page.evaluate(() => (globalThis as any).__tolvoTest.getStore().getState().auth);

async function signUp(username: string): Promise<Page> {
  const phone = await startPhone();
  onTestFinished(() => phone.close());
  const page = await openHome(phone, server.address);
  await showScreen(page, 'Register');
  await page.getByPlaceholder('Username').fill(username);
  await page.getByPlaceholder('Email').fill(`${username}@example.com`);
  await page.getByPlaceholder('Password (min 8 characters)').fill(PASSWORD);
  await page.getByRole('button', { name: 'Create Account' }).tap();
  await page.getByRole('button', { name: 'Share diagnostics' }).tap();
  await showScreen(page, 'Settings');
  return page;
}

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });

/** For a look at the pages: TOLVO_SHOTS names a folder. */
const look = async (page: Page, name: string) => {
  if (process.env.TOLVO_SHOTS) await page.screenshot({ path: `${process.env.TOLVO_SHOTS}/${name}.png` });
};

test('names are changed on the profile page, but not to one that is taken', async () => {
  await signUp('bruno');
  const page = await signUp('anna');
  await button(page, /^anna/).tap();
  const username = page.getByRole('textbox', { name: 'Username' });
  const save = button(page, 'Save changes');

  await username.fill('an');
  await page.getByText('Usernames need at least 3 characters.').waitFor();
  await username.fill('bru no');
  await expect.poll(() => username.inputValue()).toBe('bruno');
  await page.getByText('That username is taken. Try another.').waitFor();
  await look(page, 'profile');
  await save.tap();
  await expect.poll(() => save.isEnabled()).toBe(true);
  expect((await auth(page)).user.username).toBe('anna');

  await username.fill('anna.b');
  await page.getByText('Available', { exact: true }).waitFor();
  await page.getByRole('textbox', { name: 'Display name' }).fill('  Anna B ');
  await save.tap();
  await page.getByText('Profile updated').waitFor();
  await username.waitFor({ state: 'detached' });
  expect((await auth(page)).user).toMatchObject({ username: 'anna.b', displayName: 'Anna B' });

  await button(page, /^Anna B/).tap();
  await button(page, 'Sign out').tap();
  await button(page, 'Sign Out').tap();
  await expect.poll(async () => (await auth(page)).isAuthenticated).toBe(false);
});
