/*
 * Lists what participants handed in for one assignment, narrowed by status and group, and logs a
 * view after a read. ngOnInit takes the route's parameters, gets the matching source from a
 * tracker and wraps it in a list manager; the loader can read only after that, since it works on
 * this source. The group is held twice, in loader.choice and in source.groupId, and read and
 * changeGroup bring the two together again. Events about grades and syncs mark the loader as
 * outdated, and ngOnDestroy ends the subscriptions.
 */
import { Component, inject, type OnDestroy, type OnInit } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreListItemsManager } from '@core/classes/items-management/list-items-manager';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { CoreGroupSelectorComponent } from '@core/components/group-selector/group-selector';
import { CoreLoader } from '@core/classes/loader/loader';
import { ITEM_LIST_PARTS } from '@core/components/item-list/item-list';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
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

/**
 * Language keys of the title by filter. The page shows such a title until the source knows the
 * assignment's name, which then takes its place.
 */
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
        CoreFormatTextDirective,
        CoreGroupSelectorComponent,
        CoreUserAvatarComponent,
        ITEM_LIST_PARTS,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './submission-list.html',
    styleUrl: './submission-list.scss',
})
export class AddonModAssignSubmissionListPage implements OnDestroy, OnInit {
    title = '';
    submissions?: CoreListItemsManager<AssignListedSubmission, AddonModAssignSubmissionsSource>;

    protected readonly loader = new CoreLoader<{ groupId: number }>({
        choice: { groupId: 0 },
        read: async ({ groupId }) => {
            // Holds once ngOnInit has set submissions. A read before that would fail on the next
            // line.
            const source = this.source!;

            // loadAssignment isn't told the group, so the source must have it before the load
            // starts.
            source.groupId = groupId;
            await source.loadAssignment(true);

            // A load that rejects never gets here, so it changes neither the choice nor the log.
            // If group 5 was asked for and the source ended with 3, the choice becomes 3.
            return () => {
                // A group that is gone was replaced by another.
                this.loader.choice.groupId = source.groupId;
                this.logView();
            };
        },
        // Before the source exists there is nothing to invalidate, and this resolves at once.
        forget: async () => this.source?.invalidateCache(),
    });

    private listeners: ListenerHandle[] = [];
    private stopListening?: () => void;
    private readonly route = inject(ActivatedRoute);

    /**
     * Undefined until ngOnInit has made the list manager, and it stays so when a required
     * parameter is missing.
     */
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
            // The review page asks for its source with the same three values in the same order, so
            // both pages can share one list, with its group and its open submission.
            const source = CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(AddonModAssignSubmissionsSource, [
                courseId,
                cmId,
                status,
            ]);

            // Set before the first read, because read copies this group to the source. An address
            // without a group gives 0, which means all groups.
            this.loader.choice.groupId = CoreNavigator.getRouteNumberParam('groupId', { route }) ?? 0;
            this.submissions = new CoreListItemsManager<AssignListedSubmission, AddonModAssignSubmissionsSource>(
                source,
                route,
            );
            this.title = Translate.instant(TITLES[status ?? ''] ?? TITLES['']);
            // While the source has no assignment, an update leaves the title as it is.
            this.stopListening = source.addListener({
                onItemsUpdated: () => (this.title = source.assign?.name ?? this.title),
            });
            // Comes last, so that a missing parameter, which jumps to the catch block, leaves no
            // event listeners behind.
            this.listen();
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            void CoreNavigator.back();
        }
    }

    /**
     * Works after a failed ngOnInit too: the list of listeners is then still empty and
     * stopListening undefined.
     */
    ngOnDestroy(): void {
        this.listeners.forEach(listener => listener.off());
        this.stopListening?.();
    }

    protected async changeGroup(groupId: number): Promise<void> {
        await this.loader.choose({ groupId });
        // read has already put the requested group into the source. What counts is the choice that
        // the loader holds afterwards; if the two differed, a later load could use a group that
        // isn't the chosen one.
        this.source!.groupId = this.loader.choice.groupId;
    }

    private listen(): void {
        const siteId = CoreSites.getCurrentSiteId();
        // Serves both kinds of sync. It doesn't look at which assignment was synced, so a sync of
        // another one makes the list outdated too; one that carries the list's own context is
        // passed over.
        const followSync = ({ context }: AssignSyncEventData): void => {
            if (context !== SUBMISSION_LIST_CONTEXT) {
                void this.loader.setOutdated();
            }
        };

        this.listeners = [
            CoreEvents.on(
                AddonModAssignProvider.GRADED_EVENT,
                ({ assignmentId, userId }) => {
                    // Until the assignment is loaded, its id is undefined here and no event
                    // matches. Events under another user's id are passed over as well.
                    if (assignmentId === this.source?.assign?.id && userId === CoreSites.getCurrentSiteUserId()) {
                        void this.loader.setOutdated();
                    }
                },
                siteId,
            ),
            CoreEvents.on(AddonModAssignSyncProvider.AUTO_SYNCED, followSync, siteId),
            CoreEvents.on(AddonModAssignSyncProvider.MANUAL_SYNCED, followSync, siteId),
        ];
    }

    /**
     * Called from the function that read returns, thus after the load, when the source can name
     * the assignment.
     */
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
