/*
 * Checks how the user delegate builds, orders, remembers and updates the buttons of a person.
 * Handlers are registered once for all tests, each standing for one case: late, failing, dependent
 * on the course, or cached. The tests share the delegate's lists and its cache, so what one test
 * has loaded is still there in the next, and a test that needs a fresh cache clears it itself.
 */
import { firstValueFrom, skip } from 'rxjs';
import { CoreCourses } from '@core/features/courses/services/courses';
import { CoreEvents } from '@core/singletons/events';
import { wait } from '@core/utils/timing';
import { useAccounts } from '../../../../testing/unit/account';
import { CoreUserProvider } from './user';
import {
    CoreUserDelegate,
    CoreUserDelegateContext,
    type ProfileHandler,
    type ProfileHandlerEntry,
    USER_DELEGATE_UPDATE_HANDLER_EVENT,
} from './user-delegate';

const { signIn } = useAccounts();
const { SITE, COURSE } = CoreUserDelegateContext;
const user = { id: 9, fullname: 'Ida' };
/**
 * Contexts in which the cached handler was really asked. An answer from the cache adds nothing
 * here.
 */
const asked: string[] = [];

const handler = (name: string, other: Partial<ProfileHandler> = {}): ProfileHandler => ({
    name,
    cacheEnabled: false,
    isEnabled: () => true,
    // The title shows which context and id the delegate passed on, so the tests can read them from
    // the result.
    getDisplayData: (_user, context, contextId) => ({
        title: `${name} ${context} ${contextId}`,
        action: () => undefined,
    }),
    ...other,
});

/** The next list of the user's buttons, once it has been worked out. */
const readEntries = (context = SITE, contextId?: number): Promise<ProfileHandlerEntry[]> =>
    firstValueFrom(CoreUserDelegate.getProfileHandlersFor(user, context, contextId).pipe(skip(1)));

beforeAll(async () => {
    // An empty list still counts as an answer. The options below are mocked too, so course 5 has
    // notes whichever ids are asked for.
    vi.spyOn(CoreCourses.instance, 'getUserCourses').mockResolvedValue([]);
    vi.spyOn(CoreCourses.instance, 'getCoursesAdminAndNavOptions').mockResolvedValue({
        navOptions: { 5: { notes: true } },
        admOptions: {},
    });

    CoreUserDelegate.registerHandler(handler('Last', { priority: -1 }));
    // It answers later than the others of its priority.
    CoreUserDelegate.registerHandler(handler('Plain', { isEnabledForUser: () => wait(20).then(() => true) }));
    CoreUserDelegate.registerHandler(handler('First', { priority: 10, type: 'action' }));
    // Course 5 has notes, so the button appears there. Course 1 has no options, the delegate falls
    // back to an empty object, and the button is missing.
    CoreUserDelegate.registerHandler(
        handler('Notes', { isEnabledForContext: async (_context, _id, navOptions) => !!navOptions['notes'] }),
    );
    // A handler that rejects loses only its own button; the others are still listed.
    CoreUserDelegate.registerHandler(
        handler('Broken', { isEnabledForUser: () => Promise.reject(new Error('No answer')) }),
    );
    // It never shows a button, as it says no. That no is remembered too, since only undefined
    // counts as not asked yet.
    CoreUserDelegate.registerHandler(
        handler('Slow', {
            cacheEnabled: true,
            isEnabledForUser: async (_user, context) => {
                asked.push(context);

                return false;
            },
        }),
    );
    await signIn();
    // Lists are built from the enabled handlers, so these have to be settled before the first test
    // reads one.
    await CoreUserDelegate.handlersInitPromise;
});

beforeEach(() => asked.splice(0));

describe('Buttons of profiles', () => {
    it('are those that work there, in their order', async () => {
        // Asking creates the empty list, and the calculation below fills that same one.
        expect(CoreUserDelegate.areHandlersLoaded(9, COURSE, 5)).toBe(false);
        const entries = await readEntries(COURSE, 5);

        // Priorities 10, 0, 0 and -1 give this order. Plain answers 20 ms late but stays before
        // Notes, because the results keep the order of the handlers and the sort is stable.
        // Handlers without a type get "newpage".
        expect(entries.map(({ name, type }) => `${name} ${type}`)).toEqual([
            'First action',
            'Plain newpage',
            'Notes newpage',
            'Last newpage',
        ]);
        expect(CoreUserDelegate.areHandlersLoaded(9, COURSE, 5)).toBe(true);
        // Outside of courses the site's home stands for the course.
        expect((await readEntries()).map(({ data }) => data.title)).toEqual([
            'First site 1',
            'Plain site 1',
            'Last site 1',
        ]);
    });

    it('are there also when the site doesn’t tell the user’s courses', async () => {
        // Without the list of courses, the options are asked for course 5 alone. The mock fails
        // once, so later tests get the empty list again.
        vi.mocked(CoreCourses.instance.getUserCourses).mockRejectedValueOnce(new Error('Not now'));

        expect((await readEntries(COURSE, 5)).map(({ name }) => name)).toContain('Notes');
    });

    it('are asked about a person once, until the profile is read anew', async () => {
        // Earlier tests have left answers about user 9, which would keep the record empty.
        CoreUserDelegate.clearHandlerCache();
        await readEntries();
        await readEntries(COURSE, 5);
        await readEntries();
        expect(asked).toEqual([SITE, COURSE]);

        // The course id limits what is forgotten to user 9 in course 5. The answer for the site
        // stays, so only COURSE is added to the record.
        CoreEvents.trigger(CoreUserProvider.USER_PROFILE_REFRESHED, { siteId: '', userId: 9, courseId: 5 });
        await readEntries();
        await readEntries(COURSE, 5);
        expect(asked).toEqual([SITE, COURSE, COURSE]);
    });

    it('can change while they are shown', async () => {
        await readEntries();
        CoreEvents.trigger(USER_DELEGATE_UPDATE_HANDLER_EVENT, {
            handler: 'Plain',
            userId: 9,
            context: SITE,
            data: { badge: '3' },
        });

        // The current list comes at once, so nothing is skipped here. Waiting for the next one
        // would give new button data without the badge.
        const entries = await firstValueFrom(CoreUserDelegate.getProfileHandlersFor(user, SITE));
        expect(entries.find(({ name }) => name === 'Plain')?.data).toMatchObject({ badge: '3', title: 'Plain site 1' });
    });

    it('belong to an account, though people of two sites can have the same number', async () => {
        await readEntries();
        // Lists are kept by site id and user id. User 9 of this account therefore starts with an
        // empty list, not with the buttons loaded just before.
        await signIn('bo');

        expect(await firstValueFrom(CoreUserDelegate.getProfileHandlersFor(user, SITE))).toEqual([]);
    });
});
