/*
 * Shows the participants of a course, with a search when the site allows it. The loader drives the
 * page: its `read` fills a manager for the search text, and the function it returns puts that
 * manager on the page. Until then the earlier manager stays, so a search that fails leaves the
 * list as it was. The page owns the manager it shows, and destroys it when another takes its place
 * or the page closes.
 */
import { Component, inject, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { CoreLoader } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreSplitViewComponent } from '@core/components/split-view/split-view';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreTimeAgoPipe } from '@core/pipes/time-ago';
import { CoreSearchBoxComponent } from '@core/features/search/components/search-box/search-box';
import { CoreNavigator } from '@core/services/navigator';
import { CoreUserParticipantsManager } from '../../classes/participants-manager';
import { CoreUserParticipantsSource } from '../../classes/participants-source';
import { CoreUser } from '../../services/user';

/** The people of a course. The route around decides what opens for one of them. */
@Component({
    selector: 'page-core-user-participants',
    imports: [
        CoreLoadedComponent,
        CoreSearchBoxComponent,
        CoreSplitViewComponent,
        CoreTimeAgoPipe,
        CoreUserAvatarComponent,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './participants.html',
    styleUrl: './participants.scss',
})
export class CoreUserParticipantsPage implements OnInit, OnDestroy {
    @ViewChild(CoreSplitViewComponent) protected splitView!: CoreSplitViewComponent;

    participants?: CoreUserParticipantsManager;
    canSearch = false;

    protected courseId!: number;
    protected readonly loader = new CoreLoader({
        list: () => this.participants,
        choice: { search: '' },
        read: async ({ search }) => {
            // The first time there is no manager, so '' is compared with undefined and a new one
            // is made. A reload with the same text reuses the manager on the page.
            const isShown = search === this.participants?.getSource().search;
            const participants = isShown ? this.participants! : this.createManager(search);

            try {
                await participants.reload();
            } catch (error) {
                // A manager made for this read has not reached the page, so nothing else would
                // destroy it. The shown one must survive, because the list still uses it.
                if (!isShown) {
                    participants.destroy();
                }
                throw error;
            }

            // Calling `show` with the manager that is already there would destroy it and then
            // start it again.
            return () => isShown || this.show(participants);
        },
        forget: () => CoreUser.invalidateParticipantsList(this.courseId),
        errorText: 'core.user.errorloadparticipants',
    });
    private readonly route = inject(ActivatedRoute);

    ngOnInit(): void {
        try {
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId', { route: this.route });
        } catch (error) {
            this.loader.leave(error);

            return;
        }

        this.canSearch = CoreUser.canSearchParticipantsInSite();
    }

    ngOnDestroy(): void {
        this.participants?.destroy();
    }

    private createManager(search: string): CoreUserParticipantsManager {
        // The course and the search text identify the source. The profile page asks the tracker
        // with the same two values.
        const source = CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(CoreUserParticipantsSource, [
            this.courseId,
            search,
        ]);

        return new CoreUserParticipantsManager(source, this.route);
    }

    private show(participants: CoreUserParticipantsManager): void {
        // A search in the list is no other view of it, also when it was faster than the list.
        if (!this.participants) {
            void participants.logView();
        }
        this.participants?.destroy();
        this.participants = participants;
        // Angular sets `splitView` after creating the view, too late for `ngOnInit` to start a
        // manager with it.
        void participants.start(this.splitView);
    }
}
