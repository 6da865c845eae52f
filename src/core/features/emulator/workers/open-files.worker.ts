/** Truncates a file to its first `keep` bytes, and calls `work` with a function that appends to it. */
export async function truncateAndWrite<T>(
    file: FileSystemFileHandle,
    keep: number,
    work: (write: (piece: BufferSource) => void) => Promise<T>,
): Promise<T> {
    const handle = await file.createSyncAccessHandle();

    try {
        let position = Math.min(handle.getSize(), keep);
        handle.truncate(position);

        const result = await work(piece => {
            // In private windows, a full disk makes `write` return an error code instead of throwing.
            if (handle.write(piece, { at: position }) !== piece.byteLength) {
                throw new DOMException('The disk took only a part.', 'QuotaExceededError');
            }
            position += piece.byteLength;
        });
        handle.flush();

        return result;
    } finally {
        handle.close();
    }
}
