/*
 * Checks how a screen behaves when its loads overlap, fail or outlive it, and how it treats
 * downloads that are cut short or fail. `NewsScreen` gives each load a promise that the test
 * settles by hand, so answers can arrive in any order. Each test gets a newly rendered screen, and
 * the download tests replace the network and prefetch calls with spies.
 */
import { Component, type ComponentRef } from '@angular/core';
import { Subject } from 'rxjs';
import { CoreConstants } from '@core/constants';
import { CoreFilepool } from '@core/services/filepool';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CorePromisedValue } from '@core/utils/promised-value';
import { COURSE_ID, useCourse } from '../../../../testing/unit/course';
import { render } from '../../../../testing/unit/render';
import { CoreCourse } from '../services/course';
import { CoreCourseModulePrefetchDelegate } from '../services/module-prefetch-delegate';
import { CoreCourseModuleMainResourceComponent, type ShowContent } from './main-resource-component';

@Component({ selector: 'test-news', template: '' })
class NewsScreen extends CoreCourseModuleMainResourceComponent {
    text = '';

    /** One for each load. */
    readonly answers: CorePromisedValue<string>[] = [];

    /** What the screen offers goes by it. */
    readonly statuses: string[] = [];

    /** Each test loads it. */
    override async ngOnInit(): Promise<void> {
        // `prepare` sets the `siteId` that the status listener needs. The base would also load
        // here, and that load would take `answers[0]`.
        this.prepare();
    }

    followStatus(): Promise<void> {
        return this.setStatusListener();
    }

    download(): Promise<unknown> {
        return this.downloadResourceIfNeeded();
    }

    protected override showStatus(status: string): void {
        this.statuses.push(status);
    }

    protected override async fetchContent(): Promise<ShowContent> {
        const answer = new CorePromisedValue<string>();
        // The promise is stored before it is awaited, so a test can settle a load that is still
        // running.
        this.answers.push(answer);
        const text = await answer;

        return () => (this.text = text);
    }
}

describe('an activity that is loaded more than once', () => {
    const { app, notes, setModules, enter } = useCourse();
    let ref: ComponentRef<NewsScreen>;

    beforeAll(() => enter());

    beforeEach(async () => {
        // Spies sit on shared services: without this, a mocked `isOnline` would still answer
        // `false` in the next test.
        vi.restoreAllMocks();
        const [module] = await setModules(1);
        ref = render(app, NewsScreen, { module, courseId: COURSE_ID });
    });

    afterEach(() => ref.destroy());

    // `count` is the total since the screen was made, as `answers` is never emptied: 2 after the
    // first call, 4 after the second. The refresh reads the module before its content, so its
    // answer is added last and has to be waited for. The loads come back in an array because an
    // async function would wait for a promise returned by itself.
    const load = async (screen: NewsScreen, count: number): Promise<Promise<boolean>[]> => {
        const loads = [screen.loadContent(), screen.loadContent(true)];
        await vi.waitFor(() => expect(screen.answers).toHaveLength(count));

        return loads;
    };

    test('shows what was read last, whichever answer is late', async () => {
        const screen = ref.instance;
        const loads = await load(screen, 2);

        screen.answers[0].resolve('old');
        await loads[0];
        // The older load has ended, but a newer one is running: its text is dropped and the screen
        // goes on waiting.
        expect(screen).toMatchObject({ text: '', showLoading: true });

        screen.answers[1].resolve('new');
        await loads[1];
        expect(screen).toMatchObject({ text: 'new', showLoading: false });

        const [third, fourth] = await load(screen, 4);
        // Now the order is reversed: the newer load ends first, and the late one must not
        // overwrite it.
        screen.answers[3].resolve('newest');
        await fourth;
        screen.answers[2].resolve('late');
        await third;
        expect(screen.text).toBe('newest');
    });

    test('offers the older copy without a connection when the app ended while it was downloaded again', async () => {
        const siteId = CoreSites.getCurrentSiteId();
        for (const status of [CoreConstants.OUTDATED, CoreConstants.DOWNLOADING]) {
            // Storing both in this order makes OUTDATED the status before DOWNLOADING, which is
            // what the screen falls back to offline.
            await CoreFilepool.storePackageStatus(siteId, status, notes.component, 1);
        }
        vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
        const screen = ref.instance;
        // `NewsScreen` has no `service`, so its `component` would be undefined and the screen
        // would show DOWNLOADING instead of looking up the older status.
        vi.spyOn(screen, 'component', 'get').mockReturnValue(notes.component);

        await screen.followStatus();
        expect(screen.statuses).toEqual([CoreConstants.OUTDATED]);
    });

    test('shows the older copy when the site stops answering while a newer one is read', async () => {
        const prefetch = CoreCourseModulePrefetchDelegate.instance;
        vi.spyOn(prefetch, 'getModuleStatus').mockResolvedValue(CoreConstants.OUTDATED);
        // This download never settles. The call can end because an OUTDATED copy exists:
        // `waitWhileThere` then stops waiting for the silent site, which counts as a failure.
        vi.spyOn(prefetch, 'downloadModule').mockReturnValue(new Promise(() => undefined));
        vi.spyOn(CoreCourse.instance, 'loadModuleContents').mockResolvedValue(undefined);
        vi.spyOn(CoreSites.getRequiredCurrentSite(), 'isSilent').mockReturnValue(true);

        expect(await ref.instance.download()).toMatchObject({ failed: true });
    });

    test('brings missing files when there is a connection again, and tells of them no more', async () => {
        const connections = new Subject<void>();
        vi.spyOn(CoreNetwork.instance, 'onConnectShouldBeStable').mockReturnValue(connections);
        const prefetch = CoreCourseModulePrefetchDelegate.instance;
        vi.spyOn(prefetch, 'getModuleStatus').mockResolvedValue(CoreConstants.NOT_DOWNLOADED);
        const download = vi.spyOn(prefetch, 'downloadModule').mockRejectedValue(new Error('No connection'));
        vi.spyOn(CoreCourse.instance, 'loadModuleContents').mockResolvedValue(undefined);
        const screen = ref.instance;

        screen['showDownload'](await screen['downloadResourceIfNeeded']());
        expect(screen['downloadWarning']).toContain('No connection');

        connections.next();
        // The second call is the retry, and it still fails.
        await vi.waitFor(() => expect(download).toHaveBeenCalledTimes(2));
        download.mockResolvedValue(undefined);
        // The failed retry has to subscribe again first: a `Subject` doesn't repeat a value for
        // those who come later, so an earlier `next` would be lost.
        await vi.waitFor(() => expect(connections.observed).toBe(true));
        connections.next();
        await vi.waitFor(() => expect(screen['downloadWarning']).toBe(''));
        expect(connections.observed).toBe(false);
    });

    test('is silent about an older load that fails', async () => {
        const screen = ref.instance;
        const loads = await load(screen, 2);

        screen.answers[1].resolve('new');
        screen.answers[0].reject(new Error('Too slow'));
        // This also checks that the older load's promise doesn't reject.
        await Promise.all(loads);

        expect(screen).toMatchObject({ text: 'new', loadFailed: false });
    });

    test.each(['works', 'fails'])('does nothing once it is closed, when the load then %s', async outcome => {
        const view = vi.spyOn(CoreCourse.instance, 'storeModuleViewed');
        const screen = ref.instance;
        const loading = screen.loadContent();

        ref.destroy();
        if (outcome === 'works') {
            // `answers[0]` is there without waiting, as a load without refresh reaches
            // `fetchContent` at once.
            screen.answers[0].resolve('late');
        } else {
            screen.answers[0].reject(new Error('Too slow'));
        }
        await loading;

        expect(screen.text).toBe('');
        expect(screen.loader.hasFailed).toBe(false);
        // Storing the view belongs to the first load that works, so a closed screen must not get
        // that far even when its answer arrives.
        expect(view).not.toHaveBeenCalled();
    });
});
