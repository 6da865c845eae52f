import type { FilePool, PoolFile } from './file-pool.worker';
import { type Sqlite, SQLITE } from './sqlite.worker';

/** Where SQLite's calendar begins, in milliseconds before 1970. */
const FIRST_DAY = 210_866_760_000_000;

/** Lets SQLite keep its databases in a pool of files, through the interface that it calls "VFS". */
export function useFiles(sqlite: Sqlite, pool: FilePool): void {
    const open = new Map<number, PoolFile>();

    /** An error must not fly through SQLite, which would leave its work half done. */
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

    // The worker has the files for itself.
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
        // Disks leave alone what lies beside the bytes that they write, as SQLite takes for granted on all systems.
        // Otherwise each commit would fill up its last sector, with another page.
        xDeviceCharacteristics: callback(
            'i',
            () => SQLITE.IOCAP_UNDELETABLE_WHEN_OPEN | SQLITE.IOCAP_POWERSAFE_OVERWRITE,
        ),
    });

    const system = place(sqlite, {
        iVersion: 2,
        // All that SQLite keeps of an open file is the address of its methods.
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
            sqlite.writeNumber(time, BigInt(FIRST_DAY + Date.now())),
        ),
        xSetSystemCall: 0,
        xGetSystemCall: 0,
        xNextSystemCall: 0,
    });

    sqlite.functions['sqlite3_vfs_register'](system, 1);
}

/** Places a record as SQLite's own code declares it: the order of the members counts. */
function place(sqlite: Sqlite, record: Record<string, number>): number {
    return sqlite.place(new Uint8Array(Int32Array.from(Object.values(record)).buffer));
}
