import { spawnSync } from 'node:child_process';
import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome'];

function onPath(names) {
  for (const folder of (process.env.PATH ?? '').split(delimiter)) {
    for (const name of names) {
      try {
        accessSync(join(folder, name), constants.X_OK);
        return join(folder, name);
      } catch {
        // Not in this folder.
      }
    }
  }
  return null;
}

/** The browser that the user flows run in: the one set, the one on the path, or else a newly installed one. Null: none. */
export function findChromium() {
  const found = process.env.TOLVO_CHROMIUM || onPath(NAMES);
  if (found) return found;

  if (process.getuid?.() === 0 && onPath(['apt-get'])) {
    console.log('Installing Chromium');
    const apt = (...args) => spawnSync('apt-get', [...args], { stdio: 'inherit' }).status === 0;
    if (apt('update') && apt('install', '-y', '--no-install-recommends', 'chromium')) return onPath(NAMES);
  }
  console.error('Install Chromium, or set TOLVO_CHROMIUM to the path of a Chromium-based browser.');
  return null;
}
