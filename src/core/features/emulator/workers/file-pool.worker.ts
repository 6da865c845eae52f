/** Each file begins with its name: 512 bytes with zeros behind, flags, a digest of both, and room up to the content. */
const NAME_SIZE = 512;
const DIGEST_START = NAME_SIZE + 4;
const HEADER_SIZE = 4096;

/** How much is read at once, from the start of each file and of what is read from one end to the other. */
const READ_AHEAD = 2 ** 17;

/** How much of the disk is kept for what people write, and to delete, for which SQLite writes, too. */
const SPARE_SIZE = 2 ** 20;

/** What is not worth another try to keep it. */
const SMALLEST_PIECE = 2 ** 12;

/** This flag says that there is a digest. */
const HAS_DIGEST = 0x80;

/**
 * Files that are open as long as the worker lives, because SQLite can't wait for one to open. Those without a name are
 * free. The format is that of SQLite's own "opfs-sahpool", so that its tools can read them.
 */
export class FilePool {
    private constructor(
        private readonly folder: FileSystemDirectoryHandle,
        private readonly files: PoolFile[],
    ) {}

    /** Fails while anybody else has one of the files open. */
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

        // If the disk failed while a file was being deleted, an empty one may still have its name: the full one counts.
        return new FilePool(
            folder,
            files.sort((a, b) => b.size - a.size),
        );
    }

    get names(): string[] {
        return this.files.flatMap(({ name }) => name || []);
    }

    /** Makes files until there are so many, with names or without. */
    async reserve(count: number): Promise<void> {
        const missing = Array.from({ length: Math.max(0, count - this.files.length) }, async () => {
            const file = await this.folder.getFileHandle(crypto.randomUUID(), { create: true });
            this.files.push(await PoolFile.open(file));
        });
        await Promise.all(missing);
    }

    /** Fills a free file, so that others can't, with as much as the disk has left. */
    keepSpareRoom(): void {
        const file = this.find('');
        let piece = SPARE_SIZE;

        while (file && file.size < SPARE_SIZE && piece >= SMALLEST_PIECE) {
            if (!file.grow(Math.min(piece, SPARE_SIZE - file.size))) {
                piece /= 2;
            }
        }
    }

    /** Answers whether there was any. */
    releaseSpareRoom(): boolean {
        const fillers = this.files.filter(({ name, size }) => !name && size > 0);
        fillers.forEach(file => file.truncate(0));

        return fillers.length > 0;
    }

    find(name: string): PoolFile | undefined {
        return this.files.find(file => file.name === name);
    }

    /** The file of this name, which is a new one if need be. None when there are no free ones. */
    provide(name: string, flags: number): PoolFile | undefined {
        const known = this.find(name);
        if (known) {
            return known;
        }

        // The first one may hold the spare room.
        const free = this.files.findLast(file => !file.name);
        free?.rename(name, flags);

        return free;
    }

    delete(name: string): void {
        this.find(name)?.rename('');
    }
}

export class PoolFile {
    /** Where the last piece that was asked for ends. */
    private lastEnd = 0;

    private constructor(
        private readonly handle: FileSystemSyncAccessHandle,
        public name: string,
        /** What is on the disk, with the header. */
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
            // Databases begin with a slash. Others are what was left of temporary files.
            isWhole && name.startsWith('/') ? name : '',
            count < READ_AHEAD ? count : handle.getSize(),
            buffer.slice(0, count),
        );
    }

    /** Without the header. */
    get size(): number {
        return this.length - HEADER_SIZE;
    }

    /** Empties the file, and gives it a name, or none when it isn't needed any more. */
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
     * Answers how many bytes there were. Reads ahead when a piece follows the one before: SQLite opens a database by reading
     * all its log, page by page.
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
        // On a full disk private windows tell a negative number without its sign.
        const count = written > bytes.length ? 0 : written;
        this.length = Math.max(this.length, at + count);

        return count;
    }

    /** Answers whether the disk had room for any of it. */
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

    /** Waits until the disk has everything. */
    flush(): void {
        this.handle.flush();
    }

    close(): void {
        this.handle.close();
    }
}

/** Tells a name that was written whole. */
function makeDigest(header: Uint8Array<ArrayBuffer>): Uint8Array {
    const digest = Uint32Array.of(0xdeadbeef, 0x41c6ce57);
    for (const byte of header.subarray(0, DIGEST_START)) {
        digest[0] = Math.imul(digest[0] ^ byte, 2654435761);
        digest[1] = Math.imul(digest[1] ^ byte, 104729);
    }

    return new Uint8Array(digest.buffer);
}
