import { MAX_ROW_TEXT } from '../src/db/fieldForms';

/** The most that an account, or a caller without an account, may use of the service. Tests set lower limits. */
export const limits = {
  rowText: MAX_ROW_TEXT,
  /** Characters in a note's text, and as many in the CRDT document behind it. */
  noteText: 4 * 1024 * 1024,
  /** Characters in all records of an account: they are kept in memory. */
  accountText: 256 * 1024 * 1024,
  /** Characters in the records that one call changes. Even a small change writes its record as a whole. */
  callText: 32 * 1024 * 1024,
  /** Milliseconds of CPU time for merging note documents: the limit for a request, and also for each document. */
  documentsTime: 3000,
  /** Characters in the records of one answer. A longer record is sent alone. */
  answerText: 4 * 1024 * 1024,
  /** Sign-ins of new devices (device links) that can wait at the same time. Newer ones replace the oldest. */
  deviceLinks: 1000,
};
