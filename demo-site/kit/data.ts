/*
 * Keeps the rules of database activities: who sees or changes an entry, and how entries are
 * described, sorted, checked and stored. Access builds up in steps, from getDatabaseFor to
 * getEntryFor, which adds visibility, to getOwnEntry, which adds the right to change. A field is
 * known by its place, counted from 1, which is the key into entry.values and the base of field ids
 * and file areas. saveValues writes into the entry without checking required fields, so findErrors
 * has to be asked before. Comments, ratings and tags are hooked up on import.
 */
import { DATA_COMMENTS, DATA_RATINGS, DATA_SORTS, DATA_SUBFIELDS } from '../../src/core/site-protocol/data';
import { RATING_AGGREGATES } from '../../src/core/site-protocol/rating';
import {
    type Database,
    databaseEntries,
    type DatabaseEntry,
    type DatabaseField,
    databases,
} from '../content/activities/data';
import { fullName } from '../content/people';
import { getModuleFor, isTeacher } from './access';
import { getModuleId } from './activities';
import { describeFile } from './assign';
import type { Call } from './call';
import { now } from './clock';
import { defineCommentArea } from './comments';
import { contextId } from './contexts';
import { saveDraftFiles } from './drafts';
import { noPermission, refusal } from './errors';
import { defineRatingArea } from './ratings';
import { defineTagArea, describeTags, tagRecord } from './tags';
import { bool, file, int, list, text } from './types';

export const DATABASE_RATINGS = `${DATA_RATINGS.COMPONENT}/${DATA_RATINGS.AREA}`;

export const getDatabaseContext = ({ id }: Pick<Database, 'id'>): number =>
    contextId('module', getModuleId('data', id));

/**
 * Field 2 of database 3 is 3002. sortEntries takes the place back out with % 1000, so places have
 * to stay below 1000.
 */
export const getFieldId = (database: Pick<Database, 'id'>, place: number): number => database.id * 1000 + place;

/** A database that the caller may open. */
export function getDatabaseFor({ site, user }: Call, id: number): Database {
    // Called for its check alone; the module it gives isn't needed.
    getModuleFor(site, user, getModuleId('data', id));

    return site.rows(databases).get(id);
}

/**
 * A missing time or 0 means no limit. The closing time needs its own test for that, since 0 would
 * otherwise count as long past. Both limits are inclusive.
 */
export const isOpen = ({ timeclose = 0, timeopen = 0 }: Database): boolean =>
    timeopen <= now() && (!timeclose || timeclose >= now());

/**
 * Teachers may change entries at any time, authors only their own and only while the database is
 * open.
 */
export function canChangeEntry({ site, user }: Call, database: Database, entry: DatabaseEntry): boolean {
    return isTeacher(site, user, database.course) || (entry.user === user.id && isOpen(database));
}

/** How many entries the caller has to add before those of others show. */
export function countMissingEntries({ site, user }: Call, { course, id, requiredToView = 0 }: Database): number {
    // Own entries count whether approved or not. With 3 required and 1 added, 2 are missing; with
    // 5 added the result is 0 and never negative. Teachers owe none.
    const own = site.rows(databaseEntries).where({ database: id, user: user.id });

    return isTeacher(site, user, course) ? 0 : Math.max(requiredToView - own.length, 0);
}

export function getVisibleEntries(call: Call, database: Database, group = 0): DatabaseEntry[] {
    const { site, user } = call;
    const seesOthers = !countMissingEntries(call, database);

    // Group 0 means all groups, and an entry without a group shows in each of them. The group
    // filter applies to the caller's own entries as well. After it, own entries show even
    // unapproved, while those of others need the required number of own entries first and then
    // approval or a teacher.
    return site
        .rows(databaseEntries)
        .where({ database: database.id })
        .filter(entry => !group || !entry.group || entry.group === group)
        .filter(
            entry =>
                entry.user === user.id || (seesOthers && (entry.approved || isTeacher(site, user, database.course))),
        );
}

export function getEntryFor(call: Call, id: number): { database: Database; entry: DatabaseEntry } {
    const entry = call.site.rows(databaseEntries).get(id);
    const database = getDatabaseFor(call, entry.database);

    // includes() compares objects, so this works only as long as the table hands out the same
    // object from get() and where(). The refusal is the same when the caller still has entries to
    // add.
    if (!getVisibleEntries(call, database).includes(entry)) {
        throw refusal('notapproved', 'This entry has not been approved yet.');
    }

    return { database, entry };
}

/** An entry that the caller may change. */
export function getOwnEntry(call: Call, id: number): { database: Database; entry: DatabaseEntry } {
    // Visibility is tested before the right to change, so a hidden entry is refused as unapproved
    // and not for lack of permission.
    const found = getEntryFor(call, id);

    if (!canChangeEntry(call, found.database, found.entry)) {
        throw noPermission('Manage entries');
    }

    return found;
}

export const databaseEntry = {
    id: int(),
    userid: int(),
    groupid: int(),
    dataid: int(),
    timecreated: int(),
    timemodified: int(),
    approved: bool(),
    canmanageentry: bool(),
    fullname: text(),
    contents: list({
        id: int(),
        fieldid: int(),
        recordid: int(),
        content: text(),
        content1: text().optional(),
        files: list(file),
    }).optional(),
    tags: list(tagRecord).optional(),
};

/**
 * Contents follow the order of the database's fields and not that of the stored values.
 */
export function describeEntry(call: Call, database: Database, entry: DatabaseEntry) {
    const { site } = call;
    const context = getDatabaseContext(database);

    return {
        id: entry.id,
        userid: entry.user,
        groupid: entry.group,
        dataid: database.id,
        timecreated: entry.created,
        timemodified: entry.modified,
        approved: entry.approved,
        canmanageentry: canChangeEntry(call, database, entry),
        fullname: fullName(site.users.get(entry.user)),
        contents: database.fields.flatMap(({ type }, index) => {
            const place = index + 1;
            // Values are a pair at most: the second part is set for types such as a link with its
            // text, and undefined for single values.
            const [content, content1] = entry.values[place] ?? [];

            // Only a field that was never stored is left out; a blank value still gives a record.
            // Content ids join entry and place, so place 3 of entry 12 is 1203, which stays unique
            // below 100 fields.
            return content === undefined
                ? []
                : [
                      {
                          id: entry.id * 100 + place,
                          fieldid: getFieldId(database, place),
                          recordid: entry.id,
                          content: type === 'textarea' ? call.html(content) : content,
                          content1,
                          files: site.files
                              .where({
                                  contextid: context,
                                  component: 'mod_data',
                                  filearea: getArea(place),
                                  itemid: entry.id,
                              })
                              .map(stored => describeFile(call, stored)),
                      },
                  ];
        }),
        tags: describeTags(site, entry.tags ?? [], entry.id, context),
    };
}

/** The field with pictures stands second in the example. */
const getArea = (place: number): string => (place === 2 ? 'content' : `content${place}`);

/**
 * The sort is either one of DATA_SORTS or a field id as getFieldId makes it.
 */
export function sortEntries(call: Call, entries: DatabaseEntry[], sort: number, order: string): DatabaseEntry[] {
    const getKey = (entry: DatabaseEntry): number | string => {
        const author = call.site.users.get(entry.user);
        // A field id of 3002 gives place 2. Only the first part of a value is used for sorting.
        const value = entry.values[sort % 1000]?.[0] ?? '';

        switch (sort) {
            case DATA_SORTS.TIME_ADDED:
                return entry.created;
            case DATA_SORTS.TIME_MODIFIED:
                return entry.modified;
            case DATA_SORTS.APPROVED:
                return Number(entry.approved);
            case DATA_SORTS.FIRST_NAME:
                return author.firstname;
            case DATA_SORTS.LAST_NAME:
                return author.lastname;
            default:
                // Numeric text is compared as a number, so '10' comes after '9'. A blank value is
                // kept out of that, because Number() would turn it into 0.
                return value && !isNaN(Number(value)) ? Number(value) : value.toLowerCase();
        }
    };
    // Sorts a copy, so the caller's list stays as it was.
    const sorted = [...entries].sort((first, second) => {
        const [a, b] = [getKey(first), getKey(second)];

        // Two numbers are subtracted; a mixed pair is compared as text. Equal keys fall through to
        // the id, which gives a fixed order.
        return (
            (typeof a === 'number' && typeof b === 'number' ? a - b : String(a).localeCompare(String(b))) ||
            first.id - second.id
        );
    });

    // Reversing turns ties round too, so the higher id comes first among equals. Any order other
    // than 'DESC' means ascending.
    return order === 'DESC' ? sorted.reverse() : sorted;
}

type FieldValue = { fieldid: number; subfield: string; value: string };

/** Why the site doesn't take the values. */
export function findErrors(database: Database, data: FieldValue[]) {
    return database.fields.flatMap(({ name, required }, index) => {
        const own = data.filter(({ fieldid }) => fieldid === getFieldId(database, index + 1));

        // Values arrive as JSON, so an empty text is '""' and an empty choice '[]'. One filled
        // subfield is enough: a link with an address and no text passes. A required field that
        // wasn't sent at all is an error too.
        return required && !own.some(({ value }) => value && value !== '""' && value !== '[]')
            ? [{ fieldname: name, notification: 'You must supply a value here.' }]
            : [];
    });
}

/** Stores what an app sends of an entry, as the site keeps it. */
export function saveValues(call: Call, database: Database, entry: DatabaseEntry, data: FieldValue[]): void {
    database.fields.forEach((field, index) => {
        const place = index + 1;
        const own = data.filter(({ fieldid }) => fieldid === getFieldId(database, place));
        // A field that wasn't sent keeps its old value; the return ends only this field's turn.
        if (!own.length) {
            return;
        }

        // Collects the subfields of one field under their names; if one is sent twice, the last
        // wins. A blank value skips the parser, which would throw on it; all others have to be
        // valid JSON.
        const parsed = Object.fromEntries(
            own.map(({ subfield, value }) => [subfield, value ? (JSON.parse(value) as unknown) : '']),
        );
        const draft = Number(parsed[DATA_SUBFIELDS.FILE] ?? 0);

        // Goes by the presence of the subfield and not by the draft id. The target must match the
        // area that describeEntry reads, or the files wouldn't show with the entry.
        if (DATA_SUBFIELDS.FILE in parsed) {
            saveDraftFiles(call.site, call.user, draft, {
                contextid: getDatabaseContext(database),
                component: 'mod_data',
                filearea: getArea(place),
                itemid: entry.id,
            });
        }
        // Replaces the whole pair, so a subfield that is missing from what was sent loses its
        // former value.
        entry.values[place] = readValue(field, parsed, draft);
    });
}

function readValue({ type }: DatabaseField, values: Record<string, unknown>, draft: number): [string, string?] {
    const get = (name: string): string => String(values[name] ?? '');

    switch (type) {
        case 'checkbox':
        case 'multimenu':
            // Chosen options become one text: ["red", "blue"] is stored as "red##blue". With
            // nothing chosen the list is empty and so is the text.
            return [((values[''] || []) as string[]).join('##')];
        case 'date': {
            const { DAY, MONTH, YEAR } = DATA_SUBFIELDS;
            // Midnight UTC in seconds. Date.UTC counts months from 0, hence the - 1: year 1970,
            // month 1, day 2 gives 86400.
            const day = Date.UTC(Number(values[YEAR]), Number(values[MONTH]) - 1, Number(values[DAY])) / 1000;

            // Without a year, the calculated day would be NaN, so it isn't stored.
            return [values[YEAR] ? String(day) : ''];
        }
        case 'latlong':
            return [get(DATA_SUBFIELDS.LATITUDE), get(DATA_SUBFIELDS.LONGITUDE)];
        case 'url':
            return [get(DATA_SUBFIELDS.URL), get(DATA_SUBFIELDS.LINK_TEXT)];
        case 'file':
        case 'picture':
            // The content only marks that a draft was given. The files themselves lie in the file
            // area, and the second part keeps the alternative text.
            return [draft ? 'file' : '', get(DATA_SUBFIELDS.ALT_TEXT)];
        default:
            return [get('')];
    }
}

defineCommentArea(`${DATA_COMMENTS.COMPONENT}/${DATA_COMMENTS.AREA}`, {
    // The item of a comment is an entry. The module is checked before the course is given away.
    getCourse: ({ itemid }, site, user) => {
        const { database } = site.rows(databaseEntries).get(itemid);
        getModuleFor(site, user, getModuleId('data', database));

        return site.rows(databases).get(database).course;
    },
});

defineRatingArea(DATABASE_RATINGS, {
    // Going through getEntryFor ties ratings to visibility: an entry that the caller can't see is
    // refused here as well. A database without ratings has scale 0.
    getThing(item, call) {
        const { database, entry } = getEntryFor(call, item);

        return {
            author: entry.user,
            module: getModuleId('data', database.id),
            scale: database.rated ?? 0,
            method: RATING_AGGREGATES.AVERAGE,
        };
    },
    // The author is the one that getThing returns, so nobody rates their own entry.
    canRate: ({ author }, { user }) => author !== user.id,
    canSeeRaters: () => true,
});

defineTagArea('mod_data/data_records', call =>
    call.site
        .rows(databaseEntries)
        .all.filter(({ tags }) => tags?.length)
        .flatMap(({ id, tags = [] }) => {
            // getEntryFor throws for an entry that the caller may not see. Caught here, that drops
            // one entry from the result; uncaught, it would end the search for all the others. An
            // entry shows under the value of its first field.
            try {
                const { database, entry } = getEntryFor(call, id);

                return [
                    {
                        tags,
                        name: entry.values[1]?.[0] ?? '',
                        url: `${call.site.url}/mod/data/view.php?d=${database.id}&rid=${id}`,
                        details: call.html(database.name),
                    },
                ];
            } catch {
                // The database isn't for everybody.
                return [];
            }
        }),
);
