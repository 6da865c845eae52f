/*
 * Follows a tool from its signed parameters to the choice of how it opens, with the app's real
 * services on a signed-in test account. Spies replace dialogs, windows and the view report, so
 * each test can tell what the user was shown and what the site was told. Spies on singletons
 * outlive the line that makes them, so those that change the connection or the site are restored
 * at the end of their tests.
 */
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreNetworkError } from '@core/classes/errors/networkerror';
import { CoreCourse } from '@core/features/course/services/course';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreFile } from '@core/services/file';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { useAccounts } from '../../../../testing/unit/account';
import { openFiles } from '../../../../testing/unit/files';
import { render } from '../../../../testing/unit/render';
import { AddonModLtiIndexComponent } from '../components/index/index';
import { AddonModLti } from './lti';
import { AddonModLtiHelper } from './lti-helper';

describe('the way to an external tool', () => {
    const { app, signIn } = useAccounts();

    beforeAll(async () => {
        await openFiles(app);
        await signIn();
    });

    test('hands over what the site has signed, letter by letter', async () => {
        const url = 'https://tool.example/launch?a=1&b="2"';
        // Quotes, tags, an accent and a literal `&amp;` break if escaping is left out or the
        // encoding is missing. The last two names are special to the launcher: one could hide the
        // form's own function, the other becomes a button.
        const parameters = [
            { name: 'name', value: `José <b>"O'Neill"</b> &amp; co` },
            { name: 'submit', value: 'yes' },
            { name: 'ext_submit', value: 'Go' },
        ];
        await AddonModLti.generateLauncher(url, parameters);

        // Parsing the stored file undoes the escaping as a browser would, so the checks below
        // compare with the raw input.
        const page = new DOMParser().parseFromString(
            String(await CoreFile.readFile('tmp/tool-launcher/lti_launcher.html')),
            'text/html',
        );
        const form = page.forms.namedItem('ltiLaunchForm')!;
        expect(form.getAttribute('action')).toBe(url);
        // `FormData` built without a submitter leaves buttons out, so `ext_submit` is absent
        // although the page contains it. The field called "submit" is a hidden input and stays.
        expect([...new FormData(form)]).toEqual([
            ['name', parameters[0].value],
            ['submit', 'yes'],
        ]);

        await AddonModLti.deleteLauncher();
        // Reading must fail now, which shows that the user's data is gone from the device.
        await expect(CoreFile.readFile('tmp/tool-launcher/lti_launcher.html')).rejects.toBeDefined();
    });

    test('is not taken without a connection: nobody has seen the tool then', async () => {
        const connection = vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
        vi.spyOn(CoreDomUtils.instance, 'showModalLoading').mockResolvedValue({ dismiss: vi.fn() } as never);
        const alert = vi.spyOn(CoreDomUtils.instance, 'showErrorModalDefault').mockResolvedValue(null);
        const logView = vi.spyOn(AddonModLti.instance, 'logView').mockResolvedValue();
        const open = vi.spyOn(window, 'open').mockReturnValue(null);

        await AddonModLtiHelper.getDataAndLaunch(7, { id: 50, instance: 5 } as CourseModuleRecord);
        // The error's class shows that the launch stopped at the connection check, not at a later
        // request.
        expect(alert).toHaveBeenCalledWith(expect.any(CoreNetworkError), expect.anything(), true);
        expect(logView).not.toHaveBeenCalled();
        expect(open).not.toHaveBeenCalled();
        connection.mockRestore();
    });

    test('is not taken by whoever stays in the app', async () => {
        vi.spyOn(CoreDomUtils.instance, 'showModalLoading').mockResolvedValue({ dismiss: vi.fn() } as never);
        // A rejected prompt stands for a user who says no.
        const ask = vi.spyOn(CoreDomUtils.instance, 'showPrompt').mockRejectedValue(undefined);
        const alert = vi.spyOn(CoreDomUtils.instance, 'showErrorModalDefault').mockResolvedValue(null);
        const logView = vi.spyOn(AddonModLti.instance, 'logView').mockResolvedValue();
        const open = vi.spyOn(window, 'open').mockReturnValue(null);

        await AddonModLtiHelper.getDataAndLaunch(7, { id: 50, instance: 5 } as CourseModuleRecord);
        expect(ask).toHaveBeenCalledOnce();
        // The refusal arrives as a cancellation, which lets the error dialog tell it from a real
        // failure.
        expect(alert.mock.lastCall?.[0]).toBeInstanceOf(CoreCanceledError);
        expect(logView).not.toHaveBeenCalled();
        expect(open).not.toHaveBeenCalled();
    });

    test('is not taken by whoever only reads about the tool', async () => {
        // Spying again on a spied method gives the same spy, so the reset drops calls that earlier
        // tests may have left.
        const logView = vi.spyOn(AddonModLti.instance, 'logView').mockReset().mockResolvedValue();
        const finish = vi.spyOn(CoreCourse.instance, 'storeModuleViewed').mockResolvedValue();
        const module = { id: 50, instance: 5, name: 'Tool', modname: 'lti' } as CourseModuleRecord;

        const screen = render(app, AddonModLtiIndexComponent, { module, courseId: 7 });
        // Waits until the page has noted the visit. Checked any sooner, the absence of a report
        // would prove nothing.
        await vi.waitFor(() => expect(finish).toHaveBeenCalled());
        expect(logView).not.toHaveBeenCalled();
        screen.destroy();
    });

    test('leads to nothing but web pages', async () => {
        // The scheme is checked before a launcher is written, so an empty parameter list is enough
        // here.
        await expect(AddonModLti.launch('javascript:alert(1)', [])).rejects.toThrow();
    });

    // Each row gives release, disabled feature and expected result. From 3.11 on, the site
    // launches unless `launchViaSite` is off, so 4.1 with that switch gives false. Before, it
    // launches only if `openInAppBrowser` is off, so 3.10 with that switch gives true.
    test.each([
        ['4.1', '', true],
        ['4.1', 'CoreCourseModuleDelegate_AddonModLti:launchViaSite', false],
        ['3.10', '', false],
        ['3.10', 'CoreCourseModuleDelegate_AddonModLti:openInAppBrowser', true],
    ])('on a site of release %s that has switched off "%s"', async (release, switches, isBySite) => {
        const site = {
            // Answers for 3.11 alone: a different threshold in the service would get false on 4.1
            // too, and the first row would fail.
            isVersionGreaterEqualThan: (version: string) => version === '3.11' && release !== '3.10',
            isFeatureDisabled: (name: string) => switches === name,
        };
        const getSite = vi.spyOn(CoreSites.instance, 'getSite').mockResolvedValue(site as never);

        expect(await AddonModLti.shouldLaunchInBrowser()).toBe(isBySite);
        getSite.mockRestore();
    });
});
