import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import {
    DATABASES_FOLDER,
    type DatabaseWorkerMessage,
    SQLITE_PATH,
} from '../src/core/features/emulator/workers/database-messages';
import { DBNAME } from '../src/core/services/database/app';

const defines = (element: string): RegExp => new RegExp(`selectors:\\[\\[["'\`]${element}["'\`]`);

/** What newcomers see once their site has answered, by its code. The page around it comes with the app's own script. */
const FOR_NEWCOMERS = ['core-login-site-header', 'core-login-other-ways', 'core-show-password'].map(defines);

/** What the start of somebody who is signed in needs first. */
const FOR_ACCOUNTS = [
    /export\{[^}]*\bfeatures\b/,
    ...['page-core-mainmenu', 'page-core-mainmenu-home', 'page-core-courses-dashboard'].map(defines),
];

/** Lets the browser load what the built app's first page needs while it still reads the app's own scripts. */
export function preloadFirstPage(folder: string): void {
    const scripts = new Map(
        readdirSync(folder)
            .filter(name => name.startsWith('chunk-') && name.endsWith('.js'))
            .map(name => [name, readFileSync(join(folder, name), 'utf8')]),
    );
    const find = (code: RegExp[]): string => JSON.stringify(findScripts(scripts, code));
    // The app notes whether somebody is signed in.
    const script = `
        ${openDatabase(folder)}
        for (const href of localStorage.getItem('isSignedIn') ? ${find(FOR_ACCOUNTS)} : ${find(FOR_NEWCOMERS)}) {
            document.head.append(Object.assign(document.createElement('link'), { rel: 'modulepreload', href }));
        }`;

    const page = join(folder, 'index.html');
    writeFileSync(
        page,
        readFileSync(page, 'utf8').replace('</head>', () => `<script>${script}</script></head>`),
    );
}

/** Starts the worker of the databases, which the app takes over. It takes longer than anything else that the first page needs. */
function openDatabase(folder: string): string {
    const worker = readdirSync(folder).find(
        name => name.startsWith('worker-') && readFileSync(join(folder, name), 'utf8').includes('wasmUrl'),
    );
    if (!worker) {
        throw new Error('The worker of the databases is missing.');
    }

    // The browser compiles SQLite's functions when they are first used. These use what the app's first questions will.
    const statements = [
        "SELECT * FROM pragma_table_info('sites') WHERE name = '' ORDER BY type LIMIT 0, 1",
        'SELECT 1',
    ];
    const request: DatabaseWorkerMessage = [{ id: 0, database: DBNAME, statements }];

    return `{
            const worker = new Worker('${worker}', { type: 'module' });
            worker.postMessage({ store: '${DATABASES_FOLDER}', wasmUrl: new URL('${SQLITE_PATH}', document.baseURI).href });
            worker.postMessage(${JSON.stringify(request)});
            // Without it, the app starts one itself.
            worker.onerror = () => delete window.earlyDatabaseWorker;
            window.earlyDatabaseWorker = worker;
        }`;
}

/** The scripts that hold those pieces of code, and all that they import at once. */
function findScripts(scripts: Map<string, string>, neededCode: RegExp[]): string[] {
    const found = new Set<string>();
    const add = (name: string): void => {
        const code = scripts.get(name);

        if (code && !found.has(name)) {
            found.add(name);
            [...code.matchAll(/\b(?:import|from)"\.\/([^"]+)"/g)].forEach(([, imported]) => add(imported));
        }
    };

    for (const code of neededCode) {
        const script = [...scripts].find(([, text]) => code.test(text));

        if (!script) {
            throw new Error(`No script holds ${code}.`);
        }
        add(script[0]);
    }

    return [...found];
}
