/*
 * Keeps the ratings that people give to things such as posts, and describes them for the app.
 * Activities register an area under a name; the area knows its things, who may rate them and which
 * ratings exist at the start. The table collects those first ratings from the registered areas. To
 * answer a call, the area is looked up, it supplies the things, and their rows in the table are
 * condensed into one aggregate per thing.
 */
import { RATING_AGGREGATES } from '../../src/core/site-protocol/rating';
import type { Site } from '../site';
import type { Call } from './call';
import { invalidParameter } from './errors';
import { defineTable } from './table';
import { bool, int, list, record, text } from './types';

interface Rating {
    id: number;
    /** Component and area, such as "mod_forum/post". */
    area: string;
    item: number;
    user: number;
    value: number;
    timemodified: number;
}

/** Something that people rate, such as a post. */
export interface RatedThing {
    author: number;
    module: number;
    /** Up to this number of points; below 0, one of `SCALES`. */
    scale: number;
    /** One of `RATING_AGGREGATES`. */
    method: number;
}

interface RatingArea {
    /** Refuses users who may not see it. */
    getThing(item: number, call: Call): RatedThing;
    canRate(thing: RatedThing, call: Call): boolean;
    canSeeRaters(thing: RatedThing, call: Call): boolean;
    /** What is there from the start. */
    ratings?(site: Site): Pick<Rating, 'item' | 'user' | 'value' | 'timemodified'>[];
}

/**
 * A rating on such a scale is a position counted from 1, so 3 on scale -1 is "Splendid". Names may
 * contain markup.
 */
const SCALES: Record<number, string[]> = { '-1': ['Not yet', 'Nearly <em>there</em>', 'Splendid'] };

const areas = new Map<string, RatingArea>();

/**
 * The areas are read when this callback runs, so an area has to be defined before that for its
 * first ratings to be included. Ids run on from 1 across the areas. Inside the callback, ratings
 * is the area's own function and hides the table of that name.
 */
export const ratings = defineTable<Rating>('rating', site =>
    [...areas]
        .flatMap(([area, { ratings }]) => (ratings?.(site) ?? []).map(rating => ({ ...rating, area })))
        .map((rating, index) => ({ ...rating, id: index + 1 })),
);

/** @param name Component and area, such as "mod_forum/post". */
export function defineRatingArea(name: string, area: RatingArea): void {
    areas.set(name, area);
}

/** Fails the way the site refuses ratings of what has none. */
export function getRatingArea(name: string): RatingArea {
    const area = areas.get(name);

    if (!area) {
        throw invalidParameter(`There are no ratings in ${name}`);
    }

    return area;
}

/** What can be chosen on a scale, best first. */
export function getScaleItems(scale: number): { value: number; name: string }[] {
    // Scales with points include 0, hence one entry more than the scale: 3 gives "0 / 3" to "3 /
    // 3".
    const names = SCALES[scale] ?? Array.from({ length: scale + 1 }, (_, points) => `${points} / ${scale}`);

    // Values start at 1 for named scales and at 0 for points. They are assigned before the list is
    // reversed, so the best item comes first with the highest value; describeRatings takes its
    // maximum from there.
    return names.map((name, index) => ({ value: SCALES[scale] ? index + 1 : index, name })).reverse();
}

/**
 * Condenses the ratings of one thing into a number and its text. The text is empty if nobody has
 * rated, the nearest name on a named scale, and otherwise the number with at most one decimal: 7,
 * 8 and 8 average to "7.7". On scale -1, ratings of 2 and 3 average to 2.5, which rounds to 3 and
 * reads "Splendid". A sum of 5 is beyond the names and falls back to "5".
 */
export function describeAggregate(site: Site, area: string, item: number, { scale, method }: RatedThing) {
    const values = site
        .rows(ratings)
        .where({ area, item })
        .map(({ value }) => value);
    const sum = values.reduce((total, value) => total + value, 0);
    const aggregate = {
        [RATING_AGGREGATES.COUNT]: values.length,
        [RATING_AGGREGATES.MAXIMUM]: Math.max(...values),
        [RATING_AGGREGATES.MINIMUM]: Math.min(...values),
        [RATING_AGGREGATES.SUM]: sum,
    }[method];
    // A method that isn't in the table above gives undefined and so means the average. The length
    // is tested first because without ratings the maximum would be -Infinity and the average NaN.
    // The ?? keeps an aggregate of 0, which || would replace.
    const number = values.length ? (aggregate ?? sum / values.length) : null;

    return {
        count: values.length,
        aggregate: number,
        aggregatestr:
            number === null ? '' : (SCALES[scale]?.[Math.round(number) - 1] ?? String(Math.round(number * 10) / 10)),
    };
}

/** For the answers of functions: `ratinginfo: ratingInfo`. */
export const ratingInfo = record({
    contextid: int(),
    component: text(),
    ratingarea: text(),
    canviewall: bool(),
    canviewany: bool(),
    scales: list({
        id: int(),
        name: text(),
        max: int(),
        isnumeric: bool(),
        items: list({ value: int(), name: text() }),
    }),
    ratings: list({
        itemid: int(),
        scaleid: int(),
        userid: int(),
        aggregate: text().nullable(),
        aggregatestr: text(),
        count: int(),
        rating: int().nullable(),
        canrate: bool(),
        canviewaggregate: bool(),
    }),
}).optional();

/** The ratings of some things of one activity. */
export function describeRatings(call: Call, name: string, items: number[], contextid: number) {
    const { site, user } = call;
    const [component, ratingarea] = name.split('/');
    const area = getRatingArea(name);
    // The things are fetched before the answer is built, so one that the area refuses fails the
    // whole call instead of being left out.
    const things = items.map(item => ({ item, thing: area.getThing(item, call) }));
    // The first thing speaks for all: its scale and the right to see its raters are sent once for
    // the whole answer. Callers must pass at least one item, and items that share a scale.
    const [{ thing }] = things;

    return {
        contextid,
        component,
        ratingarea,
        canviewall: area.canSeeRaters(thing, call),
        canviewany: area.canSeeRaters(thing, call),
        scales: [
            {
                id: thing.scale,
                name: '',
                max: getScaleItems(thing.scale)[0].value,
                isnumeric: thing.scale > 0,
                items: getScaleItems(thing.scale),
            },
        ],
        ratings: things.map(({ item, thing }) => {
            const { aggregate, aggregatestr, count } = describeAggregate(site, name, item, thing);

            return {
                itemid: item,
                scaleid: thing.scale,
                userid: thing.author,
                aggregate: aggregate === null ? null : String(aggregate),
                aggregatestr,
                count,
                rating: site.rows(ratings).first({ area: name, item, user: user.id })?.value ?? null,
                canrate: area.canRate(thing, call),
                canviewaggregate: true,
            };
        }),
    };
}
