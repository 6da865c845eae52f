/*
 * Tests the summary page against a pretended site, above all how a user gets into a course. The
 * tests steer the site through shared variables: `methods` answers with the ways in,
 * `readsUntilListed` says how long the user's course list stays empty, and `keys` collects the
 * passwords that reach it. `beforeEach` sets them anew. Tests open the page with `open`, press the
 * buttons of its real dialogs, and look at navigation, events or the page's fields. Stored answers
 * outlive a test, so some tests invalidate them before opening the page.
 */
import { Component, type ComponentRef } from '@angular/core';
import { CoreNetworkError } from '@core/classes/errors/networkerror';
import { CoreCourses, CoreCoursesProvider } from '@core/features/courses/services/courses';
import { CoreNavigator } from '@core/services/navigator';
import { CoreUtils } from '@core/services/utils/utils';
import { NgZone, Router } from '@core/singletons/angular';
import { CoreEvents } from '@core/singletons/events';
import { CorePromisedValue } from '@core/utils/promised-value';
import { useAccounts } from '../../../../../testing/unit/account';
import { render } from '../../../../../testing/unit/render';
import { CoreCourseSummaryPage } from './course-summary';

@Component({ selector: 'test-page', template: '' })
class TestPage {}

const COURSE = {
    id: 5,
    fullname: 'Soups',
    displayname: 'Soups',
    overviewfiles: [],
    contacts: [],
    enrollmentmethods: [],
};

describe("a course's summary", () => {
    const { app, server, signIn } = useAccounts();
    let component: ComponentRef<CoreCourseSummaryPage>;
    // A function rather than a list, so that a test can also make the site fail by throwing.
    let methods: () => unknown;

    /** What the user has tried. */
    let keys: string[];

    /** Reads of the user's courses until the site's list has the new one. */
    let readsUntilListed: number;

    beforeAll(async () => {
        Object.assign(server.functions, {
            core_filters_get_available_in_context: () => ({ filters: [], warnings: [] }),
            // With 3 in the counter, three reads give an empty list and the fourth has the course.
            // With 0 the first one has it.
            core_enrol_get_users_courses: () => (readsUntilListed-- > 0 ? [] : [COURSE]),
            core_course_get_courses: () => [],
            core_course_get_courses_by_field: () => ({ courses: [COURSE], warnings: [] }),
            core_course_get_user_navigation_options: () => ({ courses: [], warnings: [] }),
            core_course_get_user_administration_options: () => ({ courses: [], warnings: [] }),
            core_enrol_get_course_enrolment_methods: () => methods(),
            enrol_self_enrol_user: ({ password }: Record<string, string>) => {
                // Refused passwords are recorded, too: `enrolWithKey` waits for each of its tries
                // to turn up here.
                keys.push(password);

                return password === 'ladle'
                    ? { status: true, warnings: [] }
                    : { status: false, warnings: [{ warningcode: '4', message: 'Look at the kitchen door' }] };
            },
        });
        await signIn();
        // Takes every address, so the tests can navigate without the app's own routes.
        Router.resetConfig([{ path: '**', component: TestPage }]);
    });

    beforeEach(() => {
        keys = [];
        methods = () => [{ id: 9, courseid: COURSE.id, type: 'self', name: 'With a key', status: '1' }];
        // Counting down from Infinity gives Infinity, so the course stays unlisted until a test
        // sets a number.
        readsUntilListed = Infinity;
    });

    afterEach(async () => {
        vi.restoreAllMocks();
        component.destroy();
        // Overlays take a moment to leave the document. One that is left over could be found by
        // the selectors of the next test.
        await vi.waitFor(() => expect(document.querySelector('ion-modal, ion-alert')).toBeNull());
    });

    const open = async (): Promise<CoreCourseSummaryPage> => {
        // The random number makes each address a new one, so that a second visit isn't taken for
        // the page that is open already.
        await CoreNavigator.navigate('/summary', { params: { courseId: COURSE.id, visit: Math.random() } });
        component = NgZone.run(() => render(app, CoreCourseSummaryPage));
        // `access` is protected, hence the brackets. Once it is loaded, the fields for the ways
        // into the course are filled.
        await vi.waitFor(() => expect(component.instance['access'].isLoaded).toBe(true));

        return component.instance;
    };

    // A failed expectation makes `waitFor` try again, so this waits for elements that dialogs have
    // yet to draw.
    const find = <T extends HTMLElement>(selector: string): Promise<T> =>
        vi.waitFor(() => {
            const found = document.querySelector<T>(selector);
            expect(found).not.toBeNull();

            return found as T;
        });
    const press = async (selector: string): Promise<void> => (await find(selector)).click();

    const enrolWithKey = async (page: CoreCourseSummaryPage, tries: string[]): Promise<void> => {
        // Not awaited: `enrolMe` ends only after the dialogs that the following lines answer, so
        // waiting here would never end.
        void page.enrolMe();
        await press('ion-alert:not(.overlay-hidden) .alert-button:not(.alert-button-role-cancel)');

        for (const key of tries) {
            const input = await find<HTMLInputElement>('ion-modal:not(.overlay-hidden) input');
            input.value = key;
            input.dispatchEvent(new Event('input', { bubbles: true }));
            // The form may not listen yet when the first event is sent, so it is submitted again
            // until the key has arrived. The tries of one call must differ, as a repeated key
            // would be found in the list at once.
            await vi.waitFor(() => {
                input.form?.dispatchEvent(new Event('submit', { cancelable: true }));
                expect(keys).toContain(key);
            });
        }
    };

    it('lets the user in with the right key, and opens the course once the site lists it', async () => {
        const page = await open();
        const updates: unknown[] = [];
        const listener = CoreEvents.on(CoreCoursesProvider.EVENT_MY_COURSES_UPDATED, data => updates.push(data));
        // Takes the time out of the pauses between two looks at the course list, and counts them.
        const wait = vi.spyOn(CoreUtils.instance, 'wait').mockResolvedValue();
        const goTo = vi.spyOn(CoreNavigator.instance, 'navigateToSitePath').mockResolvedValue(true);
        // Set after the page has opened, so that its own reads don't use up the count. Three empty
        // answers mean three pauses of 5000, which is what the test expects below.
        readsUntilListed = 3;

        await enrolWithKey(page, ['spoon', 'ladle']);

        await vi.waitFor(() => expect(goTo).toHaveBeenCalled());
        expect(goTo.mock.calls[0]).toMatchObject(['course/5', { replace: true, params: { course: { id: 5 } } }]);
        // Dialogs and requests wait, too, for other times.
        expect(wait.mock.calls.filter(([time]) => time === 5000)).toHaveLength(3);
        // The list must match in length as well, so a second event would fail the test.
        expect(updates).toMatchObject([{ courseId: 5, action: 'enrol' }]);
        listener.off();
    });

    // Functions, because `component` has no value yet when this table is built.
    it.each([
        ['closed the page', () => component.destroy()],
        ['gone to another tab', () => component.instance.ionViewDidLeave()],
    ])('leaves the user alone who has %s meanwhile', async (_, leave) => {
        // The list stored by an earlier test may have the course in it, and the page would then
        // open as that of a member.
        await CoreCourses.invalidateUserCourses();
        const page = await open();
        // Listens before the user enrols, so that the event can't be missed.
        const updated = new Promise(resolve =>
            CoreEvents.once(CoreCoursesProvider.EVENT_MY_COURSES_UPDATED, () => resolve(true)),
        );
        // The user leaves during the first pause, in the middle of the waiting, and from then on
        // the site lists the course.
        vi.spyOn(CoreUtils.instance, 'wait').mockImplementation(async time => {
            if (time === 5000) {
                leave();
                readsUntilListed = 0;
            }
        });
        const goTo = vi.spyOn(CoreNavigator.instance, 'navigateToSitePath').mockResolvedValue(true);

        await enrolWithKey(page, ['ladle']);

        expect(await updated).toBe(true);
        // Reads the list after the event: it must not be an answer from before the enrolment.
        expect(await CoreCourses.getUserCourses()).toMatchObject([{ id: 5 }]);
        // That something doesn't happen can only be seen by giving it some time.
        await new Promise(resolve => setTimeout(resolve, 100));
        expect(goTo).not.toHaveBeenCalled();
    });

    it('lets the user in who closes the question for the key before the site has answered', async () => {
        await CoreCourses.invalidateUserCourses();
        const page = await open();
        const goTo = vi.spyOn(CoreNavigator.instance, 'navigateToSitePath').mockResolvedValue(true);
        // Stays open until the test resolves it, which puts the closing of the dialog before the
        // site's answer.
        const answer = new CorePromisedValue<boolean>();
        vi.spyOn(CoreCourses.instance, 'selfEnrol').mockImplementation(async (_, key) => {
            keys.push(key ?? '');

            // The try without a key fails at once, which brings up the question for it. The one
            // with a key has to wait.
            return key ? answer : false;
        });
        readsUntilListed = 0;

        await enrolWithKey(page, ['ladle']);
        await vi.waitFor(() => {
            // Not while it is still opening.
            document.querySelector<HTMLElement>('ion-modal ion-buttons ion-button')?.click();
            expect(document.querySelector('ion-modal')).toBeNull();
        });
        expect(page.isEnrolled).toBe(false);

        answer.resolve(true);
        await vi.waitFor(() => expect(goTo).toHaveBeenCalled());
        expect(page.isEnrolled).toBe(true);
    });

    it('sees that the user got in although the answer was lost', async () => {
        await CoreCourses.invalidateUserCourses();
        const page = await open();
        // The site takes the user in, and then the answer is lost: the page must find out by
        // reading the course list again.
        vi.spyOn(CoreCourses.instance, 'selfEnrol').mockImplementation(async () => {
            readsUntilListed = 0;

            throw new CoreNetworkError();
        });

        void page.enrolMe();
        await press('ion-alert:not(.overlay-hidden) .alert-button:not(.alert-button-role-cancel)');
        await vi.waitFor(() => expect(page.isEnrolled).toBe(true));
        // The error is still told to the user. Its button is pressed until the alert has gone, as
        // it may not react while it opens.
        await vi.waitFor(() => {
            document.querySelector<HTMLElement>('ion-alert:not(.overlay-hidden) .alert-button')?.click();
            expect(document.querySelector('ion-alert')).toBeNull();
        });
    });

    it('offers the ways in that it knows, by names without markup', async () => {
        methods = () => [
            { id: 8, courseid: COURSE.id, type: 'guest', name: 'Guests', status: '1' },
            { id: 9, courseid: COURSE.id, type: 'self', name: 'Cooks &amp; <b>eaters</b>', status: '1' },
        ];
        await CoreCourses.invalidateUserCourses();
        await CoreCourses.invalidateCourseEnrolmentMethods(COURSE.id);
        // Fails on purpose: since there is another way in, the page has to do without what it
        // would learn about guests.
        vi.spyOn(CoreCourses.instance, 'getCourseGuestEnrolmentInfo').mockRejectedValue(new Error('Not now'));

        expect((await open()).selfEnrolInstances).toMatchObject([{ name: 'Cooks & eaters' }]);
    });

    it("doesn't wait for ways in that the site didn't tell of", async () => {
        methods = () => {
            throw new Error('Not now');
        };
        // The user is a member from the start, so the failing list of ways in must not stand
        // between him and the course.
        readsUntilListed = 0;
        await CoreCourses.invalidateUserCourses();
        const page = await open();
        const goTo = vi.spyOn(CoreNavigator.instance, 'navigateToSitePath').mockResolvedValue(true);

        expect(page.isEnrolled).toBe(true);
        await page.openCourse();
        expect(goTo).toHaveBeenCalled();
    });
});
