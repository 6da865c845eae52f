import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import {
    DATABASES_FOLDER,
    type DatabaseWorkerMessage,
    SQLITE_PATH,
} from '../src/core/features/emulator/workers/database-messages';
import { DBNAME } from '../src/core/services/database/app';
import { findScripts, readScripts } from './scripts';

const defines = (element: string): RegExp => new RegExp(`selectors:\\[\\[["'\`]${element}["'\`]`);

/** What newcomers see once their site has answered, by its code. The page around it comes with the app's own script. */
export const FOR_NEWCOMERS = ['core-login-site-header', 'core-login-other-ways', 'core-show-password'].map(defines);

/** What the start of somebody who is signed in needs first: the screens up to the first course. */
export const FOR_ACCOUNTS = [
    'page-core-mainmenu',
    'page-core-mainmenu-home',
    'page-core-courses-dashboard',
    'addon-block-myoverview',
    'core-courses-course-list-item',
].map(defines);

/** Lets the browser load what the built app's first page needs while it still reads the app's own scripts. */
export function preloadFirstPage(folder: string): void {
    const scripts = readScripts(folder);
    const find = (code: RegExp[]): string => JSON.stringify([...findScripts(scripts, code)]);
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
