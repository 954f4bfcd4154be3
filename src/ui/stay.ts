/**
 * Tracks whether something that comes and goes, such as a toast or a sheet, is shown, leaving or gone. However often it
 * is told to leave, `onGone` runs once for each departure, and not at all if it is shown again on its way out.
 * A timer measures the way out, since animations do not report their end while the app is hidden.
 */
export class Stay {
  private leaving: ReturnType<typeof setTimeout> | null = null;
  private here = false;

  constructor(private onGone: () => void) {}

  /** False when it was shown already. */
  enter(): boolean {
    const came = !this.here || this.leaving !== null;
    this.stopLeaving();
    this.here = true;
    return came;
  }

  /** False when it is gone or already leaving. */
  leave(afterMs: number): boolean {
    if (!this.here || this.leaving) return false;
    this.leaving = setTimeout(() => {
      this.leaving = null;
      this.here = false;
      this.onGone();
    }, afterMs);
    return true;
  }

  isStaying(): boolean {
    return this.here && !this.leaving;
  }

  isAway(): boolean {
    return !this.here;
  }

  /** To be called when the view unmounts: nothing is reported any more. */
  end(): void {
    this.stopLeaving();
    this.here = false;
  }

  private stopLeaving(): void {
    if (this.leaving) clearTimeout(this.leaving);
    this.leaving = null;
  }
}
