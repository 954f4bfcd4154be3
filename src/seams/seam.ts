/** A place where an earlier subsystem calls a later one. */
export interface Seam<T extends object> {
  /** Read this at each call: until the later subsystem has joined, its functions are minimal defaults. */
  readonly call: T;
  /** Called once, in `app/wiring`. */
  join(subsystem: T): void;
}

export function seamOf<T extends object>(least: T): Seam<T> {
  let joined = least;
  return {
    get call() {
      return joined;
    },
    join(subsystem) {
      joined = subsystem;
    },
  };
}
