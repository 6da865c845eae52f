import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const definesPage = (element: string): RegExp => new RegExp(`selectors:\\[\\[["'\`]${element}["'\`]`);

/** What a start needs first, by its code. */
const FOR_NEWCOMERS = [definesPage('page-core-login-credentials')];
const FOR_ACCOUNTS = [
    /export\{[^}]*\bfeatures\b/,
    ...['page-core-mainmenu', 'page-core-mainmenu-home', 'page-core-courses-dashboard'].map(definesPage),
];

/** Lets the browser load the scripts of the built app's first page while it still reads those of the app itself. */
export function preloadFirstPage(folder: string): void {
    const scripts = new Map(
        readdirSync(folder)
            .filter(name => name.startsWith('chunk-') && name.endsWith('.js'))
            .map(name => [name, readFileSync(join(folder, name), 'utf8')]),
    );
    const list = (codes: RegExp[]): string => JSON.stringify(findScripts(codes, scripts));
    // The app notes whether somebody is signed in.
    const script = `
        for (const href of localStorage.getItem('isSignedIn') ? ${list(FOR_ACCOUNTS)} : ${list(FOR_NEWCOMERS)}) {
            document.head.append(Object.assign(document.createElement('link'), { rel: 'modulepreload', href }));
        }`;

    const page = join(folder, 'index.html');
    writeFileSync(
        page,
        readFileSync(page, 'utf8').replace('</head>', () => `<script>${script}</script></head>`),
    );
}

/** The scripts that hold these pieces of code, and all that they import at once. */
function findScripts(codes: RegExp[], scripts: Map<string, string>): string[] {
    const found = new Set<string>();
    const add = (name: string): void => {
        const code = scripts.get(name);

        if (code && !found.has(name)) {
            found.add(name);
            [...code.matchAll(/\b(?:import|from)"\.\/([^"]+)"/g)].forEach(([, imported]) => add(imported));
        }
    };

    for (const code of codes) {
        const script = [...scripts].find(([, text]) => code.test(text));

        if (!script) {
            throw new Error(`No script holds ${code}.`);
        }
        add(script[0]);
    }

    return [...found];
}
