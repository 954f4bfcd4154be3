import type { Subscription } from '../../src/platform/subscription';

/** Callbacks for one kind of event. */
export class Listeners<Event = void> {
  private readonly callbacks = new Set<{ call(event: Event): void }>();

  add(callback: (event: Event) => void): Subscription {
    const entry = { call: callback };
    this.callbacks.add(entry);
    return { remove: () => void this.callbacks.delete(entry) };
  }

  tell(event: Event): void {
    for (const { call } of [...this.callbacks]) call(event);
  }
}
