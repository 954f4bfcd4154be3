import type { Page } from 'playwright-core';
import { body } from './noteScreens';

// What flows of photos in notes have in common.

export const closeNote = async (page: Page): Promise<void> => {
  await page.getByRole('button', { name: 'Done' }).click();
  await body(page).waitFor({ state: 'detached' });
};

/** Pastes photos, no two alike, into the field that has the focus. A file manager copies their names along. */
export const pastePhotos = (page: Page, count = 1): Promise<void> =>
  page.evaluate(async (photos) => {
    const clipboardData = new DataTransfer();
    for (let photo = 0; photo < photos; photo++) {
      const canvas = new OffscreenCanvas(300, 200);
      const context = canvas.getContext('2d')!;
      for (let side = 200; side > 0; side -= 10) {
        context.fillStyle = `hsl(${Math.random() * 360} 70% 50%)`;
        context.fillRect(0, 0, side, side);
      }
      clipboardData.items.add(new File([await canvas.convertToBlob()], `${photo}.png`, { type: 'image/png' }));
    }
    const names = Array.from(clipboardData.files, ({ name }) => `/home/rasa/${name}`);
    clipboardData.setData('text/plain', names.join('\n'));
    document.activeElement!.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }));
  }, count);

/** The attachments that the phone's notes name. */
export const namedPhotos = (page: Page): Promise<string[]> =>
  page.evaluate(() => {
    const notes: any[] = Object.values((globalThis as any).__tolvoTest.getStore().getState().notes.notes).flat();
    return notes
      .flatMap(({ body: html }) => [...html.matchAll(/data-attachment-id="([^"]+)"/g)].map(([, id]) => id))
      .sort();
  });

/** How many photos of the open note can be seen. */
export const shownPhotos = (page: Page): Promise<number> =>
  body(page)
    .locator('.note-tile img')
    .evaluateAll((pictures) => pictures.filter((picture) => (picture as HTMLImageElement).naturalWidth > 0).length);
