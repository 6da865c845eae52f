/*
 * Measures reading through the site object: what it adds to a plain database query, how many of
 * 1,000 equal requests reach the site, and how long they hold up the page. For the first, one
 * answer is stored and then read both ways. The second relies on the demo site's own list of
 * calls, which is counted before and after.
 */
import type { CoreSite } from '@core/classes/site/site';
import { NativeDatabase } from '@core/native/database';
import { WS_CACHE_TABLE } from '@core/services/database/ws-cache';
import { CoreConstants } from '@core/constants';
import { signIn } from './kit/account';
import { compare, findLongestBlock, type Benchmark } from './kit/benchmark';

/**
 * The list is not emptied here, so a single count says little; only the difference between two
 * tells what was called in between.
 */
async function countCalls(name: string): Promise<number> {
    const response = await fetch(`${CoreConstants.CONFIG.demo_sites.student.url}/demo/calls`);
    const calls: { name: string }[] = await response.json();

    return calls.filter(call => call.name === name).length;
}

const askForCourses = (site: CoreSite): Promise<unknown> =>
    site.read('core_enrol_get_users_courses', { userid: site.getUserId() });

const benchmarks: Benchmark[] = [
    {
        name: 'A stored answer of 200 kB: read through the site object / straight from the database',
        limit: 2,
        async measure() {
            const site = await signIn();
            // Each text has 93 × 5 = 465 characters, which makes 186,000 for 400 entries; ids,
            // names and JSON signs bring it to about 200 kB.
            const answer = Array.from({ length: 400 }, (_, id) => ({
                id,
                name: `Page ${id}`,
                text: 'Text '.repeat(93),
            }));
            const method = 'benchmark';
            // The key is the method's name, which the query below uses to find the same row.
            await site.saveToCache(method, {}, answer, { cacheKey: method });
            const database = await NativeDatabase.open(site.getDb().name);

            // Fifty readings form one side of the comparison, as a single one may be too short to
            // time well.
            return compare(
                () => repeat(50, () => site.read(method, {}, { omitExpires: true })),
                () => repeat(50, () => database.execute(`SELECT * FROM ${WS_CACHE_TABLE} WHERE key = ?`, [method])),
            );
        },
    },
    {
        name: '1,000 equal requests at once: calls that reach the site / one call',
        limit: 1,
        async measure() {
            const site = await signIn();
            // Nothing else asks for them.
            const method = 'core_course_get_categories';
            const before = await countCalls(method);
            await Promise.all(Array.from({ length: 1000 }, () => site.read(method, {})));

            // With 3 calls before and 4 after, the result is 1: all thousand requests have shared
            // one call.
            return (await countCalls(method)) - before;
        },
    },
    {
        name: '1,000 equal requests at once: longest time that the page stands still / 50 ms',
        limit: 1,
        async measure() {
            const site = await signIn();
            // Without this, answers stored earlier could still count as fresh, and the requests
            // would not have to go to the site.
            await site.invalidateWsCache();
            const ask = () => Promise.all(Array.from({ length: 1000 }, () => askForCourses(site)));

            return (await findLongestBlock(ask)) / 50;
        },
    },
];

async function repeat(times: number, work: () => Promise<unknown>): Promise<void> {
    // Each reading waits for the one before, so equal requests never run at the same time and
    // cannot share an answer.
    for (let i = 0; i < times; i++) {
        await work();
    }
}

export default benchmarks;
