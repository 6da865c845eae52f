/*
 * Takes the files of a multipart form and stores them for the user whose token came along.
 * serveUpload reads the form and the fields, and store checks all files before it writes the first
 * one, so a missing, oversized or refused file fails the whole request. After that each file is
 * handled by itself, and a name that is already taken yields an error entry in the list beside the
 * files that were stored.
 */
import { extname } from 'node:path';
import { UPLOAD_FILE_EXISTS, UPLOAD_REFUSED_TYPE, UPLOAD_TOO_LARGE } from '../../src/core/site-protocol/uploads';
import { createDraftId, getUploadLimit } from '../kit/drafts';
import { now } from '../kit/clock';
import { contextId } from '../kit/contexts';
import { refusal } from '../kit/errors';
import { Interruption, withFaults } from '../kit/faults';
import { toErrorRecord } from '../kit/run';
import { fullName, type User } from '../content/people';
import type { Exchange } from './exchange';

/** Programs, which this site takes from nobody. */
const REFUSED_EXTENSIONS = ['.bat', '.cmd', '.exe', '.scr'];

/** Puts the files of a form into a file area of the user: the draft area, where everything that is sent waits. */
export async function serveUpload(exchange: Exchange): Promise<void> {
    const { site } = exchange;

    try {
        const form = await readForm(exchange);
        // A field of the form wins over the same one in the address, even when it is empty,
        // because ?? passes over null and undefined alone.
        const field = (name: string): string => String(form.get(name) ?? exchange.url.searchParams.get(name) ?? '');
        const user = site.sessions.findByToken(field('token'));

        // Without an itemid the field is '', which Number turns into 0, and store then makes a new
        // draft id.
        exchange.sendJson(
            await withFaults(site.faults, 'webservice/upload.php', () =>
                store(exchange, user, form, field('filearea') || 'draft', Number(field('itemid'))),
            ),
        );
    } catch (error) {
        if (error instanceof Interruption) {
            throw error;
        }

        const { message, ...record } = toErrorRecord(error);
        exchange.sendJson({ ...record, error: message });
    }
}

async function readForm(exchange: Exchange): Promise<FormData> {
    // The header names the boundary between the parts, so it has to go along unchanged. If the
    // body can't be parsed with it, formData() rejects and serveUpload answers with an error
    // record.
    const type = exchange.request.headers['content-type'] ?? '';

    // The platform's own reader of multipart forms.
    return new Response(new Uint8Array(await exchange.readBody()), { headers: { 'Content-Type': type } }).formData();
}

async function store(
    { site }: Exchange,
    user: User,
    form: FormData,
    filearea: string,
    itemid: number,
): Promise<object[]> {
    // Files count whatever their field is called; text fields are strings and drop out.
    const uploads = [...form.values()].filter(value => value instanceof File);

    if (!uploads.length) {
        throw refusal('nofile', 'No file was sent');
    }

    const limit = getUploadLimit(site);
    // A file of exactly the limit still passes.
    if (uploads.some(({ size }) => size > limit)) {
        throw refusal(UPLOAD_TOO_LARGE, `The file is larger than the ${limit} bytes that are allowed.`);
    }
    if (uploads.some(({ name }) => REFUSED_EXTENSIONS.includes(extname(name).toLowerCase()))) {
        throw refusal(UPLOAD_REFUSED_TYPE, 'This site takes no programs.');
    }

    const area = { contextid: contextId('user', user.id), component: 'user', filearea };
    // Settled once, before the files are gone through, so that all files of a request end up under
    // the same item.
    const id = itemid || createDraftId(site);

    return Promise.all(
        uploads.map(async upload => {
            // The bytes are awaited before the name is looked up. Between the look-up and the add
            // nothing is awaited, so of two files with the same name in one request the second to
            // get there finds the first and is reported as existing.
            const content = Buffer.from(await upload.arrayBuffer());

            if (site.files.first({ ...area, itemid: id, filepath: '/', filename: upload.name })) {
                return {
                    filename: upload.name,
                    filepath: '/',
                    itemid: id,
                    errortype: UPLOAD_FILE_EXISTS,
                    error: UPLOAD_FILE_EXISTS,
                };
            }

            const file = site.files.add({
                ...area,
                itemid: id,
                filepath: '/',
                filename: upload.name,
                timemodified: now(),
                userid: user.id,
                author: fullName(user),
                license: 'unknown',
                content,
            });

            return {
                component: file.component,
                contextid: file.contextid,
                userid: String(user.id),
                filearea,
                filename: file.filename,
                filepath: file.filepath,
                itemid: id,
                license: file.license,
                author: file.author,
                source: '',
            };
        }),
    );
}
