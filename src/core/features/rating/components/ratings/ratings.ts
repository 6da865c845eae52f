/*
 * Lists who has rated one thing, through a loader that can also drop what is cached. The required
 * inputs name the rated thing and its scale, and `item` lines them up as the rating service takes
 * them, so that reading and invalidating are about the same thing. `ratings` gets the list as one
 * page, and `loader` is built on it.
 */
import { Component, Input } from '@angular/core';
import { CoreLoader } from '@core/classes/loader/loader';
import { CorePages } from '@core/classes/loader/pages';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CorePlainNamePipe } from '@core/pipes/plain-name';
import { CoreTimeAgoPipe } from '@core/pipes/time-ago';
import { ModalController } from '@core/singletons/ionic';
import { CoreRating } from '../../services/rating';
import type { UserItemRating } from '../../services/types';

/** Who has rated a post or an entry, and how. */
@Component({
    selector: 'core-rating-ratings',
    imports: [CoreLoadedComponent, CorePlainNamePipe, CoreTimeAgoPipe, CoreUserAvatarComponent, LIST_PARTS, PAGE_PARTS],
    templateUrl: './ratings.html',
})
export class CoreRatingRatingsComponent {
    @Input({ required: true }) contextLevel!: string;
    @Input({ required: true }) instanceId!: number;

    /** The plug-in of the site that the ratings belong to. */
    @Input({ required: true }) ratingComponent!: string;
    @Input({ required: true }) ratingArea!: string;
    @Input({ required: true }) itemId!: number;
    @Input({ required: true }) scaleId!: number;
    @Input() courseId?: number;

    /**
     * What the service answers is taken as the whole list, so no second page is asked for. The
     * `undefined` holds the place of an optional argument between the scale and the course.
     */
    protected readonly ratings = new CorePages<UserItemRating>(async () => ({
        items: await CoreRating.getItemRatings(...this.item, undefined, this.courseId),
        hasMoreItems: false,
    }));
    protected readonly loader = new CoreLoader({
        list: this.ratings,
        forget: () => CoreRating.invalidateRatingItems(...this.item),
    });

    /**
     * A getter because inputs aren't set yet while the fields above are initialised. The order
     * matters: the tuple is spread into positional parameters.
     */
    private get item(): [string, number, string, string, number, number] {
        const { contextLevel, instanceId, ratingComponent, ratingArea, itemId, scaleId } = this;

        return [contextLevel, instanceId, ratingComponent, ratingArea, itemId, scaleId];
    }

    protected async close(): Promise<void> {
        await ModalController.dismiss();
    }
}
