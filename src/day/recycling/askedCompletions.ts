/**
 * Optimistic state of tasks that the user has just ticked or reopened. The row shows it at once, and the page follows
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

  /**
   * Makes the row show this state until the returned function is called. Call that when the page has re-rendered. It
   * does nothing if the user has tapped the task again since.
   */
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
