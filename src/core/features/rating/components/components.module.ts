import { CoreRatingAggregateComponent } from './aggregate/aggregate';
import { CoreRatingRateComponent } from './rate/rate';
import { CoreRatingRatingsComponent } from './ratings/ratings';

/** What features and site plug-ins show of ratings. */
export const CoreRatingComponentsModule = [
    CoreRatingAggregateComponent,
    CoreRatingRateComponent,
    CoreRatingRatingsComponent,
];
