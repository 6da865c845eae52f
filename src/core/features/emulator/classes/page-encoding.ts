/** What browsers read as text. */
const TEXT = /^text\/|[/+](xml|json|javascript)$/;

/** How much of a text is looked at, and how far browsers search a page for its own word, in bytes. */
const SAMPLE_SIZE = 500_000;
const DECLARATION_SIZE = 1024;

/**
 * Names the encoding of texts that are UTF-8, and of pages that say nothing. Old scripts and styles then have that of their
 * page.
 */
export async function nameEncoding(file: Blob): Promise<Blob> {
    if (!TEXT.test(file.type)) {
        return file;
    }

    const sample = new Uint8Array(await file.slice(0, SAMPLE_SIZE).arrayBuffer());
    const encoding = isUtf8(sample) ? 'utf-8' : file.type === 'text/html' && !isDeclared(sample) ? 'windows-1252' : '';

    return encoding ? new Blob([file], { type: `${file.type}; charset=${encoding}` }) : file;
}

/** Plain English could be anything. */
function isUtf8(sample: Uint8Array): boolean {
    try {
        // The last character of the sample may be cut.
        new TextDecoder('utf-8', { fatal: true }).decode(sample, { stream: true });

        return sample.some(byte => byte > 127);
    } catch {
        return false;
    }
}

function isDeclared(page: Uint8Array): boolean {
    return /charset\s*=/i.test(new TextDecoder('latin1').decode(page.slice(0, DECLARATION_SIZE)));
}
