/*
 * Collects the English texts of the features in one map, with the folder of each file turned into
 * the prefix of its keys. A file in an unexpected place, broken JSON or a nested value ends the
 * reading with an error that starts with the path.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { findFiles, ROOT } from './files';

/** An English text and the file that defines it. */
export interface EnglishText {
    text: string;
    path: string;
}

/** All English texts by their full keys, joined from the `lang.json` of each feature. */
export function readEnglishTexts(root = ROOT): Map<string, EnglishText> {
    const texts = new Map<string, EnglishText>();

    for (const path of findFiles('src', '/lang.json', root)) {
        const prefix = getPrefix(path);

        for (const [key, text] of Object.entries(parse(root, path))) {
            if (typeof text !== 'string') {
                throw new Error(`${path}: "${key}" must be a text. Keys are flat.`);
            }
            // If two files yield the same full key, the later one wins.
            texts.set(prefix + key, { text, path });
        }
    }

    return texts;
}

/** "src/core/features/login/lang.json" gives "core.login.", "src/addons/mod/choice/lang.json" "addon.mod_choice.". */
function getPrefix(path: string): string {
    if (path === 'src/core/lang.json') {
        return 'core.';
    }
    if (path === 'src/core/services/utils/mimetype/lang.json') {
        return 'assets.mimetypes.';
    }

    // The folder may span levels: "src/addons/mod/choice/lang.json" gives "addons" and
    // "mod/choice", which becomes "mod_choice". Without a match, the empty array leaves both
    // undefined.
    const [, room, folder] = /^src\/(core\/features|addons)\/(.+)\/lang\.json$/.exec(path) ?? [];

    if (!room) {
        throw new Error(`${path}: texts belong to src/core or to the folder of a feature.`);
    }

    return `${room === 'addons' ? 'addon' : 'core'}.${folder.replaceAll('/', '_')}.`;
}

function parse(root: string, path: string): Record<string, unknown> {
    try {
        return JSON.parse(readFileSync(join(root, path), 'utf8'));
    } catch (error) {
        // The parser's own message doesn't name the file.
        throw new Error(`${path}: ${(error as Error).message}`);
    }
}
