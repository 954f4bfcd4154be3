import { afterEach, expect, test, vi } from 'vitest';
import { createLinks } from './links';

// Reads the language of the browser.
vi.mock('../pageTexts', () => ({}));
afterEach(() => vi.unstubAllGlobals());

const APP = 'https://tolvo.example';
const windowAt = (address: string) => ({
  location: new URL(address),
  history: { state: null, replaceState: vi.fn() },
  addEventListener: vi.fn(),
});
const FOREIGN = {
  get location(): URL {
    throw new DOMException('Blocked a frame', 'SecurityError');
  },
};

test.each([
  { place: 'in a tab of its own', parent: null, link: 'tolvo://device-link?code=A', isFollowed: true },
  { place: 'in its own frame at a desk', parent: windowAt(APP), link: 'tolvo://device-link?code=A', isFollowed: true },
  { place: 'on another site', parent: FOREIGN, link: 'tolvo://device-link?code=A', isFollowed: false },
  { place: 'on another site', parent: FOREIGN, link: 'tolvo://invites', isFollowed: true },
])('$link $place is followed: $isFollowed', async ({ parent, link, isFollowed }) => {
  const page = windowAt(`${APP}/#link=${encodeURIComponent(link)}`);
  for (const [name, value] of Object.entries({ ...page, window: page, parent: parent ?? page }))
    vi.stubGlobal(name, value);
  expect(await createLinks({ show: vi.fn() }).initial()).toBe(isFollowed ? link : null);
});
