/*
 * Measures a large learning package: its download against a plain script that does the same, how
 * long the page stands still meanwhile, and how long it does when many values are saved and sent.
 * Each benchmark signs in and reads the package's record before it does its work. The longest
 * times are divided by 50 ms, so a result of 1 stands for 50 ms.
 */
import { BlobReader, BlobWriter, type FileEntry, ZipReader } from '@zip.js/zip.js';
import { SCORM_COMPONENT } from '../src/addons/mod/scorm/component';
import { AddonModScormPrefetchHandler } from '../src/addons/mod/scorm/services/handlers/prefetch';
import { keepTracks } from '../src/addons/mod/scorm/services/keep-tracks';
import { AddonModScorm } from '../src/addons/mod/scorm/services/scorm';
import { openOnDevice } from '../src/addons/mod/scorm/services/scorm-helper';
import { AddonModScormSync } from '../src/addons/mod/scorm/services/scorm-sync';
import type { ScormRecord } from '../src/addons/mod/scorm/services/types';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreSync } from '@core/services/sync';
import { signIn } from './kit/account';
import { compare, type Benchmark, FEW_ROUNDS, findLongestBlock, findMedian } from './kit/benchmark';

const COURSE = 2;

/** The demo site's package that `tools/bench.ts` fills with 2,000 files. */
const LARGE_PACKAGE = 2;

/**
 * Signs in first, since the record is read from the site.
 */
const readPackage = async (): Promise<ScormRecord> => {
    await signIn();

    return AddonModScorm.getActivityByField(COURSE, 'id', LARGE_PACKAGE);
};

/** What a script would do that only has to have the files. */
async function fetchAndUnpack({ packageurl = '' }: ScormRecord): Promise<void> {
    const site = await signIn();
    // The token is added as the first parameter, so the package's address must not have a query of
    // its own. The whole archive is held as one blob before unpacking begins.
    const archive = await (await fetch(`${packageurl}?token=${site.getToken()}`)).blob();
    const reader = new ZipReader(new BlobReader(archive));
    const storage = await navigator.storage.getDirectory();
    const folder = await storage.getDirectoryHandle('benchmark', { create: true });

    for (const entry of await reader.getEntries()) {
        // A file handle is asked for by a plain name, so the entries have to lie at the top level
        // of the archive; the browser rejects a name with a slash.
        const file = await folder.getFileHandle(entry.filename, { create: true });
        const writable = await file.createWritable();
        await writable.write(await (entry as FileEntry).getData(new BlobWriter()));
        // What was written reaches the file only when the stream is closed.
        await writable.close();
    }
    await reader.close();
    // Deleting is part of the measured work, as it is in `download`, and lets the next round begin
    // with an empty folder.
    await storage.removeEntry('benchmark', { recursive: true });
}

/** Downloads the large package, and deletes it. */
async function download(): Promise<void> {
    const scorm = await readPackage();
    const module = await CoreCourse.getModule(scorm.coursemodule, COURSE);

    await AddonModScormPrefetchHandler.download(module, COURSE);
    await AddonModScormPrefetchHandler.removeFiles(module);
}

const benchmarks: Benchmark[] = [
    {
        name: 'A learning package of 2,000 files, 100 MB: downloaded and unpacked / fetched and unpacked straight',
        limit: 1.5,
        async measure() {
            const scorm = await readPackage();

            // The plain way gets a record that was read beforehand, while `download` reads it
            // again in each round and bears that cost itself.
            return compare(download, () => fetchAndUnpack(scorm), FEW_ROUNDS);
        },
    },
    {
        name: 'A learning package of 2,000 files is downloaded: longest time that the page stands still / 50 ms',
        limit: 1,
        // A median of 40 ms gives 0.8, which is within the limit.
        measure: async () => (await findMedian(() => findLongestBlock(download), FEW_ROUNDS)) / 50,
    },
    {
        name: 'A learning package saves 1,000 values, ten times, and the site gets them: longest time that the page stands still / 50 ms',
        limit: 1,
        async measure() {
            const scorm = await readPackage();
            const siteId = (await signIn()).getId();
            const row = await openOnDevice(scorm, 1, true, siteId);
            const about = { ...row, cmId: scorm.coursemodule, isForcedComplete: false };
            let round = 0;
            const save = async (): Promise<void> => {
                // The number of the round is both the id and the value, so each save has an id of
                // its own and changes all 1,000 values.
                const value = String(++round);
                const tracks = Array.from({ length: 1000 }, (_, index) => ({
                    element: `cmi.interactions_${index}.student_response`,
                    value,
                }));

                await keepTracks({ id: value, siteId, about, data: { scoId: 202, tracks } });
                // Sent straight after each save, so the measured work has both the writing on the
                // device and the way to the site.
                await AddonModScormSync.sendPlayed(scorm.id, row.attempt, siteId);
            };

            // As while it is played.
            CoreSync.blockOperation(SCORM_COMPONENT, scorm.id, undefined, siteId);

            // Ten saves and sendings form one piece of work, of which the longest block is taken;
            // the median is then taken over several such pieces. One piece passes on 10 × 1,000
            // values.
            const longest = await findMedian(
                () =>
                    findLongestBlock(async () => {
                        for (let times = 0; times < 10; times++) {
                            await save();
                        }
                    }),
                FEW_ROUNDS,
            );

            return longest / 50;
        },
    },
];

export default benchmarks;
