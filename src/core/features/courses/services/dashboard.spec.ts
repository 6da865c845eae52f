/*
 * Tests how blocks are read, filtered and split, against a fake site whose answer is the shared
 * variable of this suite. Each test sets that variable before it reads. Before each one the
 * account signs in afresh and the stored blocks of the default page are invalidated, so an answer
 * of the previous test isn't taken for the new one.
 */
import type { CourseBlock } from '@core/features/course/services/types';
import { useAccounts } from '../../../../testing/unit/account';
import { CoreCoursesDashboard } from './dashboard';

describe('blocks of the dashboard', () => {
    const { server, network, signIn } = useAccounts();
    let blocks: Partial<CourseBlock>[];

    beforeAll(() => {
        // The function looks the variable up when it is called, so tests only need to assign a new
        // list.
        server.functions['core_block_get_dashboard_blocks'] = () => ({ blocks });
    });

    beforeEach(async () => {
        // Emptied for each test, so that the check on sent requests sees those of its own test
        // only.
        network.requests = [];
        await signIn();
        await CoreCoursesDashboard.invalidateDashboardBlocks();
    });

    it.each([
        ['regions that the app knows', ['content', 'forced', 'main'], ['content', 'main'], ['forced']],
        ['regions with names of their own', ['forced', 'my-side-left'], ['forced'], ['my-side-left']],
        ['no regions', [], [], []],
    ])('are split by %s', async (_, regions, main, side) => {
        // Instance ids start at 1 here, since 0 is what marks a forced block.
        blocks = regions.map((region, index) => ({ instanceid: index + 1, name: 'timeline', region }));

        const { mainBlocks, sideBlocks } = await CoreCoursesDashboard.getDashboardBlocks();

        expect(mainBlocks.map(({ region }) => region)).toEqual(main);
        expect(sideBlocks.map(({ region }) => region)).toEqual(side);
    });

    it('leave out the overview that new sites force onto every page', async () => {
        // Differs from the expected case in one property at a time: the second block has another
        // name, the third a real instance id. Only the first meets every condition and is dropped.
        blocks = [
            { instanceid: 0, name: 'myoverview', region: 'forced' },
            { instanceid: 0, name: 'timeline', region: 'forced' },
            { instanceid: 5, name: 'myoverview', region: 'forced' },
        ];

        const names = (await CoreCoursesDashboard.getDashboardBlocksFromWS()).map(
            block => block.instanceid + block.name,
        );

        expect(names).toEqual(['0timeline', '5myoverview']);
    });

    // User 9 has a cache key of their own, so no blocks stored by other tests can answer in place
    // of the site.
    it('are unknown, and not none, while the site answers anything', async () => {
        const answer = server.functions['core_block_get_dashboard_blocks'];
        server.functions['core_block_get_dashboard_blocks'] = () => [];
        await expect(CoreCoursesDashboard.getDashboardBlocks(9)).rejects.toThrow();

        // The same key is read again after the failure, which shows that the malformed answer was
        // not kept as an empty list.
        blocks = [{ instanceid: 1, name: 'timeline', region: 'content' }];
        server.functions['core_block_get_dashboard_blocks'] = answer;
        expect((await CoreCoursesDashboard.getDashboardBlocks(9)).mainBlocks).toHaveLength(1);
    });

    it('are those of the one page that old sites have', async () => {
        // The site has to be signed in to again after this change, because the sign-in before the
        // test used the former version.
        server.info = { version: '2021051700', release: '3.11' };
        blocks = [{ instanceid: 0, name: 'myoverview', region: 'forced' }];
        await signIn();

        await expect(CoreCoursesDashboard.getDashboardBlocks(undefined, undefined, '__courses')).rejects.toThrow(
            'mypage',
        );
        // The forced overview stays here, as it is filtered out from 4.0 on only.
        expect((await CoreCoursesDashboard.getDashboardBlocks()).mainBlocks).toHaveLength(1);
        expect(network.requests.filter(({ body }) => 'mypage' in body)).toEqual([]);

        // The server is shared by the tests, so the old version must not outlast this one.
        server.info = {};
    });
});
