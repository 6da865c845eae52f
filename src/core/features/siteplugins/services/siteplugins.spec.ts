/*
 * Runs the plug-in services against a fake site and checks what they send, store and hand on. The
 * fake function puts the number of calls so far into its template, so a test can tell a stored
 * answer from a fresh one by the digit it reads. Tests set the shared variables first and ask
 * afterwards. Sign-in happens once and beforeEach resets just those variables, so reading tests
 * use cmid values of their own to keep clear of each other's stored answers.
 */
import { CoreNetwork } from '@core/services/network';
import { CoreApp } from '@core/services/app';
import { isPassingTrouble } from '@core/utils/site-refusals';
import { useAccounts } from '../../../../testing/unit/account';
import { CoreSitePlugins } from './siteplugins';
import { CoreSitePluginsHelper } from './siteplugins-helper';
import type { PluginContentResult, PluginHandlerDeclaration, SitePluginDescriptor } from './types';

const PLUGIN: SitePluginDescriptor = { component: 'assignfeedback_voice', addon: 'voice', version: '1' };

describe('Plug-ins of a site', () => {
    const { network, server, signIn } = useAccounts();
    let calls: Record<string, string>[] = [];
    let otherdata: { name: string; value: string }[] = [];
    let javascript = '';

    /** What was sent last, without what every plug-in is told. */
    const getSentArgs = (): string[] =>
        Object.entries(calls.at(-1) ?? {})
            .filter(([key]) => key.endsWith('[name]'))
            .map(([key, name]) => `${name}=${calls.at(-1)?.[key.replace('[name]', '[value]')]}`)
            .filter(argument => !argument.startsWith('app'));

    beforeAll(async () => {
        // The call is recorded before the answer is built, so the first one reads `<p>1</p>`. The
        // script and the data are looked up at call time, which lets a test set them beforehand.
        server.functions['tool_mobile_get_content'] = parameters => {
            calls.push(parameters);

            return { templates: [{ id: 'main', html: `<p>${calls.length}</p>` }], javascript, otherdata, files: [] };
        };
        await signIn();
    });

    beforeEach(() => {
        calls = [];
        otherdata = [];
        javascript = '';
    });

    const read = async (args: object): Promise<string> =>
        (await CoreSitePlugins.getContent('mod_x', 'view', { ...args })).templates[0].html;

    it('are asked with flat arguments in order, and understood', async () => {
        otherdata = [
            { name: 'plants', value: '["reed"]' },
            { name: 'title', value: '[Draft] Essay' },
        ];
        // The null z is dropped, x turns into x[y], and userid, which the caller didn't give,
        // lands between cmid and x[y]. The appid is missing from the expected list because
        // getSentArgs drops names that begin with app.
        const { otherdata: data } = await CoreSitePlugins.getContent('mod_x', 'view', {
            cmid: 5,
            x: { y: 1 },
            appid: 'mine',
            z: null,
        });

        expect(getSentArgs()).toEqual(['cmid=5', 'userid=3', 'x[y]=1']);
        // Values that are JSON arrive parsed. The title also begins with a bracket but isn't JSON,
        // so it has to stay text.
        expect(data).toEqual({ plants: ['reed'], title: '[Draft] Essay' });
    });

    it('are asked again when the site has answered nonsense', async () => {
        const answer = server.functions['tool_mobile_get_content'];
        server.functions['tool_mobile_get_content'] = () => [];

        try {
            const failure = await read({ cmid: 11 }).catch((error: unknown) => error);
            expect(isPassingTrouble(failure)).toBe(true);
        } finally {
            // Later tests ask the same function, so it must be put back even when the expectation
            // fails.
            server.functions['tool_mobile_get_content'] = answer;
        }
    });

    it('forget what a download has stored when the screen is refreshed', async () => {
        expect(await read({ courseid: 2, cmid: 7, userid: 3 })).toBe('<p>1</p>');
        // Leaving out userid must lead to the same stored answer as naming user 3, hence still 1.
        // Below, the arguments are also in another order and must still reach it, so the next read
        // gives 2.
        expect(await read({ courseid: 2, cmid: 7 })).toBe('<p>1</p>');

        await CoreSitePlugins.invalidateContent('mod_x', 'view', { cmid: 7, courseid: 2 });
        expect(await read({ courseid: 2, cmid: 7 })).toBe('<p>2</p>');
    });

    it('show what was stored for another width of the screen when there is no connection', async () => {
        await read({ cmid: 9 });
        const answer = network.answer;
        // The spy still calls the real method while its argument is worked out, so the mock
        // returns the opposite of the real width.
        vi.spyOn(CoreApp.instance, 'isWide').mockReturnValue(!CoreApp.isWide());
        vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
        network.answer = () => undefined;

        try {
            expect(await read({ cmid: 9 })).toBe('<p>1</p>');
            // Nothing was stored for cmid 10, so this read has to fail. It shows that the answer
            // for cmid 9 came from the store.
            await expect(read({ cmid: 10 })).rejects.toThrow();
        } finally {
            network.answer = answer;
            vi.restoreAllMocks();
        }
    });

    it('replace the functions of a handler, which run as its own', async () => {
        javascript = '({ hasDataChanged() { return this.type; }, name: "stolen", extra() {} })';
        const schema = { delegate: 'AddonModAssignFeedbackDelegate', method: 'view' } as PluginHandlerDeclaration;
        const registerHandler = vi.fn();
        const handler = { name: 'own', type: 'voice', hasDataChanged: () => '', isEnabled: () => true };

        await CoreSitePluginsHelper.registerComponentInitHandler(
            PLUGIN,
            'main',
            schema,
            { registerHandler } as never,
            () => handler,
        );
        expect(registerHandler).toHaveBeenCalledWith(handler);
        // The replaced function returns 'voice' only if `this` is the handler. The name isn't a
        // function and stays 'own', and extra isn't added because the handler has no such member.
        expect([handler.hasDataChanged(), handler.name, 'extra' in handler]).toEqual(['voice', 'own', false]);
        expect(schema.methodTemplates).toHaveLength(1);
    });

    describe('have their start ready for a screen that was opened by its address', () => {
        const start = (name: string): PluginContentResult => ({ templates: [], otherdata: { name } });
        const declare = (method: string, init?: string): object => ({ delegate: 'CoreMainMenuDelegate', method, init });

        beforeAll(() => {
            const plugins = [
                { ...PLUGIN, component: 'local_pond', parsedHandlers: { bare: declare('frogs') } },
                {
                    ...PLUGIN,
                    component: 'local_walk',
                    parsedHandlers: { bare: declare('map'), tour: declare('tour', 'a'), day: declare('day', 'b') },
                },
            ] as SitePluginDescriptor[];
            CoreSitePlugins.plugins = plugins;
            // Nothing is registered for local_pond, and bare has no result.
            for (const [name, initResult] of Object.entries({ day: start('b'), tour: start('a'), bare: null })) {
                CoreSitePlugins.setSitePluginHandler(CoreSitePlugins.getHandlerUniqueName(plugins[1], name), {
                    plugin: plugins[1],
                    handlerSchema: plugins[1].parsedHandlers![name],
                    initResult,
                });
            }

            // Vitest runs a function returned from beforeAll as the teardown of the block.
            return () => (CoreSitePlugins.plugins = []);
        });

        // A declared screen gets its own result or none: map doesn't borrow from tour. An
        // undeclared screen takes the first result in the order of parsedHandlers, so tour's 'a'
        // wins although day was registered earlier.
        it.each([
            ['local_walk', 'day', 'b'],
            ['local_walk', 'map', undefined],
            ['local_walk', 'a screen that others open', 'a'],
            ['local_pond', 'frogs', undefined],
        ])('%s, %s', (component, method, expected) => {
            expect(CoreSitePlugins.getInitResult(component, method)?.otherdata['name']).toBe(expected);
        });
    });

    it('keep the order of their styles, whichever loads first', () => {
        const names = ['c', 'a', 'd', 'b'];
        names.forEach(name => CoreSitePluginsHelper.loadStyles(PLUGIN, name, '', 'p { color: teal }'));
        const styles = [...document.head.querySelectorAll('style[id^="siteplugin-"]')];

        expect(styles.map(({ id }) => id.at(-1))).toEqual(['a', 'b', 'c', 'd']);
        styles.forEach(style => style.remove());
    });

    // An empty course list admits no course, while a missing restriction admits course 7. In the
    // third row the list allows it, but the user's enrolment is looked up too and isn't found.
    it.each([
        [7, false, { courses: [7] }, true],
        [7, false, { courses: [] }, false],
        [7, true, { courses: [7] }, false],
        [7, false, undefined, true],
    ])('are for course %i (only for those in it: %s) with %j: %s', async (id, onlyOwn, restriction, expected) => {
        expect(await CoreSitePlugins.isHandlerEnabledForCourse(id, onlyOwn, restriction)).toBe(expected);
    });
});
