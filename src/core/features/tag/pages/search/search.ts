/*
 * Shows the tag cloud of one collection or of all, narrowed by a search, and opens the tag that is
 * picked. The loader's choice holds the collection and the words searched for; the address sets
 * it, and both reading and forgetting go by it. `readTags` gets everything ready before the
 * function it returns changes the page, so the cloud and the collections change together.
 */
import { Component, type OnInit } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { CoreError } from '@core/classes/errors/error';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { FORM_PARTS, LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreMainMenuDeepLinkManager } from '@core/features/mainmenu/classes/deep-link-manager';
import { CoreMainMenuUserButtonComponent } from '@core/features/mainmenu/components/user-menu-button/user-menu-button';
import { CoreSearchBoxComponent } from '@core/features/search/components/search-box/search-box';
import { CoreNavigator } from '@core/services/navigator';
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
        CoreLoadedComponent,
        CoreMainMenuUserButtonComponent,
        CoreSearchBoxComponent,
        FORM_PARTS,
        FormsModule,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './search.html',
    styleUrl: './search.scss',
})
export class CoreTagSearchPage implements OnInit {
    collections: TagCollection[] = [];
    cloud?: TagCloud;
    /**
     * What the address asked for. It is kept apart from the loader's choice, whose `query` starts
     * out the same.
     */
    initialSearch = '';

    /** 0 stands for all collections. */
    protected readonly loader = new CoreLoader({
        choice: { collectionId: 0, query: '' },
        read: choice => this.readTags(choice),
        // The arguments are those with which `readTags` asks for the cloud, so that what is
        // forgotten is what will be read again.
        forget: ({ collectionId, query }) =>
            allPromises([
                CoreTag.invalidateTagCollections(),
                CoreTag.invalidateTagCloud(collectionId, undefined, undefined, query),
            ]),
        errorText: 'core.tag.errorloadtags',
    });

    ngOnInit(): void {
        new CoreMainMenuDeepLinkManager().treatLink();
        this.loader.follow(params => {
            this.initialSearch = CoreNavigator.getRouteParam('query', { params }) ?? '';
            this.loader.choice = {
                collectionId: CoreNavigator.getRouteNumberParam('collectionId', { params }) || 0,
                query: this.initialSearch,
            };
        });
    }

    async openTag({ name, viewurl }: TagCloudTag): Promise<void> {
        // The tag's own address names its collection, which the choice can't tell while all
        // collections are shown. With "tc=3" it is 3. Without `tc`, `Number` gives NaN and the
        // chosen collection is used.
        const { tc } = CoreUrlUtils.extractUrlParams(viewurl);

        // No id is passed, so the page that opens has a `tagId` of 0 and goes by the name and the
        // collection.
        await CoreNavigator.navigateToSitePath('/tag/index', {
            params: { tagName: name, collectionId: Number(tc) || this.loader.choice.collectionId },
        });
    }

    private async readTags({ collectionId, query }: { collectionId: number; query: string }): Promise<ShowContent> {
        // Both requests run at once. If the cloud fails, so does the whole call, while failing
        // collections just leave an empty list.
        const [cloud, collections] = await Promise.all([
            CoreTag.getTagCloud(collectionId, undefined, undefined, query),
            // One can search without choosing among them.
            ignoreErrors(CoreTag.getTagCollections(), []),
        ]);
        // An empty array passes, as a search may find nothing. Only an answer without the list
        // counts as an error.
        if (!cloud.tags) {
            throw new CoreError();
        }

        // The names have to be ready here, because the function returned below can't wait for
        // them.
        const names = await Promise.all(collections.map(({ name }) => getPlainName(name)));

        return () => {
            this.cloud = cloud;
            // The index fits since `Promise.all` keeps the order. Copies are made so that the
            // objects from `CoreTag` keep the names they came with.
            this.collections = collections.map((collection, index) => ({ ...collection, name: names[index] }));
        };
    }
}
