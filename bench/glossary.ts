/*
 * Holds two measurements of the glossary: opening a large one against opening a small one, and
 * scrolling the large one from end to end. Both begin by reading all entries of the two
 * glossaries, after filling up the small one if it is too short. Opening is timed until two items
 * are in the list; scrolling is left to the shared helper, which reports the longest frame
 * relative to 50 ms.
 */
import { CoreCourses } from '@core/features/courses/services/courses';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { signIn } from './kit/account';
import { ActivityComponent, scrollThroughList } from './kit/activity';
import { type Benchmark, findMedian } from './kit/benchmark';
import { nextFrame, show } from './kit/screen';

/**
 * Scrolling starts only when this many items are in the list, so the large glossary must have at
 * least as many.
 */
const ENTRIES = 5_000;
/**
 * Used for both measurements, to notice the first entries and to count the loaded ones.
 */
const ITEM = '.core-card-list ion-item';

/** The words of the lectures, of which there are 5,000, and those of the marsh, of which there will be 20. */
const [LONG, SHORT] = [
    { courseId: 10, module: { id: 10002, instance: 2, modname: 'glossary', name: 'Lectures' } as CourseModuleRecord },
    { courseId: 2, module: { id: 10001, instance: 1, modname: 'glossary', name: 'Marsh' } as CourseModuleRecord },
];

/** Puts both glossaries on the device. */
async function store(): Promise<void> {
    const siteId = (await signIn()).getId();
    await CoreCourses.selfEnrol(LONG.courseId);
    const { AddonModGlossary } = await import('@addons/mod/glossary/services/glossary');
    // Reads a glossary with all its entries and returns how many there are. The number matters
    // only for the small one, the reading itself for both.
    const read = async ({ courseId, module }: typeof LONG): Promise<number> => {
        const { id } = await AddonModGlossary.getGlossary(courseId, module.id, { siteId });

        return (await AddonModGlossary.fetchAllEntries(options => AddonModGlossary.getEntriesByLetter(id, options)))
            .length;
    };

    // Counting starts from what is already there, so a repeated run adds nothing. With 17 entries
    // it adds Word 17, Word 18 and Word 19. They are added one at a time.
    for (let count = await read(SHORT); count < 20; count++) {
        await AddonModGlossary.addEntryOnline(SHORT.module.instance!, `Word ${count}`, '<p>What it means.</p>');
    }
    // Lists read before the additions would lack the new words, so they are invalidated before
    // both glossaries are read once more.
    await AddonModGlossary.invalidateLists(SHORT.module.instance!);
    await Promise.all([read(SHORT), read(LONG)]);
}

/** Resolves with the time until the first entries show, in milliseconds. */
async function open(glossary: typeof LONG): Promise<number> {
    const { AddonModGlossaryIndexComponent } = await import('@addons/mod/glossary/components/index/index');

    // The import above is done by now and doesn't count, not even in the first round.
    const start = performance.now();
    const { element, remove } = show(ActivityComponent, { screen: AddonModGlossaryIndexComponent, ...glossary });
    while (element.querySelectorAll(ITEM).length < 2) {
        await nextFrame();
    }
    const time = performance.now() - start;
    remove();

    return time;
}

const benchmarks: Benchmark[] = [
    {
        name: 'Opening a stored glossary until its first entries show: 5,000 entries / 20',
        limit: 1.5,
        async measure() {
            await store();

            return findMedian(async () => (await open(LONG)) / (await open(SHORT)));
        },
    },
    {
        name: 'A glossary of 5,000 entries is scrolled from end to end: longest frame / 50 ms',
        limit: 1,
        async measure() {
            // Makes this row independent of the one before it; if that has run, the small glossary
            // is already full.
            await store();
            const { AddonModGlossaryIndexComponent } = await import('@addons/mod/glossary/components/index/index');

            return scrollThroughList({ screen: AddonModGlossaryIndexComponent, ...LONG }, ITEM, ENTRIES);
        },
    },
];

export default benchmarks;
