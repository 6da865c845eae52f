/*
 * Drives the pool's download queue from request to stored file while the tests decide what the
 * server answers, and checks order, overlap, shared requests, failures, lost connections and
 * redraws. Several tests hold one transfer open, build up a known state behind it, then release
 * the answer and look at the requests, links and contents that result. A request's promise settles
 * only with its download, so the state in between is polled for. Releasing the answer before such
 * a poll succeeds would test a different path.
 */
import { NgZone as NgZoneService } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { CoreFile } from '@core/services/file';
import { CoreFilepool, CoreFilepoolProvider } from '@core/services/filepool';
import { CorePluginFileDelegate } from '@core/services/plugin-file-delegate';
import { NgZone } from '@core/singletons/angular';
import { CoreEvents } from '@core/singletons/events';
import { CorePromisedValue } from '@core/utils/promised-value';
import { useFilepool } from '../../../testing/unit/filepool';

const pool = useFilepool();
const { connection, downloads, getUrl, read } = pool;

const isQueued = (url: string): Promise<boolean> => CoreFilepool.isFileDownloadingByUrl(pool.siteId, url);

/** Holds back the answer to the next transfer. */
function holdNext(): CorePromisedValue<string | number | undefined> {
    const held = new CorePromisedValue<string | number | undefined>();
    const { answer } = downloads;
    // Works once: the first transfer to ask puts the former answer back and then waits, so later
    // transfers are answered as usual. An answer set between this call and that transfer would be
    // overwritten.
    downloads.answer = () => {
        downloads.answer = answer;

        return held;
    };

    return held;
}

/**
 * The count has to match exactly, so a transfer too many fails the wait just as one too few does.
 */
const transfers = (count: number): Promise<void> => vi.waitFor(() => expect(downloads.requests).toHaveLength(count));

it('takes the most important file first, and of equals the one that waits longest', async () => {
    const first = holdNext();
    const add = (name: string, priority: number): Promise<void> =>
        CoreFilepool.addToQueueByUrl(
            pool.siteId,
            getUrl(name),
            undefined,
            undefined,
            0,
            undefined,
            undefined,
            priority,
        );

    const files = [add('running.txt', 0)];
    await transfers(1);
    for (const [name, priority] of [['old.txt', 1] as const, ['new.txt', 1] as const, ['urgent.txt', 5] as const]) {
        files.push(add(name, priority));
        // Equal priorities are sorted by the time their rows were added. Waiting for each row
        // before asking for the next puts old.txt ahead of new.txt.
        await vi.waitFor(async () => expect(await isQueued(getUrl(name))).toBe(true));
    }
    first.resolve('');
    await Promise.all(files);

    // running.txt was in transfer before the others were queued, so its priority of 0 doesn't
    // matter. Then 5 goes before the two files with 1.
    expect(downloads.requests.map(url => /(\w+)\.txt/.exec(url)?.[1])).toEqual(['running', 'urgent', 'old', 'new']);
});

it('fetches one file while another is being stored, and no more', async () => {
    const stored = new CorePromisedValue<void>();
    CorePluginFileDelegate.registerHandler({
        name: 'Slow',
        component: 'mod_slow',
        isEnabled: () => true,
        shouldHandleFile: ({ fileurl }) => !!fileurl?.includes('first'),
        // Keeps first.txt in the storing step. Its arrival lets second.txt start, but the arrival
        // of second.txt counts only once first.txt is stored, so third.txt has to wait.
        treatDownloadedFile: () => stored,
    });
    await CorePluginFileDelegate.updateHandlers();

    const files = ['first.txt', 'second.txt', 'third.txt'].map(name =>
        CoreFilepool.addToQueueByUrl(pool.siteId, getUrl(name)),
    );
    await vi.waitFor(async () => {
        const entries = await CoreFile.getDirectoryContents(CoreFilepool.getFilepoolFolderPath(pool.siteId));
        // With second.txt in the folder its transfer is over, so only the limit can still hold
        // back third.txt. An earlier look could find two requests even without a limit.
        expect(entries.map(({ name }) => name)).toContainEqual(expect.stringMatching(/^second_/));
    });
    expect(downloads.requests).toHaveLength(2);

    stored.resolve();
    await Promise.all(files);
    expect(downloads.requests).toHaveLength(3);
});

it('passes over a file that the site refuses, and stores nothing of the refusal', async () => {
    // A 404 is an answer, so the queue doesn't wait for news of a lost connection: it drops the
    // row and goes on.
    downloads.answer = url => (url.includes('missing') ? 404 : 'Here');
    const actions: unknown[] = [];
    const observer = CoreEvents.on(CoreEvents.COMPONENT_FILE_ACTION, ({ action, success }) => {
        actions.push([action, success]);
    });

    const missing = CoreFilepool.addToQueueByUrl(pool.siteId, getUrl('missing.txt'), 'page', 1);
    const present = CoreFilepool.addToQueueByUrl(pool.siteId, getUrl('present.txt'));
    await expect(missing).rejects.toThrow('The file could not be downloaded.');
    await present;
    observer.off();

    // Only missing.txt was asked for with a component. Its first event has no success value
    // because the outcome is still open.
    expect(actions).toEqual([
        ['downloading', undefined],
        ['download', false],
    ]);
    expect(await read(getUrl('present.txt'))).toBe('Here');
    expect(await CoreFilepool.getFileStateByUrl(pool.siteId, getUrl('missing.txt'))).toBe(CoreConstants.NOT_DOWNLOADED);
    await expect(read(getUrl('missing.txt'))).rejects.toBeDefined();
});

it('is not held up by pictures that other servers keep to themselves', async () => {
    downloads.answer = url => (url.startsWith(pool.server.url) ? 'Here' : undefined);
    const pictures = [1, 2, 3].map(number =>
        CoreFilepool.addToQueueByUrl(pool.siteId, `https://pictures.example/${number}.png`),
    );
    const start = performance.now();
    const file = CoreFilepool.addToQueueByUrl(pool.siteId, getUrl('course.txt'));

    expect((await Promise.allSettled(pictures)).map(({ status }) => status)).toEqual(Array(3).fill('rejected'));
    await file;
    // A transfer without an answer from the site's own server waits 2000 ms for news of a lost
    // connection. Pictures from elsewhere must skip that wait: three of them would hold up the
    // course file for 6000 ms, and even one would break this limit.
    expect(performance.now() - start).toBeLessThan(2000);
});

it('fetches a file once for all components that ask at the same time', async () => {
    const url = getUrl('shared.txt');
    await Promise.all([1, 2, 3].map(id => CoreFilepool.addToQueueByUrl(pool.siteId, url, 'page', id)));
    // By now the pool has a current copy, so this request only adds its link and never enters the
    // queue.
    await CoreFilepool.addToQueueByUrl(pool.siteId, url, 'page', 4);

    expect(downloads.requests).toHaveLength(1);
    const links = await CoreFilepool.getFileLinks(pool.siteId, CoreFilepool.getFileIdByUrl(url));
    expect(links.map(({ componentId }) => componentId).sort()).toEqual([1, 2, 3, 4]);
});

it.each([{ older: 'Revision 1' }, { older: 404 }])(
    'goes on with a newer revision that was asked for while the older one came ($older)',
    async ({ older }) => {
        const name = `plan-${older}.txt`;
        const answer = holdNext();

        const first = CoreFilepool.addToQueueByUrl(pool.siteId, getUrl(name), 'page', 1);
        await transfers(1);
        // Must follow the start of the held transfer, which puts the former answer back and would
        // undo this.
        downloads.answer = () => 'Revision 2';
        const second = CoreFilepool.addToQueueByUrl(pool.siteId, getUrl(name, 2), 'page', 2);
        // The row has to carry revision 2 before the old answer comes. The queue then sees that
        // the row no longer matches what it fetched, keeps it and fetches again. Both requests
        // wait on the same promise, so even a 404 for the older revision rejects neither.
        await vi.waitFor(async () => {
            const entry = await CoreFilepool.hasFileInQueue(pool.siteId, CoreFilepool.getFileIdByUrl(getUrl(name)));
            expect(entry.revision).toBe(2);
        });
        answer.resolve(older);
        await Promise.all([first, second]);

        expect(await read(getUrl(name))).toBe('Revision 2');
        expect(await CoreFilepool.getFileStateByUrl(pool.siteId, getUrl(name, 2))).toBe(CoreConstants.DOWNLOADED);
    },
);

it('forgets no request, at whatever moment of a download it comes', async () => {
    downloads.answer = url => `Revision ${CoreFilepool.getRevisionFromUrl(url)}`;
    const names = ['a.txt', 'b.txt', 'c.txt'];

    await Promise.all(
        Array.from({ length: 90 }, async (_, index) => {
            // Indexes 0 to 9 ask for revision 1 and 80 to 89 for revision 9. Ten neighbours cover
            // all three names, so each file is asked for in its last revision.
            const revision = Math.ceil((index + 1) / 10);
            await new Promise(resolve => setTimeout(resolve, index * 17));
            await CoreFilepool.addToQueueByUrl(pool.siteId, getUrl(names[index % 3], revision), 'wiki', index);
            // Any revision will do here, as a newer one may have replaced the file since.
            expect(await read(getUrl(names[index % 3]))).toMatch(/^Revision/);
        }),
    );

    expect(await Promise.all(names.map(name => read(getUrl(name))))).toEqual(Array(3).fill('Revision 9'));
    for (const name of names) {
        const links = await CoreFilepool.getFileLinks(pool.siteId, CoreFilepool.getFileIdByUrl(getUrl(name)));
        // 90 requests with different ids over three files make 30 links each.
        expect(links).toHaveLength(30);
    }
});

it('tries a file again whose transfer broke with a connection that is back', async () => {
    // The held answer is never given, so the transfer has to end through the loss of the
    // connection.
    holdNext();
    const file = CoreFilepool.addToQueueByUrl(pool.siteId, getUrl('tunnel.txt'));
    await transfers(1);

    connection.setOnline(false);
    connection.setOnline(true);
    // The round is still busy with the broken transfer, so this call only notes that the loop must
    // run again once that round has paused.
    CoreFilepool.checkQueueProcessing();
    await file;

    expect(await read(getUrl('tunnel.txt'))).toBe('tunnel.txt');
});

it('goes on after a short loss of the connection, and nobody notices', async () => {
    const broken = holdNext();
    const files = ['short.txt', 'behind.txt'].map(name => CoreFilepool.addToQueueByUrl(pool.siteId, getUrl(name)));
    await transfers(1);

    connection.setOnline(false);
    broken.resolve(undefined);
    // One second is well within the 5000 ms that the queue waits for a connection before it tells
    // anybody, so the row stays and no promise is rejected.
    setTimeout(() => connection.setOnline(true), 1000);
    // The loop pauses after the broken transfer, and what is set up here starts it again.
    CoreFilepool.initialize();

    await Promise.all(files);
    expect(await read(getUrl('short.txt'))).toBe('short.txt');
});

it('fails only the file in transfer when the connection is lost, and fetches all after the next one, also after a restart', async () => {
    const names = ['broken.txt', 'next.txt'];
    const broken = holdNext();
    const settled: string[] = [];
    const add = async (name: string): Promise<void> => {
        await CoreFilepool.addToQueueByUrl(pool.siteId, getUrl(name), 'page', 7).finally(() => settled.push(name));
    };
    const files = names.map(add);
    await transfers(1);

    // Browsers tell of a lost connection only after its requests have failed.
    broken.resolve(undefined);
    // Falls within the 2000 ms that the queue waits after an unanswered request. After that it
    // gives the connection another 5000 ms, so the rejection below takes about seven seconds.
    setTimeout(() => connection.setOnline(false), 100);
    await expect(files[0]).rejects.toBeDefined();

    // A folder of hundreds is still being asked for by then.
    names.push('joining.txt');
    void add('joining.txt');
    await vi.waitFor(async () =>
        expect(await Promise.all(names.map(name => isQueued(getUrl(name))))).toEqual(names.map(() => true)),
    );
    // broken.txt was reported as failed and yet is still queued, which is why it can be fetched
    // later.
    expect(settled).toEqual(['broken.txt']);

    await pool.restart();
    CoreFilepool.initialize();
    // Has the same priority as the three files left over but a later row, so its turn comes after
    // theirs.
    const late = CoreFilepool.addToQueueByUrl(pool.siteId, getUrl('late.txt'));
    connection.setOnline(true);
    CoreFilepool.checkQueueProcessing();
    await late;

    await vi.waitFor(async () => expect(await Promise.all(names.map(name => read(getUrl(name))))).toEqual(names));
    // late.txt was asked for without a component and doesn't count here.
    expect(await CoreFilepool.getComponentFiles(pool.siteId, 'page', 7)).toHaveLength(names.length);
});

it('drops the files of an account that is gone', async () => {
    const fileId = CoreFilepool.getFileIdByUrl(getUrl('orphan.txt'));

    // Unlike addToQueueByUrl, this writes the row without fixing the URL first, so the missing
    // account comes up only when the queue handles the file.
    await expect(CoreFilepool.addToQueue('gone', fileId, getUrl('orphan.txt'), 9, 0, 0)).rejects.toBeDefined();
    await expect(CoreFilepool.hasFileInQueue('gone', fileId)).rejects.toThrow('File not found in queue.');
    await expect(CoreFilepool.processImportantQueueItem()).rejects.toBe(CoreFilepoolProvider.ERR_QUEUE_IS_EMPTY);
});

it('has the page drawn again when a file has come, and not for each step on the way', async () => {
    const files = Array.from({ length: 10 }, (_, index) => getUrl(`picture-${index}.png`));
    const first = holdNext();
    const downloaded = NgZone.run(() => files.map(url => CoreFilepool.addToQueueByUrl(pool.siteId, url, 'page', 3)));
    // The events for queued files should be over before the observer below starts, as it expects
    // one arrival per file.
    await vi.waitFor(async () => expect(await Promise.all(files.map(isQueued))).not.toContain(false));

    const zones: boolean[] = [];
    const arrivals = CoreEvents.on(CoreEvents.COMPONENT_FILE_ACTION, () => zones.push(NgZoneService.isInAngularZone()));
    let redraws = 0;
    const drawing = NgZone.onMicrotaskEmpty.subscribe(() => redraws++);
    first.resolve('');
    await Promise.all(downloaded);
    drawing.unsubscribe();
    arrivals.off();

    expect(zones).toEqual(files.map(() => true));
    // Angular looks for changes each time this emits. Ten files may cause fewer than 30 such
    // rounds, though each takes many more steps, because the loop runs outside the zone and only
    // its news enters it.
    expect(redraws).toBeLessThan(files.length * 3);
});
