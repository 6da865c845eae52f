/*
 * Runs the contents page against a test server with real storage, so that reading, caching and
 * events work together. Each test sets what the server says of the sections, opens the page
 * through one helper and compares the section names. Some tests also hold back the network, to
 * look at the page between the device's copy and the site's answer. The account and its stored
 * data are shared by all tests, which is why some of them use a course id of their own.
 */
import { Component, type ComponentRef } from '@angular/core';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreDomUtils } from '@core/services/utils/dom';
import { NgZone, Router } from '@core/singletons/angular';
import { CoreEvents } from '@core/singletons/events';
import { useAccounts } from '../../../../../testing/unit/account';
import { render } from '../../../../../testing/unit/render';
import { registerCourseFormats } from '../../format/formats';
import { SITE_SCHEMA } from '../../services/database/course';
import { OFFLINE_SITE_SCHEMA } from '../../services/database/course-offline';
import { CoreCourse } from '../../services/course';
import { CoreCourseFormatDelegate } from '../../services/format-delegate';
import { CoreCourseModuleDelegate } from '../../services/module-delegate';
import { CoreCourseSync, CoreCourseSyncProvider } from '../../services/sync';
import { CoreCourseContentsPage } from './contents';

@Component({ selector: 'test-page', template: '' })
class TestPage {}

describe("a course's contents", () => {
    const { app, network, server, signIn } = useAccounts([
        { provide: CORE_SITE_SCHEMAS, useValue: [SITE_SCHEMA, OFFLINE_SITE_SCHEMA], multi: true },
    ]);
    // The page opened last. A test that opens a second one destroys the first itself, and
    // afterEach takes care of the last.
    let component: ComponentRef<CoreCourseContentsPage>;
    let getSections: () => unknown;

    beforeAll(async () => {
        Object.assign(server.functions, {
            core_filters_get_available_in_context: () => ({ filters: [], warnings: [] }),
            core_enrol_get_users_courses: () => [{ id: 5, fullname: 'Course', format: 'topics' }],
            core_block_get_course_blocks: () => ({ blocks: [], warnings: [] }),
            core_completion_get_activities_completion_status: () => ({ statuses: [], warnings: [] }),
            core_course_view_course: () => ({ status: true, warnings: [] }),
            // Wrapped in a function so that getSections is looked up on each request: a test can
            // change the answer while the page is open.
            core_course_get_contents: () => getSections(),
        });
        await signIn();
        // Any path leads to an empty page. Navigation is only needed for its parameters, as the
        // page under test is rendered by itself.
        Router.resetConfig([{ path: '**', component: TestPage }]);
        registerCourseFormats();
        // The formats have to be registered before this, or the update wouldn't take them in.
        await Promise.all([CoreCourseFormatDelegate.updateHandlers(), CoreCourseModuleDelegate.updateHandlers()]);
    });

    afterEach(() => component.destroy());

    // Resolves as soon as the page has stopped waiting, be it with the site's sections, the
    // device's copy or an error. The server lists only course 5 among the user's courses.
    const open = async (id = 5): Promise<CoreCourseContentsPage> => {
        const course = { id, displayname: 'The course', enablecompletion: false };
        await CoreNavigator.navigate('/contents', { params: { course } });
        // Run inside Angular's zone, so that the page's asynchronous work sets off change
        // detection as it does in the app.
        component = NgZone.run(() => render(app, CoreCourseContentsPage));
        await vi.waitFor(() => expect(component.instance['loader'].isWaiting).toBe(false));

        return component.instance;
    };
    const makeSections = (name: string): unknown => [{ id: 1, section: 1, name, summary: 'Text', modules: [] }];
    // The names include "All sections", which the page puts in front: the server sends just one
    // section.
    const getNames = (page: CoreCourseContentsPage): string[] => page.sections.map(({ name }) => name);

    it('lead people who are not in the course to the way in, unless they have gone elsewhere meanwhile', async () => {
        getSections = () => ({ exception: 'core_exception', errorcode: 'requireloginerror', message: 'Not enrolled' });
        const navigate = vi.spyOn(CoreNavigator.instance, 'navigateToSitePath').mockResolvedValue(true);
        // First the user has gone elsewhere while the page was loading, so the page must not pull
        // them away to the summary.
        const isStaying = vi.spyOn(CoreNavigator.instance, 'isStaying').mockReturnValue(false);
        await open(6);
        expect(navigate).not.toHaveBeenCalled();

        component.destroy();
        isStaying.mockReturnValue(true);
        await open(6);
        // The spy has counted both visits, so exactly one call means that the first one led
        // nowhere.
        expect(navigate).toHaveBeenCalledExactlyOnceWith('course/6/summary', expect.anything());
        vi.restoreAllMocks();
    });

    it('are read again when something may depend on what was ticked off', async () => {
        getSections = () => makeSections('Closed');
        const page = await open();
        expect(page.course?.displayname).toBe('The course');
        expect(getNames(page)).toEqual(['All sections', 'Closed']);

        getSections = () => makeSections('Open');
        // The event as a manual tick sends it. The flag valueused says whether something depends
        // on the completion, and may be missing.
        const tick = (valueused?: boolean): void =>
            CoreEvents.trigger(CoreEvents.MANUAL_COMPLETION_CHANGED, { completion: { courseId: 5, valueused } });
        // With an explicit false nothing depends on it, so the page must not ask again, although
        // the server's answer has changed by now.
        tick(false);
        // Something that doesn't happen can't be waited for, so the test gives a wrong reading
        // time to show up.
        await new Promise(resolve => setTimeout(resolve, 300));
        expect(getNames(page)).toEqual(['All sections', 'Closed']);

        // Without the flag the page can't rule out a dependency and has to read again.
        tick();
        await vi.waitFor(() => expect(getNames(page)).toEqual(['All sections', 'Open']));
    });

    // In both cases the site's answer was made before the tick but arrives after it. The cases
    // differ in whether the page is opened anew over the device's copy or refreshed while open.
    it.each([
        { time: 'open, and the site has something newer', isOpen: false },
        { time: 'are being read again', isOpen: true },
    ])('leave ticked off what is ticked while they $time', async ({ isOpen }) => {
        // The site goes on saying 0, not completed, in both of its answers. With valueused false
        // the tick itself doesn't cause another reading.
        const completiondata = { state: 0, timecompleted: 0, tracking: 1, valueused: false };
        const modules = [{ id: 9, modname: 'page', name: 'Page', completion: 1, completiondata }];
        const makeSection = (name: string): unknown => [{ id: 1, section: 1, name, summary: 'Text', modules }];
        getSections = () => makeSection('Before');
        let page = await open();

        let speak!: () => void;
        // The promise's function runs at once, so speak is set before anything below can call it.
        const word = new Promise<void>(resolve => (speak = resolve));
        const readSections = vi.fn(() => makeSection('After'));
        getSections = readSections;
        network.answer = async request => {
            // The answer is taken before the wait, so it holds the state from before the tick.
            // Taken after it, the test wouldn't cover a late, outdated answer.
            const answer = server.answer(request);
            await word;

            return answer;
        };
        // Otherwise the stored sections would still count as fresh, and the site might not be
        // asked.
        await CoreCourse.invalidateSections(5);
        if (isOpen) {
            // Not awaited: it can't finish before speak() is called further down.
            void page.showLoadingAndRefresh(false, false);
        } else {
            component.destroy();
            // This returns although the site is still silent, because the device's copy is enough
            // to end the waiting.
            page = await open();
        }
        // Makes sure that the outdated answer exists before the tick is sent.
        await vi.waitFor(() => expect(readSections).toHaveBeenCalled());
        const completion = { courseId: 5, cmid: 9, state: 1, valueused: false };
        CoreEvents.trigger(CoreEvents.MANUAL_COMPLETION_CHANGED, { completion });
        speak();
        // The new name proves that the late answer has been taken over, so the check below isn't
        // made on the old sections.
        await vi.waitFor(() => expect(getNames(page)).toEqual(['All sections', 'After']));
        network.answer = server.answer;

        // The answer said 0 and the tick 1: the user's tick has to survive.
        expect(CoreCourse.getSectionsModules(page.sections)[0].completiondata?.state).toBe(1);
    });

    it("follow the account's own synchronisation, not that of another one", async () => {
        const alert = vi.spyOn(CoreDomUtils.instance, 'showAlert').mockResolvedValue(null as never);
        getSections = () => makeSections('Before');
        const page = await open();
        getSections = () => makeSections('After');
        // The synchronisation event should lead to a new reading, which must not be answered from
        // the fresh copy.
        await CoreCourse.invalidateSections(5);
        const sync = (siteId: string): void =>
            CoreEvents.trigger(CoreCourseSyncProvider.AUTO_SYNCED, { courseId: 5, warnings: ['Gone'] }, siteId);

        // The warnings are put in place before the event, as they would be by the time a
        // synchronisation reports its end.
        await CoreCourseSync.setSyncWarnings(5, ['Gone']);
        // Same course id, other account: ids are only unique within a site, so the site's id has
        // to be compared too.
        sync('another-site');
        expect(alert).not.toHaveBeenCalled();
        sync(CoreSites.getCurrentSiteId());

        await vi.waitFor(() => expect(getNames(page)).toEqual(['All sections', 'After']));
        // One alert in all, so the other account's event hasn't caused a late one either.
        expect(alert.mock.calls).toEqual([[undefined, expect.stringContaining('Gone')]]);
        alert.mockRestore();
    });

    it('come from the device while the site is silent, and are those of the site once it speaks', async () => {
        getSections = () => makeSections('Old');
        // The first visit fills the device's copy. No other test uses course 7, so "Old" can only
        // come from here.
        await open(7);
        component.destroy();
        await CoreCourse.invalidateSections(7);

        let speak!: () => void;
        const word = new Promise<void>(resolve => (speak = resolve));
        // Unlike in the test above, the answer is made after the wait, so it is what the server
        // says once it speaks.
        network.answer = async request => {
            await word;

            return server.answer(request);
        };
        getSections = () => makeSections('New');
        const page = await open(7);
        // The page is already usable while the request still hangs.
        expect(getNames(page)).toEqual(['All sections', 'Old']);

        speak();
        await vi.waitFor(() => expect(getNames(page)).toEqual(['All sections', 'New']));
        network.answer = server.answer;
    });

    it("stay when they can't be read again", async () => {
        getSections = () => makeSections('First');
        const page = await open();
        // The first refresh succeeds, so the failing one below is known to start from a working
        // page.
        await page.doRefresh();
        expect(getNames(page)).toEqual(['All sections', 'First']);

        getSections = () => {
            throw new Error('Not now');
        };
        // The failure must neither empty the list nor reject: a rejection would end the test here.
        await page.doRefresh();
        expect(getNames(page)).toEqual(['All sections', 'First']);
    });

    it("don't look empty when they couldn't be read, and can be asked for again", async () => {
        getSections = () => {
            throw new Error('Not now');
        };
        // Course 6 has so far only been answered with errors, so no copy on the device can hide
        // the failure.
        const page = await open(6);
        const element = component.location.nativeElement as HTMLElement;
        // The expectation throws while the button is missing, which makes waitFor try again. Once
        // it is there, waitFor hands it over.
        const button = await vi.waitFor(() => {
            const found = element.querySelector<HTMLElement>('core-empty-box ion-button');
            expect(found).not.toBeNull();

            return found!;
        });

        // What the user's finger would meet.
        expect(getComputedStyle(button).pointerEvents).toBe('auto');

        // The same page recovers by the button alone, without being opened again.
        getSections = () => makeSections('Found');
        button.click();
        await vi.waitFor(() => expect(getNames(page)).toEqual(['All sections', 'Found']));
    });
});
