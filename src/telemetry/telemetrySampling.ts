/** The share of records that is kept, by record name. Records with any other name are always kept. */
const SAMPLE_RATES: Record<string, number> = {
  'app.launch': 1,
  'session.start': 1,
  'session.foreground': 1,
  'session.background': 1,
  'crash.script.uncaught': 1,
  'crash.script.promise_rejection': 1,
  'error.caught': 1,
  'crash.native.ios': 1,
  'crash.native.android': 1,
  'perf.cold_start': 1,
  'perf.nav.transition': 0.5,
  'perf.frame_drop': 0.1,
  'perf.memory_snapshot': 1,
  'perf.db.query': 0.05,
  'perf.db.slow_query': 1,
  'perf.anr': 1,
  'api.request': 1,
  'api.failure': 1,
  'sync.push': 1,
  'sync.pull': 1,
  'tolvo.run': 1,
  'tolvo.failure': 1,
  'nav.screen_view': 1,
  'settings.change': 1,
  'debug.opened': 1,
  'counter.task.create': 1,
  'counter.task.complete': 1,
  'counter.task.delete': 1,
  'counter.note.create': 1,
  'counter.attachment.add': 1,
};

export function shouldSample(name: string): boolean {
  const rate = Object.hasOwn(SAMPLE_RATES, name) ? SAMPLE_RATES[name] : 1;
  return rate >= 1 || Math.random() < rate;
}
