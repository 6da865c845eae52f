import type { CoreSite } from '@core/classes/site/site';
import { WS_CACHE_TABLE } from '@core/services/database/sites';
import { CoreSites } from '@core/services/sites';
import { CoreWS } from '@core/services/ws';
import { compare, findLongestBlock, type Benchmark } from './kit/benchmark';

/** Milliseconds after which people notice that a page doesn't react. */
const NOTICEABLE_BLOCK = 50;

const COURSES = 'core_enrol_get_users_courses';

async function signIn(): Promise<CoreSite> {
    const { url, username, password } = CoreSites.getDemoSiteData('student')!;
    const { token, privateToken } = await CoreSites.getUserToken(url, username, password);

    return CoreSites.getSite(await CoreSites.newSite(url, token, privateToken));
}

/** Records such as courses and their activities have, about 200 kB as JSON. */
function makeAnswer(): object {
    return {
        modules: Array.from({ length: 1000 }, (_, id) => ({
            id,
            name: `Activity ${id}`,
            url: `http://localhost:8101/mod/page/view.php?id=${id}`,
            visible: true,
            description: '<p>Read this before the next lesson, and write down what is new to you.</p>',
            dates: [id * 1000],
        })),
    };
}

const benchmarks: Benchmark[] = [
    {
        name: 'A stored answer of 200 kB: read from the site object / its row read straight from the database',
        limit: 2,
        async measure() {
            const site = await signIn();
            await site.saveToCache('stored', {}, makeAnswer(), { cacheKey: 'Benchmark' });
            const database = site.getDb();
            const { id } = await database.getRecord<{ id: string }>(WS_CACHE_TABLE, { key: 'Benchmark' });

            return compare(
                () => site.read('stored'),
                () => database.execute(`SELECT * FROM ${WS_CACHE_TABLE} WHERE id = ?`, [id]),
            );
        },
    },
    {
        name: `1,000 requests to the same function at once, in one call: longest block of the page / ${NOTICEABLE_BLOCK} ms`,
        limit: 1,
        async measure() {
            const site = await signIn();
            const parameters = { userid: site.getUserId() };
            const { call } = CoreWS.instance;
            let calls = 0;
            CoreWS.instance.call = (...args) => {
                // The call may travel with others.
                calls += JSON.stringify(args).includes(COURSES) ? 1 : 0;

                return call.apply(CoreWS.instance, args) as never;
            };

            const block = await findLongestBlock(() =>
                Promise.all(Array.from({ length: 1000 }, () => site.read(COURSES, parameters))),
            );
            CoreWS.instance.call = call;

            return calls === 1 ? block / NOTICEABLE_BLOCK : Infinity;
        },
    },
];

export default benchmarks;
