import { DATA_SEARCH_SUFFIXES } from '../../src/core/site-protocol/data';
import type { Database, DatabaseEntry } from '../content/activities/data';
import { databaseEntry, describeEntry, getDatabaseFor, getVisibleEntries, sortEntries } from '../kit/data';
import type { Call } from '../kit/call';
import { defineFunction } from '../kit/function';
import { bool, int, list, oneOf, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: {
        databaseid: int(),
        groupid: int().default(0),
        returncontents: bool().default(false),
        search: text().default(''),
        advsearch: list({ name: text(), value: text() }).default([]),
        sort: int().default(0),
        order: oneOf('ASC', 'DESC').default('ASC'),
        page: int().default(0),
        perpage: int().default(0),
    },
    answer: {
        entries: list(databaseEntry),
        totalcount: int(),
        maxcount: int().optional(),
        listviewcontents: text().optional(),
        warnings: warnings(),
    },
    run({ advsearch, databaseid, groupid, order, page, perpage, search, sort }, call) {
        const database = getDatabaseFor(call, databaseid);
        const fits = (entry: DatabaseEntry): boolean =>
            Object.values(entry.values).some(value => value?.[0].toLowerCase().includes(search.toLowerCase())) &&
            advsearch.every(({ name, value }) => matches(call, database, entry, name, JSON.parse(value), advsearch));
        const found = sortEntries(call, getVisibleEntries(call, database, groupid).filter(fits), sort, order);

        return {
            entries: found
                .slice(page * perpage, perpage ? (page + 1) * perpage : undefined)
                .map(entry => describeEntry(call, database, entry)),
            totalcount: found.length,
            warnings: [],
        };
    },
});

function matches(
    { site }: Call,
    database: Database,
    entry: DatabaseEntry,
    name: string,
    wanted: unknown,
    all: { name: string }[],
): boolean {
    const author = site.users.get(entry.user);
    if (name === 'firstname' || name === 'lastname') {
        return author[name].toLowerCase().includes(String(wanted).toLowerCase());
    }

    const [, id, suffix] = /^f_(\d+)(.*)$/.exec(name) ?? [];
    const place = Number(id) - database.id * 1000;
    const [text = ''] = entry.values[place] ?? [];

    if (suffix === DATA_SEARCH_SUFFIXES.DATE) {
        return text !== '' && new Date(Number(text) * 1000).toISOString().startsWith(String(wanted));
    }
    if (suffix === DATA_SEARCH_SUFFIXES.ALL_REQUIRED) {
        return true;
    }
    if (Array.isArray(wanted)) {
        const chosen = text.split('##');
        const needsAll = all.some(item => item.name === `f_${id}${DATA_SEARCH_SUFFIXES.ALL_REQUIRED}`);

        return needsAll ? wanted.every(one => chosen.includes(one)) : wanted.some(one => chosen.includes(one));
    }

    return text.toLowerCase().includes(String(wanted).toLowerCase());
}
