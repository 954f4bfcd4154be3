import { beforeEach, expect, test } from 'vitest';
import { PagedFile } from './pagedFile';
import { createPageSqlite } from './pageSqlite';

// A copy of the file, made by copying only its changed pages.
let copies: Uint8Array[];
let files: Map<string, PagedFile>;

function fileNamed(name: string): PagedFile {
  if (!files.has(name)) files.set(name, new PagedFile(name, (page) => changed.add(page)));
  return files.get(name)!;
}

const changed = new Set<number>();
function mirror(): void {
  const [file] = files.values();
  for (const page of changed) {
    const content = file.page(page);
    if (content) copies[page] = content.slice();
    else delete copies[page];
  }
  copies.length = copies.findLastIndex(Boolean) + 1;
  changed.clear();
}

beforeEach(() => {
  copies = [];
  files = new Map();
  changed.clear();
});

const fill = 'WITH n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 5000)';

test('the changed pages alone make up the same database, also after it grew, shrank and was opened twice', async () => {
  const sqlite = await createPageSqlite({ fileNamed });
  const db = sqlite.open({ name: 'a.sqlite' });
  db.runSync('CREATE TABLE t (id INTEGER PRIMARY KEY, text TEXT)');
  mirror();
  db.runSync(`${fill} INSERT INTO t SELECT i, hex(randomblob(100)) FROM n`);
  mirror();
  const full = copies.length;
  db.runSync('DELETE FROM t WHERE id > 500');
  db.runSync('VACUUM');
  const second = sqlite.open({ name: 'a.sqlite' });
  second.runSync("UPDATE t SET text = 'ąčęėįšųūž' WHERE id = 7");
  expect(db.runSync('SELECT text FROM t WHERE id = 7').rows).toEqual([{ text: 'ąčęėįšųūž' }]);
  mirror();

  expect(copies.length).toBeLessThan(full / 5);
  files.set('/b.sqlite', new PagedFile('/b.sqlite', undefined, copies));
  const copy = sqlite.open({ name: 'b.sqlite' });
  expect(copy.runSync('PRAGMA integrity_check').rows).toEqual([{ integrity_check: 'ok' }]);
  expect(copy.runSync('SELECT * FROM t').rows).toEqual(db.runSync('SELECT * FROM t').rows);
});

test('no page changes before a commit, and none after a rollback, however large the transaction', async () => {
  const db = (await createPageSqlite({ fileNamed })).open({ name: 'a.sqlite' });
  db.runSync('CREATE TABLE t (id INTEGER PRIMARY KEY, text TEXT)');
  changed.clear();

  db.runSync('BEGIN');
  db.runSync(`${fill} INSERT INTO t SELECT i, hex(randomblob(4000)) FROM n`);
  expect(changed.size).toBe(0);
  db.runSync('ROLLBACK');
  expect(changed.size).toBe(0);
});

test('a second connection cannot write into the transaction of the first', async () => {
  const sqlite = await createPageSqlite({ fileNamed });
  const [first, second] = [sqlite.open({ name: 'a.sqlite' }), sqlite.open({ name: 'a.sqlite' })];
  first.runSync('CREATE TABLE t (id INTEGER PRIMARY KEY)');
  first.runSync('BEGIN IMMEDIATE');
  expect(() => second.runSync('INSERT INTO t VALUES (1)')).toThrow(/locked/);
  first.runSync('COMMIT');
  second.runSync('INSERT INTO t VALUES (1)');
});
