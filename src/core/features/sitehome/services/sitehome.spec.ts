/*
 * Checks the front page service against a simulated site. Each case sets what the server will
 * answer, signs in, stores the site's config again and then asks the service. The first table
 * covers turning the stored numbers into item names, the second the decision whether there is
 * anything to show. The server functions and the settings are shared by all cases, so each case
 * sets what it depends on.
 */
import { CoreSites } from '@core/services/sites';
import { useAccounts } from '../../../../testing/unit/account';
import { CoreSiteHome } from './sitehome';

describe("the site's front page", () => {
    const { server, signIn } = useAccounts();
    // The server function reads this when it is called, so a case can change it after the
    // functions were registered.
    let sections: unknown;

    beforeAll(() => {
        Object.assign(server.functions, {
            core_course_get_contents: () => sections,
            core_block_get_course_blocks: () => ({ blocks: [] }),
            core_course_search_courses: () => undefined,
        });
    });

    // In the second row 4 and 2 both give the categories, which are listed once, while 9 and x
    // give nothing. The third row shows that the order of the numbers is kept.
    it.each([
        ['nothing', undefined, []],
        ['categories twice, and what the app does not know', '4, 2,9,x,5', ['LIST_OF_CATEGORIES', 'ENROLLED_COURSES']],
        ['news and search', '0,7,6', ['NEWS_ITEMS', 'COURSE_SEARCH_BOX', 'LIST_OF_COURSE']],
        ['news and search, both switched off', '0,7,6', ['LIST_OF_COURSE']],
    ])('lists %s', async (name, ids, expected) => {
        const isOff = name.includes('off');
        server.settings = {
            newsitems: isOff ? '' : '3',
            tool_mobile_disabledfeatures: isOff ? 'CoreCourseOptionsDelegate_search' : '',
        };
        const site = await signIn();
        site.setConfig(await site.getConfig(undefined, true));

        expect(await CoreSiteHome.getFrontPageItems(ids)).toEqual(expected);
    });

    // '6' gives one item, so empty sections don't matter; '99' gives none, and then they decide.
    // The last row repeats the first one's section, so only the disabled feature makes the
    // difference.
    it.each<[string, boolean, { sections?: unknown; settings?: Record<string, string> }]>([
        ['a summary', true, { sections: [{ id: 1, section: 0, name: '', summary: 'Welcome', modules: [] }] }],
        ['items', true, { settings: { frontpageloggedin: '6' } }],
        ['unknown items', false, { settings: { frontpageloggedin: '99' } }],
        ['nothing', false, {}],
        [
            'a summary, but switched off',
            false,
            {
                sections: [{ id: 1, section: 0, name: '', summary: 'Welcome', modules: [] }],
                settings: { tool_mobile_disabledfeatures: 'CoreMainMenuDelegate_CoreSiteHome' },
            },
        ],
    ])('with %s is there: %s', async (_, isAvailable, page) => {
        sections = page.sections ?? [];
        server.settings = { numsections: '1', ...page.settings };
        const site = await signIn();
        site.setConfig(await site.getConfig(undefined, true));
        await site.invalidateWsCache();

        // What is on the device decides, and the site's answer from the next time on.
        await expect.poll(() => CoreSiteHome.isAvailable(CoreSites.getCurrentSiteId())).toBe(isAvailable);
    });
});
