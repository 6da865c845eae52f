/*
 * Puts a control for rating and the resulting aggregate side by side for two posts. Both
 * components of a pair read the same info object and get the same method. The ids in the template
 * repeat those in the data: posts 1 and 2 are the item ids of the ratings, and 5 is the id of the
 * only scale, so a change on one side needs the same change on the other.
 */
import { Component } from '@angular/core';
import { CoreRatingAggregateComponent } from '@core/features/rating/components/aggregate/aggregate';
import { CoreRatingRateComponent } from '@core/features/rating/components/rate/rate';
import type { RatingInfo } from '@core/features/rating/services/types';
import { RATING_AGGREGATES } from '@core/site-protocol/rating';

/** Ratings of two posts. They are saved for whoever is signed in. */
@Component({
    selector: 'core-kit-ratings',
    imports: [CoreRatingAggregateComponent, CoreRatingRateComponent],
    template: `
        <section>
            <h2>Ratings</h2>
            @for (post of [1, 2]; track post) {
                <p>
                    <core-rating-rate
                        [ratingInfo]="ratingInfo"
                        contextLevel="module"
                        [instanceId]="1"
                        [itemId]="post"
                        [courseId]="1"
                        [aggregateMethod]="method"
                        [scaleId]="5"
                        [userId]="2"
                    />
                    <core-rating-aggregate
                        [ratingInfo]="ratingInfo"
                        contextLevel="module"
                        [instanceId]="1"
                        [itemId]="post"
                        [aggregateMethod]="method"
                        [scaleId]="5"
                    />
                </p>
            }
        </section>
    `,
})
export class CoreKitRatingsComponent {
    protected readonly method = RATING_AGGREGATES.AVERAGE;
    /**
     * The scale runs from 5 down to 1, with names from "5 / 5" to "1 / 5". The first post can be
     * rated, and has a 4 from the user among 12 ratings; the second has a count of 0 and no right
     * to rate, which shows the other case.
     */
    protected readonly ratingInfo: RatingInfo = {
        component: 'mod_forum',
        ratingarea: 'post',
        canviewany: true,
        scales: [{ id: 5, items: [5, 4, 3, 2, 1].map(value => ({ value, name: `${value} / 5` })) }],
        ratings: [
            { itemid: 1, canrate: true, canviewaggregate: true, rating: 4, count: 12, aggregatestr: '4.3' },
            { itemid: 2, canviewaggregate: true, count: 0 },
        ],
    };
}
