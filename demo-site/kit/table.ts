import type { Site } from '../site';
import { missingRecord } from './errors';

/** One kind of record that the site keeps, with the records it starts with. */
export interface Table<T extends { id: number }> {
    name: string;
    seed: (site: Site) => T[];
}

/**
 * Declares a table. Nothing has to be registered: the first one who asks the site for its rows fills it,
 * and a reset of the site throws them away.
 */
export function defineTable<T extends { id: number }>(name: string, seed: (site: Site) => T[] = () => []): Table<T> {
    return { name, seed };
}

/** The records of one table. They are changed in place. */
export class Rows<T extends { id: number }> {
    /** No later record gets the id of a deleted one. */
    private lastId: number;

    constructor(
        readonly name: string,
        public all: T[],
    ) {
        this.lastId = this.getHighestId();
    }

    find(id: number): T | undefined {
        return this.all.find(row => row.id === id);
    }

    /** Fails the way the site does when no record has the id. */
    get(id: number): T {
        const row = this.find(id);

        if (!row) {
            throw missingRecord(this.name);
        }

        return row;
    }

    where(match: Partial<T>): T[] {
        const members = Object.entries(match) as [keyof T, unknown][];

        return this.all.filter(row => members.every(([name, value]) => row[name] === value));
    }

    first(match: Partial<T>): T | undefined {
        return this.where(match)[0];
    }

    add(row: Omit<T, 'id'>): T {
        this.lastId = Math.max(this.lastId, this.getHighestId()) + 1;
        const added = { ...row, id: this.lastId } as T;
        this.all.push(added);

        return added;
    }

    /** Changes the first record that matches, or adds one. */
    put(match: Partial<T>, values: Omit<T, 'id'>): T {
        const row = this.first(match);

        return row ? Object.assign(row, values) : this.add(values);
    }

    remove(match: Partial<T>): void {
        const removed = new Set(this.where(match));
        this.all = this.all.filter(row => !removed.has(row));
    }

    private getHighestId(): number {
        return Math.max(0, ...this.all.map(({ id }) => id));
    }
}
