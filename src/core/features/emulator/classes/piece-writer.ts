import type { FileEntry } from '@core/native/file-system';

/** Bytes that are worth a write. */
const PIECE_SIZE = 1024 * 1024;

/** Writes a file that comes in small chunks, so that a large one is never in memory whole. */
export class PieceWriter {
    private chunks: Uint8Array<ArrayBuffer>[] = [];
    private size = 0;
    private entry?: FileEntry;

    /** @param writePiece Puts a piece behind the others, or in the place of an older file if it is the first. */
    constructor(private readonly writePiece: (piece: Blob, isFirst: boolean) => Promise<FileEntry>) {}

    async write(chunk: Uint8Array<ArrayBuffer>): Promise<void> {
        this.chunks.push(chunk);
        this.size += chunk.length;

        if (this.size >= PIECE_SIZE) {
            await this.flush();
        }
    }

    /** Resolves with the whole file, which can be an empty one. */
    async close(): Promise<FileEntry> {
        return this.entry && !this.size ? this.entry : this.flush();
    }

    /** Half a file is none. */
    async abort(): Promise<void> {
        await this.entry?.remove().catch(() => undefined);
    }

    private async flush(): Promise<FileEntry> {
        const piece = new Blob(this.chunks);
        this.chunks = [];
        this.size = 0;
        this.entry = await this.writePiece(piece, !this.entry);

        return this.entry;
    }
}
