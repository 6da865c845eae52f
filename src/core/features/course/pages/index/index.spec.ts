/*
 * Runs the course page against a fake server and checks three things: how its progress figure
 * reacts to completion events, when it asks the site for a new figure, and which section its
 * contents tab is given. The setup signs in once, registers one extra tab and routes every path to
 * an empty component. The tests share `contents`, which each sets before `open`, and `component`,
 * which `open` replaces. Events are triggered only after the page has settled, since its own first
 * requests could otherwise account for the result.
 */
import { Component, type ComponentRef } from '@angular/core';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { NgZone, Router } from '@core/singletons/angular';
import { useAccounts } from '../../../../../testing/unit/account';
import { render } from '../../../../../testing/unit/render';
import { CoreCourseOptionsDelegate } from '../../services/course-options-delegate';
import { CoreCourseSyncProvider } from '../../services/sync';
import { CoreCourseModuleCompletionStatus, type CourseAnyRecord } from '../../services/types';
import { CoreCourseIndexPage } from './index';

@Component({ selector: 'test-page', template: '' })
class TestPage {}

const { COMPLETION_COMPLETE, COMPLETION_INCOMPLETE } = CoreCourseModuleCompletionStatus;

describe("a course's page", () => {
    const { app, server, signIn } = useAccounts();
    let contents: () => unknown;
    let component: ComponentRef<CoreCourseIndexPage> | undefined;

    beforeAll(async () => {
        Object.assign(server.functions, {
            core_filters_get_available_in_context: () => ({ filters: [], warnings: [] }),
            // Looks `contents` up at call time, so a test can swap the answer without registering
            // the function again.
            core_course_get_contents: () => contents(),
        });
        await signIn();
        Router.resetConfig([{ path: '**', component: TestPage }]);
        CoreCourseOptionsDelegate.registerHandler({
            name: 'Grades',
            isEnabled: () => true,
            isEnabledForCourse: () => true,
            getDisplayData: () => ({ title: 'Grades', page: 'grades' }),
        });
        await CoreCourseOptionsDelegate.updateHandlers();
    });

    afterAll(() => component?.destroy());

    // Navigates before rendering, because the page takes its parameters from the route when it
    // starts. With `isGuest` set to false it needn't ask the site about guest access.
    const open = async (course: Partial<CourseAnyRecord>, params: object = {}): Promise<CoreCourseIndexPage> => {
        await CoreNavigator.navigate('/course', {
            params: { course: { navOptions: {}, admOptions: {}, ...course }, isGuest: false, ...params },
        });
        // Takes the previous page's event listeners away, so that it can't react to this test's
        // events.
        component?.destroy();
        component = NgZone.run(() => render(app, CoreCourseIndexPage));
        const { instance } = component;
        // The contents tab is there first; the second comes once the handlers have been loaded.
        await vi.waitFor(() => expect(instance.tabs).toHaveLength(2));

        return instance;
    };

    it.each([
        { progress: 50, state: COMPLETION_COMPLETE, expected: 75 },
        { progress: 50, state: COMPLETION_INCOMPLETE, expected: 25 },
        { progress: 98, state: COMPLETION_COMPLETE, expected: 100 },
        { progress: 50, state: COMPLETION_COMPLETE, valueused: true, expected: 50 },
        { progress: 50, state: COMPLETION_COMPLETE, valueused: true, offline: true, expected: 75 },
        { progress: 50, state: COMPLETION_COMPLETE, courseId: 8, expected: 50 },
        { progress: -1, state: COMPLETION_INCOMPLETE, valueused: true, expected: undefined },
        { progress: 50, state: COMPLETION_COMPLETE, isOffline: true, expected: 50 },
    ])(
        'moves the progress with what the user ticks off: %o',
        async ({ progress, expected, isOffline, ...completion }) => {
            // Starts at 1000, so the case with course 8 can't match, and makes it unlikely that
            // two cases share a course.
            const id = 1000 + Math.floor(Math.random() * 1_000_000);
            // Four of the five are tracked, so one tick is worth 100 / 4 = 25: 50 becomes 75 or
            // 25, and 98 + 25 stops at 100.
            const modules = [1, 2, 2, 1, 0].map((completion, index) => ({
                id: index + 1,
                modname: 'page',
                completion,
            }));
            const read = vi.fn(() => {
                if (isOffline) {
                    throw new Error('Not now');
                }

                return [{ id: 1, name: 'One', summary: '', modules }];
            });
            contents = read;
            const page = await open({ id, fullname: 'Course', progress });
            await vi.waitFor(() => expect(read).toHaveBeenCalled());
            // Without sections the page ignores a tick. When the read fails they stay missing, so
            // there is nothing to wait for.
            await vi.waitFor(() => expect(isOffline || page['sections']).toBeTruthy());

            CoreEvents.trigger(CoreEvents.MANUAL_COMPLETION_CHANGED, {
                completion: { courseId: id, valueused: false, ...completion },
            });
            // Checked without waiting: a tick counted on the device changes the figure during the
            // trigger, while one left to the site still shows the old figure here.
            expect(page.progress).toBe(expected);
        },
    );

    it.each<[string, () => void]>([
        ['a visit to an activity', () => CoreEvents.trigger(CoreEvents.COMPLETION_MODULE_VIEWED, { courseId: 5 })],
        [
            'a tick that opens others',
            () =>
                CoreEvents.trigger(CoreEvents.MANUAL_COMPLETION_CHANGED, {
                    completion: { courseId: 5, valueused: true, state: COMPLETION_COMPLETE },
                }),
        ],
        [
            'a tick that has waited for the connection',
            () =>
                CoreEvents.trigger(
                    CoreCourseSyncProvider.AUTO_SYNCED,
                    { courseId: 5, warnings: [] },
                    CoreSites.getCurrentSiteId(),
                ),
        ],
    ])('shows the progress that the site counts after %s', async (_, happen) => {
        let progress = 50;
        contents = () => [];
        server.functions['core_enrol_get_users_courses'] = () => [{ id: 5, progress }];
        const page = await open({ id: 5, progress });
        // The page asks once by itself.
        await new Promise(resolve => setTimeout(resolve, 50));

        // Changed only after the page's own request, so that 60 can only come from a read that the
        // event caused.
        progress = 60;
        happen();
        await vi.waitFor(() => expect(page.progress).toBe(60));
    });

    it('opens at the section of the activity that it is opened for', async () => {
        contents = () => [];
        const module = { id: 7, section: 3 };
        // Gives section id, section number and activity id of the contents tab, with `openModule`
        // off so that the activity itself stays closed.
        const getParams = async (params: object): Promise<unknown[]> => {
            const { tabs } = await open({ id: 5 }, { openModule: 'false', module, ...params });

            return [
                tabs[0].pageParams['sectionId'],
                tabs[0].pageParams['sectionNumber'],
                tabs[0].pageParams['moduleId'],
            ];
        };

        expect(await getParams({})).toEqual([3, undefined, 7]);
        // Zero counts as no section number here, so the activity's section 3 still applies, though
        // the 0 is passed on.
        expect(await getParams({ sectionNumber: 0 })).toEqual([3, 0, 7]);
        // A section number above zero keeps the activity's own section out.
        expect(await getParams({ sectionNumber: 2 })).toEqual([undefined, 2, 7]);
        expect(await getParams({ sectionId: 9 })).toEqual([9, undefined, 7]);
    });
});
