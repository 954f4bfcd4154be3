import { vi } from 'vitest';

// The animation runtime asks for frames while it loads; Node has none.
globalThis.requestAnimationFrame ??= (run: FrameRequestCallback) =>
  setTimeout(() => run(performance.now()), 16) as unknown as number;
globalThis.cancelAnimationFrame ??= (id?: number | null) => clearTimeout(id ?? undefined);

/** By itself it gives up after a second, which a busy machine can need for one answer of the service. */
const PATIENCE_MS = 15_000;
const { waitFor } = vi;
vi.waitFor = (look, options = { timeout: PATIENCE_MS }) => waitFor(look, options);
