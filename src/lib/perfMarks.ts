// Hooks for a performance probe. In this build they measure nothing and cost only a function call.

const nothing = (_name?: string, _details?: unknown): void => {};

/** @offered The calls by which screens and rows report their work to the probe. */
export const PerfMarks = {
  isPerfEnabled: () => false,
  isPerfVerbose: () => false,
  bumpRenderCount: (_name: string, _id?: string, _details?: unknown) => 0,
  renderCountSince: (_name: string) => 0,
  readRowEffectStamp: () => ({ at: 0, count: 0 }),
  timeSync: <T>(_label: string, run: () => T): T => run(),
  mark: nothing,
  markCommit: nothing,
  markFrames: nothing,
  recordMount: nothing,
  resetCounters: nothing,
  stampRowEffect: nothing,
  startHeartbeat: nothing,
};

export const PerfBus = {
  isHudVisible: (): boolean => false,
  setHudVisible: (_visible: boolean): void => {},
  getEvents: (): unknown[] => [],
  serializePerfReport(): string {
    const events = PerfBus.getEvents();
    return JSON.stringify({ exportedAt: new Date().toISOString(), eventCount: events.length, events }, null, 2);
  },
};
