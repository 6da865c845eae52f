import { type Activity, defineActivityType, describeOpening } from '../../kit/activities';
import { defineTable } from '../../kit/table';

/** A collection of entries whose fields a teacher has chosen. */
export interface Database extends Activity {
    fields: DatabaseField[];

    /** HTML with the places of fields, by the names of the site's templates. */
    templates?: Partial<Record<string, string>>;
    approval?: boolean;
    comments?: boolean;
    timeopen?: number;
    timeclose?: number;

    /** How many entries students have to add before they see those of others. */
    requiredToView?: number;

    /** Points that entries are rated with. */
    rated?: number;
}

/** Its id follows from its place: see `getFieldId`. */
export interface DatabaseField {
    type: string;
    name: string;
    description?: string;
    required?: boolean;
    param1?: string;
    param2?: string;
}

export interface DatabaseEntry {
    id: number;
    database: number;
    user: number;
    group: number;
    created: number;
    modified: number;
    approved: boolean;

    /** What each field has, by its place: one text, or two. */
    values: Partial<Record<number, [string, string?]>>;
    tags?: string[];
}

const sources: (() => Omit<DatabaseEntry, 'id'>[])[] = [];

export const databaseEntries = defineTable<DatabaseEntry>('data_records', () =>
    sources.flatMap(source => source()).map((entry, index) => ({ ...entry, id: index + 1 })),
);

/** Entries that are there from the start. */
export function addDatabaseEntries(source: () => Omit<DatabaseEntry, 'id'>[]): void {
    sources.push(source);
}

export const databases = defineActivityType<Database>('data', {
    plural: 'Databases',
    completionRule: (_rule, database, user, site) => ({
        done: !!site.rows(databaseEntries).first({ database: database.id, user: user.id }),
        description: 'Make entries',
    }),
    dates: ({ timeopen, timeclose }) =>
        describeOpening(['timeavailablefrom', timeopen], ['timeavailableto', timeclose]),
    updates: (database, _user, since, site) => {
        const changed = site
            .rows(databaseEntries)
            .where({ database: database.id })
            .filter(({ modified }) => modified > since);

        return changed.length ? [{ name: 'entries', itemids: changed.map(({ id }) => id) }] : [];
    },
});
