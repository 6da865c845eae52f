/*
 * Drives a minimal activity screen through loads, refreshes, hand-ins and sync events, and checks
 * what its base classes make of them. The screen's reading, logging, sending and showing are
 * mocks, so a test decides when one fails or waits, and counts the calls. `open` puts an
 * incomplete module into the course and renders a new screen with it, but loads nothing: a test
 * calls `loadContent` itself where it needs loaded content. Spies on shared services are restored
 * before each test, and the screen is destroyed after it.
 */
import { Component, type ComponentRef } from '@angular/core';
import type { SyncResult } from '@core/classes/outbox/outbox';
import { CoreError } from '@core/classes/errors/error';
import { CoreWSError } from '@core/classes/errors/wserror';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreEvents } from '@core/singletons/events';
import { CorePromisedValue } from '@core/utils/promised-value';
import { COURSE_ID, useCourse } from '../../../../testing/unit/course';
import { render } from '../../../../testing/unit/render';
import { CoreCourse } from '../services/course';
import { CoreCourseModuleCompletionStatus, type CourseModuleRecord } from '../services/types';
import { CoreCourseModuleMainActivityComponent, type WorkOfScreen } from './main-activity-component';
import type { ShowContent } from './main-resource-component';

const { COMPLETION_COMPLETE, COMPLETION_INCOMPLETE } = CoreCourseModuleCompletionStatus;

@Component({ selector: 'test-notes', template: '' })
class NotesScreen extends CoreCourseModuleMainActivityComponent {
    readonly fetch = vi.fn(async (_refresh?: boolean, _sync?: boolean): Promise<void> => undefined);
    readonly log = vi.fn(async (): Promise<void> => undefined);
    readonly send = vi.fn(async (): Promise<SyncResult> => ({ warnings: [], updated: false }));
    readonly show = vi.fn();

    /** Each test loads it. */
    override async ngOnInit(): Promise<void> {
        // Sets up the work and the listener for its synced event, without starting a load that
        // would add to the counted calls.
        this.prepare();
    }

    handIn(deliver: () => Promise<boolean>): Promise<boolean | undefined> {
        return this.submit(deliver, 'core.errorsync');
    }

    protected override async fetchContent(refresh?: boolean, sync?: boolean): Promise<ShowContent> {
        await this.fetch(refresh, sync);

        return this.show;
    }

    protected override logActivity(): Promise<void> {
        return this.log();
    }

    /**
     * The `syncId` 11 is the instance of the module that `setState` makes, and synced events are
     * matched with it. The service has no `prefetchAfterUpdate`: a call of it would throw inside
     * `downloadAgain`, which takes that as no download, and `submit` refreshes instead.
     */
    protected override getWork(): WorkOfScreen {
        const service = {
            syncedEvent: 'notes_synced',
            syncItem: this.send,
            hasWork: async () => false,
            tellWarnings: async () => undefined,
        };

        return { service: service as unknown as WorkOfScreen['service'], syncId: 11 };
    }
}

describe("an activity's screen", () => {
    const { app, setSections, enter } = useCourse();
    let ref: ComponentRef<NotesScreen>;
    let siteId: string;
    const showError = () => vi.spyOn(CoreDomUtils.instance, 'showErrorModalDefault').mockResolvedValue(null);

    const setState = async (state: CoreCourseModuleCompletionStatus): Promise<CourseModuleRecord> => {
        const module = {
            id: 1,
            instance: 11,
            name: 'Notes',
            modname: 'notes',
            completiondata: { state, timecompleted: 0, tracking: 2 },
        } as CourseModuleRecord;
        const [section] = await setSections({ id: 1, name: '', summary: '', summaryformat: 1, modules: [module] });

        return section.modules[0];
    };
    const open = async (): Promise<NotesScreen> => {
        ref = render(app, NotesScreen, { module: await setState(COMPLETION_INCOMPLETE), courseId: COURSE_ID });

        return ref.instance;
    };

    beforeAll(async () => {
        siteId = await enter();
    });

    beforeEach(() => {
        vi.restoreAllMocks();
    });

    // Destroying removes the listener for the synced event, or screens of earlier tests would
    // react to later events, too.
    afterEach(() => ref.destroy());

    test('The view is logged once, after the first load that works', async () => {
        const store = vi.spyOn(CoreCourse.instance, 'storeModuleViewed');
        const screen = await open();

        screen.fetch.mockRejectedValueOnce(new Error('Not now'));
        await screen.loadContent(false, true);
        expect(screen).toMatchObject({ showLoading: false, loadFailed: true });
        expect(screen.log).not.toHaveBeenCalled();

        // The failed load has left the view unlogged, so the first refresh logs it and the second
        // must not.
        await screen.doRefresh();
        await screen.doRefresh();
        expect(screen.log).toHaveBeenCalledTimes(1);
        expect(store).toHaveBeenCalledExactlyOnceWith(COURSE_ID, 1, { sectionId: 1 });

        // What has been read once stays on the screen.
        screen.fetch.mockRejectedValueOnce(new Error('Not now'));
        await screen.doRefresh();
        expect(screen.loader.hasFailed).toBe(true);
        expect(screen.loadFailed).toBe(false);
    });

    // An entry of `fetches` is the `refresh` flag of one read. The first load asks with false; the
    // error "invalidrecord" leads to one more read with true, which fails as well, since the mock
    // keeps rejecting.
    test.each([
        { name: 'once more from the site', isOfflineDisabled: false, fetches: [false, true] },
        { name: 'not again where nothing may be stored', isOfflineDisabled: true, fetches: [false] },
    ])('An activity that is not found is looked for $name', async ({ isOfflineDisabled, fetches }) => {
        vi.spyOn(CoreSites.getRequiredCurrentSite(), 'isOfflineDisabled').mockReturnValue(isOfflineDisabled);
        const screen = await open();
        screen.fetch.mockRejectedValue(new CoreWSError({ errorcode: 'invalidrecord', message: 'Gone' }));

        await screen.loadContent();

        expect(screen.fetch.mock.calls.map(([refresh]) => refresh)).toEqual(fetches);
        expect(screen.loader.failure).toBe('Gone');
    });

    test('The course hears that the site has completed the activity', async () => {
        const heard: object[] = [];
        const listener = CoreEvents.on(CoreEvents.COMPLETION_MODULE_VIEWED, data => heard.push(data));
        const screen = await open();
        await screen.loadContent();
        await vi.waitFor(() => expect(heard).toHaveLength(1));

        await setState(COMPLETION_COMPLETE);
        await screen.doRefresh();
        await vi.waitFor(() => expect(screen.module.completiondata?.state).toBe(COMPLETION_COMPLETE));
        // A further refresh finds the same state and must not be heard as another completion.
        await screen.doRefresh();
        listener.off();

        // Once for the view, once for the new state.
        expect(heard).toEqual([
            { courseId: COURSE_ID, cmId: 1 },
            { courseId: COURSE_ID, cmId: 1 },
        ]);
    });

    test('That work could not be sent is told to who has asked for it', async () => {
        const error = showError();
        const screen = await open();

        // The refusal is caught in both refreshes, and the load goes on. The second argument,
        // `showErrors`, decides whether the user hears of it.
        screen.send.mockRejectedValue(new CoreError('No way'));
        await screen.refreshContent(true, false);
        expect(error).not.toHaveBeenCalled();
        await screen.refreshContent(true, true);
        expect(error).toHaveBeenCalledTimes(1);
    });

    test('Who hands something in is told whether the site has it', async () => {
        // `submit` awaits the modal and dismisses it before it goes on, so the mocked one needs
        // `dismiss`.
        const loading = { dismiss: async () => undefined };
        vi.spyOn(CoreDomUtils.instance, 'showModalLoading').mockResolvedValue(loading as never);
        const saved = vi.spyOn(CoreDomUtils.instance, 'showSaved').mockResolvedValue(undefined as never);
        const error = showError();
        const screen = await open();

        await screen.handIn(async () => true);
        await screen.handIn(async () => false);
        // A rejected delivery makes `submit` show the error and resolve with undefined, so
        // `showSaved` has two calls and not three.
        await screen.handIn(() => Promise.reject(new CoreError('Closed')));

        expect(saved.mock.calls).toEqual([[true], [false]]);
        expect(error).toHaveBeenCalledTimes(1);
    });

    test('Work sent in the background refreshes the screen it belongs to', async () => {
        const screen = await open();
        await screen.loadContent();
        screen.fetch.mockClear();

        // The first event has the `syncId` of other work and the second comes from another site,
        // so just the third one leads to a read.
        CoreEvents.trigger('notes_synced' as never, { syncId: 12 } as never, siteId);
        CoreEvents.trigger('notes_synced' as never, { syncId: 11 } as never, 'another');
        CoreEvents.trigger('notes_synced' as never, { syncId: 11 } as never, siteId);

        await vi.waitFor(() => expect(screen.fetch).toHaveBeenCalledTimes(1));
    });

    // The first load hangs in sending while the second one reads and shows, with no arrival
    // counted yet. The event then raises `arrivals` to 1 but starts no refresh, as `ongoingWork`
    // is still 1. Once sending resolves, the first load is outdated and its result isn't shown.
    // `loadContent` then compares 0 shown arrivals with 1 and refreshes, which gives the one call
    // of `show` that is expected.
    test('Work that arrives after a newer load has ended is shown, too', async () => {
        const sending = new CorePromisedValue<SyncResult>();
        const screen = await open();
        screen.send.mockReturnValueOnce(sending);

        const loading = screen.loadContent(true, true);
        await vi.waitFor(() => expect(screen.send).toHaveBeenCalled());
        await screen.loadContent(true);
        screen.show.mockClear();
        CoreEvents.trigger('notes_synced' as never, { syncId: 11 } as never, siteId);
        sending.resolve({ warnings: [], updated: true });
        await loading;

        expect(screen.show).toHaveBeenCalledTimes(1);
    });
});
