import { Directive, EventEmitter, inject, Input, type OnDestroy, type OnInit, Output } from '@angular/core';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreConstants } from '@core/constants';
import { CoreCourses } from '@core/features/courses/services/courses';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreFilepool } from '@core/services/filepool';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreUrlUtils } from '@core/services/utils/url';
import { MISSING_MODULE_ERROR_CODES } from '@core/site-protocol/errors';
import { NgZone } from '@core/singletons/angular';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { CoreSubscriptions } from '@core/singletons/subscriptions';
import { CoreTime } from '@core/singletons/time';
import { Translate } from '@core/singletons/translate';
import { getErrorMessageFromError } from '@core/utils/error-texts';
import { ignoreErrors } from '@core/utils/promises';
import { debounce } from '@core/utils/timing';
import { waitWhileThere } from '@core/utils/wait-briefly';
import { CoreCourse } from '../services/course';
import { CoreCourseHelper } from '../services/course-helper';
import { explainMissingModule } from '../services/course-helper/closed';
import { CoreCourseModuleDelegate } from '../services/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '../services/module-prefetch-delegate';
import { CoreCourseSync, CoreCourseSyncProvider } from '../services/sync';
import type { CourseModuleRecord } from '../services/types';
import type { CoreCourseActivityServiceBase } from './activity-service';
import { COURSE_CONTENTS_PAGE } from './contents-page';

/** How long a change of completion may take to reach what is stored on the device. */
const UPDATE_MODULE_DELAY = 10_000;

export type { ShowContent };

export interface ResourceDownloadResult {
    failed: boolean;
    error?: unknown;
}

export interface ActivityAnalyticsOptions {
    /** False for what has no page of its own on the site. */
    sendUrl?: boolean;
    url?: string;
    name?: string;
    data?: Record<string, unknown>;
}

/** What people choose on the screen of an activity that has it. */
interface ActivityChoice {
    /** 0 stands for all participants. */
    groupId: number;

    /** The key of the order in which a list is shown. */
    order?: string;

    /** Whether the list has also what is mostly of no interest. */
    showAll?: boolean;
}

/** What the summary asks the screen to do when it closes. */
interface SummaryResult {
    action?: 'refresh' | 'sync';
}

/** Base of the screens of resources: loads, refreshes and logs the view. A screen names its `service`, and overrides `fetchContent`. */
@Directive()
export class CoreCourseModuleMainResourceComponent implements OnInit, OnDestroy {
    @Input() module!: CourseModuleRecord;
    @Input() courseId!: number;

    /** The activity has been read: the page shows its name. */
    @Output() readonly dataRetrieved = new EventEmitter<{ name?: string }>();

    hasOffline = false;
    description?: string;
    currentStatus?: string;
    downloadTimeReadable?: string;

    /** Whether the screen itself shows the description. Otherwise the summary does. */
    displayDescription = true;

    /** Whether completion is shown inside of activities. */
    showCompletion = false;

    componentId?: number;

    readonly loader = new CoreLoader<ActivityChoice>({
        choice: { groupId: 0 },
        read: (_choice, { isRefresh }) => this.readContent(isRefresh),
        logView: () => this.finishSuccessfulFetch(),
    });
    protected readonly courseContentsPage = inject(COURSE_CONTENTS_PAGE, { optional: true });
    protected fetchContentDefaultError = 'core.course.errorgetmodule';
    protected isCurrentView = false;
    protected isDestroyed = false;

    /** False where another page tells the site that the activity was seen. */
    protected logsView = true;

    /** False when the view alone doesn't complete the activity. */
    protected checkCompletionAfterLog = true;
    protected siteId = '';

    /** Tells that files are missing. */
    protected downloadWarning = '';

    /** That of the activity's type. */
    protected readonly service?: CoreCourseActivityServiceBase;
    protected readonly finishSuccessfulFetch = CoreTime.once(() => this.performFinishSuccessfulFetch());
    protected readonly debouncedUpdateModule = debounce(() => {
        if (!this.isDestroyed) {
            void ignoreErrors(this.storeNewCompletion());
        }
    }, UPDATE_MODULE_DELAY);

    private newestModule = 0;
    private statusObserver?: ListenerHandle;
    private stopWaitingForConnection?: () => void;
    private readonly completionObservers: ListenerHandle[] = [];

    /** Under this name the activity's files and work without a connection are kept. */
    get component(): string | undefined {
        return this.service?.component;
    }

    /** Name of the type, such as "page". */
    get pluginName(): string | undefined {
        return this.service?.modName;
    }

    get showLoading(): boolean {
        return this.loader.isWaiting;
    }

    set showLoading(isWaiting: boolean) {
        this.loader.isWaiting = isWaiting;
    }

    /** There is nothing to show: not even what an earlier visit read. */
    get loadFailed(): boolean {
        return this.loader.hasFailed && !this.loader.isLoaded;
    }

    async ngOnInit(): Promise<void> {
        this.prepare();
        await this.loadContent(false, true);
    }

    /** Runs before the activity is read: for what the address tells, and for listeners. */
    protected prepare(): void {
        const site = CoreSites.getRequiredCurrentSite();

        this.siteId = site.getId();
        this.description = this.module.description;
        this.componentId = this.module.id;
        this.courseId ||= this.module.course ?? 0;
        this.showCompletion = site.isVersionGreaterEqualThan('3.11');

        if (this.showCompletion) {
            void ignoreErrors(CoreCourseHelper.loadModuleOfflineCompletion(this.courseId, this.module));
            this.completionObservers.push(
                CoreEvents.on(CoreEvents.COMPLETION_MODULE_VIEWED, async ({ cmId }) => {
                    if (cmId === this.module.id) {
                        await ignoreErrors(CoreCourse.invalidateModule(this.module.id));
                        void ignoreErrors(this.storeNewCompletion());
                    }
                }),
                CoreEvents.on(CoreEvents.MANUAL_COMPLETION_CHANGED, ({ completion }) => {
                    if (completion.cmid === this.module.id) {
                        this.debouncedUpdateModule();
                    }
                }),
                // A tick that was made here may have waited.
                CoreEvents.on(
                    CoreCourseSyncProvider.AUTO_SYNCED,
                    ({ courseId }) => {
                        if (courseId === this.courseId) {
                            void ignoreErrors(this.fetchModule());
                            void ignoreErrors(CoreCourseSync.tellWarnings(courseId));
                        }
                    },
                    this.siteId,
                ),
            );
        }
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        this.statusObserver?.off();
        this.stopWaitingForConnection?.();
        this.completionObservers.forEach(observer => observer.off());
    }

    // The page tells when it is shown.

    ionViewWillEnter(): void {
        // For screens that need it.
    }

    ionViewDidEnter(): void {
        this.isCurrentView = true;
        this.loader.setSeen(true);
    }

    ionViewWillLeave(): void {
        // As above.
    }

    ionViewDidLeave(): void {
        this.isCurrentView = false;
        this.loader.setSeen(false);
    }

    /** Runs before the page is left. Resolves with whether it may be. */
    async canLeave(): Promise<boolean> {
        return true;
    }

    /** Opens a page of the activity below its first one. */
    protected async openPage(path: string, params?: object): Promise<void> {
        await CoreNavigator.navigateToSitePath(
            `mod_${this.pluginName}/${this.courseId}/${this.module.id}/${path}`,
            params && { params: { ...params } },
        );
    }

    // Loading.

    /** The user has pulled to refresh. */
    async doRefresh(refresher?: HTMLIonRefresherElement | null, showErrors = false): Promise<void> {
        if (!this.module) {
            return;
        }

        if (
            this.courseContentsPage &&
            !CoreCourseModuleDelegate.displayRefresherInSingleActivity(this.module.modname)
        ) {
            await ignoreErrors(this.courseContentsPage.doRefresh());
        }

        await this.loader.expectNews(() => this.refreshContent(true, showErrors));
        await refresher?.complete();
    }

    /** Reads the activity again from the site. Resolves as `loadContent`. */
    async refreshContent(sync = false, showErrors = false): Promise<boolean> {
        if (!this.module) {
            return false;
        }

        await this.invalidateStoredContent();

        return this.loadContent(true, sync, showErrors);
    }

    /** Resolves with whether it is on the screen now. */
    async loadContent(refresh = false, sync = false, showErrors = false): Promise<boolean> {
        if (!this.module) {
            return false;
        }

        this.loader.errorText = this.fetchContentDefaultError;

        return this.loader.run(() => this.readContent(refresh, sync, showErrors), { isRefresh: refresh });
    }

    /**
     * Reads what the screen shows, and resolves with what puts it there and emits `dataRetrieved`. That isn't called when a
     * newer load has begun meanwhile, or the screen was closed.
     */
    protected async fetchContent(_refresh?: boolean, _sync?: boolean, _showErrors?: boolean): Promise<ShowContent> {
        return () => undefined;
    }

    /** Forgets the stored answers that `fetchContent` reads. */
    protected async invalidateContent(): Promise<void> {
        await this.service?.invalidateContent(this.module.id, this.courseId);
    }

    /** Tells the site that the user has seen the activity. Runs once. */
    protected async logActivity(): Promise<void> {
        if (this.service) {
            await ignoreErrors(this.service.logView(this.module.instance ?? 0));
            this.analyticsLogEvent(this.service.viewFunction);
        }
    }

    /** Whether the site doesn't know the activity, perhaps because what is stored here is old. */
    protected isNotFoundError(error: unknown): boolean {
        const { errorcode, message } = (error ?? {}) as { errorcode?: string; message?: string };

        return (
            (!!errorcode && MISSING_MODULE_ERROR_CODES.includes(errorcode)) ||
            message === Translate.instant('core.course.modulenotfound')
        );
    }

    /** Reads the activity and what belongs to it. */
    protected async readModuleAndContent(refresh: boolean, _sync: boolean, _showErrors: boolean): Promise<ShowContent> {
        if (refresh) {
            // It tells the type of the files and their names.
            await ignoreErrors(this.fetchModule());
        }

        return this.fetchContent(refresh);
    }

    protected async invalidateStoredContent(): Promise<void> {
        // Whether the copy on the device is still the newest is asked anew, too.
        CoreCourseModulePrefetchDelegate.invalidateModuleStatusCache(this.module);
        await Promise.allSettled([
            CoreCourseModulePrefetchDelegate.invalidateCourseUpdates(this.courseId),
            this.invalidateContent(),
            this.showCompletion ? CoreCourse.invalidateModule(this.module.id) : undefined,
        ]);
    }

    protected async fetchModule(): Promise<void> {
        const reading = ++this.newestModule;
        const module = await CoreCourse.getModule(this.module.id, this.courseId);

        await CoreCourseHelper.loadModuleOfflineCompletion(this.courseId, module);
        if (reading !== this.newestModule) {
            return;
        }

        const previous = this.module.completiondata;
        this.module = module;

        const completion = module.completiondata;
        if (previous && completion && previous.state !== completion.state) {
            await ignoreErrors(CoreCourse.invalidateSections(this.courseId));
            CoreEvents.trigger(CoreEvents.COMPLETION_MODULE_VIEWED, { courseId: this.courseId, cmId: completion.cmid });
        }
    }

    private async readContent(refresh = false, sync = false, showErrors = false): Promise<ShowContent> {
        try {
            return await this.readModuleAndContent(refresh, sync, showErrors);
        } catch (error) {
            if (!this.isNotFoundError(error)) {
                throw error;
            }
            if (refresh || CoreSites.getCurrentSite()?.isOfflineDisabled()) {
                throw await explainMissingModule(error, this.module);
            }
            await this.invalidateStoredContent();

            return this.readContent(true, sync);
        }
    }

    /** Without it the old state would come back with the next visit without a connection. */
    private async storeNewCompletion(): Promise<void> {
        await this.fetchModule();
        await Promise.all([CoreCourse.getSections(this.courseId, false, true), CoreCourses.getUserCourses()]);
    }

    // Once, after the first load that works.

    protected async performFinishSuccessfulFetch(): Promise<void> {
        void ignoreErrors(this.storeModuleViewed());
        if (!this.logsView) {
            return;
        }

        try {
            await this.logActivity();
        } catch {
            return;
        }

        if (this.checkCompletionAfterLog) {
            this.checkCompletion();
        }
    }

    protected async storeModuleViewed(): Promise<void> {
        await CoreCourse.storeModuleViewed(this.courseId, this.module.id, { sectionId: this.module.section });
    }

    /** What the user has done may have completed the activity. */
    protected checkCompletion(): void {
        CoreCourse.checkModuleCompletion(this.courseId, this.module.completiondata);
    }

    protected analyticsLogEvent(wsName: string, options: ActivityAnalyticsOptions = {}): void {
        const { sendUrl = true, url, name, data } = options;
        const page =
            url ??
            (this.pluginName &&
                CoreUrlUtils.addParamsToUrl(`/mod/${this.pluginName}/view.php?id=${this.module.id}`, data));

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: wsName,
            name: name || this.module.name,
            data: { id: this.module.instance, category: this.pluginName, ...data },
            url: sendUrl ? page : undefined,
        });
    }

    // Downloads.

    /** Follows whether the activity is on the device. */
    protected async setStatusListener(refresh = false): Promise<void> {
        if (this.isDestroyed || (this.statusObserver && !refresh)) {
            return;
        }

        this.statusObserver ??= CoreEvents.on(
            CoreEvents.PACKAGE_STATUS_CHANGED,
            ({ component, componentId, status }) => {
                if (component === this.component && componentId === this.module.id) {
                    const previous = this.currentStatus;

                    this.currentStatus = status;
                    void this.getPackageLastDownloaded();
                    this.showStatus(status, previous);
                }
            },
            this.siteId,
        );

        if (refresh) {
            await ignoreErrors(CoreCourseModulePrefetchDelegate.invalidateCourseUpdates(this.courseId));
        }

        const status = await CoreCourseModulePrefetchDelegate.getModuleStatus(
            this.module,
            this.courseId,
            undefined,
            refresh,
        );
        const isCut = status === CoreConstants.DOWNLOADING && !CoreNetwork.isOnline();

        // Without a connection, a download that the end of the app cut short doesn't go on: the older copy serves.
        this.currentStatus =
            isCut && this.component
                ? await CoreFilepool.getPackagePreviousStatus(this.siteId, this.component, this.module.id)
                : status;
        void this.getPackageLastDownloaded();
        this.showStatus(this.currentStatus);
    }

    protected showStatus(_status: string, _previousStatus?: string): void {
        // For screens that show it.
    }

    protected async getPackageLastDownloaded(): Promise<void> {
        const { downloadTimeReadable } = await CoreCourseHelper.getModulePackageLastDownloaded(
            this.module,
            this.component,
        );

        this.downloadTimeReadable = CoreTextUtils.ucFirst(downloadTimeReadable);
    }

    /** Downloads what the screen shows, as far as it can. A failure is in the result. */
    protected async downloadResourceIfNeeded(refresh = false): Promise<ResourceDownloadResult> {
        const result: ResourceDownloadResult = { failed: false };
        const { module } = this;

        await this.setStatusListener(refresh);
        if (this.isDestroyed) {
            throw new CoreCanceledError();
        }
        if (this.currentStatus !== CoreConstants.DOWNLOADED) {
            try {
                const download = CoreCourseModulePrefetchDelegate.downloadModule(module, this.courseId);
                const hasCopy = this.currentStatus === CoreConstants.OUTDATED;
                await (hasCopy ? waitWhileThere(download, CoreSites.getCurrentSite()) : download);
            } catch (error) {
                // The main file may be there all the same.
                Object.assign(result, { failed: true, error });
            }
        }

        await CoreCourse.loadModuleContents(module);

        return result;
    }

    /** Tells of files that are missing, until a new connection brings them. */
    protected showDownload({ failed, error }: ResourceDownloadResult): void {
        this.downloadWarning = failed ? this.getErrorDownloadingSomeFilesMessage(error, true) : '';
        this.stopWaitingForConnection?.();
        this.stopWaitingForConnection = failed
            ? CoreSubscriptions.once(CoreNetwork.onConnectShouldBeStable(), () =>
                  NgZone.run(() =>
                      ignoreErrors(this.downloadResourceIfNeeded().then(result => this.showDownload(result))),
                  ),
              )
            : undefined;
    }

    /** Tells that a part of the files is missing. */
    protected getErrorDownloadingSomeFilesMessage(error: unknown, multiLine = false): string {
        const text = Translate.instant('core.errordownloadingsomefiles');

        if (multiLine) {
            return CoreTextUtils.buildSeveralParagraphsMessage([text, error]);
        }

        return [text, getErrorMessageFromError(error)].filter(Boolean).join(' ');
    }

    // The summary.

    async openModuleSummary(): Promise<void> {
        const { CoreCourseModuleSummaryComponent } = await import('../components/module-summary/module-summary');
        const result = await CoreDomUtils.openSideModal<SummaryResult>({
            component: CoreCourseModuleSummaryComponent,
            componentProps: {
                moduleId: this.module.id,
                module: this.module,
                description: this.description,
                component: this.component,
                courseId: this.courseId,
                hasOffline: this.hasOffline,
                displayOptions: { displayDescription: !this.displayDescription },
            },
        });

        if (result?.action && !this.showLoading) {
            this.showLoading = true;
            try {
                await this.doRefresh(undefined, result.action === 'sync');
            } finally {
                this.showLoading = false;
            }
        }
    }
}
