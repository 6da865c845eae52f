import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** What a start shows first, by the names of the elements. */
const NEWCOMERS_PAGES = ['page-core-login-credentials'];
const SIGNED_IN_PAGES = ['page-core-mainmenu', 'page-core-mainmenu-home', 'page-core-courses-dashboard'];

/** Lets the browser load the scripts of the built app's first page while it still reads those of the app itself. */
export function preloadFirstPage(folder: string): void {
    const scripts = new Map(
        readdirSync(folder)
            .filter(name => name.startsWith('chunk-') && name.endsWith('.js'))
            .map(name => [name, readFileSync(join(folder, name), 'utf8')]),
    );
    const list = (pages: string[]): string => JSON.stringify(findScripts(pages, scripts));
    // The app notes whether somebody is signed in.
    const script = `
        for (const href of localStorage.getItem('isSignedIn') ? ${list(SIGNED_IN_PAGES)} : ${list(NEWCOMERS_PAGES)}) {
            document.head.append(Object.assign(document.createElement('link'), { rel: 'modulepreload', href }));
        }`;

    const page = join(folder, 'index.html');
    writeFileSync(
        page,
        readFileSync(page, 'utf8').replace('</head>', () => `<script>${script}</script></head>`),
    );
}

/** The scripts that define these elements, and all that they import at once. */
function findScripts(elements: string[], scripts: Map<string, string>): string[] {
    const found = new Set<string>();
    const add = (name: string): void => {
        const code = scripts.get(name);

        if (code && !found.has(name)) {
            found.add(name);
            [...code.matchAll(/\b(?:import|from)"\.\/([^"]+)"/g)].forEach(([, imported]) => add(imported));
        }
    };

    for (const element of elements) {
        const definition = [...scripts].find(([, code]) =>
            new RegExp(`selectors:\\[\\[["'\`]${element}["'\`]`).test(code),
        );

        if (!definition) {
            throw new Error(`No script defines <${element}>.`);
        }
        add(definition[0]);
    }

    return [...found];
}
