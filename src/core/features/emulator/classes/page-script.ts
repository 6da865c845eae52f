/** How far into a page its first element is looked for, in bytes. */
const START_SIZE = 4096;

/** What may stand before the first script: a mark of the encoding, comments, the document type and the outermost element. */
const START = /^(?:ï»¿)?(?:\s|<\?[^>]*>|<!--[^]*?-->)*(?:<!doctype[^>]*>)?(?:\s|<!--[^]*?-->)*(<html[^>]*>)?/i;

/** Puts the script that treats links before all others of a page. Other files stay as they are. */
export async function addPageScript(file: File): Promise<Blob> {
    if (file.type === 'application/pdf') {
        return new Blob(['<!doctype html><body><script src="/show-pdf.js"></script>'], { type: 'text/html' });
    }
    if (!/^text\/html$|^application\/xhtml/.test(file.type)) {
        return file;
    }

    // Each byte is one character then.
    const start = new TextDecoder('latin1').decode(await file.slice(0, START_SIZE).arrayBuffer());
    const [before, root] = START.exec(start) ?? [''];
    const isReadable = !/^(þÿ|ÿþ)/.test(start) && (root || file.type === 'text/html');

    return isReadable
        ? new Blob(
              [file.slice(0, before.length), '<script src="/treat-page.js"></script>', file.slice(before.length)],
              {
                  type: file.type,
              },
          )
        : file;
}
