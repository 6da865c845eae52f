/*
 * Runs the filter service, its delegate and its helper together against a fake site whose web
 * service functions are defined here. Most handlers add their name to a text, so the result shows
 * which ran and in what order, while asked shows which contexts the site was asked about. Handlers
 * and the account are set up once, and asked and isBroken start afresh before each test. Several
 * tests call siteHasFiltersToTreat first, so that the lookup of the system's filters isn't
 * counted.
 */
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { useAccounts } from '../../../../testing/unit/account';
import { CoreFilter, type FilterData } from './filter';
import { CoreFilterDelegate, type FilterHandler } from './filter-delegate';
import { CoreFilterHelper } from './filter-helper';
import { CoreFilterDefaultHandler } from './handlers/default-filter';

const SITE_HOME_ID = 1;

describe('Text filters', () => {
    const { server, signIn } = useAccounts();
    let siteId: string;

    /** What the site was asked for, one list of "level instance" a call. */
    let asked: string[][] = [];
    let isBroken = false;

    /** Adds a word to a text, to see who came by. */
    const register = (filterName: string, members: Partial<FilterHandler> = {}) =>
        CoreFilterDelegate.registerHandler(
            Object.assign(new CoreFilterDefaultHandler(), {
                name: filterName,
                filterName,
                filter: (text: string) => `${text} ${filterName}`,
                ...members,
            }),
        );

    // The defaults mean nothing set locally and on from above, so a filter given by its name alone
    // counts as on.
    const record = (filter: string, localstate = 0, inheritedstate = 1): FilterData => ({
        filter,
        localstate,
        inheritedstate,
        contextid: 1,
        contextlevel: 'module',
        instanceid: 1,
    });

    beforeAll(async () => {
        server.functions['core_filters_get_available_in_context'] = parameters => {
            // The parameters arrive flat: a name that ends in [contextlevel] has a partner with
            // instanceid in its place. Number makes the id comparable with the numbers that the
            // tests expect.
            const contexts = Object.entries(parameters)
                .filter(([name]) => name.endsWith('[contextlevel]'))
                .map(([name, contextlevel]) => ({
                    contextlevel,
                    instanceid: Number(parameters[name.replace('contextlevel', 'instanceid')]),
                }));
            asked.push(contexts.map(({ contextlevel, instanceid }) => `${contextlevel} ${instanceid}`));

            // Answers that 'first' is off locally and on from above. A text in such a context
            // stays as it is, while the record derived for the whole site has the filter on.
            return isBroken
                ? { exception: 'core_exception', errorcode: 'broken', message: 'Broken' }
                : {
                      filters: contexts.map(context => ({ ...record('first', -1), ...context, contextid: 9 })),
                      warnings: [],
                  };
        };
        register('first');
        register('failing', {
            filter: () => {
                throw new Error('No');
            },
        });
        register('unwanted', { shouldBeApplied: () => false });
        register('last');
        siteId = (await signIn()).getId();
    });
    beforeEach(() => {
        asked = [];
        isBroken = false;
    });

    it('asks about the modules of a big course in lists that sites take, and once', async () => {
        const contexts = Array.from({ length: 301 }, (_, id) => ({ contextlevel: 'module', instanceid: id + 1 }));

        const filters = await CoreFilter.getAvailableInContexts(contexts);
        await CoreFilter.getAvailableInContexts(contexts.slice(5, 9));

        // The 301 modules go out as 300 and 1. Sorting makes the order of the two requests
        // irrelevant, and modules 6 to 9 of the second call add no request.
        expect(asked.map(list => list.length).sort()).toEqual([1, 300]);
        expect(Object.keys(filters['module'])).toHaveLength(301);
        expect(filters['module'][301]).toEqual([expect.objectContaining({ filter: 'first', instanceid: 301 })]);

        // Another site's event leaves this site's answers alone, so module 7 needs no request.
        // This site's own event, further down, makes it the third.
        CoreEvents.trigger(CoreEvents.WS_CACHE_INVALIDATED, { siteId: 'another' });
        await CoreFilter.getAvailableInContext('module', 7);
        expect(asked).toHaveLength(2);

        CoreEvents.trigger(CoreEvents.WS_CACHE_INVALIDATED, { siteId });
        await CoreFilter.getAvailableInContext('module', 7);
        expect(asked).toHaveLength(3);
    });

    it('takes the filters of the whole site from what its home page inherits', async () => {
        const system = { contextlevel: 'system', instanceid: 0 };
        const siteHome = { contextlevel: 'course', instanceid: SITE_HOME_ID };

        const filters = await CoreFilter.getAvailableInContexts([system, siteHome]);

        // One request for the home page serves both. The system's record takes the inherited 1 as
        // its local state, and the course keeps its local -1.
        expect(asked).toEqual([[`course ${SITE_HOME_ID}`]]);
        expect(filters).toEqual({
            system: { 0: [{ ...record('first', 1, 1), ...system, contextid: -1 }] },
            course: { [SITE_HOME_ID]: [{ ...record('first', -1, 1), ...siteHome, contextid: 9 }] },
        });
    });

    // A local state of 1 or -1 decides by itself, and 0 hands over to the inherited one. So 1 with
    // -1 runs, while 0 with -1 doesn't.
    it.each<[string, FilterData[], string]>([
        ['in their order', [record('last'), record('first')], 'Text last first'],
        ['passing over one that fails', [record('first'), record('failing'), record('last')], 'Text first last'],
        ['that the app has and wants', [record('unknown'), record('unwanted'), record('last')], 'Text last'],
        ['that are on where the text is', [record('first', -1), record('last', 1, -1)], 'Text last'],
        ['that are on above it', [record('first', 0, -1), record('last', 0, 1)], 'Text last'],
    ])('run %s', async (_, filters, expected) => {
        const text = '<nolink>Text</NOLINK>';

        expect(await CoreFilter.formatText(text, { contextLevel: 'module' }, filters)).toBe(expected);
        expect(await CoreFilter.formatText(text, {}, filters)).toBe(text);
    });

    it('shorten what is left without tags, and mark what was searched for in it', async () => {
        // The filters make 'Text first last', 15 characters without tags. The limit of 12 falls
        // inside 'last', so that word goes as a whole. The mark is there although clean removes
        // tags, so it has to be added after cleaning.
        const options = { contextLevel: 'module', clean: true, shortenLength: 12, highlight: 'Text' };

        expect(await CoreFilter.formatText('<b>Text</b>', options, [record('first'), record('last')])).toBe(
            '<mark class="matchtext">Text</mark> first&hellip;',
        );
    });

    it('are asked for once for all modules of a course that show at the same time', async () => {
        const modules = [1, 2, 3].map(id => ({ id, name: '', modname: 'page', uservisible: id !== 3, contents: [] }));
        const getContents = vi.fn(() => [{ id: 1, section: 0, name: '', summary: '', visible: 1, modules }]);
        Object.assign(server.functions, { core_course_get_contents: getContents });
        // Gets the lookup of the system's filters out of the way, so that asked holds nothing but
        // the modules' request.
        await CoreFilterHelper.siteHasFiltersToTreat();
        asked = [];

        const ask = () =>
            Promise.all(modules.map(({ id }) => CoreFilterHelper.getFilters('module', id, { courseId: 42 })));
        // Module 3 isn't visible and so is missing from the request; its one filter is the
        // system's.
        expect((await ask()).map(filters => filters.length)).toEqual([1, 1, 1]);

        await CoreFilterHelper.getFilters('module', 2, { courseId: 42 });
        expect(asked).toEqual([['module 1', 'module 2']]);
        expect(getContents).toHaveBeenCalledOnce();
    });

    it('are looked up once for all courses of a list', async () => {
        const courses = [21, 22, 23].map(id => ({ id, fullname: 'Course', shortname: 'c', summary: '' }));
        server.functions['core_enrol_get_users_courses'] = () => courses;
        await CoreFilterHelper.siteHasFiltersToTreat();
        const read = vi.spyOn(CoreSites.getRequiredCurrentSite(), 'readObservable');

        const filters = await Promise.all(courses.map(({ id }) => CoreFilterHelper.getFilters('course', id)));
        expect(filters.map(([{ instanceid }]) => instanceid)).toEqual([21, 22, 23]);
        expect(read.mock.calls.map(([name]) => name)).toEqual([
            'core_enrol_get_users_courses',
            'core_filters_get_available_in_context',
        ]);
    });

    it('apply as everywhere to what the user can’t enter yet, and the site tells nothing of', async () => {
        // With its one module hidden, the course gives an empty group, and the filters of the
        // system step in, where 'first' is on.
        const modules = [{ id: 5, name: '', modname: 'page', uservisible: false, contents: [] }];
        server.functions['core_course_get_contents'] = () => [
            { id: 1, section: 0, name: '', summary: '', visible: 1, modules },
        ];

        expect(await CoreFilterHelper.getFiltersAndFormatText('Text', 'module', 5, { courseId: 43 })).toEqual({
            text: 'Text first',
            filters: [expect.objectContaining({ contextlevel: 'system' })],
        });
    });

    it('leave a text readable when the site can’t tell which are on', async () => {
        // Has to come before isBroken is set: otherwise the system's lookup could fail first, and
        // the user context would not be asked about.
        await CoreFilterHelper.siteHasFiltersToTreat();
        isBroken = true;

        expect(await CoreFilterHelper.getFiltersAndFormatText('Text', 'user', 3)).toEqual({
            text: 'Text',
            filters: [],
        });
        expect(asked.at(-1)).toEqual(['user 3']);
    });
});
