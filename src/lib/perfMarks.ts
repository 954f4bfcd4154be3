// Hooks for a performance probe. In this build they measure nothing and cost a call.

export const isPerfEnabled = (): boolean => false;
export const isPerfVerbose = (): boolean => false;
export const bumpRenderCount = (_name: string, _id?: string, _details?: unknown): number => 0;
export const renderCountSince = (_name: string): number => 0;
export const readRowEffectStamp = () => ({ at: 0, count: 0 });
export const timeSync = <T>(_label: string, run: () => T): T => run();
export const mark = (_name: string, _details?: unknown): void => {};
export const markCommit = mark;
export const markFrames = mark;
export const recordMount = mark;
export const resetCounters = (): void => {};
export const stampRowEffect = (): void => {};
export const startHeartbeat = (): void => {};

export const PerfBus = {
  isHudVisible: (): boolean => false,
  setHudVisible: (_visible: boolean): void => {},
  getEvents: (): unknown[] => [],
  serializePerfReport(): string {
    const events = PerfBus.getEvents();
    return JSON.stringify({ exportedAt: new Date().toISOString(), eventCount: events.length, events }, null, 2);
  },
};
