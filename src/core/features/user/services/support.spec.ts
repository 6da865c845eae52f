/*
 * Checks who may contact a site's support, which page is opened and what is passed to it. The
 * first two tests sign in to a fake server and set the site's config by hand. The last two go
 * through CoreUserSupport.contact with a stubbed in-app browser, which only records the addresses
 * that it is asked to open.
 */
import { CoreUserAuthenticatedSupportConfig } from '@core/classes/support/authenticated-support-config';
import { CoreUserNullSupportConfig } from '@core/classes/support/null-support-config';
import { CoreUserSupportConfig } from '@core/classes/support/support-config';
import { CoreInAppBrowser } from '@core/native/in-app-browser';
import { CoreSites } from '@core/services/sites';
import { NEVER } from 'rxjs';
import { useAccounts } from '../../../../testing/unit/account';
import { CoreUserSupport } from './support';

const opened: string[] = [];
const browser = {
    create: (url: string) => {
        opened.push(url);

        // NEVER doesn't emit or complete, so nothing that listens to this browser hears of an
        // event.
        return { on: () => NEVER, close: () => undefined };
    },
};

const { signIn, server } = useAccounts([{ provide: CoreInAppBrowser, useValue: browser }]);

// The array is emptied in place because the stub keeps pushing to this same one. Without it,
// opened[0] could belong to an earlier test.
beforeEach(() => opened.splice(0));

/**
 * A config with a fixed address, so that contact can be tested without a site behind it.
 */
class SupportOf extends CoreUserSupportConfig {
    constructor(private readonly url: string) {
        super();
    }

    canContactSupport = () => true;
    getSupportPageLang = () => 'fr';
    protected buildSupportPageUrl = () => this.url;
}

describe('Support of a site', () => {
    // The setting decides from 4.1 on, and a missing one means no. In 4.0 support is there unless
    // the feature is disabled, and in 3.11 even "2" doesn't bring it.
    it.each([
        ['of 4.1 for signed-in users', '2022112800', { supportavailability: '1' }, true],
        ['of 4.1 for anybody', '2022112800', { supportavailability: '2' }, true],
        ['of 4.1 for nobody', '2022112800', { supportavailability: '0' }, false],
        ['of 4.1 that does not say', '2022112800', {}, false],
        ['of 4.0', '2022041900', {}, true],
        [
            'of 4.0 that switched it off',
            '2022041900',
            { tool_mobile_disabledfeatures: 'NoDelegate_CoreUserSupport' },
            false,
        ],
        ['of 3.11', '2021051700', { supportavailability: '2' }, false],
    ])('A site %s', async (_, version, config, expected) => {
        server.info = { version, release: '4' };
        const site = await signIn();
        site.setConfig(config as Record<string, string>);

        expect(CoreUserAuthenticatedSupportConfig.forCurrentSite().canContactSupport()).toBe(expected);
    });

    // A configured page wins once its spaces are trimmed. A blank one counts as unset: the
    // standard path then follows httpswwwroot or, without that, the address of the site.
    it.each([
        [{ supportpage: ' https://help.example/ask ' }, 'https://help.example/ask'],
        [{ supportpage: '  ', httpswwwroot: 'https://b.example' }, 'https://b.example/user/contactsitesupport.php'],
        [{}, `${server.url}/user/contactsitesupport.php`],
    ])('The page with %j', async (config, expected) => {
        server.info = { version: '2022112800' };
        const site = await signIn();
        site.setConfig({ ...config, supportavailability: '1' });

        expect(new CoreUserAuthenticatedSupportConfig(site).getSupportPageUrl()).toBe(expected);
    });

    it('opens with what the user wants to say', async () => {
        // With nobody signed in, contact skips the automatic login and takes the plain in-app
        // browser.
        await CoreSites.logout();
        await CoreUserSupport.contact({
            supportConfig: new SupportOf('https://help.example/ask?from=app'),
            subject: 'Can’t sign in',
        });

        // The parameter that the page already had stays. No message was given, so none may appear
        // in the address.
        expect(Object.fromEntries(new URL(opened[0]).searchParams)).toEqual({
            from: 'app',
            subject: 'Can’t sign in',
            lang: 'fr',
        });
    });

    it('opens only web pages', async () => {
        // The scheme is checked before parameters are added or a browser is created, so the
        // refusal must leave the record empty.
        const supportConfig = new SupportOf('javascript:alert(1)');

        await expect(CoreUserSupport.contact({ supportConfig })).rejects.toThrow();
        await expect(CoreUserSupport.contact({ supportConfig: new CoreUserNullSupportConfig() })).rejects.toThrow();
        expect(opened).toEqual([]);
    });
});
