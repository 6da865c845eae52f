import { Directive, inject, type OnDestroy, type OnInit } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import type { ShowContent } from '@core/classes/loader/loader';
import type { SyncResult } from '@core/classes/outbox/outbox';
import { CoreConstants } from '@core/constants';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import { waitBriefly } from '@core/utils/wait-briefly';
import { CoreCourse } from '../services/course';
import { CoreCourseModulePrefetchDelegate } from '../services/module-prefetch-delegate';
import type { CoreCourseActivitySyncBaseProvider } from './activity-sync';
import { CoreCourseModuleMainResourceComponent } from './main-resource-component';

/** What the user does on a screen, as the service knows it that sends it. */
export interface WorkOfScreen<Result extends SyncResult = SyncResult> {
    service: CoreCourseActivitySyncBaseProvider<Result>;
    syncId: string | number;
}

/**
 * Base of the screens of activities in which the user does something, also without a connection. A screen overrides what
 * `CoreCourseModuleMainResourceComponent` asks for, and names its `sender`: then the base sends what waits before `fetchContent`,
 * and tells of what was refused. What the user does goes through `submit`.
 */
@Directive()
export class CoreCourseModuleMainActivityComponent<Result extends SyncResult = SyncResult>
    extends CoreCourseModuleMainResourceComponent
    implements OnInit, OnDestroy
{
    /** The type's name in the user's language. */
    moduleName = '';

    /** Sends what the user does here. */
    protected readonly sender?: CoreCourseActivitySyncBaseProvider<Result>;

    /** For the notice about what the site has refused. */
    protected work?: WorkOfScreen<Result>;

    /** Scrolls what is shown. */
    protected content = inject(IonContent, { optional: true });

    /** False where a load would interrupt the user, such as while something plays. */
    protected readonly canReload: boolean = true;

    private syncObserver?: ListenerHandle;

    /** Work that the screen itself has on its way. It reads everything again when that is done. */
    private ongoingWork = 0;

    /** How often the activity's work has reached the site. */
    private arrivals = 0;

    /** How often it had when that was read which is shown. */
    private shownArrivals = 0;

    protected override prepare(): void {
        super.prepare();

        if (this.canReload) {
            this.loader.followLateResponses();
        }
        this.hasOffline = false;
        this.moduleName = CoreCourse.translateModuleName(this.pluginName || this.moduleName);

        this.work = this.getWork();
        if (this.work?.service.syncedEvent) {
            this.syncObserver = CoreEvents.on(
                this.work.service.syncedEvent,
                (data: unknown) => void this.autoSyncEventReceived(data),
                this.siteId,
            );
        }
    }

    override ngOnDestroy(): void {
        super.ngOnDestroy();
        this.syncObserver?.off();
    }

    override async loadContent(refresh = false, sync = false, showErrors = false): Promise<boolean> {
        const isShown = await super.loadContent(refresh, sync, showErrors);

        // A newer load may have ended while this one was still sending what waited.
        return !isShown && sync && !this.isDestroyed && this.shownArrivals !== this.arrivals
            ? this.refreshContent(false)
            : isShown;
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

    /** What the user does here. */
    protected getWork(): WorkOfScreen<Result> | undefined {
        return this.sender?.getOwnWork(this.module);
    }

    /**
     * Hands over what the user has done, says where it is, and shows the activity as it is afterwards.
     *
     * @param deliver Stores it, tries to send it, and tells whether the site has it.
     * @param defaultError Language key, for a refusal without a reason.
     * @returns Whether the site has it. Nothing when it was refused, of which the user has been told.
     */
    protected async submit(deliver: () => Promise<boolean>, defaultError: string): Promise<boolean | undefined> {
        let isOnSite: boolean;

        this.ongoingWork++;
        // Nothing comes before the storing: the app may be closed at any moment.
        const delivery = deliver();
        const modal = CoreDomUtils.showModalLoading('core.sending', true);
        try {
            isOnSite = await delivery;
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, defaultError, true);
            void this.refreshContent(false);

            return undefined;
        } finally {
            this.ongoingWork--;
            await (await modal).dismiss();
        }

        void CoreDomUtils.showSaved(isOnSite);
        void this.content?.scrollToTop();
        if (isOnSite) {
            CoreEvents.trigger(CoreEvents.ACTIVITY_DATA_SENT, { module: this.module.modname });
        }
        if (!isOnSite || !(await this.downloadAgain())) {
            await this.refreshContent(false);
        }

        return isOnSite;
    }

    /**
     * Sends the activity's work. Unless the user has asked for it, the screen doesn't wait for long: it shows what is on the
     * device, and loads again when an event tells that the site has the work.
     *
     * @returns Whether the site has something new.
     */
    private async syncActivity(showErrors: boolean): Promise<boolean> {
        this.ongoingWork++;
        try {
            const sync = this.sync();
            const result = await (showErrors ? sync : waitBriefly(sync, CoreSites.getCurrentSite()));

            return !!result && (await this.hasSyncSucceed(result));
        } catch (error) {
            if (showErrors) {
                void CoreDomUtils.showErrorModalDefault(error, 'core.errorsync', true);
            }

            return false;
        } finally {
            this.ongoingWork--;
        }
    }

    protected async sync(): Promise<Result> {
        const { service, syncId } = this.getWork()!;

        return service.syncItem(syncId, this.siteId);
    }

    protected hasSyncSucceed(result: Result): boolean | Promise<boolean> {
        return result.updated;
    }

    protected async autoSyncEventReceived(syncEventData: unknown): Promise<void> {
        if (this.isRefreshSyncNeeded(syncEventData)) {
            this.arrivals++;
            if (!this.ongoingWork) {
                await this.refreshContent(false);
            }
        }
    }

    /** Whether the work that was sent belongs to this screen. */
    protected isRefreshSyncNeeded(syncEventData: unknown): boolean {
        const work = this.getWork();

        return !!work && (syncEventData as { syncId?: string | number }).syncId === work.syncId;
    }

    /** Whether the activity is on the device. */
    protected async isPrefetched(): Promise<boolean> {
        const status =
            this.currentStatus ?? (await CoreCourseModulePrefetchDelegate.getModuleStatus(this.module, this.courseId));

        return status !== CoreConstants.NOT_DOWNLOADABLE && status !== CoreConstants.NOT_DOWNLOADED;
    }

    protected override async readModuleAndContent(
        refresh: boolean,
        sync: boolean,
        showErrors: boolean,
    ): Promise<ShowContent> {
        if (refresh && this.showCompletion) {
            await ignoreErrors(this.fetchModule());
        }

        const work = this.getWork();
        if (!work) {
            return this.fetchContent(refresh, sync, showErrors);
        }

        if (sync && (await this.syncActivity(showErrors))) {
            await this.fetchNewCompletion();
        }
        void ignoreErrors(work.service.tellWarnings(work.syncId, this.siteId));

        const { arrivals } = this;
        const [hasOffline, show] = await Promise.all([
            work.service.hasWork(work.syncId, this.siteId),
            this.fetchContent(refresh, sync, showErrors),
        ]);

        return () => {
            this.hasOffline = hasOffline;
            this.shownArrivals = arrivals;
            show?.();
            if (arrivals !== this.arrivals) {
                // Half of this was read before the work reached the site.
                void this.refreshContent(false);
            }
        };
    }

    /** The user's own work has changed the activity on the site: the copy on the device follows. */
    private async downloadAgain(): Promise<boolean> {
        const work = this.getWork();
        const handler = CoreCourseModulePrefetchDelegate.getPrefetchHandlerFor(this.module.modname);

        if (!work || !handler || !(await this.isPrefetched())) {
            return false;
        }

        try {
            if (!(await work.service.prefetchAfterUpdate(handler, this.module, this.courseId))) {
                return false;
            }
            await this.fetchNewCompletion();
            void this.showLoadingAndFetch(false, false);

            return true;
        } catch {
            return false;
        }
    }

    /** What was done may complete the activity. */
    private async fetchNewCompletion(): Promise<void> {
        if (this.showCompletion) {
            await CoreCourse.invalidateModule(this.module.id);
            await ignoreErrors(this.fetchModule());
        }
    }

    private showLoadingAtTop(): void {
        this.showLoading = true;
        void this.content?.scrollToTop();
    }
}
