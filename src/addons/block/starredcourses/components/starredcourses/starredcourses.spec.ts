/*
 * Tests the starred and the recently accessed courses blocks against a fake site, along with the
 * services that keep their lists. Each test sets the course ids that the site would list, renders
 * a block or calls a service, and then sends events or stores changes. Request counts show whether
 * a block asked the site again. The tests share one server, one network and one cache, so they put
 * back what they replace and the cache is invalidated before each.
 */
import type { ComponentRef, Type } from '@angular/core';
import type { AddonBlockCoursesBaseComponent } from '@addons/block/recentlyaccessedcourses/classes/courses-block';
import { AddonBlockRecentlyAccessedCoursesComponent } from '@addons/block/recentlyaccessedcourses/components/recentlyaccessedcourses/recentlyaccessedcourses';
import { AddonBlockRecentlyAccessedItems } from '@addons/block/recentlyaccesseditems/services/recentlyaccesseditems';
import type { CourseBlock } from '@core/features/course/services/types';
import { CoreCoursesProvider } from '@core/features/courses/services/courses';
import type { ListedCourseRecord, MyCoursesUpdatedData } from '@core/features/courses/services/types';
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { useCourse } from '../../../../../testing/unit/course';
import { render } from '../../../../../testing/unit/render';
import { AddonBlockStarredCourses } from '../../services/starredcourses';
import { AddonBlockStarredCoursesComponent } from './starredcourses';

const { ACTION_STATE_CHANGED, ACTION_VIEW, STATE_FAVOURITE } = CoreCoursesProvider;

describe('the blocks with a row of courses', () => {
    const { app, server, network, enter } = useCourse();
    // Course ids by the name of the web service function that lists them. They are looked up on
    // each request, so a test changes the site's answer by assigning a new array.
    const listed: Record<string, number[]> = {};
    const starred = 'block_starredcourses_get_starred_courses';
    const recent = 'core_course_get_recent_courses';

    // Resolves once the block has loaded, so a test can look at its courses straight away.
    const start = async <T extends AddonBlockCoursesBaseComponent>(type: Type<T>): Promise<ComponentRef<T>> => {
        const component = render(app, type, { block: { visible: true } as CourseBlock } as Partial<T>);
        await expect.poll(() => component.instance.loaded).toBe(true);

        return component;
    };
    const tell = (data: Partial<MyCoursesUpdatedData>): void =>
        CoreEvents.trigger(
            CoreCoursesProvider.EVENT_MY_COURSES_UPDATED,
            data as MyCoursesUpdatedData,
            CoreSites.getCurrentSiteId(),
        );
    // Counts the requests since the network was set up, so a test compares two counts instead of
    // expecting a fixed number.
    const count = (name: string): number => network.requests.filter(({ body }) => body['wsfunction'] === name).length;

    beforeAll(async () => {
        for (const name of [starred, recent]) {
            server.functions[name] = () =>
                listed[name].map(id => ({ id, fullname: `Course ${id}`, shortname: '', isfavourite: true }));
        }
        // Only course 1 has details here. That is why it is shown as One, while the others have
        // just the names from the list.
        Object.assign(server.functions, {
            core_course_get_courses_by_field: () => ({
                courses: [{ id: 1, displayname: 'One', categoryname: 'Numbers' }],
                warnings: [],
            }),
            core_course_get_user_navigation_options: () => ({ courses: [], warnings: [] }),
            core_course_get_user_administration_options: () => ({ courses: [], warnings: [] }),
        });
        await enter();
    });

    // Without this a block could show the list that an earlier test left in the cache.
    beforeEach(() => CoreSites.getRequiredCurrentSite().invalidateWsCache());

    test('starred courses come and go with their stars', async () => {
        listed[starred] = [1, 2];
        const component = await start(AddonBlockStarredCoursesComponent);
        const getIds = (): string => component.instance.courses.map(({ id }) => id).join(' ');
        // The site does send the category Numbers, but this block was not set to show categories.
        expect(component.instance.courses[0]).toMatchObject({ displayname: 'One', categoryname: '' });

        const reads = count(starred);
        // The list goes from 1 2 to 2 from the event alone. The count below proves that no read
        // was needed, and that opening a course means nothing to this block.
        tell({ action: ACTION_STATE_CHANGED, state: STATE_FAVOURITE, courseId: 1, value: false });
        await expect.poll(getIds).toBe('2');
        tell({ action: ACTION_VIEW, courseId: 3 });
        expect(count(starred)).toBe(reads);

        // The block doesn't hold course 3, so it has to read the list again, and takes the order 3
        // 2 from the site.
        listed[starred] = [3, 2];
        tell({ action: ACTION_STATE_CHANGED, state: STATE_FAVOURITE, courseId: 3, value: true });
        await expect.poll(getIds).toBe('3 2');
        component.destroy();
    });

    test('an opened course moves to the front of the recent ones, without a question to the site', async () => {
        listed[recent] = [1, 2, 3];
        const component = await start(AddonBlockRecentlyAccessedCoursesComponent);
        const getIds = (): string => component.instance.courses.map(({ id }) => id).join(' ');
        const reads = count(recent);

        // Course 3 is already in the list, so 1 2 3 can become 3 1 2 without a request.
        tell({ action: ACTION_VIEW, courseId: 3 });
        await expect.poll(getIds).toBe('3 1 2');
        expect(count(recent)).toBe(reads);
        component.destroy();
    });

    test('what the user stars or opens while no block is shown is first in its list, without a connection too', async () => {
        const siteId = CoreSites.getCurrentSiteId();
        const { answer } = network;
        listed[starred] = [1, 2];
        server.functions['block_recentlyaccesseditems_get_recent_items'] = () => [
            { id: 1, cmid: 11, courseid: 7, name: 'Reed' },
            { id: 2, cmid: 12, courseid: 7, name: 'Mud' },
        ];
        // These reads fill the cache, which the store calls below then edit.
        await AddonBlockStarredCourses.getStarredCourses();
        await AddonBlockRecentlyAccessedItems.getRecentItems();

        const course = { id: 3, fullname: 'Birds' } as ListedCourseRecord;
        // The cached ids go from 1 2 to 3 1 2, and then to 3 2 when course 1 loses its star.
        await AddonBlockStarredCourses.storeStar(course, true, siteId);
        await AddonBlockStarredCourses.storeStar({ ...course, id: 1 }, false, siteId);
        // Module 12 is Mud, which the site listed second, so it has to move ahead of Reed.
        await AddonBlockRecentlyAccessedItems.storeView({ courseId: 7, cmId: 12, timeaccess: 5000 }, siteId);

        // From here on the site gives no answer. Both lists must come from the cache, even though
        // storing a star also invalidates its list.
        network.answer = () => undefined;
        expect((await AddonBlockStarredCourses.getStarredCourses()).map(({ id }) => id)).toEqual([3, 2]);
        expect((await AddonBlockRecentlyAccessedItems.getRecentItems()).map(({ name }) => name)).toEqual([
            'Mud',
            'Reed',
        ]);
        // The network is shared with the tests that follow.
        network.answer = answer;
    });

    test('the courses are there when the site says no more of them than their names', async () => {
        const { answer } = network;

        // Only the request for the course details fails; the list of starred courses still gets
        // through.
        network.answer = async request =>
            request.body['wsfunction'] === 'core_course_get_courses_by_field' ? { status: 500 } : answer(request);
        // No other test uses courses 8 and 9, so no details of them can be left in the cache.
        listed[starred] = [8, 9];
        const component = await start(AddonBlockStarredCoursesComponent);
        expect(component.instance.courses.map(({ fullname }) => fullname)).toEqual(['Course 8', 'Course 9']);
        network.answer = answer;
        component.destroy();
    });

    test('nobody who has no courses sees an error', async () => {
        // An empty list is a proper answer and must not be taken for a failed load.
        listed[starred] = [];
        const component = await start(AddonBlockStarredCoursesComponent);
        expect(component.instance.loadFailed).toBe(false);
        component.destroy();
    });
});
