import { Directive, inject, type OnDestroy, type OnInit } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { CoreConstants } from '@core/constants';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import { waitBriefly } from '@core/utils/wait-briefly';
import { CoreCourse } from '../services/course';
import { CoreCourseModulePrefetchDelegate } from '../services/module-prefetch-delegate';
import { CoreCourseModuleMainResourceComponent } from './main-resource-component';

/** What the synchronisation of an activity tells. */
export interface ActivitySyncResult {
    warnings: string[];

    /** Whether the site has something new. */
    updated: boolean;
}

/**
 * Base of the screens of activities in which the user does something, also without a connection. A screen overrides what
 * `CoreCourseModuleMainResourceComponent` asks for, and `sync`; its `fetchContent` calls `syncActivity` when it is to.
 */
@Directive()
export class CoreCourseModuleMainActivityComponent<Result extends ActivitySyncResult = ActivitySyncResult>
    extends CoreCourseModuleMainResourceComponent
    implements OnInit, OnDestroy
{
    /** The type's name in the user's language. */
    moduleName = '';

    protected readonly content = inject(IonContent, { optional: true });

    /** Raised when the activity's work was sent in the background. */
    protected syncEventName?: string;
    private syncObserver?: ListenerHandle;

    constructor(loggerName = 'CoreCourseModuleMainActivityComponent') {
        super(loggerName);
    }

    override async ngOnInit(): Promise<void> {
        await super.ngOnInit();

        this.hasOffline = false;
        this.moduleName = CoreCourse.translateModuleName(this.pluginName || this.moduleName);
        if (this.syncEventName) {
            this.syncObserver = CoreEvents.on(
                this.syncEventName,
                (data: unknown) => void this.autoSyncEventReceived(data),
                this.siteId,
            );
        }
    }

    override ngOnDestroy(): void {
        super.ngOnDestroy();
        this.syncObserver?.off();
    }

    override async refreshContent(sync = false, showErrors = false): Promise<void> {
        if (this.module) {
            await this.invalidateStoredContent();
            await this.loadContent(true, sync, showErrors);
        }
    }

    override async loadContent(refresh = false, sync = false, showErrors = false): Promise<void> {
        if (!this.module) {
            return;
        }
        if (refresh && this.showCompletion) {
            await ignoreErrors(this.fetchModule());
        }

        await this.load(
            refresh,
            () => this.fetchContent(refresh, sync, showErrors),
            () => this.refreshContent(sync),
        );
    }

    /** Reads the stored data again, with a spinner. */
    protected async showLoadingAndFetch(sync = false, showErrors = false): Promise<void> {
        this.showLoadingAtTop();
        await this.loadContent(false, sync, showErrors);
    }

    /** Reads the activity again from the site, with a spinner: the user has changed it. */
    protected async showLoadingAndRefresh(sync = false, showErrors = false): Promise<void> {
        this.showLoadingAtTop();
        await this.refreshContent(sync, showErrors);
    }

    /**
     * Sends the activity's work. Unless the user has asked for it, the screen doesn't wait for long: it shows what is on the
     * device, and loads again when the site has the work.
     *
     * @returns Whether the site has something new.
     */
    protected async syncActivity(showErrors = false): Promise<boolean> {
        try {
            const sync = this.sync();
            const result = showErrors ? await sync : await waitBriefly(sync, late => void this.syncedLate(late));

            return !!result && (await this.showSyncResult(result));
        } catch (error) {
            if (showErrors) {
                void CoreDomUtils.showErrorModalDefault(error, 'core.errorsync', true);
            }

            return false;
        }
    }

    protected async sync(): Promise<Result> {
        return { warnings: [], updated: false } as unknown as Result;
    }

    protected hasSyncSucceed(result: Result): boolean | Promise<boolean> {
        return result.updated;
    }

    protected async autoSyncEventReceived(syncEventData: unknown): Promise<void> {
        if (this.isRefreshSyncNeeded(syncEventData)) {
            await this.showLoadingAndRefresh();
        }
    }

    /** Whether the work that was sent belongs to this screen. */
    protected isRefreshSyncNeeded(_syncEventData: unknown): boolean {
        return false;
    }

    /** Whether the activity is on the device. */
    protected async isPrefetched(): Promise<boolean> {
        const status =
            this.currentStatus ?? (await CoreCourseModulePrefetchDelegate.getModuleStatus(this.module, this.courseId));

        return status !== CoreConstants.NOT_DOWNLOADABLE && status !== CoreConstants.NOT_DOWNLOADED;
    }

    private async syncedLate(result: Result): Promise<void> {
        if (!this.isDestroyed && (await this.showSyncResult(result))) {
            await this.showLoadingAndRefresh();
        }
    }

    private async showSyncResult(result: Result): Promise<boolean> {
        if (result.warnings.length) {
            void CoreDomUtils.showAlert(undefined, result.warnings[0]);
        }

        return this.hasSyncSucceed(result);
    }

    private showLoadingAtTop(): void {
        this.showLoading = true;
        void this.content?.scrollToTop();
    }
}
