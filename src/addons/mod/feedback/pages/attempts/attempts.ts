/*
 * Lists the responses to a feedback, for one group at a time, and reports the view to analytics.
 * The chosen group lives in two places: `loader.choice` drives what is loaded, and
 * `source.selectedGroup` is what the list is read with. `read` copies it from the first to the
 * second, and back again when the data is there. Route changes and the group selector both go
 * through the loader.
 */
import { Component, inject, type OnInit } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreListItemsManager } from '@core/classes/items-management/list-items-manager';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { CoreLoader } from '@core/classes/loader/loader';
import { CoreGroupSelectorComponent } from '@core/components/group-selector/group-selector';
import { ITEM_LIST_PARTS } from '@core/components/item-list/item-list';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { AddonModFeedbackAttemptsSource } from '../../classes/attempts-source';
import type { FeedbackAttempt } from '../../services/types';

/** All responses to a form; on tablets with one of them beside the list. */
@Component({
    selector: 'page-addon-mod-feedback-attempts',
    imports: [
        CoreFormatDatePipe,
        CoreGroupSelectorComponent,
        CoreUserAvatarComponent,
        ITEM_LIST_PARTS,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './attempts.html',
})
export class AddonModFeedbackAttemptsPage implements OnInit {
    /**
     * Must be the first field: the list below needs it while it is being set up.
     */
    private readonly route = inject(ActivatedRoute);

    /**
     * The source is looked up by course and module, not by group, so a change of group works on
     * the same source.
     */
    readonly attempts = new CoreListItemsManager<FeedbackAttempt, AddonModFeedbackAttemptsSource>(
        CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(AddonModFeedbackAttemptsSource, [
            CoreNavigator.getRequiredRouteNumberParam('courseId', { route: this.route }),
            CoreNavigator.getRequiredRouteNumberParam('cmId', { route: this.route }),
        ]),
        this.route,
    );

    protected readonly source = this.attempts.getSource();
    protected readonly loader = new CoreLoader({
        choice: { group: 0 },
        list: this.attempts,
        // The group has to be in the source before `reload`, which would otherwise fetch the list
        // of the earlier one. The feedback is loaded ahead of its responses.
        read: async ({ group }) => {
            const { source } = this;

            source.selectedGroup = group;
            await source.loadFeedback();
            await source.reload();

            return () => {
                // A group that is gone was replaced by another.
                this.loader.choice.group = source.selectedGroup;
            };
        },
        forget: () => this.source.invalidateCache(),
        errorText: 'core.course.errorgetmodule',
        logView: () => this.logView(),
    });

    ngOnInit(): void {
        // A route without `group` gives 0, the same as the starting choice. `??` replaces just a
        // missing value.
        this.loader.follow(
            params => (this.loader.choice = { group: CoreNavigator.getRouteNumberParam('group', { params }) ?? 0 }),
        );
    }

    protected async changeGroup(group: number): Promise<void> {
        await this.loader.choose({ group });
        // `read` has already written the wanted group into the source, even if loading it failed.
        // This brings the source back in line with the choice that the loader holds in the end.
        this.source.selectedGroup = this.loader.choice.group;
    }

    private logView(): void {
        const { CM_ID, feedback } = this.source;

        // Not awaited, so that the list doesn't wait for analytics. The feedback may be undefined
        // by its type, hence the fallback for the name.
        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM_LIST,
            ws: 'mod_feedback_get_responses_analysis',
            name: feedback?.name ?? '',
            data: { feedbackid: feedback?.id, category: 'feedback' },
            url: `/mod/feedback/show_entries.php?id=${CM_ID}`,
        });
    }
}
