import type { LaunchScreen } from '../src/platform/system';
import { pageTexts } from './pageTexts';

const FADE_MS = 250;
const LATE_MS = 8000;

const part = (name: string) => document.getElementById(`launch-${name}`)!;

export function clearLaunchMessage(): void {
  part('message').hidden = true;
}

/** Puts a message and a button under the icon; the button clears them again. */
export function showLaunchMessage(title: string, message: string, buttonLabel: string, onPress: () => void): void {
  const button = part('button') as HTMLButtonElement;
  part('title').textContent = title;
  part('text').textContent = message;
  button.textContent = buttonLabel;
  button.onclick = () => {
    clearLaunchMessage();
    onPress();
  };
  part('message').hidden = false;
}

/** Tells the user when reading the stored days takes long. The message disappears with the launch screen. */
export function tellWhenLate(reading: Promise<unknown>): void {
  const { lateTitle, late, retry } = pageTexts;
  const silence = setTimeout(() => {
    if (part('message').hidden) showLaunchMessage(lateTitle, late, retry, () => location.reload());
  }, LATE_MS);
  const end = () => clearTimeout(silence);
  reading.then(end, end);
}

export const launchScreen: LaunchScreen = {
  hide() {
    const screen = document.getElementById('launch');
    if (!screen) return;
    screen.style.opacity = '0';
    screen.style.pointerEvents = 'none';
    setTimeout(() => screen.remove(), FADE_MS);
  },
  showFailure: showLaunchMessage,
};
