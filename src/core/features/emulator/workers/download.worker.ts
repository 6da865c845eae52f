/*
 * Streams a response body into a file chunk by chunk, reporting progress on the way. `request`
 * picks the response, and the read loop runs inside the callbacks of `replace` and
 * `truncateAndWrite`. Expected failures come back as results, while errors from writing or
 * replacing the file reject the task.
 */
import { answerRequests } from './answer-requests.worker';
import type { DownloadProgress, DownloadResult, DownloadTask } from './file-tasks';
import { truncateAndWrite } from './open-files.worker';
import { UnfinishedFiles } from './unfinished-files';

/** The minimum time between progress reports, in milliseconds. */
const PROGRESS_INTERVAL = 50;

const unfinished = new UnfinishedFiles('unfinished-downloads');

answerRequests(async (task: DownloadTask, onProgress: (progress: DownloadProgress) => void, signal) => {
    const response = await request(task, signal);

    if (!response?.ok || !response.body) {
        return fail(response, await response?.text().catch(() => ''));
    }

    // A missing header gives `Number(null)`, which is 0, so `lengthComputable` is false once a
    // byte has arrived.
    const total = Number(response.headers.get('Content-Length'));
    const contentType = response.headers.get('Content-Type') ?? undefined;
    const reader = response.body.getReader();
    const { maxSize = Infinity } = task;
    // These flags outlive the callbacks, so that the final `catch` can tell a broken connection or
    // an exceeded limit from a file error.
    let hasBroken = false;
    let isTooLarge = false;

    return unfinished
        .replace(task.path, file =>
            truncateAndWrite(file, 0, async (write): Promise<DownloadResult> => {
                let loaded = 0;
                let lastReport = 0;

                for (;;) {
                    const { done, value } = await reader.read().catch(error => {
                        hasBroken = true;
                        throw error;
                    });
                    loaded += value?.length ?? 0;
                    // Checked before the write, so the excess chunk never reaches the file. With a
                    // `maxSize` of 100, chunks of 60 and 40 pass, but one more byte fails.
                    if (loaded > maxSize) {
                        isTooLarge = true;
                        void reader.cancel().catch(() => undefined);
                        throw new Error('The file is too large.');
                    }

                    // The first chunk and the end are reported regardless of the interval.
                    if (done || Date.now() - lastReport >= PROGRESS_INTERVAL) {
                        lastReport = Date.now();
                        // For a compressed response, Content-Length is the compressed size, so `loaded` can exceed it.
                        onProgress({ lengthComputable: loaded <= total, loaded, total });
                    }
                    if (done) {
                        return { contentType };
                    }

                    write(value);
                }
            }),
        )
        .catch(error => {
            if (isTooLarge) {
                return { isTooLarge };
            }
            if (hasBroken) {
                return fail();
            }
            throw error;
        });
});

async function request({ url, headers, caches }: DownloadTask, signal: AbortSignal): Promise<Response | undefined> {
    for (const cache of caches) {
        // `fetch` rejects only without a response, so a 404 ends the loop and isn't retried with
        // the next mode.
        const response = await fetch(url, { cache, headers, signal }).catch(() => undefined);
        if (response) {
            return response;
        }
    }

    return undefined;
}

function fail({ status = 0, statusText = '' }: Partial<Response> = {}, text = ''): DownloadResult {
    return { failure: { status, statusText, text } };
}
