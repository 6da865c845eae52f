/*
 * Compares the download queue with a bare script that fetches files and writes them to the
 * browser's private file system. Each side asks for its own set of fresh picture addresses in each
 * round, so nothing from an earlier round can be reused.
 */
import { CoreFilepool } from '@core/services/filepool';
import { getPictureUrl, signIn } from './kit/account';
import { compare, type Benchmark } from './kit/benchmark';

const COUNT = 200;

const makeUrls = async (): Promise<string[]> => Promise.all(Array.from({ length: COUNT }, getPictureUrl));

/** What a script would do that only has to have the files. */
async function fetchAndWrite(): Promise<void> {
    const storage = await navigator.storage.getDirectory();
    const folder = await storage.getDirectoryHandle('benchmark', { create: true });

    // Strictly sequential: a file is closed before the next one is requested. The index serves as
    // its name.
    for (const [index, url] of (await makeUrls()).entries()) {
        const content = await (await fetch(url)).blob();
        const file = await folder.getFileHandle(String(index), { create: true });
        const writable = await file.createWritable();
        await writable.write(content);
        // What was written reaches the file only when the stream is closed.
        await writable.close();
    }

    // Part of the measured time; it lets the next round start with an empty folder.
    await storage.removeEntry('benchmark', { recursive: true });
}

const benchmarks: Benchmark[] = [
    {
        name: '200 files of 20 kB: through the queue of downloads / fetched and written one after the other',
        limit: 1.5,
        async measure() {
            const siteId = (await signIn()).getId();

            return compare(async () => {
                const urls = await makeUrls();
                // All downloads are requested at once, and a single failure rejects the whole
                // round.
                await Promise.all(urls.map(url => CoreFilepool.addToQueueByUrl(siteId, url)));
            }, fetchAndWrite);
        },
    },
];

export default benchmarks;
