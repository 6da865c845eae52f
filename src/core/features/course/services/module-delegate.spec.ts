/*
 * Checks where activities of known, disabled and unknown types open, and which answers fall back
 * to defaults. Two small handlers are registered once, and each test then signs in through `enter`
 * with its own list of disabled features. The last test holds back the site's list of plug-ins, to
 * tell apart what is shown at once, what waits, and what is replaced later.
 */
import { CoreConstants } from '@core/constants';
import { followSitePlugins } from '@core/features/siteplugins/loading';
import { CoreNavigator } from '@core/services/navigator';
import { useAccounts } from '../../../../testing/unit/account';
import { CoreModuleHandlerBase } from '../classes/module-base-handler';
import { CoreCourse } from './course';
import { CoreCourseModuleDelegate, type ModuleDisplayData } from './module-delegate';
import type { CourseAnyRecord, CourseModuleRecord } from './types';

/**
 * Says no to grades explicitly, which differs from saying nothing: the fallback given to
 * `supportsFeature` must not override it.
 */
class ForumHandler extends CoreModuleHandlerBase {
    name = 'AddonModForum';
    modName = 'forum';
    override pageName = 'mod_forum';
    supportedFeatures = { [CoreConstants.FEATURE_GRADE_HAS_GRADE]: false, [CoreConstants.FEATURE_GROUPS]: true };

    displayRefresherInSingleActivity(): boolean {
        return false;
    }
}

/**
 * Has no page of its own to open, and leaves the question about the refresher to the default
 * handler.
 */
class LabelHandler extends CoreModuleHandlerBase {
    name = 'AddonModLabel';
    modName = 'label';
    supportedFeatures = { [CoreConstants.FEATURE_NO_VIEW_LINK]: true };
}

describe('types of activities', () => {
    const { network, server, signIn } = useAccounts();
    const getModule = (modname: string, other: Partial<CourseModuleRecord> = {}): CourseModuleRecord =>
        ({ id: 5, name: 'Talk', modname, modicon: 'site.svg', url: 'x', ...other }) as CourseModuleRecord;
    // The fallback is `true`, so `false` can only come from the type's handler.
    const hasGrade = (modname: string) =>
        CoreCourseModuleDelegate.supportsFeature(modname, CoreConstants.FEATURE_GRADE_HAS_GRADE, true);

    // The order matters: the setting must be there when the account signs in, and the handlers are
    // updated afterwards so that they follow it.
    const enter = async (disabledFeatures: string): Promise<void> => {
        server.settings['tool_mobile_disabledfeatures'] = disabledFeatures;
        await signIn();
        await CoreCourseModuleDelegate.updateHandlers();
    };

    beforeAll(() => {
        CoreCourseModuleDelegate.registerHandler(new ForumHandler());
        CoreCourseModuleDelegate.registerHandler(new LabelHandler());
    });

    beforeEach(() => vi.restoreAllMocks());

    test('A type opens on its own page, one that is switched off or unknown on a page that says so', async () => {
        const navigate = vi.spyOn(CoreNavigator.instance, 'navigateToSitePath').mockResolvedValue(true);
        const open = async (modname: string): Promise<string | undefined> => {
            // One spy serves several calls of `open`, so earlier navigations are cleared and
            // `calls[0]` belongs to this one.
            navigate.mockClear();
            const module = getModule(modname);
            const data = await CoreCourseModuleDelegate.getModuleDataFor(modname, module, 7);
            // A label's data leads to no navigation, so the path returned below is undefined.
            await data?.action?.(new Event('click'), module, 7, { params: { group: 3 } });
            if (navigate.mock.calls.length) {
                // The caller's own parameters must survive next to the added module, on the type's
                // page and on the fallback page alike.
                expect(navigate.mock.calls[0][1]?.params).toEqual({ group: 3, module });
            }

            return navigate.mock.calls[0]?.[0];
        };

        await enter('');
        expect(await open('forum')).toBe('mod_forum/7/5');
        expect(await open('label')).toBeUndefined();
        expect(await open('unknown')).toBe('course/7/5/module-preview');
        expect(CoreCourseModuleDelegate.isModuleDisabledInSite('forum')).toBe(false);
        expect(hasGrade('forum')).toBe(false);

        // A feature's name is the delegate's prefix followed by the handler's `name`, not its
        // `modName`.
        await enter('CoreCourseModuleDelegate_AddonModForum');
        expect(await open('forum')).toBe('course/7/5/module-preview');
        expect(CoreCourseModuleDelegate.isModuleDisabledInSite('forum')).toBe(true);
        // An unknown type also opens on the fallback page, but it doesn't count as switched off.
        expect(CoreCourseModuleDelegate.isModuleDisabledInSite('unknown')).toBe(false);
        // The switched-off handler is no longer asked, so the same question now gets the fallback.
        expect(hasGrade('forum')).toBe(true);
    });

    test.each([
        { modname: 'forum', expected: false },
        { modname: 'label', expected: true },
        { modname: 'unknown', expected: true },
    ])("The course's refresher serves a course that is one $modname: $expected", async ({ modname, expected }) => {
        await enter('');

        expect(CoreCourseModuleDelegate.displayRefresherInSingleActivity(modname)).toBe(expected);
    });

    // A missing `url`, the module's `noviewlink` or the type's `FEATURE_NO_VIEW_LINK` is each
    // enough to deny a page. The last module names no type, so its `url` is enough.
    test.each([
        { module: getModule('forum'), expected: true },
        { module: getModule('forum', { url: undefined }), expected: false },
        { module: getModule('forum', { noviewlink: true }), expected: false },
        { module: getModule('label'), expected: false },
        { module: { url: 'x' }, expected: true },
    ])('Whether $module has a page is $expected', async ({ module, expected }) => {
        await enter('');

        expect(CoreCourse.moduleHasView(module)).toBe(expected);
    });

    // An unknown type shows the icon that the site sends, and a general one when there is none.
    test.each([
        { modname: 'forum', icon: 'assets/img/mod/forum.svg' },
        { modname: 'unknown', modicon: 'https://site.example/icon.svg', icon: 'https://site.example/icon.svg' },
        { modname: 'unknown', icon: 'assets/img/mod/external-tool.svg' },
    ])('The icon of $modname ($modicon) is $icon', async ({ modname, modicon, icon }) => {
        await enter('');

        expect(await CoreCourseModuleDelegate.getModuleIconSrc(modname, modicon)).toBe(icon);
    });

    test('The row of an activity follows a plug-in that comes late, and what it still has to say', async () => {
        // Set once the request for the plug-ins has arrived; calling it lets the answer through.
        let letCome: undefined | (() => void);
        server.functions['tool_mobile_get_plugins_supporting_mobile'] = () => ({ plugins: [] });
        network.answer = async request => {
            // Only this request is held back, so signing in can finish while the plug-ins are
            // still awaited.
            if (request.body['wsfunction'] === 'tool_mobile_get_plugins_supporting_mobile') {
                await new Promise<void>(resolve => (letCome = resolve));
            }

            return server.answer(request);
        };
        followSitePlugins();

        class MeetingScreen {}
        let isPluginThere = false;
        // The app's own type, which the site has only by a plug-in.
        CoreCourseModuleDelegate.registerHandler({
            name: 'Meeting',
            modName: 'meeting',
            // Reads the variable at each call, so a later `updateHandlers` can get another answer.
            isEnabled: async () => isPluginThere,
            getData: () => ({ icon: '', title: 'Meeting of the plug-in' }),
            getMainComponent: async () => MeetingScreen,
        });
        await enter('');
        await expect.poll(() => !!letCome).toBe(true);

        const module = getModule('log');
        // No handler for this type exists yet, so the default row comes at once, with its single
        // button to open the browser.
        module.handlerData = await CoreCourseModuleDelegate.getModuleDataFor('log', module, 7, 1, true);
        expect(module.handlerData?.buttons).toHaveLength(1);
        // A course that is nothing but this activity.
        const screen = CoreCourseModuleDelegate.getMainComponent({ id: 7 } as CourseAnyRecord, module);
        const meeting = getModule('meeting');
        // Not awaited, because this type is registered but not enabled: its row and its screen
        // have to wait for the plug-ins. Awaiting them here would block the test, since `letCome`
        // is called further down.
        const meetingRow = CoreCourseModuleDelegate.getModuleDataFor('meeting', meeting, 7, 1, true);
        const meetingScreen = CoreCourseModuleDelegate.getMainComponent({ id: 7 } as CourseAnyRecord, meeting);

        class LogScreen {}
        // The handler returns this very object, so the test can change it later like a handler
        // that is still loading its details.
        const row: ModuleDisplayData = { icon: '', title: 'Talk', loading: true };
        CoreCourseModuleDelegate.registerHandler({
            name: 'Log',
            modName: 'log',
            isEnabled: async () => true,
            getData: () => row,
            getMainComponent: () => LogScreen,
        });
        // The type is enabled and the handlers are updated before the answer is let through, so
        // the waiting calls find the handler when they go on.
        isPluginThere = true;
        await CoreCourseModuleDelegate.updateHandlers();
        letCome?.();
        // Nobody asks for the row again: the delegate itself has to put the new handler's data
        // into the module.
        await expect.poll(() => module.handlerData?.loading).toBe(true);
        // Changed in place and checked without polling, so the module's data must show later
        // changes of the handler's row immediately.
        Object.assign(row, { title: 'Three talks', loading: false });
        expect(module.handlerData).toMatchObject({ title: 'Three talks', loading: false });
        // The default row's button must be gone, so the old row is replaced and not merged with
        // the new one.
        expect(module.handlerData?.buttons).toBeUndefined();
        expect(await screen).toBe(LogScreen);
        expect((await meetingRow)?.title).toBe('Meeting of the plug-in');
        expect(await meetingScreen).toBe(MeetingScreen);

        // A plain assignment isn't undone by `restoreAllMocks`, so the usual answers are put back
        // by hand.
        network.answer = server.answer;
    });
});
