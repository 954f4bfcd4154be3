/** The timer for a story's pauses. A story has only one at a time, so a new one replaces the last. */
export function createHoldTimer(): { wait(ms: number, then: () => void): void; clear(): void } {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const clear = () => clearTimeout(timer);
  return {
    wait(ms, then) {
      clear();
      timer = setTimeout(then, ms);
    },
    clear,
  };
}
