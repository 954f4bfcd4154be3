import sqlite3InitModule from '@sqlite.org/sqlite-wasm';
import type { SqliteBinding } from '../../src/platform/sqlite';
import { PAGE_SIZE } from './pagedFile';
import type { PageStore } from './pageStore';
import { installPageVfs, PAGE_VFS } from './pageVfs';
import { connect } from './sqliteConnection';

// Pages are written to the file only at a commit, so that half a transaction is never stored. The page cache is small:
// the file is in memory anyway, and allocating memory costs more than reading a page again.
const SETTINGS = `
  PRAGMA page_size = ${PAGE_SIZE};
  PRAGMA journal_mode = MEMORY;
  PRAGMA cache_spill = OFF;
  PRAGMA cache_size = 100;
  PRAGMA temp_store = MEMORY;
  PRAGMA synchronous = OFF;`;

type Files = Pick<PageStore, 'fileNamed'>;

/** SQLite itself loads while the files are still being read. */
export async function createPageSqlite(opening: Files | Promise<Files>): Promise<SqliteBinding> {
  const [sqlite3, store] = await Promise.all([sqlite3InitModule(), opening]);
  installPageVfs(sqlite3, (path) => store.fileNamed(path));
  return {
    open: ({ name }) => {
      const path = `/${name}`;
      const db = new sqlite3.oo1.DB(path, 'c', PAGE_VFS);
      db.exec(SETTINGS);
      return connect(sqlite3, db, path);
    },
  };
}
