import type { OfflineRatingRow } from './database/rating';

/** What the ratings of an activity are like, and those of the things that the site has sent with it. */
export interface RatingInfo {
    component: string;
    ratingarea: string;

    /** The user may see who has given which rating. */
    canviewany?: boolean;
    canviewall?: boolean;
    scales?: RatingScaleEntry[];
    ratings?: RatedItemEntry[];
}

export interface RatingScaleEntry {
    id: number;
    name?: string;
    max?: number;
    isnumeric?: boolean;

    /** What can be chosen. */
    items?: { value: number; name: string }[];
}

/** A post or an entry that can be rated. */
export interface RatedItemEntry {
    itemid: number;
    scaleid?: number;

    /** Who has written it. */
    userid?: number;

    /** All ratings together, as a number and as people read it. */
    aggregate?: number | null;
    aggregatestr?: string;
    aggregatelabel?: string;
    count?: number;

    /** The user's own. */
    rating?: number | null;
    canrate?: boolean;
    canviewaggregate?: boolean;
}

/** What somebody has given. */
export interface UserItemRating {
    id: number;
    userid: number;
    userfullname: string;
    userpictureurl: string;

    /** As people read it. */
    rating: string;
    timemodified: number;
}

export interface AddRatingResult {
    success: boolean;

    /** Missing for users who may not see it. */
    aggregate?: string;
    count?: number;
    itemid?: number;
}

/** Things whose stored ratings are sent together, such as the posts of a discussion. */
export interface RatingItemSet {
    component: string;
    ratingArea: string;
    contextLevel: string;
    instanceId: number;
    itemSetId: number;
    courseId: number;
}

export interface RatedItem extends Omit<RatingItemSet, 'courseId'> {
    itemId: number;
}

export interface AggregateChangedEventData extends Omit<RatedItem, 'itemSetId'> {
    aggregate?: string;
    count?: number;
}

declare module '@core/singletons/events' {
    interface CoreEventsData {
        core_rating_saved: RatedItem & { siteId: string };
        core_rating_aggregate_changed: AggregateChangedEventData;
        /** The site has a rating that was stored on the device, and the row is deleted. */
        core_rating_accepted: OfflineRatingRow & { siteId: string };
        core_rating_synced: RatingItemSet & { siteId: string; syncId: string; warnings: string[] };
    }
}
