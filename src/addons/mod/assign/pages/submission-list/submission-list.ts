import { type AfterViewInit, Component, inject, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreListItemsManager } from '@core/classes/items-management/list-items-manager';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreGroupSelectorComponent } from '@core/components/group-selector/group-selector';
import { CoreLoadErrorComponent } from '@core/components/load-error/load-error';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreSplitViewComponent } from '@core/components/split-view/split-view';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import {
    AddonModAssignListFilterName,
    AddonModAssignSubmissionsSource,
    type AssignListedSubmission,
    SUBMISSION_LIST_CONTEXT,
} from '../../classes/submissions-source';
import { AddonModAssignProvider } from '../../services/assign';
import { AddonModAssignSyncProvider } from '../../services/assign-sync';
import type { AssignSyncEventData } from '../../services/types';
import { AddonModAssignStatusComponent } from '../../components/status/status';

const TITLES: Record<string, string> = {
    [AddonModAssignListFilterName.ALL]: 'addon.mod_assign.numberofparticipants',
    [AddonModAssignListFilterName.NEED_GRADING]: 'addon.mod_assign.numberofsubmissionsneedgrading',
    [AddonModAssignListFilterName.DRAFT]: 'addon.mod_assign.submissionstatus_draft',
    [AddonModAssignListFilterName.SUBMITTED]: 'addon.mod_assign.submissionstatus_submitted',
};

/** What the participants of an assignment have handed in; on tablets with one submission beside the list. */
@Component({
    selector: 'page-addon-mod-assign-submission-list',
    imports: [
        AddonModAssignStatusComponent,
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreGroupSelectorComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreSplitViewComponent,
        CoreUserAvatarComponent,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './submission-list.html',
    styleUrl: './submission-list.scss',
})
export class AddonModAssignSubmissionListPage implements AfterViewInit, OnDestroy, OnInit {
    @ViewChild(CoreSplitViewComponent) protected splitView!: CoreSplitViewComponent;

    title = '';
    submissions?: CoreListItemsManager<AssignListedSubmission, AddonModAssignSubmissionsSource>;

    protected isLoaded = false;
    protected hasFailed = false;
    private isDestroyed = false;
    private listeners: ListenerHandle[] = [];
    private stopListening?: () => void;
    private readonly route = inject(ActivatedRoute);

    protected get source(): AddonModAssignSubmissionsSource | undefined {
        return this.submissions?.getSource();
    }

    ngOnInit(): void {
        const { route } = this;

        try {
            const cmId = CoreNavigator.getRequiredRouteNumberParam('cmId', { route });
            const courseId = CoreNavigator.getRequiredRouteNumberParam('courseId', { route });
            // On tablets the address may be that of a submission.
            const status =
                CoreNavigator.getRouteParam('status', { route }) ??
                CoreNavigator.getRouteParam('selectedStatus', { route });
            const source = CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(AddonModAssignSubmissionsSource, [
                courseId,
                cmId,
                status,
            ]);

            source.groupId = CoreNavigator.getRouteNumberParam('groupId', { route }) ?? 0;
            this.submissions = new CoreListItemsManager<AssignListedSubmission, AddonModAssignSubmissionsSource>(
                source,
                route,
            );
            this.title = Translate.instant(TITLES[status ?? ''] ?? TITLES['']);
            this.stopListening = source.addListener({
                onItemsUpdated: () => (this.title = source.assign?.name ?? this.title),
            });
            this.listen();
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            void CoreNavigator.back();
        }
    }

    async ngAfterViewInit(): Promise<void> {
        if (!this.submissions) {
            return;
        }

        await this.fetchAssignment(true);
        if (!this.isDestroyed) {
            await this.submissions.start(this.splitView);
        }
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        this.listeners.forEach(listener => listener.off());
        this.stopListening?.();
        this.submissions?.destroy();
    }

    protected async refreshList(refresher?: HTMLIonRefresherElement): Promise<void> {
        await this.refreshAllData(true);
        await refresher?.complete();
    }

    protected async changeGroup(groupId: number): Promise<void> {
        this.source!.groupId = groupId;
        await this.reloadSubmissions();
    }

    /** After another group was chosen. */
    protected async reloadSubmissions(): Promise<void> {
        this.isLoaded = false;
        try {
            await this.submissions?.reload();
            this.hasFailed = false;
        } catch (error) {
            this.showError(error);
        } finally {
            this.isLoaded = true;
        }
    }

    protected async tryAgain(): Promise<void> {
        this.isLoaded = false;
        await this.refreshAllData(true);
    }

    private listen(): void {
        const siteId = CoreSites.getCurrentSiteId();
        const followSync = ({ context }: AssignSyncEventData): void => {
            if (this.isLoaded && context !== SUBMISSION_LIST_CONTEXT) {
                void this.refreshAllData(false);
            }
        };

        this.listeners = [
            CoreEvents.on(
                AddonModAssignProvider.GRADED_EVENT,
                ({ assignmentId, userId }) => {
                    if (
                        this.isLoaded &&
                        assignmentId === this.source?.assign?.id &&
                        userId === CoreSites.getCurrentSiteUserId()
                    ) {
                        void this.refreshAllData(true);
                    }
                },
                siteId,
            ),
            CoreEvents.on(AddonModAssignSyncProvider.AUTO_SYNCED, followSync, siteId),
            CoreEvents.on(AddonModAssignSyncProvider.MANUAL_SYNCED, followSync, siteId),
        ];
    }

    private async refreshAllData(sync: boolean): Promise<void> {
        await ignoreErrors(this.source?.invalidateCache());
        await this.fetchAssignment(sync);
    }

    private async fetchAssignment(sync: boolean): Promise<void> {
        const { source } = this;

        try {
            await source?.loadAssignment(sync);
            this.hasFailed = false;
            this.logView();
        } catch (error) {
            this.showError(error);
        } finally {
            this.isLoaded = true;
        }
    }

    private showError(error: unknown): void {
        if (!this.isDestroyed) {
            this.hasFailed = true;
            void CoreDomUtils.showErrorModalDefault(error, 'Error getting assigment data.');
        }
    }

    private logView(): void {
        const { assign } = this.source!;

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM_LIST,
            ws: 'mod_assign_get_submissions',
            name: Translate.instant('addon.mod_assign.subpagetitle', {
                contextname: assign?.name,
                subpage: Translate.instant('addon.mod_assign.grading'),
            }),
            data: { assignid: assign?.id, category: 'assign' },
            url: `/mod/assign/view.php?id=${assign?.cmid}&action=grading`,
        });
    }
}
