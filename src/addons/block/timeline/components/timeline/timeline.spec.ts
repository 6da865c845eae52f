/*
 * Tests the timeline block from its filters down to the requests it makes, against a fake
 * calendar. Each test fills the shared events array, renders the block and reads the names it
 * shows. The fake functions look at that array on each request, so replacing it is like something
 * changing on the site. Sort and filter are stored with the site and outlive a component, so tests
 * that change them set the defaults again. After each test the cached lists are invalidated before
 * the component goes.
 */
import type { ComponentRef } from '@angular/core';
import type { CourseBlock } from '@core/features/course/services/types';
import { CoreEvents } from '@core/singletons/events';
import { useCourse } from '../../../../../testing/unit/course';
import { render } from '../../../../../testing/unit/render';
import type { ActionEvent } from '../../services/timeline';
import { AddonBlockTimelineEventsComponent } from '../events/events';
import { AddonBlockTimelineComponent } from './timeline';

/**
 * In seconds, like the times of the events.
 */
const DAY = 86_400;

/** Long after midnight and long before the next one: days are the device's own. */
const today = Math.round(new Date().setHours(12, 0, 0, 0) / 1000);

describe('the timeline', () => {
    const { app, server, network, enter } = useCourse();
    let component: ComponentRef<AddonBlockTimelineComponent>;
    let timeline: AddonBlockTimelineComponent;
    let events: (ActionEvent & { course: { id: number; fullname: string } })[];

    // Days count from today's noon and may be negative. For course 1 with days -3 and 1 this makes
    // events 1001 and 1002, named Task 1--3 and Task 1-1.
    const makeEvents = (courseId: number, ...days: number[]): typeof events =>
        days.map((day, index) => ({
            id: courseId * 1000 + index + 1,
            name: `Task ${courseId}-${day}`,
            timesort: today + day * DAY,
            url: '',
            course: { id: courseId, fullname: '' },
        }));
    // Pages the way the calendar does, by the last event already seen. Without one, Number gives
    // NaN, nothing is found, and -1 + 1 starts the page at 0.
    const getPage = (all: typeof events, { limitnum, aftereventid }: Record<string, string>) => {
        const start = all.findIndex(({ id }) => id === Number(aftereventid)) + 1;
        const page = all.slice(start, start + Number(limitnum));

        return { events: page, firstid: page[0]?.id ?? 0, lastid: page.at(-1)?.id ?? 0 };
    };
    const start = async (): Promise<void> => {
        const block = { name: 'timeline', visible: true } as CourseBlock;

        component = render(app, AddonBlockTimelineComponent, { block });
        timeline = component.instance;
        await expect.poll(() => timeline.loaded).toBe(true);
    };
    // All sections in a row, so sorting by course shows in the order of the names.
    const getShown = (): string[] => timeline.sections.flatMap(section => section.events.map(({ name }) => name));

    beforeAll(async () => {
        // Sorts a copy, since the order in the shared array is up to the test.
        const byTime = () => [...events].sort((a, b) => a.timesort - b.timesort);

        Object.assign(server.functions, {
            core_calendar_get_action_events_by_timesort: (body: Record<string, string>) => getPage(byTime(), body),
            // Nothing is sorted here: a test must list the events of each course in the order of
            // their time.
            core_calendar_get_action_events_by_course: (body: Record<string, string>) =>
                getPage(
                    events.filter(({ course }) => course.id === Number(body['courseid'])),
                    body,
                ),
            // Answers for all three courses, the hidden one included, so leaving that out is up to
            // the block.
            core_calendar_get_action_events_by_courses: (body: Record<string, string>) => ({
                groupedbycourse: [1, 2, 3].map(courseid => ({
                    courseid,
                    ...getPage(
                        events.filter(({ course }) => course.id === courseid),
                        body,
                    ),
                })),
            }),
            core_enrol_get_users_courses: () =>
                [
                    { id: 1, fullname: 'Algebra' },
                    { id: 2, fullname: 'Botany' },
                    { id: 3, fullname: 'Cooking', hidden: true },
                ].map(course => ({ shortname: '', summary: '', completed: false, ...course })),
            core_course_get_courses_by_field: () => ({ courses: [], warnings: [] }),
            core_course_get_user_navigation_options: () => ({ courses: [], warnings: [] }),
            core_course_get_user_administration_options: () => ({ courses: [], warnings: [] }),
        });
        await enter();
    });

    afterEach(async () => {
        // Otherwise the next test could be given this one's events from the cache.
        await timeline.invalidateContent();
        component.destroy();
        vi.restoreAllMocks();
    });

    test('finds what is due tomorrow behind pages of old tasks', async () => {
        // The 45 old tasks fill whole pages that have nothing to show for the next 30 days. The
        // block must read past them to reach tomorrow's.
        events = makeEvents(1, ...Array<number>(45).fill(-3), 1, 40);
        await start();
        expect(getShown()).toEqual(['Task 1-1']);
        // The last event is due in 40 days, beyond the 30 that were chosen. Later pages can't hold
        // anything to show, so there is no more to load.
        expect(timeline.sections[0].canLoadMore).toBeUndefined();

        await timeline.filterChanged('overdue');
        // Now the old tasks are what is wanted, and they come 20 at a time.
        expect(getShown()).toHaveLength(20);
        await timeline.sections[0].loadMore();
        expect(getShown()).toHaveLength(40);
        // The filter is saved with the site, and the next test expects the default.
        await timeline.filterChanged('next30days');
    });

    test('keeps its tasks while a site in trouble answers anything, and then asks it again', async () => {
        const name = 'core_calendar_get_action_events_by_timesort';
        const answer = server.functions[name];
        events = makeEvents(1, 1);
        await start();
        await timeline.invalidateContent();
        // An empty array is not the object that the block expects from this function.
        server.functions[name] = () => [];
        component.destroy();
        await start();
        // This is a new component, so the task can only come from what was cached before the
        // trouble began.
        expect(getShown()).toEqual(['Task 1-1']);

        server.functions[name] = answer;
        events = makeEvents(1, 1, 2);
        // The loader isn't public, hence the brackets.
        await timeline['loader'].retry();
        expect(getShown()).toEqual(['Task 1-1', 'Task 1-2']);
    });

    test('finds overdue what has become due since the site was asked', async () => {
        // The site says that nothing is overdue, but the first task was due yesterday. The block
        // has to compare the time itself.
        events = makeEvents(1, -1, 2).map(event => ({ ...event, overdue: false }));
        await start();
        await timeline.filterChanged('overdue');
        expect(getShown()).toEqual(['Task 1--1']);
        await timeline.filterChanged('next30days');
    });

    test('says in words that more tasks can’t be loaded', async () => {
        events = makeEvents(1, ...Array<number>(30).fill(2));
        await start();
        const [section] = timeline.sections;
        // Only this section fails, so the block around it still loads as usual.
        vi.spyOn(section, 'loadMore').mockRejectedValue(new Error());
        const list = render(app, AddonBlockTimelineEventsComponent, { section });
        await list.instance['loadMore']();

        const getAlert = () => document.querySelector('ion-alert');
        await expect.poll(() => getAlert()?.textContent ?? '').toContain('The content could not be loaded.');
        await getAlert()?.dismiss();
        list.destroy();
    });

    test('drops what was done, and stays as long as it was', async () => {
        events = makeEvents(1, ...Array<number>(30).fill(2));
        await start();
        // The first page had 20 of the 30 tasks, and this reads the other 10.
        await timeline.sections[0].loadMore();
        expect(getShown()).toHaveLength(30);

        events = events.slice(1);
        CoreEvents.trigger(CoreEvents.COMPLETION_MODULE_VIEWED, { courseId: 1 });
        // Had the block gone back to its first page, 20 would be shown. It reads on as far as the
        // user had come, which now gives 29.
        await expect.poll(() => getShown().length).toBe(29);

        events = events.slice(1);
        // The other event that must make the block read again, this time without a course id.
        CoreEvents.trigger(CoreEvents.ACTIVITY_DATA_SENT, { module: 'assign' });
        await expect.poll(() => getShown().length).toBe(28);
    });

    test('sorts by the courses that people see, and reads each list once', async () => {
        // Algebra's only upcoming task stands behind twelve old ones, and Cooking is a hidden
        // course.
        events = [...makeEvents(2, 3), ...makeEvents(1, ...Array<number>(12).fill(-1), 2), ...makeEvents(3, 1)];
        await start();
        expect(getShown()).toEqual(['Task 3-1', 'Task 1-2', 'Task 2-3']);

        // The enum of sorts isn't exported, so its value is passed as a plain string. Sorting by
        // course drops Cooking, whose task was still listed by date.
        await timeline.sortChanged('sortbycourses' as never);
        expect(timeline.sections.map(({ course }) => course?.fullname)).toEqual(['Algebra', 'Botany']);
        expect(getShown()).toEqual(['Task 1-2', 'Task 2-3']);

        const reads = network.requests.length;
        await timeline.filterChanged('next7days');
        // A change of filter reuses the lists that were read before; at most one further page may
        // be asked for.
        expect(network.requests.length).toBeLessThanOrEqual(reads + 1);

        component.destroy();
        await start();
        // A new component starts with what the last one saved.
        expect(timeline['loader'].choice).toMatchObject({ sort: 'sortbycourses', filter: 'next7days' });
        await timeline.sortChanged('sortbydates' as never);
        await timeline.filterChanged('next30days');
    });

    test('shows the last choice, and goes back to the one before when the site fails', async () => {
        events = makeEvents(1, 1);
        await start();
        const { answer } = network;
        // Does nothing until the slow request arrives and puts its own resolver here.
        let release = (): void => undefined;

        network.answer = async request => {
            if (request.body['searchvalue'] === 'slow') {
                await new Promise<void>(resolve => (release = resolve));
            }

            return request.body['searchvalue'] === 'broken' ? { status: 500 } : answer(request);
        };
        const slow = timeline.searchChanged('slow');
        // Wait until the slow request is really under way. Released any earlier, it would never be
        // let go and the test would hang.
        await expect.poll(() => network.requests.at(-1)?.body['searchvalue']).toBe('slow');
        await timeline.searchChanged('broken');
        // The slow answer comes after the later search has failed. It must not be shown either, so
        // the choice goes back to the empty search that came before both.
        release();
        await slow;
        expect(getShown()).toEqual(['Task 1-1']);
        expect(timeline['loader']).toMatchObject({ hasFailed: true, choice: { search: '' } });

        network.answer = answer;
        await timeline['loader'].retry();
        // Trying again repeats the search that failed, not the one that was gone back to.
        expect(timeline['loader']).toMatchObject({ hasFailed: false, choice: { search: 'broken' } });
    });
});
