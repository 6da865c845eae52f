/** What browsers read as text. Without a word about its encoding they take the one of the page around it. */
const TEXT = /^text\/|[/+](xml|json|javascript)$/;

/** How much of a text is looked at, in bytes. */
const SAMPLE_SIZE = 500_000;

/** Names the encoding of texts that are UTF-8. Old ones are in others, which they or their pages name themselves. */
export async function nameEncoding(file: Blob): Promise<Blob> {
    if (!TEXT.test(file.type)) {
        return file;
    }

    const start = new Uint8Array(await file.slice(0, SAMPLE_SIZE).arrayBuffer());
    if (start.every(byte => byte < 128)) {
        return file;
    }

    try {
        // The last character of the sample may be cut.
        new TextDecoder('utf-8', { fatal: true }).decode(start, { stream: true });

        return new Blob([file], { type: `${file.type}; charset=utf-8` });
    } catch {
        return file;
    }
}
