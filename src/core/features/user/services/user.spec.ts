/*
 * Runs the user services against a simulated site whose functions answer from memory, with real
 * tables for people and preferences. Tests steer the connection by replacing `network.answer` and
 * `isOnline` together, and read `network.requests` to tell an answer of the site from one that was
 * kept. Many effects run in the background after a call resolves, so the tests poll for them with
 * `vi.waitFor`. Course and user ids differ between tests where an earlier cached answer could
 * otherwise serve.
 */
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreEvents } from '@core/singletons/events';
import { CorePromisedValue } from '@core/utils/promised-value';
import { wait } from '@core/utils/timing';
import { useAccounts } from '../../../../testing/unit/account';
import { CHANGED_PREFERENCES, OFFLINE_SITE_SCHEMA, SITE_SCHEMA } from './database/user';
import { CoreUserProfileLinkHandler } from './handlers/profile-link';
import { CoreUser, CoreUserProvider } from './user';
import { CoreUserOffline } from './user-offline';
import { CoreUserSync } from './user-sync';

const { signIn, server, network } = useAccounts([
    { provide: CORE_SITE_SCHEMAS, multi: true, useValue: [SITE_SCHEMA, OFFLINE_SITE_SCHEMA] },
]);

/** What the site has of the user's preferences. */
let preferences: Record<string, string>;
/**
 * An answer in which the site itself says no, unlike a lost connection or a 503, where it says
 * nothing about the request.
 */
const refusal = { exception: 'core_exception', errorcode: 'invalidparameter', message: 'No such preference' };
const picture = (id: number): string => `${server.url}/pluginfile.php/${id}/user/icon/f1`;
const describeUser = (id: number): object => ({
    id,
    fullname: `User ${id}`,
    profileimageurl: picture(id),
    country: 'FR',
});
/**
 * Shows whether a name came from the table or cost a request.
 */
const countCalls = (name: string): number => network.requests.filter(({ body }) => body.wsfunction === name).length;

beforeAll(() => {
    server.functions = {
        // Arguments arrive flattened, as in a form: the first entry of `values` is the key
        // 'values[0]', and its content is text.
        core_user_get_users_by_field: values => [describeUser(Number(values['values[0]']))],
        // Answers for as many people as were asked about. The roles tell this profile from the one
        // that isn't of a course.
        core_user_get_course_user_profiles: values =>
            Object.keys(values)
                .filter(name => name.endsWith('[userid]'))
                .map(name => ({ ...describeUser(Number(values[name])), roles: [{ shortname: 'student' }] })),
        // Relies on the order of the options: the first is where to start, the second how many to
        // give. With 1 and 1 the answer is person 32 alone.
        core_enrol_get_enrolled_users: values =>
            [31, 32, 33]
                .slice(Number(values['options[0][value]']))
                .slice(0, Number(values['options[1][value]']))
                .map(describeUser),
        // A preference that was never set comes as null, not as a missing entry.
        core_user_get_user_preferences: ({ name }) => ({ preferences: [{ name, value: preferences[name] ?? null }] }),
        core_user_update_user_preferences: values => {
            const name = values['preferences[0][type]'];
            // The one name that the site refuses, for the test of a rejected change.
            if (name === 'unknown') {
                return refusal;
            }
            preferences[name] = values['preferences[0][value]'];

            return null;
        },
    };
});

beforeEach(() => {
    // Starts each test with a site that has no preferences, no counted requests and a working
    // connection, whatever the test before has left.
    preferences = {};
    network.requests = [];
    regainConnection();
});

const regainConnection = (): void => {
    network.answer = server.answer;
    vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(true);
};

const loseConnection = (): void => {
    // Both are needed: some code asks `isOnline` first, while other code simply sends its request
    // and gets no answer.
    network.answer = () => undefined;
    vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
};

describe('People', () => {
    it('are known without a connection once the user has met them', async () => {
        await signIn();
        expect(await CoreUser.getProfile(11)).toMatchObject({ fullname: 'User 11', country: 'France' });
        await CoreUser.getParticipants(5);
        // The list is returned before its people are stored, so this polls until the last of them
        // is in the table.
        await vi.waitFor(() => CoreUser.getUserFromLocalDb(33));

        loseConnection();
        // Person 33 was only in the list, never read as a profile. The table has just these three
        // members, so there is no country.
        expect(await CoreUser.getProfile(33)).toEqual({ id: 33, fullname: 'User 33', profileimageurl: picture(33) });
        expect(await CoreUser.getUserFullNameWithDefault(99)).toBe('User with ID 99');
        // Person 99 is in no table, so the site's error comes through. The line before turns the
        // same failure into a placeholder name.
        await expect(CoreUser.getProfile(99)).rejects.toThrow();
    });

    it('have a profile of the course in courses, and that of the site on its home', async () => {
        await signIn();

        expect(await CoreUser.getProfile(12, 5)).toHaveProperty('roles');
        // Both kinds of profile are cached under one key for the person, so this makes the
        // course's profile old as well.
        await CoreUser.invalidateUserCache(12);
        expect(await CoreUser.getProfile(12, 1)).not.toHaveProperty('roles');
    });

    it('are read from the site only once where their names are enough', async () => {
        await signIn();
        // Only the first is stored: an id of 0 and a missing id both fail the check for a usable
        // number.
        await CoreUser.storeUsers([{ id: 13, fullname: 'Known' }, { id: 0, fullname: 'Nobody' }, { fullname: 'X' }]);

        expect(await CoreUser.getProfile(13, undefined, true)).toMatchObject({ fullname: 'Known' });
        expect(countCalls('core_user_get_users_by_field')).toBe(0);
    });

    it('are kept from the user only where the site says so', async () => {
        await signIn();
        const { core_enrol_get_enrolled_users: list } = server.functions;
        // A refusal means that the user may not see the list. The three courses differ, so none is
        // answered from the cached list of another.
        server.functions['core_enrol_get_enrolled_users'] = () => refusal;
        expect(await CoreUser.isPluginEnabledForCourse(71)).toBe(false);
        server.functions['core_enrol_get_enrolled_users'] = list;
        expect(await CoreUser.isPluginEnabledForCourse(72)).toBe(true);

        // No answer isn't a no: the caller gets an error instead of false.
        loseConnection();
        await expect(CoreUser.isPluginEnabledForCourse(73)).rejects.toThrow();
    });

    it('are asked for together where a list names many', async () => {
        await signIn();
        await CoreUser.storeUser(61, 'Known');
        // Person 61 is known, 62 is there twice and 0 is nobody, so the one request names 62 and
        // 63.
        await CoreUser.meet([61, 62, 63, 62, 0], 5);

        expect(await Promise.all([61, 62, 63].map(id => CoreUser.getUserFullNameWithDefault(id, 5)))).toEqual([
            ...['Known', 'User 62', 'User 63'],
        ]);
        // Still one after three names were read, so they came from the table.
        expect(countCalls('core_user_get_course_user_profiles')).toBe(1);
    });

    // The four shapes in which a refused call may name its person. Ids given as text must work,
    // too.
    it.each([
        ['userid', { userid: 42 }],
        ['userids', { userids: ['42'] }],
        ['field', { field: 'id', values: ['42'] }],
        ['userlist', { userlist: [{ userid: 42, courseid: 3 }] }],
    ])('are forgotten when the site says that they are gone (%s)', async (_, params) => {
        const siteId = (await signIn()).getId();
        await CoreUser.storeUser(42, 'Gone');
        CoreEvents.trigger(CoreEvents.USER_DELETED, { params }, siteId);

        // The listener doesn't make the trigger wait for the deletion, so the row may be there a
        // moment longer.
        await vi.waitFor(() => expect(CoreUser.getUserFromLocalDb(42)).rejects.toThrow());
    });

    it.each([
        ['/user/view.php?course=5&id=12', 12, 5],
        ['/user/profile.php', undefined, undefined],
    ])('have links to their profiles: %s', async (path, userId, courseId) => {
        const site = await signIn();
        const navigate = vi.spyOn(CoreNavigator.instance, 'navigateToSitePath').mockResolvedValue(true);
        CoreContentLinksDelegate.registerHandler(CoreUserProfileLinkHandler.instance);

        const [action] = await CoreContentLinksDelegate.getActionsFor(site.getURL() + path);
        await action.action(site.getId());

        // A link without an id leads to the profile of the signed-in user.
        expect(navigate.mock.lastCall).toMatchObject([
            'user',
            { params: { userId: userId ?? site.getUserId(), courseId } },
        ]);
    });

    it('have their new picture in the lists of all courses, once the app knows of it', async () => {
        const site = await signIn();
        await CoreUser.getParticipants(6);
        network.requests = [];
        await CoreUser.getParticipants(6);
        // The second reading is served from the cache. Without this check, the request counted
        // below would prove nothing.
        expect(network.requests).toEqual([]);

        CoreEvents.trigger(CoreUserProvider.USER_PROFILE_PICTURE_UPDATED, { userId: 3, picture: 'new' }, site.getId());
        await CoreUser.getParticipants(6);
        expect(network.requests).toHaveLength(1);
    });

    it('come page by page in courses', async () => {
        await signIn();

        // The site has exactly three people, so a full page still says that there may be more. The
        // empty page after it ends the list.
        expect(await CoreUser.getParticipants(6, 0, 3)).toMatchObject({ canLoadMore: true });
        expect(await CoreUser.getParticipants(6, 3, 3)).toEqual({ participants: [], canLoadMore: false });

        loseConnection();
        // Served from the first page read above. The next line asks for fresh data and therefore
        // fails.
        expect((await CoreUser.getParticipants(6, 0, 3)).participants).toHaveLength(3);
        await expect(CoreUser.getParticipants(6, 0, 3, undefined, true)).rejects.toThrow();
    });
});

describe('Preferences', () => {
    // Selects by the outbox's own condition, so it counts just what a synchronisation would still
    // have to send.
    const getChanged = async (): Promise<object[]> =>
        (await CoreSites.getSiteDb()).getRecordsSelect(CHANGED_PREFERENCES.table, CHANGED_PREFERENCES.where);
    const changeOffline = async (name: string, from: string, to: string): Promise<void> => {
        preferences[name] = from;
        // Must come before the connection is lost: this reading stores `from` as the site's value,
        // against which a later synchronisation finds conflicts.
        expect(await CoreUser.getUserPreference(name)).toBe(from);
        loseConnection();
        await CoreUser.setUserPreference(name, to);
        expect(await CoreUser.getUserPreference(name)).toBe(to);
        regainConnection();
    };

    it('reach the site after a time without a connection', async () => {
        await signIn();
        await changeOffline('order', '1', '2');
        // The connection is back but nothing has been sent: the site still has '1', and the user's
        // own choice wins.
        expect(await CoreUser.getUserPreference('order')).toBe('2');

        await CoreUserSync.syncPreferences();
        expect(preferences).toEqual({ order: '2' });
        expect(await getChanged()).toEqual([]);
    });

    it('keep what was changed on the site since', async () => {
        await signIn();
        await changeOffline('look', '1', '2');
        // The row now has '2' over a known '1', while the site has '3'. Since the site has moved
        // on, its value stays.
        preferences['look'] = '3';

        await CoreUserSync.syncPreferences();
        expect(preferences).toEqual({ look: '3' });
        expect(await CoreUser.getUserPreference('look')).toBe('3');
    });

    it('hold up nobody where the site takes long to tell them, and are known when they come', async () => {
        const site = await signIn();
        vi.spyOn(site, 'isSilent').mockReturnValue(true);
        preferences['slow'] = '1';
        const end = new CorePromisedValue<void>();
        // Holds back each answer until `end` resolves, so the first reading has to give up and
        // return null.
        network.answer = request => end.then(() => server.answer(request));
        expect(await CoreUser.getUserPreference('slow')).toBeNull();

        end.resolve();
        // The answer that came too late for the caller is stored all the same.
        await vi.waitFor(async () => expect((await CoreUserOffline.getPreference('slow')).value).toBe('1'));
        // What is known serves next time.
        network.answer = () => new Promise(() => undefined);
        // Makes the cached answer old, so the '1' below can come only from what the app has kept,
        // as the site never answers.
        await CoreUser.invalidateUserPreference('slow');
        expect(await CoreUser.getUserPreference('slow')).toBe('1');
    });

    it('stay as the user has chosen them while the site took long to tell the old ones', async () => {
        const site = await signIn();
        vi.spyOn(site, 'isSilent').mockReturnValue(true);
        preferences['late'] = '1';
        const end = new CorePromisedValue<void>();
        network.answer = async request => {
            // Computed before the wait, so the late answer still carries '1' even when the site
            // has received '2' meanwhile.
            const answer = server.answer(request);
            if (request.body['wsfunction'] === 'core_user_get_user_preferences') {
                await end;
            }

            return answer;
        };
        expect(await CoreUser.getUserPreference('late')).toBeNull();

        // Only readings are held back, so the change itself can reach the site while the old
        // answer is under way.
        await CoreUser.setUserPreference('late', '2');
        end.resolve();
        await vi.waitFor(() => expect(preferences['late']).toBe('2'));
        // Nobody waits for the old answer any more.
        await wait(300);
        // The late '1' has arrived by now and mustn't have replaced the newer choice.
        expect(await CoreUser.getUserPreference('late')).toBe('2');
    });

    it('go back to the value of a site that refuses them, and wait for one that is away', async () => {
        await signIn();
        // The site is away without having refused anything, so the change must remain waiting
        // after a failed synchronisation.
        network.answer = () => ({ status: 503 });
        await CoreUser.setUserPreference('unknown', '1');
        await CoreUserSync.syncPreferences().catch(() => undefined);
        expect(await getChanged()).toHaveLength(1);

        // Now the site answers and refuses. The row takes back the site's value and no longer
        // counts as changed.
        network.answer = server.answer;
        await CoreUserSync.syncPreferences();
        expect(await getChanged()).toEqual([]);

        // The user is told where the preference is used next.
        const alert = vi.spyOn(CoreDomUtils.instance, 'showAlert').mockResolvedValue(undefined as never);
        // Reading the preference shows the stored warning without waiting for it, hence the
        // polling.
        await CoreUser.getUserPreference('unknown');
        await vi.waitFor(() =>
            expect(alert).toHaveBeenCalledExactlyOnceWith(
                undefined,
                expect.stringMatching(/"Preferences".*No such preference/),
            ),
        );
    });
});
