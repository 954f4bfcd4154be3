import { MAX_ROW_TEXT } from '../src/db/fieldForms';

/** What one account, or somebody without any, may take up of the service. Tests set smaller ones. */
export const limits = {
  rowText: MAX_ROW_TEXT,
  /** Characters in a note's text, and in the document behind it. */
  noteText: 4 * 1024 * 1024,
  /** Characters in all records of an account: they are kept in memory. */
  accountText: 256 * 1024 * 1024,
  /** Characters in the records that one call changes: all are written, and some told back, whatever the call holds. */
  callText: 32 * 1024 * 1024,
  /** Milliseconds of work for the documents of notes that one call brings, and the most for one of them. */
  documentsTime: 3000,
  /** Characters in the records of one answer; a longer record comes alone. */
  answerText: 4 * 1024 * 1024,
  /** Sign-ins that wait for an approval. */
  deviceLinks: 1000,
};
