// @ts-check
/// <reference lib="webworker" />

/** Shared by the service workers that serve files from the device. Each loads this script with `importScripts`. */

const TEXT_TYPES = /^(text\/(?!html)|application\/(json|javascript))/;

/**
 * Builds the response for a file, with support for the range requests that video players make.
 *
 * @param {File} file
 * @param {Request} request
 * @param {Record<string, string>} [otherHeaders]
 */
function answerWithFile(file, request, otherHeaders) {
    const type = file.type || 'application/octet-stream';
    const headers = new Headers({
        'Accept-Ranges': 'bytes',
        'Cache-Control': 'no-cache',
        'Content-Type': TEXT_TYPES.test(type) ? `${type}; charset=utf-8` : type,
        ...otherHeaders,
    });

    const range = /^bytes=(\d*)-(\d*)$/.exec(request.headers.get('Range') ?? '');
    if (!range || (!range[1] && !range[2])) {
        headers.set('Content-Length', String(file.size));

        return new Response(request.method === 'HEAD' ? null : file, { headers });
    }

    // A range without a start means the last bytes of the file.
    const start = range[1] ? Number(range[1]) : Math.max(0, file.size - Number(range[2]));
    const end = range[1] && range[2] ? Math.min(Number(range[2]), file.size - 1) : file.size - 1;
    if (start > end) {
        return new Response(null, { status: 416, headers: { 'Content-Range': `bytes */${file.size}` } });
    }

    headers.set('Content-Range', `bytes ${start}-${end}/${file.size}`);
    headers.set('Content-Length', String(end - start + 1));

    return new Response(file.slice(start, end + 1, type), { status: 206, headers });
}
