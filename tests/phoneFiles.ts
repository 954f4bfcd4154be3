import { expect } from 'vitest';
import type * as userFiles from './userFiles';

/** A phone in a play with files. */
export interface FileUser {
  /** Of the modules that hold the phone. */
  files: typeof userFiles;
  /** All that the user does with files happens in here. */
  use(work: () => Promise<void>): Promise<void>;
  rows(sql: string): Promise<Array<Record<string, any>>>;
  /** Sends every file that is only here, also where that has failed, and shows what the phone has. */
  sendFiles(): Promise<void>;
}

const MOST_FILES = 5;

/**
 * The files that users add to tasks and notes, each a text of its own. In the end each that nobody has deleted stands where
 * it was added, and whoever sees that task or note has it there.
 */
export class AddedFiles {
  private readonly added = new Map<string, { taskId: string; phone: FileUser }>();
  private readonly deleted = new Set<string>();
  /** By their names. */
  private readonly inNotes = new Map<string, { noteId: string; phone: FileUser }>();

  /** Who loses the right to write in a task of somebody else keeps what was added there in a copy of it. */
  constructor(private readonly mayBeCopied = false) {}

  async add(phone: FileUser, taskId: string): Promise<void> {
    // What goes on a task that was just taken away goes with it, before the screen has followed.
    if ((await phone.rows(`SELECT deletedAt FROM tasks WHERE id = '${taskId}'`))[0].deletedAt) return;
    // None gets more than the service takes, whatever comes back.
    if ([...this.added.values()].filter((file) => file.taskId === taskId).length === MOST_FILES) return;
    const text = `file ${this.added.size}`;
    this.added.set(text, { taskId, phone });
    await phone.use(() => phone.files.addFile(taskId, text));
  }

  /** Gives the id by which the text of the note speaks of it. */
  async addToNote(phone: FileUser, noteId: string, name = `${this.inNotes.size}.txt`): Promise<string> {
    this.inNotes.set(name, { noteId, phone });
    let id = '';
    await phone.use(async () => {
      id = await phone.files.addFileToNote(noteId, name);
    });
    return id;
  }

  /** The first of a task, if there is one. With `undo` it comes back. */
  async remove(phone: FileUser, taskId: string, { undo }: { undo: boolean }): Promise<void> {
    await phone.use(async () => {
      const [file] = await phone.files.lookAtFilesOf(taskId);
      const text = file && (await phone.files.textOf(file));
      if (!text) return;
      if (!undo) this.deleted.add(text);
      phone.files.deleteFile(file, { undo });
    });
  }

  /**
   * With a task goes what only this phone has of its files, whatever becomes of the delete. With a note go those that others
   * have yet to get from there.
   */
  removeWith(phone: FileUser, id: string): void {
    this.deleted.add(id);
    for (const [text, file] of this.added) if (file.phone === phone && file.taskId === id) this.deleted.add(text);
  }

  /** Once everything has been sent. */
  async expectKept(phones: readonly FileUser[]): Promise<void> {
    for (const phone of phones) await phone.sendFiles();
    const tasks = new Map<string, string[]>();
    const inNotes: Array<{ name: string; isThere: boolean; phone: FileUser }> = [];
    for (const phone of phones)
      await phone.use(async () => {
        for (const [taskId, texts] of await phone.files.shownFiles()) {
          expect(texts, `files of ${taskId}`).toEqual(tasks.get(taskId) ?? texts);
          tasks.set(taskId, texts);
        }
        for (const file of await phone.files.filesInNotes()) inNotes.push({ ...file, phone });
      });
    const there = new Set(inNotes.filter(({ isThere }) => isThere).map(({ name }) => name));
    // A note can speak of a file whose sender has lost the right to it meanwhile, and has it in a copy.
    const isLost = ({ name, isThere, phone }: (typeof inNotes)[0]) => {
      if (!this.mayBeCopied) return !isThere;
      const added = this.inNotes.get(name);
      return added?.phone === phone && !this.deleted.has(added.noteId) && !there.has(name);
    };
    expect(
      inNotes.filter(isLost).map(({ name }) => name),
      'lost from notes',
    ).toEqual([]);
    const everywhere = [...tasks.values()].flat();
    for (const [text, { taskId, phone }] of this.added) {
      const isGone = this.deleted.has(text) || !tasks.has(taskId) || (await hasDeleted(phone, taskId));
      if (!isGone) expect(this.mayBeCopied ? everywhere : tasks.get(taskId), `${text} of ${taskId}`).toContain(text);
    }
  }
}

/** Whoever deletes a task deletes what only that phone has of its files. */
async function hasDeleted(phone: FileUser, taskId: string): Promise<boolean> {
  const [last] = await phone.rows(
    `SELECT operation FROM change_log WHERE entityType = 'task' AND entityId = '${taskId}' ORDER BY id DESC LIMIT 1`,
  );
  return last?.operation === 'delete';
}
