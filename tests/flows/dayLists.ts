import type { Page } from 'playwright-core';
import { soon } from './planPage';

/** A day's rows can be drawn in two ways; the second is chosen on the settings' debug page, until the app is closed. */
export const LISTS = [
  { list: 'the native list', isNative: true },
  { list: 'rows of their own', isNative: false },
];

/** Waits until other rows stand in the place of those that are shown. */
export async function turnToRowsOfTheirOwn(page: Page): Promise<void> {
  await page.getByRole('listitem').first().waitFor();
  await page.evaluate(() => {
    for (const row of document.querySelectorAll('[role=listitem]')) row.setAttribute('data-before', '');
    return (globalThis as any).__tolvoTest.setNativeDayList(false);
  });
  await soon(() => page.locator('[data-before]').count()).toBe(0);
}
