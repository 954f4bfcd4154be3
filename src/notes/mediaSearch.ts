/** A note can reach other devices seconds or hours before its pictures, so the waits between searches for them grow. */
const FIRST_WAIT_MS = 1000;
const GROWTH = 1.3;
const LONGEST_WAIT_MS = 60_000;
/** Throttles `lookSoon`. It is called after every pull, and there are many while another person edits the note. */
const LEAST_BETWEEN_SIGNS_MS = 3000;

interface Waiting {
  asked: number;
  askedAt: number;
  dueAt: number;
  timer: ReturnType<typeof setTimeout>;
}

/** Looks for attachments that may not be uploaded yet, with backoff, until they are found or `stop` is called. */
export class MediaSearch {
  private readonly waiting = new Map<string, Waiting>();
  private isOver = false;

  /** `find` gets the number of earlier attempts for the id, and resolves to true when no more are needed. */
  constructor(private readonly find: (id: string, asked: number) => Promise<boolean>) {}

  async look(id: string, asked = 0): Promise<void> {
    const isSettled = await this.find(id, asked);
    const askedAt = Date.now();
    const wait = Math.min(FIRST_WAIT_MS * GROWTH ** asked, LONGEST_WAIT_MS);
    if (!isSettled && !this.isOver) this.lookAt(askedAt + wait, id, { asked: asked + 1, askedAt });
  }

  private lookAt(dueAt: number, id: string, { asked, askedAt }: Pick<Waiting, 'asked' | 'askedAt'>): void {
    const look = () => {
      this.waiting.delete(id);
      void this.look(id, asked);
    };
    this.waiting.set(id, { asked, askedAt, dueAt, timer: setTimeout(look, dueAt - Date.now()) });
  }

  /** To be called when missing attachments may have arrived: cuts the current waits short. */
  lookSoon(): void {
    for (const [id, waiting] of [...this.waiting]) {
      clearTimeout(waiting.timer);
      this.lookAt(Math.min(waiting.dueAt, waiting.askedAt + LEAST_BETWEEN_SIGNS_MS), id, waiting);
    }
  }

  stop(): void {
    this.isOver = true;
    for (const { timer } of this.waiting.values()) clearTimeout(timer);
    this.waiting.clear();
  }
}
