/*
 * Lists the kinds of things that have a tag and opens one of them, beside the list on a tablet. A
 * new tag in the address leads to `show`, which takes over the query, restarts the loader and on a
 * tablet opens the wanted area or else the first. `readAreas` changes nothing on the page itself:
 * it returns a function that does so once everything is read. What was read for an area travels
 * along when it is opened.
 */
import { Component, inject, type OnDestroy, type OnInit } from '@angular/core';
import { ActivatedRoute, type Params } from '@angular/router';
import { distinctUntilChanged, type Subscription } from 'rxjs';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreSplitViewComponent } from '@core/components/split-view/split-view';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreScreen } from '@core/services/screen';
import { CoreUrlUtils } from '@core/services/utils/url';
import { CoreObject } from '@core/singletons/object';
import { Translate } from '@core/singletons/translate';
import { readArea, type TagArea } from '../../classes/tag-area';
import { CoreTagQuery } from '../../classes/tag-query';
import { CoreTag } from '../../services/tag';

/** What has a tag, by kinds of things. */
@Component({
    selector: 'page-core-tag-index',
    imports: [CoreLoadedComponent, CoreSplitViewComponent, LIST_PARTS, PAGE_PARTS],
    templateUrl: './index.html',
})
export class CoreTagIndexPage extends CoreTagQuery implements OnDestroy, OnInit {
    /**
     * True if the site named at least one area of which nothing can be shown.
     */
    hasUnsupportedAreas = false;
    areas: TagArea[] = [];

    /** The area that is open beside the list. */
    selectedAreaId?: number;
    protected readonly loader = new CoreLoader({
        read: () => this.readAreas(),
        forget: () => CoreTag.invalidateTagIndexPerArea(...this.query),
        errorText: 'core.tag.errorloadindex',
        logView: () => this.logView(),
    });

    private readonly route = inject(ActivatedRoute);
    private subscription?: Subscription;

    ngOnInit(): void {
        // The router keeps an open page whose path stays the same. An area beside the list has the same tag.
        this.subscription = this.route.queryParams
            .pipe(distinctUntilChanged((before, after) => getTag(before) === getTag(after)))
            .subscribe(params => this.show(params));
    }

    ngOnDestroy(): void {
        this.subscription?.unsubscribe();
    }

    async openArea(area: TagArea): Promise<void> {
        const { isTablet } = CoreScreen;
        // A selection is only kept on a tablet. Elsewhere the same area can be opened again after
        // going back to the list.
        if (isTablet) {
            if (area.id === this.selectedAreaId) {
                return;
            }
            this.selectedAreaId = area.id;
        }

        const { tagId, tagName, collectionId, fromContextId, contextId, recursive } = this;
        // With an area open beside the list, the current path already ends in `index-area`, so the
        // way to another one first leads a step up.
        const isBesideList = CoreNavigator.isCurrentPathInTablet('**/tag/index/index-area');

        // `area` brings the things already read, which the opened page takes as its first page.
        // The other values let it ask for further pages, and still work when only the address is
        // left. `areaId` is that of the chosen area, not the one this page was opened with.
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
                area,
            },
        });
    }

    private async show(params: Params): Promise<void> {
        this.readQuery(params);
        if (!this.tagId && !this.tagName) {
            // Whoever goes back from a page that was loaded anew has left the tag behind.
            await CoreNavigator.navigate('../search', { replace: true });

            return;
        }

        // Taken before the wait below, since another address can overwrite the field meanwhile.
        const { areaId } = this;
        this.selectedAreaId = undefined;
        this.areas = [];
        // The getter builds a new array each time, so this one keeps the values from before the
        // wait.
        const tag = this.query;
        await this.loader.restart();
        // Another tag may have come in while this one was loading. Its own call of `show` then
        // opens an area, and this call must not. The arrays are compared as text because two of
        // them are never identical: "5,,0,0,0,0,true" differs from "7,,0,0,0,0,true".
        if (tag.join() !== this.query.join()) {
            return;
        }

        // An area that isn't in the list, because none was asked for or it has nothing to show,
        // gives way to the first. If the list is empty, nothing is opened.
        const area = this.areas.find(({ id }) => id === areaId) ?? this.areas[0];
        if (area && CoreScreen.isTablet) {
            await this.openArea(area);
        }
    }

    private async readAreas(): Promise<ShowContent> {
        // With neither id nor name there is nothing to ask the site for, and the list stays empty.
        const hasTag = this.tagId || this.tagName;
        const found = hasTag ? await CoreTag.getTagIndexPerArea(...this.query) : [];
        // The areas are read side by side, and `Promise.all` keeps them in the site's order.
        const areas = await Promise.all(found.map(readArea));

        return () => {
            // Of three areas of which one has no items, two are shown and `hasUnsupportedAreas`
            // becomes true.
            this.areas = areas.filter(({ items }) => items.length);
            this.hasUnsupportedAreas = this.areas.length < areas.length;
        };
    }

    private logView(): void {
        const { tagId, tagName, collectionId, areaId, fromContextId, contextId } = this;
        // 0 means that a value wasn't given, so it becomes undefined. An area of 0 with a context
        // of 12 leaves just `ctx: 12` with a value.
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
    }
}

/** What tells the tag of one address from that of another. */
function getTag({ tagId, tagName, collectionId, fromContextId, contextId }: Params): string {
    // A missing value counts as 0, and numbers equal their text, so `{ tagId: 5 }` and `{ tagId:
    // '5', contextId: '0' }` both give "5#0#0#0#0". The area isn't part of it: a change of the
    // area alone doesn't load the list again.
    return [tagId, tagName, collectionId, fromContextId, contextId].map(value => value ?? 0).join('#');
}
