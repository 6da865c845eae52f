import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { files, type StoredFile } from './content/files';
import { users, type User } from './content/people';
import { Faults } from './kit/faults';
import type { SiteFunction } from './kit/function';
import { Sessions } from './kit/sessions';
import { Rows, type Table } from './kit/table';

/** What tells one demo site from another. */
export interface SiteSettings {
    name: string;
    /** The same, as its administrators wrote it. */
    fullname: string;
    /** Which courses it has: see `content/courses.ts`. */
    catalogue: 'college' | 'school';
    release: string;
    version: string;
    /** Functions that this site is too old for. */
    missingFunctions: string[];
    /** Parameters that came later than this site, each as `function.parameter`. */
    missingParameters: string[];
    /** Whether it wants the place of a file as a parameter, and refuses files with the status of success. */
    hasOldFiles?: boolean;
    /** Whether it writes quiz questions the old way, says little about them, and takes no files from the app for them. */
    hasOldQuestions?: boolean;
    /** A style sheet under `content/assets/themes` that gives the app the site's look. */
    theme?: string;
    hasPlugins?: boolean;
}

/** The address that the site names to the app; empty when it has no look of its own. */
export function getThemeUrl({ url, settings }: Site): string {
    return settings.theme ? `${url}/theme/styles.php/${settings.theme}` : '';
}

/** A call that was answered, for tests that look at what the app sent. */
export interface LoggedCall {
    name: string;
    parameters: unknown;
    via: 'rest' | 'ajax' | 'batch' | 'script';
    time: number;
}

/** One demo site: everything it knows is in memory, and goes away with `reset`. */
export class Site {
    /** Its address, known once it listens. */
    url = '';
    sessions = new Sessions(this);
    readonly faults = new Faults();
    calls: LoggedCall[] = [];
    /** Settings that differ from the usual ones: see `kit/site-config.ts`. */
    config: Record<string, string> = {};
    /** Whether its plug-ins add something to the app: see `content/plug-ins`. */
    hasPlugins: boolean;

    protected tables = new Map<string, Rows<{ id: number }>>();

    constructor(
        readonly settings: SiteSettings,
        readonly functions: Map<string, SiteFunction>,
    ) {
        this.hasPlugins = !!settings.hasPlugins;
    }

    /** The records of a table. */
    rows<T extends { id: number }>(table: Table<T>): Rows<T> {
        let rows = this.tables.get(table.name);

        if (!rows) {
            rows = new Rows(table.name, table.seed(this));
            this.tables.set(table.name, rows);
        }

        return rows as unknown as Rows<T>;
    }

    get users(): Rows<User> {
        return this.rows(users);
    }

    get files(): Rows<StoredFile> {
        return this.rows(files);
    }

    /** Goes back to the state of the start. Who is signed in stays signed in. */
    reset(): void {
        this.tables.clear();
        this.sessions = new Sessions(this);
        this.faults.clear();
        this.config = {};
        this.hasPlugins = !!this.settings.hasPlugins;
        this.calls = [];
    }
}

/** Loads every function, and all content, from their folders. */
export async function loadFunctions(): Promise<Map<string, SiteFunction>> {
    await importFolder('content');

    return new Map((await importFolder('functions')).map(([name, module]) => [name, module.default as SiteFunction]));
}

async function importFolder(folder: string): Promise<[string, { default?: unknown }][]> {
    const path = join(import.meta.dirname, folder);
    const names = readdirSync(path, { recursive: true, encoding: 'utf8' }).filter(
        name => name.endsWith('.ts') && !name.endsWith('.test.ts'),
    );

    return Promise.all(
        names.map(async (name): Promise<[string, { default?: unknown }]> => [
            name.slice(0, -'.ts'.length),
            await import(pathToFileURL(join(path, name)).href),
        ]),
    );
}
