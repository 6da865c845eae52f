/*
 * Tests the page's class without rendering its template: the page is built in an injection context
 * and its life cycle methods are called by hand. The profile's picture comes from a shared
 * variable, and the one in the site's information from the test server. Tests set both before they
 * open the page, then watch how often the site's information is asked for and what is announced.
 */
import { EnvironmentInjector, runInInjectionContext } from '@angular/core';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreEvents } from '@core/singletons/events';
import { useAccounts } from '../../../../../testing/unit/account';
import { SITE_SCHEMA } from '../../services/database/user';
import { CoreUserProvider } from '../../services/user';
import { CoreUserAboutPage } from './about';

const { app, signIn, server } = useAccounts([{ provide: CORE_SITE_SCHEMAS, multi: true, useValue: [SITE_SCHEMA] }]);
const OWN_ID = 3;
/**
 * The server function reads this when it is called, so a new value counts from the next request
 * on.
 */
let picture = '';

const open = async (userId: number): Promise<CoreUserAboutPage> => {
    vi.spyOn(CoreNavigator.instance, 'getRouteNumberParam').mockImplementation(name =>
        name === 'userId' ? userId : undefined,
    );
    const page = runInInjectionContext(app.injector.get(EnvironmentInjector), () => new CoreUserAboutPage());

    await page.ngOnInit();
    // What the page started without waiting for it can still be running after this, so the picture
    // tests wait for the outcome.
    page.ngOnDestroy();

    return page;
};

beforeAll(() => {
    // Answers with the id that was asked for, so the same data serves for the user's own profile
    // and for others.
    server.functions['core_user_get_users_by_field'] = values => [
        {
            id: Number(values['values[0]']),
            fullname: 'Ana Lopes',
            profileimageurl: picture,
            city: 'Porto',
            address: '5, Rua Nova',
            interests: 'birds , chess',
            timezone: '99',
        },
    ];
});

it('A profile shows the town without the street, and the site’s time zone for those who follow it', async () => {
    const site = await signIn();
    site.setConfig({ timezone: 'Europe/Lisbon' });
    const page = await open(17);

    expect(page.user).toMatchObject({ address: 'Porto', timezone: 'Europe/Lisbon' });
    expect(page).toMatchObject({ interests: ['birds', 'chess'], canChangeProfilePicture: false });
});

describe('The user’s own picture', () => {
    // The last value is how often the site's information is asked for. Pictures that differ for
    // good take two: the first check asks and has the profile read again, the second asks and
    // gives up.
    it.each([
        ['the same one', 'https://a.example/1', 'https://a.example/1', 0],
        ['none, in two themes', '{site}/theme/image.php/a/u/f1', '{site}/theme/image.php/b/u/f1?v=2', 0],
        // The profile is read anew once, and then believed no more than the site's information.
        ['two that differ for good', 'https://a.example/1', 'https://a.example/2', 2],
    ])('is asked for a few times at most: %s', async (_, inProfile, inInfo, expected) => {
        picture = inProfile.replace('{site}', server.url);
        server.info = { userpictureurl: inInfo.replace('{site}', server.url) };
        const site = await signIn();
        // Makes the page ask the server for the profile instead of using an answer kept from
        // before.
        await site.invalidateWsCache();
        // Calls counted before this point, such as those of signing in or of an earlier case, must
        // not add to the number.
        const ask = vi.spyOn(CoreSites.instance, 'updateSiteInfo').mockClear();
        await open(OWN_ID);

        await vi.waitFor(() => expect(ask).toHaveBeenCalledTimes(expected));
        // An expected 0 is met at once, and a surplus call could come later, so the count is
        // checked again after a pause.
        await new Promise(resolve => setTimeout(resolve, 100));
        expect(ask).toHaveBeenCalledTimes(expected);
    });

    it('is announced to the whole app when the site’s information had an old one', async () => {
        picture = 'https://a.example/old';
        server.info = { userpictureurl: picture };
        // After signing in, the app reads the site's information once more.
        vi.spyOn(CoreSites.instance, 'updateSiteInfo').mockResolvedValueOnce();
        const site = await signIn();
        await site.invalidateWsCache();
        // Both answers change only after signing in, so the app still holds the old picture when
        // the page opens, and asking again brings the new one.
        picture = 'https://a.example/new';
        server.info = { userpictureurl: picture };
        const announced: string[] = [];
        CoreEvents.on(CoreUserProvider.USER_PROFILE_PICTURE_UPDATED, event => announced.push(event.picture));
        await open(OWN_ID);

        await vi.waitFor(() => expect(announced).toEqual(['https://a.example/new']));
    });
});
