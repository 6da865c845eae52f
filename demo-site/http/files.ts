/*
 * Answers requests for stored files, whole or in part, after checking who may read them. Three
 * entry points differ only in how they find the user: by token, by access key or by browser
 * session. Each hands that search to serve as a function, which looks up the file by its path,
 * decides on access and passes the file to sendFile. The search runs only for a file that exists
 * and isn't public, so a public file is sent even when the key or token is wrong.
 */
import { getFilePath, getMimeType, readContent, type StoredFile } from '../content/files';
import type { User } from '../content/people';
import { findModule } from '../kit/activities';
import { readContextId } from '../kit/contexts';
import { refusal } from '../kit/errors';
import { withFaults } from '../kit/faults';
import { toErrorRecord } from '../kit/run';
import type { Site } from '../site';
import { canAccessCourse } from '../kit/access';
import type { Exchange } from './exchange';

/** File areas that everybody may look at, signed in or not. */
const PUBLIC_AREAS = ['core_admin/logo', 'core_admin/logocompact', 'course/overviewfiles', 'user/icon'];

/** Sends a file whose address carries a token: `webservice/pluginfile.php/…?token=…`. */
export function serveFileWithToken(exchange: Exchange, path: string): Promise<void> {
    return serve(exchange, 'webservice/pluginfile.php', path, () =>
        exchange.site.sessions.findByToken(exchange.url.searchParams.get('token') ?? undefined),
    );
}

/** Sends a file whose address begins with the user's access key: `tokenpluginfile.php/KEY/…`. */
export function serveFileWithKey(exchange: Exchange, path: string): Promise<void> {
    const [key, ...rest] = path.split('/');

    // The key is taken off the path first, because the paths that serve compares with don't
    // contain it. Throwing, where the other two return undefined, makes serve answer with a JSON
    // error and not with the HTML page.
    return serve(exchange, 'tokenpluginfile.php', rest.join('/'), () => {
        const user = exchange.site.sessions.findByAccessKey(key);

        if (!user) {
            throw refusal('invalidkey', 'Incorrect key');
        }

        return user;
    });
}

/** Sends a file to a browser that is signed in on the site, or a public one to anybody. */
export function serveFileToBrowser(exchange: Exchange, path: string): Promise<void> {
    return serve(exchange, 'pluginfile.php', path, () =>
        exchange.site.sessions.findByBrowserSession(exchange.cookies.session),
    );
}

async function serve(
    exchange: Exchange,
    script: string,
    path: string,
    findUser: () => User | undefined,
): Promise<void> {
    await withFaults(exchange.site.faults, script, async () => {
        // Without a path the address may name the file in its `file` parameter. That one arrives
        // decoded from searchParams, so only the path is decoded here.
        const place = path ? decodeURIComponent(path) : exchange.url.searchParams.get('file')?.replace(/^\//, '');
        // Both sides of the comparison have their revision set to 0, so
        // `/mod_page/content/7/a.png` finds a file stored under any revision. In the replacement,
        // `$10` means group 1 and then a zero, since the pattern has only one group.
        const wanted = withoutRevision(place ?? '');
        const file = exchange.site.files.all.find(
            item => withoutRevision(decodeURIComponent(getFilePath(item))) === wanted,
        );

        try {
            if (!file) {
                exchange.sendHtml('<h1>File not found</h1>', 404);
            } else if (isPublic(file) || mayRead(exchange.site, findUser(), file)) {
                sendFile(exchange, file);
            } else {
                exchange.sendHtml('<h1>You can’t see this file</h1>', 403);
            }
        } catch (error) {
            const { message, errorcode } = toErrorRecord(error);
            // With hasOldFiles the error goes out with status 200, so a client can recognise it
            // only by the body.
            exchange.sendJson({ error: message, errorcode }, exchange.site.settings.hasOldFiles ? 200 : 403);
        }
    });
}

/** Links to older versions of an activity's files still work. */
const withoutRevision = (path: string): string => path.replace(/(\/mod_\w+\/content\/)\d+/, '$10');

const isPublic = (file: StoredFile): boolean => PUBLIC_AREAS.includes(`${file.component}/${file.filearea}`);

function mayRead(site: Site, user: User | undefined, file: StoredFile): boolean {
    const context = readContextId(file.contextid);

    // A file needs both a user and a context that can be read; the cases below rely on having
    // them.
    if (!user || !context) {
        return false;
    }

    switch (context.level) {
        case 'user':
            return context.instanceId === user.id || user.isAdmin;
        case 'course':
            return canAccessCourse(site, user, context.instanceId);
        case 'module': {
            const module = findModule(site, context.instanceId);

            // A module's file follows the access to its course, and a module that can't be found
            // gives no access.
            return !!module && canAccessCourse(site, user, module.activity.course);
        }
        default:
            // Files at other levels are open to anyone signed in.
            return true;
    }
}

/** Sends a file, or the part of it that the request asks for: videos are read that way. */
export function sendFile(exchange: Exchange, file: StoredFile): void {
    const { method, request, response, url } = exchange;
    const bytes = readContent(file);
    const range = readRange(request.headers.range, bytes.length);

    // Headers set here are merged into whichever writeHead follows, so the 416 and 304 answers
    // carry them too.
    response.setHeader('Content-Type', getMimeType(file.filename));
    response.setHeader('Accept-Ranges', 'bytes');
    // The file's time is in seconds, while Date counts milliseconds.
    response.setHeader('Last-Modified', new Date(file.timemodified * 1000).toUTCString());
    response.setHeader('Cache-Control', 'private, max-age=3600');

    if (url.searchParams.get('forcedownload') === '1') {
        const name = encodeURIComponent(file.filename);
        response.setHeader('Content-Disposition', `attachment; filename*=UTF-8''${name}`);
    }
    if (range === 'outside') {
        // The star with the full size tells the client how long the file really is.
        response.writeHead(416, { 'Content-Range': `bytes */${bytes.length}` }).end();

        return;
    }

    // Without the header Date.parse gives NaN, the comparison is false and the file is sent. A
    // request for a part skips this check.
    if (!range && Date.parse(request.headers['if-modified-since'] ?? '') >= file.timemodified * 1000) {
        response.writeHead(304).end();

        return;
    }

    // The end of a range is inclusive but that of subarray is not, hence the added 1.
    const part = range ? bytes.subarray(range.start, range.end + 1) : bytes;

    response.writeHead(range ? 206 : 200, {
        'Content-Length': part.length,
        ...(range && { 'Content-Range': `bytes ${range.start}-${range.end}/${bytes.length}` }),
    });
    response.end(method === 'HEAD' ? undefined : part);
}

/**
 * For 1000 bytes, `bytes=0-499` gives 0 to 499, `bytes=900-` gives 900 to 999 and `bytes=-200`,
 * the last 200, gives 800 to 999. A start of 1000 is outside, and so is any range of an empty
 * file. Undefined means that the whole file is sent, also for a header with several ranges, which
 * the pattern doesn't match.
 */
function readRange(header: string | undefined, size: number): { start: number; end: number } | 'outside' | undefined {
    const match = /^bytes=(\d*)-(\d*)$/.exec(header ?? '');

    if (!match || (!match[1] && !match[2])) {
        return undefined;
    }

    const start = match[1] ? Number(match[1]) : Math.max(size - Number(match[2]), 0);
    const end = match[1] && match[2] ? Math.min(Number(match[2]), size - 1) : size - 1;

    return start < size && start <= end ? { start, end } : 'outside';
}
