import { BlobReader, BlobWriter, type FileEntry, ZipReader } from '@zip.js/zip.js';
import { AddonModScormPrefetchHandler } from '../src/addons/mod/scorm/services/handlers/prefetch';
import { keepTracks } from '../src/addons/mod/scorm/services/keep-tracks';
import { AddonModScorm } from '../src/addons/mod/scorm/services/scorm';
import { openOnDevice } from '../src/addons/mod/scorm/services/scorm-helper';
import type { ScormRecord } from '../src/addons/mod/scorm/services/types';
import { CoreCourse } from '@core/features/course/services/course';
import { signIn } from './kit/account';
import { compare, type Benchmark, findLongestBlock, findMedian } from './kit/benchmark';

const COURSE = 2;

/** The demo site's package that `tools/bench.ts` fills with 400 files. */
const LARGE_PACKAGE = 2;

const readPackage = async (): Promise<ScormRecord> => {
    await signIn();

    return AddonModScorm.getActivityByField(COURSE, 'id', LARGE_PACKAGE);
};

/** What a script would do that only has to have the files. */
async function fetchAndUnpack({ packageurl = '' }: ScormRecord): Promise<void> {
    const site = await signIn();
    const archive = await (await fetch(`${packageurl}?token=${site.getToken()}`)).blob();
    const reader = new ZipReader(new BlobReader(archive));
    const storage = await navigator.storage.getDirectory();
    const folder = await storage.getDirectoryHandle('benchmark', { create: true });

    for (const entry of await reader.getEntries()) {
        const file = await folder.getFileHandle(entry.filename, { create: true });
        const writable = await file.createWritable();
        await writable.write(await (entry as FileEntry).getData(new BlobWriter()));
        await writable.close();
    }
    await reader.close();
    await storage.removeEntry('benchmark', { recursive: true });
}

const benchmarks: Benchmark[] = [
    {
        name: 'A learning package of 400 files, 20 MB: downloaded and unpacked / fetched and unpacked straight',
        limit: 1.5,
        async measure() {
            const scorm = await readPackage();
            const module = await CoreCourse.getModule(scorm.coursemodule, COURSE);

            return compare(
                async () => {
                    await AddonModScormPrefetchHandler.download(module, COURSE);
                    await AddonModScormPrefetchHandler.removeFiles(module, COURSE);
                },
                () => fetchAndUnpack(scorm),
            );
        },
    },
    {
        name: 'A learning package saves 1,000 values: longest time that the page stands still / 50 ms',
        limit: 1,
        async measure() {
            const scorm = await readPackage();
            const siteId = (await signIn()).getId();
            const row = await openOnDevice(scorm, 1, true, siteId);
            const about = { ...row, cmId: scorm.coursemodule, isForcedComplete: false };
            let round = 0;

            const longest = await findMedian(() => {
                const tracks = Array.from({ length: 1000 }, (_, index) => ({
                    element: `cmi.interactions_${index}.student_response`,
                    value: `${round}`,
                }));
                round++;

                return findLongestBlock(() =>
                    keepTracks({ id: String(round), siteId, about, data: { scoId: 202, tracks } }),
                );
            });

            return longest / 50;
        },
    },
];

export default benchmarks;
