import type { FilePool, PoolFile } from './file-pool.worker';
import { type Sqlite, SQLITE } from './sqlite.worker';

/** The start of the Julian day count that SQLite uses, in milliseconds before 1970. */
const JULIAN_EPOCH_OFFSET = 210_866_760_000_000;

/** Registers a virtual file system (VFS) that makes SQLite store its databases in a pool of files. */
export function useFiles(sqlite: Sqlite, pool: FilePool): void {
    const open = new Map<number, PoolFile>();

    /**
     * Turns exceptions into result codes. An exception that unwound SQLite's stack would leave its operation half done.
     */
    const callback = (parameters: string, run: (...args: never[]) => number | void): number =>
        sqlite.makeCallable(parameters, (...args) => {
            try {
                return run(...args) ?? SQLITE.OK;
            } catch (error) {
                return (error as Error).name === 'QuotaExceededError' ? SQLITE.FULL : SQLITE.IOERR;
            }
        });
    const onFile = (parameters: string, run: (file: PoolFile, ...args: never[]) => number | void): number =>
        callback(parameters, (address: number, ...args: never[]) => run(open.get(address)!, ...args));

    // Locking does nothing, because this worker has exclusive access to the files.
    const lock = callback('ii', () => SQLITE.OK);

    const fileMethods = place(sqlite, {
        iVersion: 1,
        xClose: callback('i', (address: number) => void open.delete(address)),
        xRead: onFile('iiij', (file, target: number, length: number, start: bigint) => {
            const count = file.read(sqlite.bytes.subarray(target, target + length), Number(start));
            if (count < length) {
                sqlite.bytes.fill(0, target + count, target + length);

                return SQLITE.IOERR_SHORT_READ;
            }

            return SQLITE.OK;
        }),
        xWrite: onFile('iiij', (file, source: number, length: number, start: bigint) => {
            const count = file.write(sqlite.bytes.subarray(source, source + length), Number(start));

            return count < length ? SQLITE.FULL : SQLITE.OK;
        }),
        xTruncate: onFile('ij', (file, size: bigint) => file.truncate(Number(size))),
        xSync: onFile('ii', file => file.flush()),
        xFileSize: onFile('ii', (file, size: number) => sqlite.writeNumber(size, BigInt(file.size))),
        xLock: lock,
        xUnlock: lock,
        xCheckReservedLock: callback('ii', (_: number, isLocked: number) => sqlite.writeNumber(isLocked, 0)),
        xFileControl: callback('iii', () => SQLITE.NOTFOUND),
        xSectorSize: callback('i', () => 4096),
        // POWERSAFE_OVERWRITE promises that a write never damages the neighbouring bytes, which SQLite assumes by
        // default on all systems. Without it, each commit would be padded to a sector boundary with an extra page.
        xDeviceCharacteristics: callback(
            'i',
            () => SQLITE.IOCAP_UNDELETABLE_WHEN_OPEN | SQLITE.IOCAP_POWERSAFE_OVERWRITE,
        ),
    });

    const system = place(sqlite, {
        iVersion: 2,
        // SQLite's struct for an open file holds only the pointer to its methods.
        szOsFile: 4,
        mxPathname: 512,
        pNext: 0,
        zName: sqlite.placeText('pool'),
        pAppData: 0,
        xOpen: callback('iiiii', (_: number, name: number, address: number, flags: number, usedFlags: number) => {
            const file = name ? pool.provide(sqlite.readText(name), flags) : undefined;
            if (!file) {
                return SQLITE.CANTOPEN;
            }

            open.set(address, file);
            sqlite.writeNumber(address, fileMethods);
            if (usedFlags) {
                sqlite.writeNumber(usedFlags, flags);
            }

            return SQLITE.OK;
        }),
        xDelete: callback('iii', (_: number, name: number) => pool.delete(sqlite.readText(name))),
        xAccess: callback('iiii', (_: number, name: number, _flags: number, exists: number) =>
            sqlite.writeNumber(exists, pool.find(sqlite.readText(name)) ? 1 : 0),
        ),
        xFullPathname: callback('iiii', (_: number, name: number, size: number, fullName: number) => {
            const length = sqlite.bytes.indexOf(0, name) + 1 - name;
            sqlite.bytes.copyWithin(fullName, name, name + Math.min(length, size));

            return length > size ? SQLITE.CANTOPEN : SQLITE.OK;
        }),
        xDlOpen: 0,
        xDlError: 0,
        xDlSym: 0,
        xDlClose: 0,
        xRandomness: callback('iii', (_: number, size: number, target: number) => {
            crypto.getRandomValues(sqlite.bytes.subarray(target, target + size));

            return size;
        }),
        xSleep: lock,
        xCurrentTime: 0,
        xGetLastError: 0,
        xCurrentTimeInt64: callback('ii', (_: number, time: number) =>
            sqlite.writeNumber(time, BigInt(JULIAN_EPOCH_OFFSET + Date.now())),
        ),
        xSetSystemCall: 0,
        xGetSystemCall: 0,
        xNextSystemCall: 0,
    });

    sqlite.functions['sqlite3_vfs_register'](system, 1);
}

/**
 * Copies a C struct into SQLite's memory and returns its address. The members must be in the order of SQLite's
 * declaration.
 */
function place(sqlite: Sqlite, record: Record<string, number>): number {
    return sqlite.place(new Uint8Array(Int32Array.from(Object.values(record)).buffer));
}
