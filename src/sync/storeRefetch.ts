import type { UnknownAction } from '@reduxjs/toolkit';
import { getStore } from '../store/access';
import type { TolvoStore } from '../store/state';
import { AuthManager } from './authManager';

interface Refetched {
  /** The module, as warnings name it. */
  name: string;
  setStatus(status: 'loading' | 'error'): UnknownAction;
  /** Stores what the service answers. Once `isCurrent` says no, the user has left, and nothing may be stored any more. */
  load(store: TolvoStore, isCurrent: () => boolean): Promise<void>;
}

/** Brings a part of the store up to date with the service, one fetch at a time. */
export class StoreRefetch {
  private generation = 0;
  private running: Promise<void> | null = null;
  private queued: Promise<void> | null = null;

  constructor(private readonly part: Refetched) {}

  isRunning(): boolean {
    return this.running !== null;
  }

  /** Gives what tells whether the user of this moment is still there. */
  session(): () => boolean {
    const own = this.generation;
    return () => own === this.generation;
  }

  /** Does nothing while a fetch is under way. */
  async start(): Promise<void> {
    if (this.running) return;
    const isCurrent = this.session();
    if (!(await AuthManager.isAuthenticated()) || !isCurrent() || this.running) return;
    const store = getStore();
    if (!store) return;
    this.running = this.run(store, isCurrent);
    await this.running;
  }

  /** Resolves after a fetch that began later than this call: one that is under way may have missed what the caller knows of. */
  startSince(): Promise<void> {
    this.queued ??= Promise.resolve(this.running).then(async () => {
      this.queued = null;
      await this.start();
      // Somebody else may have begun one in between; it is as new.
      await this.running;
    });
    return this.queued;
  }

  /** At a sign-out: what is under way stores nothing any more. */
  forget(): void {
    this.generation++;
    this.running = null;
  }

  private async run(store: TolvoStore, isCurrent: () => boolean): Promise<void> {
    store.dispatch(this.part.setStatus('loading'));
    try {
      await this.part.load(store, isCurrent);
    } catch (error) {
      if (!isCurrent()) return;
      console.warn(`[${this.part.name}] refetch failed`, error);
      store.dispatch(this.part.setStatus('error'));
    } finally {
      if (isCurrent()) this.running = null;
    }
  }
}
