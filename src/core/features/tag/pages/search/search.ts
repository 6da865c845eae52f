import { Component, type OnInit } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { FORM_PARTS, LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreMainMenuDeepLinkManager } from '@core/features/mainmenu/classes/deep-link-manager';
import { CoreMainMenuUserButtonComponent } from '@core/features/mainmenu/components/user-menu-button/user-menu-button';
import { CoreSearchBoxComponent } from '@core/features/search/components/search-box/search-box';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { CoreUrlUtils } from '@core/services/utils/url';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { CoreTag } from '../../services/tag';
import type { TagCloud, TagCloudTag, TagCollection } from '../../services/types';

/** The tags of the site that are used most, and those that a search finds. */
@Component({
    selector: 'page-core-tag-search',
    imports: [
        CoreEmptyBoxComponent,
        CoreLoadingComponent,
        CoreSearchBoxComponent,
        CoreMainMenuUserButtonComponent,
        FORM_PARTS,
        FormsModule,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './search.html',
    styleUrl: './search.scss',
})
export class CoreTagSearchPage implements OnInit {
    /** 0 for all. */
    collectionId = 0;
    query = '';
    collections: TagCollection[] = [];
    cloud?: TagCloud;
    loaded = false;

    /** Counts the questions: answers to older ones are not shown. */
    private question = 0;

    async ngOnInit(): Promise<void> {
        this.collectionId = CoreNavigator.getRouteNumberParam('collectionId') || 0;
        this.query = CoreNavigator.getRouteParam('query') ?? '';
        new CoreMainMenuDeepLinkManager().treatLink();

        await this.load();
    }

    async load(): Promise<void> {
        this.loaded = false;
        await this.fetchTags();
    }

    async search(query: string): Promise<void> {
        this.query = query;
        await this.load();
    }

    async refreshTags(refresher?: HTMLIonRefresherElement): Promise<void> {
        await ignoreErrors(
            allPromises([
                CoreTag.invalidateTagCollections(),
                CoreTag.invalidateTagCloud(this.collectionId, undefined, undefined, this.query),
            ]),
        );
        await this.fetchTags();
        void refresher?.complete();
    }

    async openTag({ name, viewurl }: TagCloudTag): Promise<void> {
        const { tc } = CoreUrlUtils.extractUrlParams(viewurl);

        await CoreNavigator.navigateToSitePath('/tag/index', {
            params: { tagName: name, collectionId: Number(tc) || this.collectionId },
        });
    }

    private async fetchTags(): Promise<void> {
        const question = ++this.question;

        try {
            const [cloud, collections] = await Promise.all([
                CoreTag.getTagCloud(this.collectionId, undefined, undefined, this.query),
                CoreTag.getTagCollections(),
            ]);
            const names = await Promise.all(collections.map(({ name }) => getPlainName(name)));
            if (question !== this.question) {
                return;
            }

            this.cloud = cloud;
            this.collections = collections.map((collection, index) => ({ ...collection, name: names[index] }));
        } catch (error) {
            if (question !== this.question) {
                return;
            }

            this.cloud = undefined;
            void CoreDomUtils.showErrorModalDefault(error, 'core.tag.errorloadtags', true);
        }

        this.loaded = true;
    }
}
