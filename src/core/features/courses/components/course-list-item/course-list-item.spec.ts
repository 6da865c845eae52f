/*
 * Runs the list item against a fake site and checks what it shows, where it leads, and what its
 * menu sends. The sign-in is shared by all tests, while the list of requests is emptied before
 * each one and the item is destroyed after it. Most expectations poll, because texts, menus and
 * saves finish some time after the click or the rendering.
 */
import type { ComponentRef } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreCourseHelper } from '@core/features/course/services/course-helper';
import { CoreFilterDelegate } from '@core/features/filter/services/filter-delegate';
import { SITE_SCHEMA as COURSE_SCHEMA } from '@core/features/course/services/database/course';
import { OFFLINE_SITE_SCHEMA, SITE_SCHEMA as USER_SCHEMA } from '@core/features/user/services/database/user';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { NgZone } from '@core/singletons/angular';
import { CoreEvents, type CoreEventsData } from '@core/singletons/events';
import { useAccounts } from '../../../../../testing/unit/account';
import { render } from '../../../../../testing/unit/render';
import { CoreCourses, CoreCoursesProvider } from '../../services/courses';
import type { ListedCourseRecord } from '../../services/types';
import { CoreCoursesCourseListItemComponent } from './course-list-item';

/** For machines that do much besides. */
const TIMEOUT = 4000;

/**
 * Builds a record with just the basic fields; members come last and so override them.
 */
const course = (id: number, members: Partial<ListedCourseRecord> = {}): ListedCourseRecord => ({
    id,
    fullname: `Course ${id}`,
    shortname: `c${id}`,
    summary: '',
    summaryformat: 1,
    ...members,
});

describe('a course in a list', () => {
    const { app, server, network, signIn } = useAccounts([
        { provide: CORE_SITE_SCHEMAS, useValue: [COURSE_SCHEMA, USER_SCHEMA, OFFLINE_SITE_SCHEMA], multi: true },
    ]);
    let item: ComponentRef<CoreCoursesCourseListItemComponent> | undefined;
    // Spread over course 2 whenever the site lists the courses, so a list read after a change
    // agrees with it.
    let changesOnSite: Partial<ListedCourseRecord> = {};

    // Renders inside Angular's zone so that change detection follows. The hook is called by hand
    // because inputs set from code don't trigger it.
    const show = (members: Partial<CoreCoursesCourseListItemComponent>): HTMLElement => {
        NgZone.run(() => {
            item = render(app, CoreCoursesCourseListItemComponent, members);
            // What a template does with its inputs.
            item.instance.ngOnChanges();
        });

        return item?.location.nativeElement as HTMLElement;
    };
    // Collapses line breaks and runs of spaces, so that the expected texts don't depend on the
    // layout.
    const getText = (element: HTMLElement): string => element.innerText.replace(/\s+/g, ' ').trim();
    const pick = async (button: HTMLElement, label: string): Promise<void> => {
        // The listener has to be there before the click, or the event could pass unheard and the
        // wait would never end.
        const menu = new Promise(resolve => document.addEventListener('ionPopoverDidPresent', resolve, { once: true }));
        button.click();
        await menu;
        // A label that isn't found clicks nothing; the test then fails at its own wait for the
        // update.
        [...document.querySelectorAll<HTMLElement>('ion-popover ion-item')]
            .find(({ innerText }) => innerText.includes(label))
            ?.click();
    };

    beforeAll(async () => {
        Object.assign(server.functions, {
            core_enrol_get_users_courses: () => [
                course(1, { progress: null, isfavourite: false }),
                course(2, { progress: 40, completionusertracked: true, isfavourite: false, ...changesOnSite }),
            ],
            core_filters_get_available_in_context: () => ({ filters: [], warnings: [] }),
            core_course_set_favourite_courses: () => {
                changesOnSite = { isfavourite: true };

                return { warnings: [] };
            },
            core_user_update_user_preferences: () => {
                changesOnSite = { hidden: true };

                return {};
            },
        });
        await signIn();
        // Texts wait until the app knows its filters.
        await CoreFilterDelegate.updateHandlers();
    });

    // Also drops the requests of the sign-in, so a search finds only what the current test caused.
    beforeEach(() => {
        network.requests = [];
    });

    afterEach(() => {
        item?.destroy();
        vi.restoreAllMocks();
    });

    // The record for course 2 carries no progress: its 40% comes from the site's list, where
    // course 1 has null and so shows no figure. Course 7 offers three ways in, but 'manual' adds
    // no text, as users can't take that way themselves.
    it.each<[string, ListedCourseRecord, string, string]>([
        ['how far the user is', course(2), 'Course 2 40%', 'course/2'],
        ['nothing of a course that follows nobody', course(1), 'Course 1', 'course/1'],
        [
            'the ways into a course that the user is not in',
            course(7, { enrollmentmethods: ['self', 'manual', 'guest'] }),
            'Course 7 Enrol yourself Open to guests',
            '/course/7/summary',
        ],
        [
            'that there is no way in',
            course(8, { enrollmentmethods: [] }),
            "Course 8 You can't enrol yourself in this course.",
            '/course/8/summary',
        ],
    ])('shows %s, and opens', async (_, record, text, path) => {
        const navigate = vi.spyOn(CoreNavigator.instance, 'navigateToSitePath').mockResolvedValue(true);
        const element = show({ course: record });

        await vi.waitFor(() => expect(getText(element)).toBe(text), TIMEOUT);
        element.querySelector('button')?.click();

        // Polled because the click may lead to the navigation only after other asynchronous work.
        await vi.waitFor(() => expect(navigate.mock.lastCall?.[0]).toBe(path));
    });

    it('opens the course once a list that was read again says that the user is in it', async () => {
        const navigate = vi.spyOn(CoreNavigator.instance, 'navigateToSitePath').mockResolvedValue(true);
        const element = show({ course: course(7, { isEnrolled: false, enrollmentmethods: ['self'] }) });
        await vi.waitFor(() => expect(getText(element)).toBe('Course 7 Enrol yourself'), TIMEOUT);

        // Swaps in a new record, as a list does after reading again. The enrolment methods are the
        // same, so only isEnrolled can make the text vanish and turn the path from the summary to
        // the course.
        NgZone.run(() => {
            item!.instance.course = course(7, { isEnrolled: true, enrollmentmethods: ['self'] });
            item!.instance.ngOnChanges();
        });
        await vi.waitFor(() => expect(getText(element)).toBe('Course 7'), TIMEOUT);
        element.querySelector('button')?.click();

        await vi.waitFor(() => expect(navigate.mock.lastCall?.[0]).toBe('course/7'));
    });

    it.each<[string, string, Partial<ListedCourseRecord>, string, Record<string, string>]>([
        [
            'Remove from view',
            CoreCoursesProvider.STATE_HIDDEN,
            { hidden: true },
            'core_user_update_user_preferences',
            { 'preferences[0][type]': 'block_myoverview_hidden_course_2', 'preferences[0][value]': '1' },
        ],
        [
            'Star this course',
            CoreCoursesProvider.STATE_FAVOURITE,
            { isfavourite: true },
            'core_course_set_favourite_courses',
            { 'courses[0][id]': '2', 'courses[0][favourite]': '1' },
        ],
    ])('has a menu: "%s" tells the site and the other lists', async (label, state, changes, wsfunction, parameters) => {
        const updates: CoreEventsData['courses_my_courses_updated'][] = [];
        const listener = CoreEvents.on(CoreCoursesProvider.EVENT_MY_COURSES_UPDATED, data => updates.push(data));
        // The same object goes to the component, which lets the test see that the record is
        // changed in place.
        const record = await CoreCourses.getUserCourse(2);
        const element = show({ course: record, layout: 'card' });

        await pick(await vi.waitUntil(() => element.querySelector('ion-button')), label);

        // The event comes last, after the save and the change of the record, so once it has
        // arrived the two checks below need no waiting.
        await vi.waitFor(() => expect(updates).toMatchObject([{ courseId: 2, state, value: true }]), TIMEOUT);
        expect(record).toMatchObject(changes);
        expect(network.requests.find(({ body }) => body['wsfunction'] === wsfunction)?.body).toMatchObject(parameters);
        listener.off();
    });

    it.each([
        { layout: 'card', isfavourite: false },
        { layout: 'listwithenrol', progress: 0 },
    ])('puts back the status of a course whose download the end of the app cut short ($layout)', async record => {
        const { layout, ...fields } = record;
        const siteId = CoreSites.getCurrentSiteId();
        // Two steps on purpose: the second makes DOWNLOADED the previous status. No download is
        // really started, which is the state an app leaves behind when it ends halfway.
        await CoreCourse.setCourseStatus(2, CoreConstants.DOWNLOADED, siteId);
        await CoreCourse.setCourseStatus(2, CoreConstants.DOWNLOADING, siteId);

        const element = show({ course: course(2, fields), layout, showDownload: true });

        // The item finds DOWNLOADING without a promise and restores the earlier status. Both the
        // label and the stored status must then say downloaded, with no new download begun.
        await vi.waitFor(() => expect(element.querySelector('[aria-label="Downloaded"]')).toBeTruthy(), TIMEOUT);
        expect(await CoreCourse.getCourseStatus(2)).toBe(CoreConstants.DOWNLOADED);
        expect(CoreCourseHelper.getCourseDownloadPromise(2)).toBeUndefined();
    });
});
