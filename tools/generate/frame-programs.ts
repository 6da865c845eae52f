import { basename } from 'node:path';
import { buildSync } from 'esbuild';
import { findFiles } from '../files';
import type { GeneratedFiles } from '../generate';

/** Joins each `NAME.frame.ts` with what it imports. It runs beside the pages of a package, where it has no address to load from. */
export default function generateFramePrograms(root: string): GeneratedFiles {
    return Object.fromEntries(
        findFiles('src', '.frame.ts', root).map(path => {
            const { outputFiles } = buildSync({
                entryPoints: [path],
                absWorkingDir: root,
                bundle: true,
                write: false,
                minify: true,
                target: 'es2022',
                globalName: 'frameProgram',
            });

            return [`assets/frames/${basename(path, '.frame.ts')}.js`, outputFiles[0].text];
        }),
    );
}
