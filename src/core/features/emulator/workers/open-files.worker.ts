/** Opens a file, of which the first bytes stay, for somebody who writes behind them. */
export async function writeBehind<T>(
    file: FileSystemFileHandle,
    keep: number,
    work: (write: (piece: BufferSource) => void) => Promise<T>,
): Promise<T> {
    const handle = await file.createSyncAccessHandle();

    try {
        let position = Math.min(handle.getSize(), keep);
        handle.truncate(position);

        const result = await work(piece => {
            // On a full disk private windows tell a negative number without its sign.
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
