/*
 * Tests how links are carried out, from the helper through the real delegate to small handlers
 * made here. Two accounts on one test server are signed in once, and the handlers registered then
 * serve all the tests. Handlers write what they open into a shared list instead of navigating, and
 * that list and the accounts allowed to open the page are set anew before each test.
 */
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreCustomURLSchemes, CoreCustomURLSchemesHandleError } from '@core/services/urlschemes';
import { CoreDomUtils } from '@core/services/utils/dom';
import { useAccounts } from '../../../../testing/unit/account';
import { CoreContentLinksHandlerBase } from '../classes/base-handler';
import { CoreContentLinksModuleListHandler } from '../classes/module-list-handler';
import { type ContentLinkAction, CoreContentLinksDelegate } from './contentlinks-delegate';
import { CoreContentLinksHelper } from './contentlinks-helper';

const { signIn, server } = useAccounts();
let opened: string[] = [];

/**
 * Stands for a feature that knows one page; its action notes the handler's name and the account's
 * id, which shows both who won and for whom.
 */
class PageHandler extends CoreContentLinksHandlerBase {
    override pattern = /\/page\.php/;

    constructor(
        override name: string,
        override priority: number,
        private readonly check: (siteId: string) => boolean = () => true,
    ) {
        // The parameter properties are assigned after this call, so they replace the name and
        // priority that the base class sets.
        super();
    }

    override getActions(): ContentLinkAction[] {
        return [{ message: this.name, action: siteId => opened.push(`${this.name} ${siteId}`) }];
    }

    override async isEnabled(siteId: string): Promise<boolean> {
        return this.check(siteId);
    }
}

let ana: string;
let bo: string;
let url: string;
/** The accounts that can open the page. */
let able: string[];
/**
 * The chooser is replaced, so no dialog opens. The spy on the question has no answer of its own: a
 * test that expects the question must supply one, or the real method runs.
 */
const choose = () => vi.spyOn(CoreContentLinksHelper.instance, 'goToChooseSite').mockResolvedValue();
const confirm = () => vi.spyOn(CoreDomUtils.instance, 'showConfirm');

beforeAll(async () => {
    // The order matters: ana signs in last and is therefore the account in use, on which the tests
    // rely.
    bo = (await signIn('bo')).getId();
    ana = (await signIn('ana')).getId();
    url = `${server.url}/page.php?id=1`;

    // Registered with the lowest priority first, so that the expected order can come only from
    // sorting: 5, 0, -1.
    CoreContentLinksDelegate.registerHandler(new PageHandler('plug-in', -1));
    CoreContentLinksDelegate.registerHandler(new PageHandler('usual', 0, siteId => able.includes(siteId)));
    CoreContentLinksDelegate.registerHandler(
        new PageHandler('broken', 5, () => {
            // Thrown inside an async method, this becomes a rejection, which the delegate catches
            // for this handler alone. With priority 5 its action would otherwise come first.
            throw new Error('No table');
        }),
    );
});

beforeEach(() => {
    opened = [];
    // A test that needs other accounts overwrites this before it handles a link; the check reads
    // the variable at that moment.
    able = [ana];
});

describe('A link', () => {
    it('opens at once in the account in use, by the best handler that works', async () => {
        const question = confirm();

        expect(await CoreContentLinksHelper.handleLink(url)).toBe(true);
        expect(opened).toEqual([`usual ${ana}`]);
        expect(question).not.toHaveBeenCalled();
    });

    it('is told to handlers without the address of its site, however that is written', async () => {
        const handler = new PageHandler('asking', 1);
        const isEnabled = vi.spyOn(handler, 'isEnabled').mockResolvedValue(false);
        CoreContentLinksDelegate.registerHandler(handler);

        await CoreContentLinksHelper.canHandleLink(url.replace('https://', 'http://www.'));
        expect(isEnabled).toHaveBeenCalledWith(ana, '/page.php?id=1', { id: '1' }, undefined);
    });

    it('opens in another account only when the user agrees', async () => {
        able = [bo];
        // The first question is refused and the second accepted, in the order of the two calls
        // below.
        const question = confirm().mockRejectedValueOnce(new CoreCanceledError()).mockResolvedValueOnce(undefined);

        // A refusal still counts as handled, so the caller doesn't go on to open the link in some
        // other way.
        expect(await CoreContentLinksHelper.handleLink(url, 'bo')).toBe(true);
        expect(opened).toEqual([]);
        expect(await CoreContentLinksHelper.handleLink(url, 'bo')).toBe(true);
        expect(opened).toEqual([`usual ${bo}`]);
        expect(question).toHaveBeenCalledTimes(2);
    });

    it('opens in an account that was signed out after its user has signed in again', async () => {
        able = [bo];
        await CoreSites.setSiteLoggedOut(bo);
        confirm().mockResolvedValue(undefined);
        const goHome = vi.spyOn(CoreNavigator.instance, 'navigateToSiteHome').mockResolvedValue(true);

        await CoreContentLinksHelper.handleLink(url, 'bo');
        expect(opened).toEqual([]);
        // The address travels along as a parameter, so the link isn't lost while the user signs
        // in; the handler's action hasn't run yet.
        expect(goHome).toHaveBeenCalledExactlyOnceWith({ siteId: bo, params: { urlToOpen: url } });
        // The accounts are shared by all the tests, so the signed-out mark must be taken back.
        await CoreSites.setSiteLoggedOut(bo, false);
    });

    // The second path has a handler, but its pattern requires a numeric id parameter, which is
    // absent here. On the second run the registration is refused because the name is taken, which
    // changes nothing.
    it.each(['/unknown.php', '/mod/quiz/index.php'])('is left to the caller when nothing knows %s', async path => {
        CoreContentLinksDelegate.registerHandler(new CoreContentLinksModuleListHandler('AddonModQuiz', 'quiz'));

        expect(await CoreContentLinksHelper.canHandleLink(server.url + path)).toBe(false);
        expect(await CoreContentLinksHelper.handleLink(server.url + path)).toBe(false);
    });

    it('of the app itself is dealt with once, also when that fails', async () => {
        const error = new CoreCustomURLSchemesHandleError(new CoreCanceledError());
        const handle = vi.spyOn(CoreCustomURLSchemes.instance, 'handleCustomURL').mockRejectedValue(error);
        const tell = vi.spyOn(CoreCustomURLSchemes.instance, 'treatHandleCustomURLError').mockReturnValue();

        // The result is true although the handling failed: the error has been passed on to be
        // shown, and a false would invite the caller to try the link again.
        expect(await CoreContentLinksHelper.handleLink('rirarodazuzu://link=https://school.example')).toBe(true);
        expect(handle).toHaveBeenCalledOnce();
        expect(tell).toHaveBeenCalledExactlyOnceWith(error);
    });

    it('to the site itself leads to its first page, or to the browser from inside', async () => {
        const goHome = vi.spyOn(CoreNavigator.instance, 'navigateToSiteHome').mockResolvedValue(true);
        const site = CoreSites.getRequiredCurrentSite();
        const browse = vi.spyOn(site, 'openInBrowserWithAutoLogin').mockResolvedValue();

        // The account in use is already on this site, so without the last flag neither the browser
        // nor a navigation follows.
        expect(await CoreContentLinksHelper.handleLink(`${server.url}/`, 'ana', true)).toBe(true);
        expect(browse).not.toHaveBeenCalled();
        await CoreContentLinksHelper.handleLink(`${server.url}/`, 'ana', true, true);
        expect(browse).toHaveBeenCalledWith(server.url);
        expect(goHome).not.toHaveBeenCalled();

        // For another account the question comes first: refusing rejects the call and leads
        // nowhere, agreeing leads to that account's first page.
        const question = confirm().mockRejectedValueOnce(new CoreCanceledError()).mockResolvedValueOnce(undefined);
        const other = await CoreSites.getSite(bo);
        await expect(CoreContentLinksHelper.handleRootURL(other, true, true)).rejects.toThrow(CoreCanceledError);
        expect(goHome).not.toHaveBeenCalled();
        await CoreContentLinksHelper.handleRootURL(other, true, true);
        expect(goHome).toHaveBeenCalledWith({ siteId: bo });
        // The question has to name the other account's user, so that people know where they are
        // going.
        expect(question.mock.calls[0][0]).toContain(other.getInfo()?.fullname);
    });

    it('asks which account is to open it when several can', async () => {
        able = [ana, bo];
        // With no account in use, none is preferred, and two able accounts leave the choice open.
        await CoreSites.logout();
        const choice = choose();

        expect(await CoreContentLinksHelper.handleLink(url)).toBe(true);
        expect(choice).toHaveBeenCalledWith(url);
        expect(opened).toEqual([]);

        // The name that came with the address leaves one.
        expect(await CoreContentLinksHelper.handleLink(url, 'ana')).toBe(true);
        expect(opened).toEqual([`usual ${ana}`]);
    });
});
