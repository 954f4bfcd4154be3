/** Lets a subsystem call a later one in the import order. Importing the later one could make an import cycle. */
export interface Seam<T extends object> {
  /** The other subsystem's functions, or minimal defaults until it has joined. So read this anew for each call. */
  readonly call: T;
  /** Sets the functions. Called once, in `app/wiring`. */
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
