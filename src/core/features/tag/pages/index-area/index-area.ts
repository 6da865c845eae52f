/*
 * Shows the things of one kind that have a tag, page by page, in the component that the handler of
 * that kind supplies. The address fills the query inherited from `CoreTagQuery`, and `readPage`
 * uses it for each page it asks the site for. The list of areas can hand over the page it has
 * already read, which saves the first request.
 */
import { Component, type OnInit, type Type } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import type { LoadedItemsPage } from '@core/classes/items-management/routed-items-manager-source';
import { CoreLoader } from '@core/classes/loader/loader';
import { CorePages } from '@core/classes/loader/pages';
import { CoreDynamicComponent } from '@core/components/dynamic-component/dynamic-component';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreNavigator } from '@core/services/navigator';
import { Translate } from '@core/singletons/translate';
import { readArea, type TagArea } from '../../classes/tag-area';
import { CoreTagQuery } from '../../classes/tag-query';
import { CoreTag } from '../../services/tag';
import { CoreTagAreaDelegate } from '../../services/tag-area-delegate';

type ShownArea = TagArea & { component?: Type<object> };

/** All things of one kind that have a tag. */
@Component({
    selector: 'page-core-tag-index-area',
    imports: [CoreDynamicComponent, CoreLoadedComponent, PAGE_PARTS],
    templateUrl: './index-area.html',
})
export class CoreTagIndexAreaPage extends CoreTagQuery implements OnInit {
    /** Each holds a part of the things. */
    protected readonly pages = new CorePages<ShownArea>(page => this.readPage(page));
    protected readonly loader = new CoreLoader({
        list: this.pages,
        forget: () => CoreTag.invalidateTagIndexPerArea(...this.query),
        errorText: 'core.tag.errorloadindex',
    });

    /** What the list of areas has read already. */
    private firstPage?: TagArea;

    ngOnInit(): void {
        this.loader.follow(params => {
            this.readQuery(params);
            // After a reload only the address is left.
            const area = CoreNavigator.getRouteObjectParam<Partial<TagArea>>('area', { params });
            // Without `items` this isn't a whole area, so the first page is asked of the site like
            // the others.
            this.firstPage = area?.items && (area as TagArea);
        });
    }

    private async readPage(page: number): Promise<LoadedItemsPage<ShownArea>> {
        const known = this.firstPage;
        // It counts for one call only. If it stayed, the next page or a refresh would show the
        // same things again.
        this.firstPage = undefined;

        // The site answers with a list of areas, and just the first one is used. An empty answer
        // leaves `found` undefined and ends the list.
        const [found] = known ? [] : await CoreTag.getTagIndexPerArea(...this.query, page);
        const area = known ?? (found && (await readArea(found)));
        if (!area) {
            return { items: [], hasMoreItems: false };
        }
        // `readArea` gives an empty list for a kind that has no handler as well as for content in
        // which nothing was recognised.
        if (!area.items.length) {
            throw new CoreError(Translate.instant('core.tag.errorareanotsupported'));
        }

        const component = (await CoreTagAreaDelegate.getComponent(area.componentName, area.itemType)) as Type<object>;

        // One page is one entry: the whole area with its own things, not the things singly.
        return { items: [{ ...area, component }], hasMoreItems: area.canLoadMore };
    }
}
