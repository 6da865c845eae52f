/*
 * Supplies the combined rating of one item and opens the list of raters. The values come from
 * `ratingInfo` through getters, so no copy has to be kept in step. While the component lives, it
 * listens for changed aggregates and writes matching ones into the same entry that the getters
 * read.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, Input, type OnDestroy, type OnInit } from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';
import { CorePlainNamePipe } from '@core/pipes/plain-name';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { RATING_AGGREGATES } from '@core/site-protocol/rating';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { canSeeRaters, CoreRating } from '../../services/rating';
import type { AggregateChangedEventData, RatedItemEntry, RatingInfo } from '../../services/types';

const LABELS: Record<number, string> = {
    [RATING_AGGREGATES.AVERAGE]: 'core.rating.aggregateavg',
    [RATING_AGGREGATES.COUNT]: 'core.rating.aggregatecount',
    [RATING_AGGREGATES.MAXIMUM]: 'core.rating.aggregatemax',
    [RATING_AGGREGATES.MINIMUM]: 'core.rating.aggregatemin',
    [RATING_AGGREGATES.SUM]: 'core.rating.aggregatesum',
};

/** What all ratings of a post or an entry make together. Opens the list of those who gave them, for users who may see it. */
@Component({
    selector: 'core-rating-aggregate',
    imports: [BASIC_PARTS, CorePlainNamePipe, NgTemplateOutlet],
    templateUrl: './aggregate.html',
    styleUrl: './aggregate.scss',
})
export class CoreRatingAggregateComponent implements OnInit, OnDestroy {
    /**
     * Comes from the parent, yet `update` changes the entry of this item in place, so other
     * holders of the object see the new values too.
     */
    @Input({ required: true }) ratingInfo!: RatingInfo;
    @Input({ required: true }) contextLevel!: string;
    @Input({ required: true }) instanceId!: number;
    @Input({ required: true }) itemId!: number;

    /** One of `RATING_AGGREGATES`. */
    @Input({ required: true }) aggregateMethod!: number;
    @Input({ required: true }) scaleId!: number;
    @Input() courseId?: number;

    private listener?: ListenerHandle;

    /**
     * Undefined when the list is missing or has no entry for the item, when the user may not view
     * the aggregate, or when ratings are disabled. The list of raters can't be opened then, and
     * events change nothing.
     */
    protected get item(): RatedItemEntry | undefined {
        const item = this.ratingInfo.ratings?.find(({ itemid }) => itemid === this.itemId);

        return item?.canviewaggregate && !CoreRating.isRatingDisabledInSite() ? item : undefined;
    }

    /**
     * A method outside the table gives undefined.
     */
    protected get label(): string | undefined {
        return LABELS[this.aggregateMethod];
    }

    /**
     * With the count as method, the aggregate already is that number.
     */
    protected get showCount(): boolean {
        return this.aggregateMethod !== RATING_AGGREGATES.COUNT;
    }

    /**
     * Needs at least one rating: a count of 0 or none gives false.
     */
    protected get canOpenList(): boolean {
        return canSeeRaters(this.ratingInfo) && !!this.item?.count;
    }

    ngOnInit(): void {
        this.listener = CoreEvents.on(
            'core_rating_aggregate_changed',
            data => this.update(data),
            CoreSites.getCurrentSiteId(),
        );
    }

    /**
     * Without this, events would go on calling `update` on a destroyed component.
     */
    ngOnDestroy(): void {
        this.listener?.off();
    }

    protected async openRatings(): Promise<void> {
        // Read before the import is awaited, so that inputs that change while the list's code
        // loads can't mix two items in one modal.
        const { contextLevel, instanceId, itemId, scaleId, courseId, ratingInfo } = this;
        const { CoreRatingRatingsComponent } = await import('../ratings/ratings');

        await CoreDomUtils.openModal({
            component: CoreRatingRatingsComponent,
            componentProps: {
                ratingComponent: ratingInfo.component,
                ratingArea: ratingInfo.ratingarea,
                contextLevel,
                instanceId,
                itemId,
                scaleId,
                courseId,
            },
        });
    }

    private update(data: AggregateChangedEventData): void {
        const { ratingInfo, item } = this;

        // All parts have to match, because an item id alone may occur in another component or
        // area: post 5 isn't entry 5.
        if (
            item &&
            data.contextLevel === this.contextLevel &&
            data.instanceId === this.instanceId &&
            data.component === ratingInfo.component &&
            data.ratingArea === ratingInfo.ratingarea &&
            data.itemId === this.itemId
        ) {
            item.aggregatestr = data.aggregate;
            item.count = data.count;
        }
    }
}
