import { Component, inject, type OnDestroy, type OnInit, type Type } from '@angular/core';
import { ActivatedRoute, type Params } from '@angular/router';
import type { Subscription } from 'rxjs';
import { CoreError } from '@core/classes/errors/error';
import { CoreDynamicComponent } from '@core/components/dynamic-component/dynamic-component';
import { CoreInfiniteLoadingComponent } from '@core/components/infinite-loading/infinite-loading';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { followParams } from '@core/utils/routes';
import { CoreTagQuery } from '../../classes/tag-query';
import { CoreTag } from '../../services/tag';
import { CoreTagAreaDelegate } from '../../services/tag-area-delegate';

/** All things of one kind that have a tag. */
@Component({
    selector: 'page-core-tag-index-area',
    imports: [CoreDynamicComponent, CoreInfiniteLoadingComponent, CoreLoadingComponent, PAGE_PARTS],
    templateUrl: './index-area.html',
})
export class CoreTagIndexAreaPage extends CoreTagQuery implements OnDestroy, OnInit {
    areaNameKey = '';
    componentName?: string;
    itemType?: string;
    loaded = false;
    items: unknown[] = [];
    nextPage = 0;
    canLoadMore = false;
    loadMoreError = false;
    areaComponent?: Type<object>;

    private readonly route = inject(ActivatedRoute);
    private subscription?: Subscription;

    /** Counts what the page was opened for: the answers to older questions are not shown. */
    private question = 0;

    ngOnInit(): void {
        this.subscription = followParams(this.route).subscribe(params => this.show(params));
    }

    ngOnDestroy(): void {
        this.question++;
        this.subscription?.unsubscribe();
    }

    async loadMore(complete: () => void): Promise<void> {
        await this.fetchData();
        complete();
    }

    async refreshData(refresher?: HTMLIonRefresherElement): Promise<void> {
        await ignoreErrors(CoreTag.invalidateTagIndexPerArea(...this.query));
        await this.fetchData(true);
        void refresher?.complete();
    }

    private async show(params: Params): Promise<void> {
        const question = ++this.question;

        this.loaded = false;
        this.loadMoreError = false;
        this.readQuery(params);
        this.areaNameKey = CoreNavigator.getRouteParam('areaNameKey', { params }) ?? '';
        this.componentName = CoreNavigator.getRouteParam('componentName', { params });
        this.itemType = CoreNavigator.getRouteParam('itemType', { params });
        this.canLoadMore = CoreNavigator.getRouteBooleanParam('canLoadMore', { params }) ?? false;
        this.nextPage = CoreNavigator.getRouteNumberParam('nextPage', { params }) ?? 0;

        // After a reload on a phone only the address of the list is left.
        const items = CoreNavigator.getRouteParam<unknown>('items', { params });
        this.items = Array.isArray(items) ? items : [];

        if (!this.componentName || !this.itemType || !this.items.length || !this.nextPage) {
            await this.fetchData(true);
        }

        const component =
            this.componentName && this.itemType
                ? await ignoreErrors(CoreTagAreaDelegate.getComponent(this.componentName, this.itemType))
                : undefined;
        if (question === this.question) {
            this.areaComponent = component as Type<object> | undefined;
            this.loaded = true;
        }
    }

    private async fetchData(refresh = false): Promise<void> {
        const { question } = this;
        const page = refresh ? 0 : this.nextPage;
        this.loadMoreError = false;

        try {
            const [area] = await CoreTag.getTagIndexPerArea(...this.query, page);
            if (!area) {
                throw new CoreError('');
            }

            const { component, itemtype, content, nextpageurl } = area;
            const items = await CoreTagAreaDelegate.parseContent(component, itemtype, content);
            if (question !== this.question) {
                return;
            }
            if (!items?.length) {
                throw new CoreError(Translate.instant('core.tag.errorareanotsupported'));
            }

            this.items = page ? [...this.items, ...items] : items;
            this.componentName = component;
            this.itemType = itemtype;
            this.areaNameKey = CoreTagAreaDelegate.getDisplayNameKey(component, itemtype);
            this.canLoadMore = !!nextpageurl;
            this.nextPage = page + 1;
        } catch (error) {
            if (question === this.question) {
                this.loadMoreError = true;
                void CoreDomUtils.showErrorModalDefault(error, 'Error loading tag index');
            }
        }
    }
}
