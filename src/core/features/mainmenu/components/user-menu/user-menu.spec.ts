/*
 * Opens the account menu as a real modal for a signed-in account and uses it through the DOM, as a
 * user would. Modals and alerts come and go with a delay, so the helpers wait for an element to be
 * visible before they press it. Handlers and server answers are set once for all tests, while the
 * modals and the config flag are put back after each, because both are global and would reach the
 * next test.
 */
import { Component } from '@angular/core';
import { ROUTES } from '@angular/router';
import { CoreConstants } from '@core/constants';
import {
    CoreUserDelegate,
    CoreUserDelegateContext,
    CoreUserDelegateService,
    type ProfileHandler,
    type ProfileHandlerData,
} from '@core/features/user/services/user-delegate';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreUtils } from '@core/services/utils/utils';
import { ModalController } from '@core/singletons/ionic';
import { useAccounts } from '../../../../../testing/unit/account';
import { CoreMainMenuUserMenuComponent } from './user-menu';

@Component({ selector: 'test-page', template: '' })
class PageComponent {}

/**
 * Both handlers share it and it isn't cleared between tests, so only one test may press such an
 * entry.
 */
const action = vi.fn();
const getHandler = (name: string, type: string): ProfileHandler => ({
    name,
    type,
    cacheEnabled: false,
    isEnabled: () => true,
    getDisplayData: (): ProfileHandlerData => ({ title: name, action }),
});

describe('The menu of the account', () => {
    // The guard of "answer" lets everybody go, yet having one is enough for the menu to treat the
    // page as one that may hold input. This route has to come first, since "**" matches every
    // address.
    const { signIn, server } = useAccounts([
        {
            provide: ROUTES,
            multi: true,
            useValue: [
                { path: 'answer', component: PageComponent, canDeactivate: [() => true] },
                { path: '**', component: PageComponent },
            ],
        },
    ]);
    const getText = (selector: string): string => document.querySelector(selector)?.textContent ?? '';
    /** Only what can be seen: a menu that is still opening can't be closed. */
    const find = (text: string): HTMLElement | undefined =>
        [...document.querySelectorAll<HTMLElement>('ion-modal:not(.overlay-hidden) ion-item')].find(element =>
            element.textContent?.includes(text),
        );
    // The promise of the modal isn't awaited, as it lasts until the menu closes. The menu must
    // also survive navigation, because a test changes the page underneath while it is open.
    const open = async (): Promise<void> => {
        void CoreDomUtils.openSideModal({ component: CoreMainMenuUserMenuComponent, closeOnNavigate: false });
        await vi.waitFor(() => expect(find('Ana Lopes')).toBeTruthy());
    };
    const press = async (text: string): Promise<void> => {
        await vi.waitFor(() => expect(find(text)).toBeTruthy());
        find(text)?.click();
    };
    // Reads the question before pressing, since the alert is gone afterwards. It then waits until
    // no alert is left, so that the next call can't take the old one for a new question.
    const answerQuestion = async (button: string): Promise<string> => {
        await vi.waitFor(() => expect(document.querySelector('ion-alert:not(.overlay-hidden) button')).toBeTruthy());
        const text = getText('ion-alert');
        const buttons = [...document.querySelectorAll<HTMLElement>('ion-alert:not(.overlay-hidden) button')];

        buttons.find(({ textContent }) => textContent?.trim() === button)?.click();
        await vi.waitFor(() => expect(document.querySelectorAll('ion-alert')).toHaveLength(0));

        return text;
    };

    beforeAll(() => {
        // Ionic puts its overlays into ion-app where there is one.
        document.body.append(document.createElement('ion-app'));
        CoreUserDelegate.registerHandler(getHandler('Grades', CoreUserDelegateService.TYPE_NEW_PAGE));
        CoreUserDelegate.registerHandler(getHandler('Send message', CoreUserDelegateService.TYPE_COMMUNICATION));
        server.functions = {
            core_enrol_get_users_courses: () => [],
            core_filters_get_available_in_context: () => ({ filters: [], warnings: [] }),
        };
    });
    // The menu reads the current site as soon as it starts, so the account has to be there before
    // it opens.
    beforeEach(async () => {
        await signIn();
        await CoreNavigator.navigate('/main/home');
        await open();
    });
    afterEach(async () => {
        CoreConstants.CONFIG.removeaccountonlogout = false;
        // Several modals can lie on top of each other, so they are closed until none is left. A
        // failed dismissal is ignored and the top one is asked for again.
        while (await ModalController.getTop()) {
            // It may be leaving by itself.
            await CoreUtils.ignoreErrors(ModalController.dismiss());
        }
        await vi.waitFor(() => expect(document.querySelector('ion-modal')).toBeNull());
    });

    it.each(['Switch account', 'Add account', 'Log out'])(
        'keeps the account while a page may hold what the user typed: %s',
        async entry => {
            await CoreNavigator.navigate('/answer');
            await press(entry);

            expect(await answerQuestion('OK')).toContain('save or discard your changes');
            expect(CoreSites.isLoggedIn()).toBe(true);
            // The warning closes alone: the menu stays open below it, with the entry still there.
            expect(find(entry)).toBeTruthy();
        },
    );

    it('logs out and leaves the account on the device', async () => {
        const siteId = CoreSites.getCurrentSiteId();
        await press('Log out');

        await vi.waitFor(() => expect(CoreSites.isLoggedIn()).toBe(false));
        // The account can still be found by its id, only marked as logged out.
        await vi.waitFor(async () => expect((await CoreSites.getSite(siteId)).isLoggedOut()).toBe(true));
        expect(find('Log out')).toBeUndefined();
    });

    it('removes the account where the app is made so, once the user agrees', async () => {
        const siteId = CoreSites.getCurrentSiteId();
        // The menu reads the flag once, when it starts. The one that beforeEach opened doesn't
        // know the new value, so it is closed and another is opened.
        await CoreUtils.ignoreErrors(ModalController.dismiss());
        CoreConstants.CONFIG.removeaccountonlogout = true;
        await open();

        await press('Log out');
        // Cancelling makes the confirmation fail, confirmRemoval turns that into false, and logout
        // stops before it closes the menu. That is why the entry can be pressed again right after.
        expect(await answerQuestion('Cancel')).toContain('account of Campus');
        expect(CoreSites.isLoggedIn()).toBe(true);

        await press('Log out');
        await answerQuestion('Delete');
        await vi.waitFor(async () => expect(await CoreSites.getSitesIds()).not.toContain(siteId));
    });

    it('offers the pages that features have about the user, and nothing else of theirs', async () => {
        await press('Grades');
        await vi.waitFor(() => expect(action).toHaveBeenCalledTimes(1));
        // The first argument is the click event, which is left out of the comparison.
        expect(action.mock.calls[0].slice(1)).toEqual([
            expect.objectContaining({ fullname: 'Ana Lopes' }),
            CoreUserDelegateContext.USER_MENU,
        ]);
        expect(find('Send message')).toBeUndefined();
        expect(find('Grades')).toBeUndefined();
    });
});
