import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { findFiles, ROOT } from './files';

/** Texts of generated files by their path under `generated/`. */
export type GeneratedFiles = Record<string, string>;

/**
 * Writes everything under `generated/`, which runs before each build, test and lint. Each file in `tools/generate/`
 * exports one function that gets the project's folder and answers the files it makes.
 */
export async function generate(folder = join(ROOT, 'generated')): Promise<void> {
    const names = new Set<string>();
    for (const path of findFiles('tools/generate', '.ts')) {
        if (path.endsWith('.test.ts')) {
            continue;
        }

        const module = await import(pathToFileURL(join(ROOT, path)).href);
        const files: GeneratedFiles = await module.default(ROOT);

        for (const [name, text] of Object.entries(files)) {
            write(folder, name, text);
            names.add(name);
        }
    }

    // The whole folder becomes a part of the app, with what other settings or older sources have left there.
    findFiles('assets', '', folder)
        .filter(name => !names.has(name))
        .forEach(name => rmSync(join(folder, name), { force: true }));
}

/** Leaves unchanged files alone, so that watching builds stay calm, and never shows a half-written one. */
function write(folder: string, name: string, text: string): void {
    const path = join(folder, name);
    if (existsSync(path) && readFileSync(path, 'utf8') === text) {
        return;
    }

    const unfinished = join(folder, `${process.pid}.part`);
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(unfinished, text);
    renameSync(unfinished, path);
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
    await generate();
}
