/*
 * Runs the overview of courses against a test server and checks what it shows, stores and asks
 * for. The server reads the shared courses variable at each call, so a test changes the site's
 * answer by assigning to it. beforeEach rebuilds those courses and resets the cache and the stored
 * group, and start then renders the component and waits for its first load. Events and held-back
 * answers are used to bring changes and loads into a certain order.
 */
import type { ComponentRef } from '@angular/core';
import { throwError } from 'rxjs';
import { CoreConstants } from '@core/constants';
import { CoreCourseHelper } from '@core/features/course/services/course-helper';
import type { CourseBlock } from '@core/features/course/services/types';
import { CoreCoursesProvider } from '@core/features/courses/services/courses';
import type { EnrolledCourseRecord, MyCoursesUpdatedData } from '@core/features/courses/services/types';
import { CoreCoursesHelper } from '@core/features/courses/services/courses-helper';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreEvents } from '@core/singletons/events';
import { useCourse } from '../../../../../testing/unit/course';
import { render } from '../../../../../testing/unit/render';
import { AddonBlockMyOverviewComponent } from './myoverview';

const DAY = 86_400;
/**
 * In seconds, like the dates of the courses.
 */
const now = Math.round(Date.now() / 1000);

describe('the overview of courses', () => {
    const { app, server, network, enter } = useCourse();
    let courses: EnrolledCourseRecord[];
    let component: ComponentRef<AddonBlockMyOverviewComponent>;
    let overview: AddonBlockMyOverviewComponent;

    // Turns { name: value } into the records that the block reads its settings from. Without
    // configs the block has no settings at all.
    const start = async (configs?: Record<string, string>): Promise<void> => {
        const block = {
            name: 'myoverview',
            visible: true,
            configsRecord:
                configs && Object.fromEntries(Object.entries(configs).map(([name, value]) => [name, { name, value }])),
        };

        component = render(app, AddonBlockMyOverviewComponent, { block: block as unknown as CourseBlock });
        overview = component.instance;
        await expect.poll(() => overview.loaded).toBe(true);
    };
    // Short names in the order shown, so one comparison covers both the members and the sorting.
    const getShown = (): string => overview.filteredCourses.map(({ shortname }) => shortname).join(' ');
    // The component listens for its own site, so the event has to carry the current site's id.
    const tell = (data: Partial<MyCoursesUpdatedData>): void =>
        CoreEvents.trigger(
            CoreCoursesProvider.EVENT_MY_COURSES_UPDATED,
            data as MyCoursesUpdatedData,
            CoreSites.getCurrentSiteId(),
        );
    const countListRequests = (): number =>
        network.requests.filter(({ body }) => body['wsfunction'] === 'core_enrol_get_users_courses').length;

    beforeAll(async () => {
        Object.assign(server.functions, {
            core_enrol_get_users_courses: () => courses,
            core_course_get_courses_by_field: () => ({ courses: [], warnings: [] }),
            core_course_get_user_navigation_options: () => ({ courses: [], warnings: [] }),
            core_course_get_user_administration_options: () => ({ courses: [], warnings: [] }),
            // Stands for the site's answer about a custom group: course 1 alone, which is 'now'.
            core_course_get_enrolled_courses_by_timeline_classification: () => ({
                courses: courses.filter(({ id }) => id === 1),
                nextoffset: 0,
            }),
        });
        // Two days of grace keep 'graced', which ended a day ago, in progress, while 'past' ended
        // three days ago. The word 'none' isn't a number and counts as 0.
        server.settings = { coursegraceperiodafter: '2', coursegraceperiodbefore: 'none' };
        await enter();
    });

    beforeEach(async () => {
        const members: [string, Partial<EnrolledCourseRecord>][] = [
            ['now', { isfavourite: true }],
            ['graced', { enddate: now - DAY }],
            ['past', { enddate: now - 3 * DAY }],
            ['future', { startdate: now + DAY }],
            ['hidden', { hidden: true, isfavourite: true }],
        ];

        // Ids start at 1. The index in front of the full name makes sorting by name follow this
        // order, and the growing last access makes sorting by visits reverse it.
        courses = members.map(([shortname, course], index) => ({
            id: index + 1,
            fullname: `${index} ${shortname}`,
            shortname,
            summary: '',
            summaryformat: 1,
            hidden: false,
            isfavourite: false,
            lastaccess: index,
            ...course,
        }));
        await CoreSites.getRequiredCurrentSite().invalidateWsCache();
        // The group chosen in one test is stored in the site's settings and would otherwise be the
        // start of the next.
        await CoreSites.getRequiredCurrentSite().setLocalSiteConfig('AddonBlockMyOverviewFilter', 'inprogress');
        network.requests = [];
    });

    // Takes the component's listeners off, so that events of the next test don't reach it.
    afterEach(() => component.destroy());

    test('has each course in the groups where people look for it', async () => {
        await start();
        expect(getShown()).toBe('now graced');

        const shown: Record<string, string> = {};
        for (const group of ['allincludinghidden', 'all', 'past', 'future', 'favourite', 'hidden']) {
            await overview.selectGroup(group);
            shown[group] = getShown();
        }
        // The hidden course is starred as well, yet it is missing from the favourites: hiding
        // outweighs the star.
        expect(shown).toEqual({
            allincludinghidden: 'now graced past future hidden',
            all: 'now graced past future',
            past: 'past',
            future: 'future',
            favourite: 'now',
            hidden: 'hidden',
        });

        // The last visits are 3, 2, 1 and 0 for future, past, graced and now, and the latest comes
        // first.
        overview.sortCourses('lastaccess');
        await overview.selectGroup('all');
        expect(getShown()).toBe('future past graced now');
        // The sorting is stored too, and beforeEach doesn't reset it.
        overview.sortCourses('fullname');
    });

    // None of these settings offers the stored group 'inprogress', so the first group offered
    // takes its place. If none is offered, all courses are shown without a choice of groups.
    test.each([
        { configs: { displaygroupingall: '0' }, group: 'all', isOffered: false },
        { configs: { displaygroupingallincludinghidden: '1' }, group: 'allincludinghidden', isOffered: true },
        { configs: { displaygroupingpast: '1' }, group: 'past', isOffered: true },
    ])('With the settings $configs it begins with $group', async ({ configs, group, isOffered }) => {
        await start(configs as unknown as Record<string, string>);

        expect(overview['loader'].choice.group).toBe(group);
        expect(overview.filters.enabled).toBe(isOffered);
    });

    test('follows stars, hidden courses and visits at once, without asking for the list', async () => {
        await start();
        const requests = countListRequests();

        tell({
            action: CoreCoursesProvider.ACTION_STATE_CHANGED,
            courseId: 1,
            state: CoreCoursesProvider.STATE_HIDDEN,
            value: true,
        });
        // Course 1 is hidden now, which leaves the course in its days of grace.
        await expect.poll(getShown).toBe('graced');
        tell({ action: CoreCoursesProvider.ACTION_VIEW, courseId: 2 });
        // It was 1 before, so a value above 1000 can only come from the visit.
        await expect.poll(() => overview.allCourses[1].lastaccess).toBeGreaterThan(1000);
        expect(countListRequests()).toBe(requests);
    });

    test.each([
        { time: 'is being read again', isOpen: true },
        { time: 'opens, and the site has something newer', isOpen: false },
    ])('leaves out a course that is hidden while the list $time', async ({ isOpen }) => {
        await start();
        // Nothing of the first load is under way any more.
        await overview.doRefresh();
        // The stored list is out of date but still there: the new component shows it first, and
        // the site's answer follows.
        if (!isOpen) {
            component.destroy();
            await CoreSites.getRequiredCurrentSite().invalidateWsCache();
        }
        // The progress counts as a meaningful change, and later shows that the new list has
        // arrived.
        courses = courses.map(course => ({ ...course, progress: 50 }));
        const requests = countListRequests();
        let speak!: () => void;
        const word = new Promise<void>(resolve => (speak = resolve));
        // The answer is made before the wait, so it says nothing of the change that is told
        // meanwhile.
        network.answer = async request => {
            const answer = server.answer(request);
            if (request.body['wsfunction'] === 'core_enrol_get_users_courses') {
                await word;
            }

            return answer;
        };
        // Catches the offer to refresh, whose refresh function the test calls below in place of
        // the user.
        const offer = vi.spyOn(CoreDomUtils.instance, 'openModal').mockResolvedValue(undefined);
        if (isOpen) {
            void overview.doRefresh();
        } else {
            await start();
        }
        // The request has to be on its way before the course is hidden, or the case under test
        // doesn't arise.
        await expect.poll(countListRequests).toBeGreaterThan(requests);

        tell({
            action: CoreCoursesProvider.ACTION_STATE_CHANGED,
            courseId: 1,
            state: CoreCoursesProvider.STATE_HIDDEN,
            value: true,
        });
        speak();
        if (!isOpen) {
            await expect.poll(() => offer.mock.calls).toHaveLength(1);
            (offer.mock.calls[0][0].componentProps as { refresh(): void }).refresh();
        }
        // Wait for the new list first: the old one leaves out course 1 as well and would prove
        // nothing.
        await expect.poll(() => overview.allCourses[0].progress).toBe(50);
        network.answer = server.answer;
        // The new list calls course 1 visible, so it stays away only because the component applies
        // the change again.
        expect(getShown()).toBe('graced');
        offer.mockRestore();
    });

    test('tells how far the download of all courses is, whatever is looked at meanwhile', async () => {
        let end: undefined | (() => void);
        // Writes its progress into the button it is given, as a download does, and then hangs
        // until the test calls end.
        vi.spyOn(CoreCourseHelper.instance, 'prefetchCourses').mockImplementation(async (_, button) => {
            Object.assign(button, { loading: true, badge: '0 / 2' });
            await new Promise<void>(resolve => (end = resolve));
            Object.assign(button, { loading: false, badge: '' });
        });
        await start();
        const download = overview.prefetchCourses();
        // The visit and the other group both filter the courses anew, which normally renews the
        // button's data.
        tell({ action: CoreCoursesProvider.ACTION_VIEW, courseId: 2 });
        await overview.selectGroup('past');
        expect(overview.prefetchCoursesData).toMatchObject({ loading: true, badge: '0 / 2' });

        end?.();
        await download;
        // The shown courses are no longer those of the download, so the button's status is
        // determined again for them.
        await expect
            .poll(() => overview.prefetchCoursesData)
            .toMatchObject({ loading: false, status: CoreConstants.NOT_DOWNLOADED });
    });

    test('shows the group chosen last, even if the answer about an earlier one comes after it', async () => {
        let answer: undefined | (() => void);

        // Offers one group made by the site, 'Spring', which becomes custom-0 as the first of its
        // kind.
        await start({
            displaygroupingall: '1',
            displaygroupingcustomfield: '1',
            customfieldsexport: '[{"name":"Spring","value":"1"}]',
            customfiltergrouping: 'term',
        });
        network.answer = async request => {
            if (request.body['wsfunction'] === 'core_course_get_enrolled_courses_by_timeline_classification') {
                await new Promise<void>(resolve => (answer = resolve));
            }

            return server.answer(request);
        };
        const late = overview.selectGroup('custom-0');
        // The request must have arrived before another group is chosen, so that its answer is
        // truly the late one.
        await expect.poll(() => !!answer).toBe(true);
        await overview.selectGroup('all');
        answer?.();
        await late;
        network.answer = server.answer;
        expect(getShown()).toBe('now graced past future');

        // Without a rival the same group is shown, so the answer itself was usable.
        await overview.selectGroup('custom-0');
        expect(getShown()).toBe('now');
    });

    test('takes courses that could not be read for unknown, not for none', async () => {
        // Fails once, so that the button to try again reaches the real method.
        vi.spyOn(CoreCoursesHelper.instance, 'getUserCoursesWithOptionsObservable').mockReturnValueOnce(
            throwError(() => new Error('Not now')),
        );

        await start();
        const text = (): string => {
            // The text follows the component's state only after change detection.
            component.changeDetectorRef.detectChanges();

            return component.location.nativeElement.textContent;
        };
        expect(text()).toContain('Try again');
        expect(text()).not.toContain('not in any course');

        component.location.nativeElement.querySelector('core-empty-box ion-button').click();
        await expect.poll(getShown).toBe('now graced');
        await expect.poll(text).toContain('now');
    });

    // The last one: what the device has comes first, and that is nothing from then on.
    test('asks again after an enrolment, and shows nothing once the last course is gone', async () => {
        await start();

        // The component has no course 9, so it can learn of it only by asking the site.
        courses = [{ ...courses[0], id: 9, shortname: 'new' }];
        tell({ action: CoreCoursesProvider.ACTION_ENROL, courseId: 9 });
        await expect.poll(getShown).toBe('new');

        courses = [];
        tell({ action: CoreCoursesProvider.ACTION_ENROL, courseId: 9 });
        await expect.poll(() => overview.hasCourses).toBe(false);
        await expect.poll(getShown).toBe('');
    });
});
