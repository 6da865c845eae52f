/** Each file starts with a header: its name padded with zeros to 512 bytes, flags, a digest of both, and padding. */
const NAME_SIZE = 512;
const DIGEST_START = NAME_SIZE + 4;
const HEADER_SIZE = 4096;

/** How many bytes are read ahead when a file is opened or read sequentially. */
const READ_AHEAD = 2 ** 17;

/**
 * How many bytes of disk space are held in reserve. On a full disk, they let the app save the user's work and delete
 * rows, for which SQLite also has to write.
 */
const SPARE_SIZE = 2 ** 20;

/** The smallest number of bytes that `keepSpareSpace` still tries to reserve. */
const SMALLEST_PIECE = 2 ** 12;

/** The flag for a header that contains a digest. */
const HAS_DIGEST = 0x80;

/**
 * A pool of files that stay open for the worker's lifetime, because opening a file is asynchronous and SQLite can't
 * wait. Files without a name are free. The format is that of SQLite's own "opfs-sahpool", so that its tools can read
 * the files.
 */
export class FilePool {
    private constructor(
        private readonly folder: FileSystemDirectoryHandle,
        private readonly files: PoolFile[],
    ) {}

    /** Fails while another worker has one of the files open. */
    static async open(folder: FileSystemDirectoryHandle): Promise<FilePool> {
        const opening: Promise<PoolFile>[] = [];
        for await (const handle of folder.values()) {
            opening.push(PoolFile.open(handle as FileSystemFileHandle));
        }

        const results = await Promise.allSettled(opening);
        const files = results.flatMap(result => (result.status === 'fulfilled' ? result.value : []));
        const failure = results.find(({ status }) => status === 'rejected') as PromiseRejectedResult | undefined;
        if (failure) {
            files.forEach(file => file.close());
            throw failure.reason;
        }

        // If the disk failed during a deletion, an empty file may have the same name as a full one. Sorting by size
        // makes `find` return the full one.
        return new FilePool(
            folder,
            files.sort((a, b) => b.size - a.size),
        );
    }

    get names(): string[] {
        return this.files.flatMap(({ name }) => name || []);
    }

    /** Creates files until the pool has `count` of them, used or free. */
    async reserve(count: number): Promise<void> {
        const missing = Array.from({ length: Math.max(0, count - this.files.length) }, async () => {
            const file = await this.folder.getFileHandle(crypto.randomUUID(), { create: true });
            this.files.push(await PoolFile.open(file));
        });
        await Promise.all(missing);
    }

    /** Reserves spare disk space by growing a free file to `SPARE_SIZE`, or as far as the disk allows. */
    keepSpareSpace(): void {
        const file = this.find('');
        let piece = SPARE_SIZE;

        while (file && file.size < SPARE_SIZE && piece >= SMALLEST_PIECE) {
            if (!file.grow(Math.min(piece, SPARE_SIZE - file.size))) {
                piece /= 2;
            }
        }
    }

    /** Releases the spare disk space. Returns whether any was reserved. */
    releaseSpareSpace(): boolean {
        const fillers = this.files.filter(({ name, size }) => !name && size > 0);
        fillers.forEach(file => file.truncate(0));

        return fillers.length > 0;
    }

    find(name: string): PoolFile | undefined {
        return this.files.find(file => file.name === name);
    }

    /** Returns the file with this name, or gives the name to a free file. Returns undefined if no file is free. */
    provide(name: string, flags: number): PoolFile | undefined {
        const known = this.find(name);
        if (known) {
            return known;
        }

        // Takes the last free file, because the first may hold the spare space.
        const free = this.files.findLast(file => !file.name);
        free?.rename(name, flags);

        return free;
    }

    delete(name: string): void {
        this.find(name)?.rename('');
    }
}

export class PoolFile {
    /** The position at which the previous read ended. */
    private lastEnd = 0;

    private constructor(
        private readonly handle: FileSystemSyncAccessHandle,
        public name: string,
        /** The file's size on the disk, including the header. */
        private length: number,
        /** Bytes that were read ahead, because in private windows each access takes up to a millisecond. */
        private ahead: Uint8Array,
        private aheadStart = 0,
    ) {}

    static async open(file: FileSystemFileHandle): Promise<PoolFile> {
        const handle = await file.createSyncAccessHandle();
        const buffer = new Uint8Array(READ_AHEAD);
        const count = handle.read(buffer, { at: 0 });
        const header = buffer.slice(0, DIGEST_START + 8);
        const name = new TextDecoder().decode(header.subarray(0, header.indexOf(0)));
        const isWhole = makeDigest(header).every((byte, index) => byte === header[DIGEST_START + index]);

        return new PoolFile(
            handle,
            // The names of database files start with a slash. Other names are leftovers of temporary files.
            isWhole && name.startsWith('/') ? name : '',
            count < READ_AHEAD ? count : handle.getSize(),
            buffer.slice(0, count),
        );
    }

    /** The size of the content, without the header. */
    get size(): number {
        return this.length - HEADER_SIZE;
    }

    /** Empties the file and gives it a name. An empty name marks the file as free. */
    rename(name: string, flags = 0): void {
        const header = new Uint8Array(DIGEST_START + 8);
        if (name) {
            new TextEncoder().encodeInto(name, header);
            new DataView(header.buffer).setUint32(NAME_SIZE, flags | HAS_DIGEST);
            header.set(makeDigest(header), DIGEST_START);
        }

        this.truncate(0);
        this.name = '';
        this.handle.write(header, { at: 0 });
        this.handle.flush();
        this.name = name;
    }

    /**
     * Returns the number of bytes read. Reads ahead when a read starts where the previous one ended, because SQLite
     * opens a database by reading its whole write-ahead log, page by page.
     */
    read(target: Uint8Array<ArrayBuffer>, position: number): number {
        const at = HEADER_SIZE + position;
        const end = at + target.length;
        const isKnown = (): boolean => at >= this.aheadStart && end <= this.aheadStart + this.ahead.length;

        if (at === this.lastEnd && !isKnown()) {
            const buffer = new Uint8Array(READ_AHEAD);
            this.ahead = buffer.subarray(0, this.handle.read(buffer, { at }));
            this.aheadStart = at;
        }
        this.lastEnd = end;
        if (!isKnown()) {
            return this.handle.read(target, { at });
        }

        target.set(this.ahead.subarray(at - this.aheadStart, end - this.aheadStart));

        return target.length;
    }

    write(bytes: Uint8Array<ArrayBuffer>, position: number): number {
        const at = HEADER_SIZE + position;
        this.ahead = new Uint8Array();
        const written = this.handle.write(bytes, { at });
        // In private windows, a full disk makes `write` return a negative error code as a huge unsigned number.
        const count = written > bytes.length ? 0 : written;
        this.length = Math.max(this.length, at + count);

        return count;
    }

    /** Appends zeros. Returns whether at least some of them fitted on the disk. */
    grow(size: number): boolean {
        try {
            return this.write(new Uint8Array(size), this.size) > 0;
        } catch {
            return false;
        }
    }

    truncate(size: number): void {
        this.length = HEADER_SIZE + size;
        this.ahead = new Uint8Array();
        this.handle.truncate(this.length);
    }

    /** Blocks until all writes have reached the disk. */
    flush(): void {
        this.handle.flush();
    }

    close(): void {
        this.handle.close();
    }
}

/** Computes the digest of a header's name and flags, which detects a partly written header. */
function makeDigest(header: Uint8Array<ArrayBuffer>): Uint8Array {
    const digest = Uint32Array.of(0xdeadbeef, 0x41c6ce57);
    for (const byte of header.subarray(0, DIGEST_START)) {
        digest[0] = Math.imul(digest[0] ^ byte, 2654435761);
        digest[1] = Math.imul(digest[1] ^ byte, 104729);
    }

    return new Uint8Array(digest.buffer);
}
