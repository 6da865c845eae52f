import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

/** The built app's scripts by name, without those of workers. */
export function readScripts(folder: string): Map<string, string> {
    return new Map(
        readdirSync(folder)
            .filter(name => /^(main|chunk)-.*\.js$/.test(name))
            .map(name => [name, readFileSync(join(folder, name), 'utf8')]),
    );
}

/** The scripts that hold those pieces of code, and all that they import at once. The app's own script is no part of it. */
export function findScripts(scripts: Map<string, string>, neededCode: RegExp[]): Set<string> {
    const found = new Set<string>();
    const add = (name: string): void => {
        if (isLoadedLater(name) && scripts.has(name) && !found.has(name)) {
            found.add(name);
            getImports(scripts.get(name)).forEach(add);
        }
    };

    for (const code of neededCode) {
        const script = [...scripts].find(([name, text]) => isLoadedLater(name) && code.test(text));

        if (!script) {
            throw new Error(`No script holds ${code}.`);
        }
        add(script[0]);
    }

    return found;
}

/** The script that another one only leads to, without code of its own. */
export function findDoor(code = ''): string | undefined {
    const [, exported] = /export\s*\{([^}]*)\}/.exec(code) ?? [];
    const rest = code.replace(/\b(?:import|export)\b\s*(?:\{[^}]*\})?\s*(?:from)?\s*(?:"[^"]*")?;?/g, '');

    return exported && !rest.trim() ? /\}\s*from\s*"\.\/([^"]+)"/.exec(code)?.[1] : undefined;
}

const isLoadedLater = (name: string): boolean => name.startsWith('chunk-');

const getImports = (code = ''): string[] =>
    [...code.matchAll(/\b(?:import|from)\s*["'`]\.\/([^"'`]+)["'`]/g)].map(([, name]) => name);
