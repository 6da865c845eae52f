/*
 * Feeds the first bytes of many formats to findMediaType and expects the type, or undefined for
 * pages, documents and data. The accepted types must also survive the way to an extension and
 * back, because a stored copy carries nothing else that tells its type.
 */
import { CoreMimetypeUtils } from '@core/services/utils/mimetype';
import { useApp } from '../../../testing/unit/app';
import { findMediaType } from './media-types';

/**
 * What a site may send in place of a file when the session has ended.
 */
const PAGE = '<html><form>Sign in</form></html>';

/** One byte per character. */
const findType = (content: string): Promise<string | undefined> =>
    findMediaType(new Blob([Uint8Array.from(content, character => character.charCodeAt(0))]));

describe('The type of a file by its content', () => {
    useApp();

    // The rows with "ftyp" depend on the order of the signatures: the pattern of video/mp4 fits
    // all of them and has to come after the narrower ones.
    it.each([
        ['\x89PNG\r\n\x1a\n', 'image/png'],
        ['\xff\xd8\xff\xe0', 'image/jpeg'],
        ['GIF89a', 'image/gif'],
        ['RIFF\n\0\0\0WEBP', 'image/webp'],
        ['\0\0\0\x1cftypavif', 'image/avif'],
        ['\0\0\0\x1cftypisom', 'video/mp4'],
        ['\0\0\0\x14ftypqt  ', 'video/quicktime'],
        ['\0\0\0\x1cftypM4A ', 'audio/mp4'],
        ['\x1aE\xdf\xa3', 'video/webm'],
        ['OggS', 'video/ogg'],
        ['ID3\x03', 'audio/mpeg'],
        ['\xff\xfb\x90', 'audio/mpeg'],
        ['\0\0\0\xff\xfb\x90', 'audio/mpeg'],
        ['\xff\xf1', 'audio/aac'],
        ['RIFF\n\0\0\0WAVE', 'audio/wav'],
        ['\xef\xbb\xbfWEBVTT\n', 'text/vtt'],
        ['<svg xmlns="http://www.w3.org/2000/svg"/>', 'image/svg+xml'],
        [
            '<?xml version="1.0"?>\n<!-- Made with a -> tool -->\n<!DOCTYPE svg PUBLIC "-//W3C//DTD SVG 1.1//EN" "svg11.dtd" [<!ENTITY a "b">]>\n<svg:svg>',
            'image/svg+xml',
        ],
    ])('%j is %s', async (content, type) => {
        expect(await findType(content)).toBe(type);
        // The copy is opened by its extension.
        expect(CoreMimetypeUtils.getMimeType(CoreMimetypeUtils.getExtension(type))).toBe(type);
    });

    // A drawing in a comment or below an HTML doctype does not make a page a picture, and the
    // bytes ff fe begin a UTF-16 text here, not a sound.
    it.each([
        PAGE,
        `<!-- <svg> -->${PAGE}`,
        `<!doctype html><svg>${PAGE}`,
        `<?xml version="1.0"?>${PAGE}`,
        `\xff\xfe<\0h\0t\0m\0l\0>\0`,
        '%PDF-1.7',
        'PK\x03\x04',
        '{"errorcode":"hidden"}',
        '',
    ])('%j is no picture, film or sound', async content => {
        expect(await findType(content)).toBeUndefined();
    });

    it('takes no longer for a drawing that never begins', async () => {
        const start = performance.now();
        // An opening without an end makes the pattern search the rest of the text from every such
        // place. Reading no more than 4096 bytes bounds that work.
        for (const part of ['<?>', '<!--', '<!DOCTYPE svg [', ' ']) {
            expect(await findType(part.repeat(4096))).toBeUndefined();
        }
        expect(performance.now() - start).toBeLessThan(500);
    });
});
