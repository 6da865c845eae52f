import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { findFiles, ROOT } from './files';

/** Texts of generated files by their path under `generated/`. */
export type GeneratedFiles = Record<string, string>;

/**
 * Writes everything under `generated/`, which runs before each build, test and lint. Each file in `tools/generate/`
 * exports one function that gets the project's folder and answers the files it makes.
 */
export async function generate(): Promise<void> {
    for (const path of findFiles('tools/generate', '.ts')) {
        if (path.endsWith('.test.ts')) {
            continue;
        }

        const module = await import(pathToFileURL(join(ROOT, path)).href);
        const files: GeneratedFiles = await module.default(ROOT);

        for (const [name, text] of Object.entries(files)) {
            write(join(ROOT, 'generated', name), text);
        }
    }
}

/** Leaves unchanged files alone, so that watching builds stay calm, and never shows a half-written one. */
function write(path: string, text: string): void {
    if (existsSync(path) && readFileSync(path, 'utf8') === text) {
        return;
    }

    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(`${path}.${process.pid}`, text);
    renameSync(`${path}.${process.pid}`, path);
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
    await generate();
}
