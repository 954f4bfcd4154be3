/**
 * The stay of something that comes and goes, such as a toast or a sheet. However often and by whoever it is told to
 * leave, `onGone` runs once for each departure. One that is called back while it leaves has not left.
 * The way out is timed by a timer, since animations report nothing while the app is hidden.
 */
export class Stay {
  private leaving: ReturnType<typeof setTimeout> | null = null;
  private here = false;

  constructor(private onGone: () => void) {}

  /** False when it was here already. */
  enter(): boolean {
    const came = !this.here || this.leaving !== null;
    this.stopLeaving();
    this.here = true;
    return came;
  }

  /** False when it is not here, or leaves already. */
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

  /** Its view is going away: nothing is reported any more. */
  end(): void {
    this.stopLeaving();
    this.here = false;
  }

  private stopLeaving(): void {
    if (this.leaving) clearTimeout(this.leaving);
    this.leaving = null;
  }
}
