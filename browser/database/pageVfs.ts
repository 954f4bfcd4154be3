import type { Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import { PagedFile } from './pagedFile';

export const PAGE_VFS = 'tolvo-pages';

interface OpenFile {
  file: PagedFile;
  lock: number;
}

/** Lets SQLite keep databases in `PagedFile`s, which `fileNamed` finds or creates. Temporary files are not kept. */
export function installPageVfs(sqlite3: Sqlite3Static, fileNamed: (name: string) => PagedFile): void {
  const { capi, wasm } = sqlite3;
  const open = new Map<unknown, OpenFile>();
  const bytes = (start: any, length: number) => wasm.heap8u().subarray(start, start + length);

  /** The locking rules of SQLite's own file layer, applied to the connections of this page. */
  const mayLock = (asking: OpenFile, level: number) => {
    for (const other of open.values()) {
      if (other === asking || other.file !== asking.file) continue;
      if (level === capi.SQLITE_LOCK_SHARED && other.lock >= capi.SQLITE_LOCK_PENDING) return false;
      if (level === capi.SQLITE_LOCK_RESERVED && other.lock >= capi.SQLITE_LOCK_RESERVED) return false;
      if (level === capi.SQLITE_LOCK_EXCLUSIVE && other.lock >= capi.SQLITE_LOCK_SHARED) return false;
    }
    return true;
  };

  const io = new capi.sqlite3_io_methods() as any;
  io.$iVersion = 1;
  const vfs = new capi.sqlite3_vfs() as any;
  const defaults = new capi.sqlite3_vfs(capi.sqlite3_vfs_find(null as never)) as any;
  vfs.$iVersion = 2;
  vfs.$szOsFile = (capi as any).sqlite3_file.structInfo.sizeof;
  vfs.$mxPathname = 512;
  for (const method of ['$xRandomness', '$xSleep', '$xCurrentTime', '$xCurrentTimeInt64']) {
    vfs[method] = defaults[method];
  }
  defaults.dispose();

  sqlite3.vfs.installVfs({
    io: {
      struct: io,
      methods: {
        xClose: (handle) => {
          open.delete(handle);
          return 0;
        },
        xRead: (handle, into, length, offset) =>
          open.get(handle)!.file.read(bytes(into, length), Number(offset)) < length ? capi.SQLITE_IOERR_SHORT_READ : 0,
        xWrite: (handle, from, length, offset) => {
          open.get(handle)!.file.write(bytes(from, length), Number(offset));
          return 0;
        },
        xTruncate: (handle, size) => {
          open.get(handle)!.file.truncate(Number(size));
          return 0;
        },
        xSync: () => 0,
        xFileSize: (handle, out) => {
          wasm.poke64(out, BigInt(open.get(handle)!.file.size) as never);
          return 0;
        },
        xLock: (handle, level) => {
          const asking = open.get(handle)!;
          if (!mayLock(asking, level)) return capi.SQLITE_BUSY;
          asking.lock = level;
          return 0;
        },
        xUnlock: (handle, level) => {
          open.get(handle)!.lock = level;
          return 0;
        },
        xCheckReservedLock: (handle, out) => {
          wasm.poke32(out, mayLock(open.get(handle)!, capi.SQLITE_LOCK_RESERVED) ? 0 : 1);
          return 0;
        },
        xFileControl: () => capi.SQLITE_NOTFOUND,
        xSectorSize: () => 4096,
        xDeviceCharacteristics: () => 0,
      },
    },
    vfs: {
      struct: vfs,
      name: PAGE_VFS,
      methods: {
        xOpen: (_vfs, name, handle, flags, outFlags) => {
          const path = flags & capi.SQLITE_OPEN_MAIN_DB ? wasm.cstrToJs(name) : null;
          const file = path ? fileNamed(path) : new PagedFile('');
          open.set(handle, { file, lock: capi.SQLITE_LOCK_NONE });
          const struct = new (capi as any).sqlite3_file(handle);
          struct.$pMethods = io.pointer;
          struct.dispose();
          if (outFlags) wasm.poke32(outFlags, flags);
          return 0;
        },
        xDelete: () => 0,
        // SQLite only asks here whether a journal exists. None ever does, since no journal outlives its connection.
        xAccess: (_vfs, _name, _flags, out) => {
          wasm.poke32(out, 0);
          return 0;
        },
        xFullPathname: (_vfs, name, length, out) =>
          wasm.cstrncpy(out, name, length) < length ? 0 : capi.SQLITE_CANTOPEN,
      },
    },
  });
}
