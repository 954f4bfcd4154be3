// The animation runtime asks for frames while it loads; Node has none.
globalThis.requestAnimationFrame ??= (run: FrameRequestCallback) =>
  setTimeout(() => run(performance.now()), 16) as unknown as number;
globalThis.cancelAnimationFrame ??= (id?: number | null) => clearTimeout(id ?? undefined);
