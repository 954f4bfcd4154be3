/**
 * What the user has just made of a task, until the page shows it: the row answers the touch by itself, and the page is drawn
 * in a later frame.
 */
export class AskedCompletions {
  private asked = new Map<string, { completed: boolean }>();
  private listeners = new Set<() => void>();

  subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  of(id: string): boolean | undefined {
    return this.asked.get(id)?.completed;
  }

  /** Returns what is to be called when the page has been drawn. A later wish for the same task stays. */
  ask(id: string, completed: boolean): () => void {
    const wish = { completed };
    this.asked.set(id, wish);
    this.tell();
    return () => {
      if (this.asked.get(id) !== wish) return;
      this.asked.delete(id);
      this.tell();
    };
  }

  private tell(): void {
    for (const listener of this.listeners) listener();
  }
}
