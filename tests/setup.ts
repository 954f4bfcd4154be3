import { vi } from 'vitest';
import { beginAtAskedDate } from './shownTime';

/** The globals as the thread had them before its first file. */
const FIRST = Symbol.for('tolvo.firstGlobals');
const thread = globalThis as { [FIRST]?: PropertyDescriptorMap; __vitest_mocker__?: { reset(): void } };

// A thread runs many files, which takes a third of the work. Each begins as if it were the first.
vi.useRealTimers();
vi.unstubAllEnvs();
// Whoever undoes its own stubs would otherwise undo those of an earlier file too, and with them what it has set since.
vi.unstubAllGlobals();
thread.__vitest_mocker__?.reset();
vi.resetModules();
thread[FIRST] ??= Object.getOwnPropertyDescriptors(globalThis);
for (const [name, first] of Object.entries(thread[FIRST])) {
  const now = Object.getOwnPropertyDescriptor(globalThis, name);
  const isSame = Object.is(now?.value, first.value) && now?.get === first.get;
  if (!isSame && !name.startsWith('__vitest')) Object.defineProperty(globalThis, name, first);
}
beginAtAskedDate();

// The animation runtime asks for frames while it loads; Node has none.
globalThis.requestAnimationFrame ??= (run: FrameRequestCallback) =>
  setTimeout(() => run(performance.now()), 16) as unknown as number;
globalThis.cancelAnimationFrame ??= (id?: number | null) => clearTimeout(id ?? undefined);

/** By itself it gives up after a second, which a busy machine can need for one answer of the service. */
const PATIENCE_MS = 40_000;
const { waitFor } = vi;
vi.waitFor = (look, options = { timeout: PATIENCE_MS }) => waitFor(look, options);
