import { Component, Input, type OnInit } from '@angular/core';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadErrorComponent } from '@core/components/load-error/load-error';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreTimeAgoPipe } from '@core/pipes/time-ago';
import { getErrorMessageFromError } from '@core/utils/error-texts';
import { ModalController } from '@core/singletons/ionic';
import { CoreRating } from '../../services/rating';
import type { UserItemRating } from '../../services/types';

/** Who has rated a post or an entry, and how. */
@Component({
    selector: 'core-rating-ratings',
    imports: [
        CoreEmptyBoxComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreTimeAgoPipe,
        CoreUserAvatarComponent,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './ratings.html',
})
export class CoreRatingRatingsComponent implements OnInit {
    @Input({ required: true }) contextLevel!: string;
    @Input({ required: true }) instanceId!: number;

    /** The plug-in of the site that the ratings belong to. */
    @Input({ required: true }) ratingComponent!: string;
    @Input({ required: true }) ratingArea!: string;
    @Input({ required: true }) itemId!: number;
    @Input({ required: true }) scaleId!: number;
    @Input() courseId?: number;

    protected ratings: UserItemRating[] = [];
    protected isLoaded = false;
    protected error?: string;

    ngOnInit(): Promise<void> {
        return this.load();
    }

    protected async load(): Promise<void> {
        const { contextLevel, instanceId, ratingComponent, ratingArea, itemId, scaleId, courseId } = this;

        this.error = undefined;
        try {
            this.ratings = await CoreRating.getItemRatings(
                contextLevel,
                instanceId,
                ratingComponent,
                ratingArea,
                itemId,
                scaleId,
                undefined,
                courseId,
            );
        } catch (error) {
            this.error = getErrorMessageFromError(error);
        } finally {
            this.isLoaded = true;
        }
    }

    protected async close(): Promise<void> {
        await ModalController.dismiss();
    }
}
