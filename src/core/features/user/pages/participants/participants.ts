import { Component, inject, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@core/components/infinite-loading/infinite-loading';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreSplitViewComponent } from '@core/components/split-view/split-view';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreTimeAgoPipe } from '@core/pipes/time-ago';
import { CoreSearchBoxComponent } from '@core/features/search/components/search-box/search-box';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { ignoreErrors } from '@core/utils/promises';
import { CoreUserParticipantsManager } from '../../classes/participants-manager';
import { CoreUserParticipantsSource } from '../../classes/participants-source';
import { CoreUser } from '../../services/user';

/** The people of a course. The route around decides what opens for one of them. */
@Component({
    selector: 'page-core-user-participants',
    imports: [
        CoreEmptyBoxComponent,
        CoreInfiniteLoadingComponent,
        CoreLoadingComponent,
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
    searchQuery = '';
    canSearch = false;
    loaded = false;
    loadMoreError = false;

    protected courseId!: number;
    private isDestroyed = false;
    private readonly route = inject(ActivatedRoute);

    async ngOnInit(): Promise<void> {
        try {
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId', { route: this.route });
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            void CoreNavigator.back();

            return;
        }

        this.canSearch = CoreUser.canSearchParticipantsInSite();
        this.participants = this.createManager('');
        await this.show(this.participants);
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        this.participants?.destroy();
    }

    /** Shows those whose name holds the text, or all of them again. */
    async search(text: string): Promise<void> {
        const query = text.trim();
        if (query === this.searchQuery) {
            return;
        }

        const previous = this.participants;
        this.searchQuery = query;
        this.loaded = false;
        this.participants = this.createManager(query);
        previous?.destroy();
        await this.show(this.participants);
    }

    async refreshParticipants(refresher?: HTMLIonRefresherElement): Promise<void> {
        await ignoreErrors(CoreUser.invalidateParticipantsList(this.courseId));

        try {
            await this.participants?.reload();
            this.loadMoreError = false;
        } catch (error) {
            this.showError(error);
        } finally {
            void refresher?.complete();
        }
    }

    async loadMore(complete: () => void): Promise<void> {
        const { participants } = this;

        try {
            await participants?.load();
            this.loadMoreError = false;
        } catch (error) {
            if (participants === this.participants) {
                this.showError(error);
            }
        } finally {
            complete();
        }
    }

    private createManager(search: string): CoreUserParticipantsManager {
        const source = CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(CoreUserParticipantsSource, [
            this.courseId,
            search,
        ]);

        return new CoreUserParticipantsManager(source, this.route, !this.participants);
    }

    private async show(participants: CoreUserParticipantsManager): Promise<void> {
        this.loadMoreError = false;

        try {
            await participants.reload();
        } catch (error) {
            if (participants === this.participants) {
                this.showError(error);
            }
        }

        // Another search may have begun, or the page have been left.
        if (participants === this.participants && !this.isDestroyed) {
            this.loaded = true;
            await participants.start(this.splitView);
        }
    }

    private showError(error: unknown): void {
        this.loadMoreError = true;
        void CoreDomUtils.showErrorModalDefault(error, 'core.user.errorloadparticipants', true);
    }
}
