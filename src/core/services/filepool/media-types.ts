/** Enough to recognise every format below, and to find the root of a drawing behind comments of its editor. */
const START_SIZE = 4096;

/** How the files begin that `<img>`, `<audio>`, `<video>` and `<track>` can show, one character per byte. */
const SIGNATURES: [type: string, start: RegExp][] = [
    ['image/png', /^\x89PNG\r\n\x1a\n/],
    ['image/jpeg', /^\xff\xd8\xff/],
    ['image/gif', /^GIF8[79]a/],
    ['image/webp', /^RIFF.{4}WEBP/s],
    ['image/bmp', /^BM.{4}\0{4}/s],
    ['image/vnd.microsoft.icon', /^\0\0[\x01\x02]\0/],
    ['image/tiff', /^(II\*\0|MM\0\*)/],
    ['image/jxl', /^(\xff\x0a|\0{3}\x0cJXL )/],
    ['image/avif', /^.{4}ftypavi[fs]/s],
    ['image/heic', /^.{4}ftyp(hei|hev|mif1|msf1)/s],
    ['audio/mp4', /^.{4}ftypM4[AB]/s],
    ['video/quicktime', /^.{4}(ftypqt|moov|mdat|wide|free|skip|pnot)/s],
    ['video/mp4', /^.{4}ftyp/s],
    ['video/webm', /^\x1aE\xdf\xa3/],
    ['video/ogg', /^OggS/],
    ['video/x-msvideo', /^RIFF.{4}AVI /s],
    ['video/x-ms-wmv', /^0&\xb2u\x8ef\xcf\x11/],
    ['video/x-flv', /^FLV\x01/],
    ['video/mpeg', /^\0\0\x01[\xb3\xba]/],
    ['video/mp2t', /^G.{187}G/s],
    ['audio/wav', /^RIFF.{4}WAVE/s],
    ['audio/x-flac', /^fLaC/],
    ['audio/x-aiff', /^FORM.{4}AIF[CF]/s],
    ['audio/midi', /^MThd/],
    ['audio/amr', /^#!AMR/],
    ['audio/aac', /^(ADIF|\xff[\xf0\xf1\xf8\xf9])/],
    // Not "\xff\xfe", with which texts in UTF-16 begin.
    ['audio/mpeg', /^(ID3|\0*\xff[\xe2-\xe7\xf2-\xf7\xfa-\xfd])/],
    ['text/vtt', /^(\xef\xbb\xbf)?WEBVTT\s/],
    ['image/svg+xml', /^(\xef\xbb\xbf)?\s*<(\w+:)?svg[\s>]/],
];

/** What may stand before the root of a drawing. */
const PROLOGUE = /<\?[^]*?\?>|<!--[^]*?-->|<!DOCTYPE\s+(\w+:)?svg\b[^>[]*(\[[^\]]*\])?[^>]*>/g;

/**
 * Finds out by its content whether a file is a picture, a film, a sound or subtitles, and returns its type. Names and headers
 * come from the server, which can lie about them.
 */
export async function findMediaType(file: Blob): Promise<string | undefined> {
    const bytes = new Uint8Array(await file.slice(0, START_SIZE).arrayBuffer());
    const start = String.fromCharCode(...bytes);

    const root = start.replace(PROLOGUE, '');

    return SIGNATURES.find(([type, pattern]) => pattern.test(type === 'image/svg+xml' ? root : start))?.[0];
}
