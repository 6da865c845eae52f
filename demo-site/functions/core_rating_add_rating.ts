/*
 * Stores, replaces or withdraws the caller's rating of an item, then answers with the item's new
 * aggregate and count. The item is looked up through its rating area, and the request has to agree
 * with it before permission and value are checked. All checks come before the first write, so a
 * refused rating leaves the rows as they were.
 */
import { UNSET_RATING } from '../../src/core/site-protocol/rating';
import { now } from '../kit/clock';
import { invalidParameter, refusal } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { describeAggregate, getRatingArea, getScaleItems, ratings } from '../kit/ratings';
import { bool, int, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: {
        contextlevel: text(),
        instanceid: int(),
        component: text(),
        ratingarea: text(),
        itemid: int(),
        scaleid: int(),
        rating: int(),
        rateduserid: int(),
        aggregation: int().default(0),
    },
    answer: {
        success: bool(),
        aggregate: text().optional(),
        count: int().optional(),
        itemid: int().optional(),
        warnings: warnings(),
    },
    run({ component, ratingarea, itemid, scaleid, rateduserid, rating, instanceid }, call) {
        const { site, user } = call;
        const area = `${component}/${ratingarea}`;
        const thing = getRatingArea(area).getThing(itemid, call);

        // Scale, author and module are taken from the item itself; the values sent along only have
        // to match them.
        if (thing.scale !== scaleid || thing.author !== rateduserid || thing.module !== instanceid) {
            throw invalidParameter('The rating does not belong to this item');
        }
        if (!getRatingArea(area).canRate(thing, call)) {
            throw refusal('ratepermissiondenied', 'You do not have permission to rate this item');
        }
        // The unset value is let through first, as it asks for removal and need not be on the
        // scale.
        if (rating !== UNSET_RATING && !getScaleItems(scaleid).some(({ value }) => value === rating)) {
            throw refusal('invalidnum', 'The rating is not on the scale');
        }

        // Area, item and user together identify a rating, so rating again addresses the same row
        // instead of adding a second one.
        const own = { area, item: itemid, user: user.id };
        if (rating === UNSET_RATING) {
            site.rows(ratings).remove(own);
        } else {
            site.rows(ratings).put(own, { ...own, value: rating, timemodified: now() });
        }

        // Has to follow the write, so that the figures take in the change just made.
        const { aggregatestr, count } = describeAggregate(site, area, itemid, thing);

        return { success: true, aggregate: aggregatestr, count, itemid, warnings: [] };
    },
});
