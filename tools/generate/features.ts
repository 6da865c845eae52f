/*
 * Scans the sources for files with each of the two endings and writes a module per ending, in
 * which every file found becomes one import and one entry of the `features` array, in the order of
 * `findFiles`.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { findFiles, toImportPath } from '../files';
import type { GeneratedFiles } from '../generate';

/**
 * Lists what features register: the one constant that each NAME.start.ts and NAME.feature.ts exports. The app loads the
 * latter with the first account.
 */
export default function generateFeatures(root: string): GeneratedFiles {
    return { 'start.ts': listFeatures('.start.ts', root), 'features.ts': listFeatures('.feature.ts', root) };
}

function listFeatures(ending: string, root: string): string {
    const features = findFiles('src', ending, root).map(path => ({
        name: getModuleName(path, readFileSync(join(root, path), 'utf8')),
        path: toImportPath(path),
    }));

    return [
        "import type { EnvironmentProviders } from '@angular/core';",
        ...features.map(({ name, path }) => `import { ${name} } from '${path}';`),
        '',
        'export const features: EnvironmentProviders[] = [',
        ...features.map(({ name }) => `    ${name},`),
        '];',
        '',
    ].join('\n');
}

function getModuleName(path: string, code: string): string {
    // With the m flag, ^ matches at each line start, so an indented or unexported constant doesn't
    // count.
    const names = [...code.matchAll(/^export const (\w+Module)\b/gm)].map(match => match[1]);

    // Without a name the import can't be written, and with two names one would silently go
    // unregistered, so either stops the generation.
    if (names.length !== 1) {
        throw new Error(`${path} must export exactly one constant whose name ends in "Module".`);
    }

    return names[0];
}
