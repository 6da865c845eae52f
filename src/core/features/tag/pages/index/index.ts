import { Component, type OnInit } from '@angular/core';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreSplitViewComponent } from '@core/components/split-view/split-view';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreScreen } from '@core/services/screen';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreUrlUtils } from '@core/services/utils/url';
import { CoreObject } from '@core/singletons/object';
import { CoreTime } from '@core/singletons/time';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { CoreTagQuery } from '../../classes/tag-query';
import { CoreTag } from '../../services/tag';
import { CoreTagAreaDelegate } from '../../services/tag-area-delegate';
import type { TagIndexArea } from '../../services/types';

/** The things of one kind that have the tag. */
interface Area {
    id: number;
    componentName: string;
    itemType: string;
    nameKey: string;
    items: unknown[];
    canLoadMore: boolean;

    /** How many there are, as far as it is known. */
    badge: string;
}

/** What has a tag, by kinds of things. */
@Component({
    selector: 'page-core-tag-index',
    imports: [CoreEmptyBoxComponent, CoreLoadingComponent, CoreSplitViewComponent, LIST_PARTS, PAGE_PARTS],
    templateUrl: './index.html',
})
export class CoreTagIndexPage extends CoreTagQuery implements OnInit {
    loaded = false;
    hasUnsupportedAreas = false;
    areas: Area[] = [];

    /** The area that is open beside the list. */
    selectedAreaId?: number;
    protected loadFailed = false;

    private readonly logView = CoreTime.once(() => {
        const { tagId, tagName, collectionId, areaId, fromContextId, contextId } = this;
        const place = { ta: areaId || undefined, from: fromContextId || undefined, ctx: contextId || undefined };
        const tag = tagName || undefined;
        const tc = collectionId || undefined;

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM_LIST,
            ws: 'core_tag_get_tagindex_per_area',
            name: tagName || Translate.instant('core.tag.tag'),
            data: CoreObject.withoutEmpty({ id: tagId || undefined, tc, tag, ...place, category: 'tag' }),
            url: CoreUrlUtils.addParamsToUrl('/tag/index.php', CoreObject.withoutEmpty({ tc, tag, ...place })),
        });
    });

    async ngOnInit(): Promise<void> {
        this.readQuery();
        if (!this.tagId && !this.tagName) {
            // Whoever goes back from a page that was loaded anew has left the tag behind.
            await CoreNavigator.navigate('../search', { replace: true });

            return;
        }

        await this.load();

        const area = this.areas.find(({ id }) => id === this.areaId) ?? this.areas[0];
        if (area && CoreScreen.isTablet) {
            await this.openArea(area);
        }
    }

    async load(): Promise<void> {
        this.loaded = false;
        await this.fetchAreas();
        this.loaded = true;
    }

    async refreshAreas(refresher?: HTMLIonRefresherElement): Promise<void> {
        await ignoreErrors(CoreTag.invalidateTagIndexPerArea(...this.query));
        await this.fetchAreas();
        void refresher?.complete();
    }

    async openArea(area: Area): Promise<void> {
        const { isTablet } = CoreScreen;
        if (isTablet) {
            if (area.id === this.selectedAreaId) {
                return;
            }
            this.selectedAreaId = area.id;
        }

        const { tagId, tagName, collectionId, fromContextId, contextId, recursive } = this;
        const isBesideList = CoreNavigator.isCurrentPathInTablet('**/tag/index/index-area');

        await CoreNavigator.navigate(`${isBesideList ? '../' : ''}index-area`, {
            reset: isTablet,
            params: {
                tagId,
                tagName,
                collectionId,
                areaId: area.id,
                fromContextId,
                contextId,
                recursive,
                areaNameKey: area.nameKey,
                componentName: area.componentName,
                itemType: area.itemType,
                items: [...area.items],
                canLoadMore: area.canLoadMore,
                nextPage: 1,
            },
        });
    }

    private async fetchAreas(): Promise<void> {
        try {
            const found = await CoreTag.getTagIndexPerArea(...this.query);
            const areas = await Promise.all(found.map(readArea));

            this.areas = areas.filter(({ items }) => items.length);
            this.hasUnsupportedAreas = this.areas.length < areas.length;
            this.loadFailed = false;
            this.logView();
        } catch (error) {
            this.loadFailed = true;
            void CoreDomUtils.showErrorModalDefault(error, 'Error loading tag index');
        }
    }
}

async function readArea({ ta, component, itemtype, content, nextpageurl }: TagIndexArea): Promise<Area> {
    const items = (await CoreTagAreaDelegate.parseContent(component, itemtype, content)) ?? [];

    return {
        id: ta,
        componentName: component,
        itemType: itemtype,
        nameKey: CoreTagAreaDelegate.getDisplayNameKey(component, itemtype),
        items,
        canLoadMore: !!nextpageurl,
        badge: items.length ? `${items.length}${nextpageurl ? '+' : ''}` : '',
    };
}
