/*
 * Lists who rated an item and how, newest rating first. The rating area finds the item and decides
 * whether the caller may see its raters; only then are the rows read. Each row is joined with its
 * rater for the name and picture, and the number stored is translated into the name of the
 * matching scale item.
 */
import { fullName } from '../content/people';
import { noPermission } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { getPictureUrl } from '../kit/people';
import { getRatingArea, getScaleItems, ratings } from '../kit/ratings';
import { int, list, oneOf, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: {
        contextlevel: text(),
        instanceid: int(),
        component: text(),
        ratingarea: text(),
        itemid: int(),
        scaleid: int(),
        sort: oneOf('timemodified', 'rating', 'firstname').default('timemodified'),
    },
    answer: {
        ratings: list({
            id: int(),
            userid: int(),
            userpictureurl: text(),
            userfullname: text(),
            rating: text(),
            timemodified: int(),
        }),
        warnings: warnings(),
    },
    run({ component, ratingarea, itemid, scaleid }, call) {
        const { site } = call;
        const area = getRatingArea(`${component}/${ratingarea}`);

        // The decision depends on the item, so it has to be looked up before permission can be
        // judged.
        if (!area.canSeeRaters(area.getThing(itemid, call), call)) {
            throw noPermission('rating:viewany');
        }

        // Ratings are stored under the joined component and area, the same key used when they are
        // added. A value that the given scale lacks gets an empty name, so the rater is still
        // listed.
        return {
            ratings: site
                .rows(ratings)
                .where({ area: `${component}/${ratingarea}`, item: itemid })
                .sort((a, b) => b.timemodified - a.timemodified)
                .map(({ id, user, value, timemodified }) => {
                    const rater = site.users.get(user);

                    return {
                        id,
                        userid: user,
                        userpictureurl: getPictureUrl(site, rater),
                        userfullname: fullName(rater),
                        rating: getScaleItems(scaleid).find(item => item.value === value)?.name ?? '',
                        timemodified,
                    };
                }),
            warnings: [],
        };
    },
});
