import { createHash } from 'node:crypto';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { extname, join } from 'node:path';
import { gzipSync } from 'node:zlib';

/** Names the packs and what is in each. */
export const PACK_LIST = 'app-packs.json';
const PACKS = 'packs';

/** The files that there are many of. */
const TYPES: Record<string, string> = {
    '.js': 'text/javascript; charset=utf-8',
    '.mjs': 'text/javascript; charset=utf-8',
    '.json': 'application/json',
    '.svg': 'image/svg+xml',
    '.css': 'text/css; charset=utf-8',
    '.wasm': 'application/wasm',
};

/** Bytes of a pack before it is compressed. What is broken off begins again with the pack, and who needs a file opens its pack. */
const SIZE = 1_000_000;

/**
 * Writes the files of a build once more, by the hundred and compressed. Browsers keep the app in them, with a small part of the
 * work that single files take, and a phone's battery lasts longer.
 *
 * @param files With their digests. The page isn't packed: it comes last, when all others are there.
 */
export function writePacks(folder: string, files: string[]): void {
    const packs: { file: string; contents: [file: string, size: number, type: string][] }[] = [];
    let contents: [string, number, string][] = [];
    let bytes: Buffer[] = [];

    const finish = (): void => {
        if (contents.length) {
            const pack = gzipSync(Buffer.concat(bytes), { level: 9 });
            const digest = createHash('sha256').update(pack).digest('base64');
            const path = `${PACKS}/${digest.replace(/\W/g, '').slice(0, 16)}.pack`;
            writeFileSync(join(folder, path), pack);
            packs.push({ file: `/${path}?sha256-${digest}`, contents });
        }
        [contents, bytes] = [[], []];
    };

    mkdirSync(join(folder, PACKS), { recursive: true });
    // What each start needs comes together, and what not everybody keeps has packs of its own.
    const page = readFileSync(join(folder, 'index.html'), 'utf8');
    const groups = [
        (path: string) => page.includes(path.slice(1)),
        (path: string) => !path.startsWith('/assets/lib/'),
        () => true,
    ];
    const getGroup = (file: string): number => groups.findIndex(isIn => isIn(file.split('?')[0]));
    for (const group of groups.keys()) {
        for (const file of files.filter(path => getGroup(path) === group)) {
            const [path] = file.split('?');
            const type = TYPES[extname(path)];

            if (type) {
                const content = readFileSync(join(folder, path));
                contents.push([file, content.length, type]);
                bytes.push(content);
            }
            if (bytes.reduce((sum, { length }) => sum + length, 0) > SIZE) {
                finish();
            }
        }
        finish();
    }
    writeFileSync(join(folder, PACK_LIST), JSON.stringify(packs));
}
