// Hooks for a performance probe. In this build they measure nothing and cost a call.

export const PerfBus = {
  isHudVisible: (): boolean => false,
  setHudVisible: (_visible: boolean): void => {},
  getEvents: (): unknown[] => [],
  serializePerfReport(): string {
    const events = PerfBus.getEvents();
    return JSON.stringify({ exportedAt: new Date().toISOString(), eventCount: events.length, events }, null, 2);
  },
};
