/** A place where an earlier subsystem calls a later one. */
export interface Seam<T extends object> {
  /** Read it at each call: before the later subsystem has joined, these functions do the least that is right. */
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
