/** The one wait that a story may have at a time; a new one takes the place of the last. */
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
