/** A rating of this value takes a person's own rating away. */
export const UNSET_RATING = -999;

/** What becomes of the ratings that one thing gets. */
export const RATING_AGGREGATES = {
    NONE: 0,
    AVERAGE: 1,
    COUNT: 2,
    MAXIMUM: 3,
    MINIMUM: 4,
    SUM: 5,
} as const;

/** By this a site switches ratings off in the app. */
export const RATING_FEATURE = 'NoDelegate_CoreRating';
