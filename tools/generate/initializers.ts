/*
 * Turns each initializer file into a default import and an array entry, both under a variable name
 * made from the file's name.
 */
import { findFiles, toImportPath } from '../files';
import type { GeneratedFiles } from '../generate';

/** Lists the start-up initializers: the default export of each file in their folder. */
export default function generateInitializers(root: string): GeneratedFiles {
    // Specs, declarations and an index would otherwise be listed as initializers too.
    const initializers = findFiles('src/core/initializers', '.ts', root)
        .filter(path => !/(\.spec|\/index|\.d)\.ts$/.test(path))
        .map(path => ({ name: toVariable(path), path: toImportPath(path) }));

    return {
        'initializers.ts': [
            ...initializers.map(({ name, path }) => `import ${name} from '${path}';`),
            '',
            'export const initializers: (() => void | Promise<void>)[] = [',
            ...initializers.map(({ name }) => `    ${name},`),
            '];',
            '',
        ].join('\n'),
    };
}

/** "src/core/initializers/watch-network.ts" becomes "watchNetwork". */
function toVariable(path: string): string {
    // Each run of other characters goes, together with the character after it, which returns as a
    // capital: "-n" becomes "N".
    return path
        .slice(path.lastIndexOf('/') + 1, -'.ts'.length)
        .replace(/[^a-z0-9]+(\w)/gi, (_, letter: string) => letter.toUpperCase());
}
