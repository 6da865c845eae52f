/*
 * Feeds `findMistakes` the app's own `config.json` with one thing changed at a time and compares
 * the names of the settings it complains about. The unchanged file must give no mistakes, since
 * each case builds on it. Wrong types end the search before values are looked at, so a case of one
 * kind can't set off the other.
 */
import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { findMistakes } from './configuration';
import { ROOT } from './files';

const TEXT = readFileSync(join(ROOT, 'src/assets/config.json'), 'utf8');
const { config, build } = JSON.parse(TEXT);

/**
 * `settings` replaces `config` or `build` as a whole, so callers spread the original into it.
 * `JSON.stringify` drops a setting that is `undefined`, which makes it a missing one.
 */
function findNames(settings: object): string[] {
    return findMistakes(JSON.stringify({ config, build, ...settings })).map(mistake => mistake.split(':')[0]);
}

test("What can't work is named before the app is built", () => {
    assert.deepEqual(findMistakes(TEXT), []);
    // The cases for languages keep `en`, or `default_lang` would be named as well.
    for (const [mistake, name] of [
        [{ framesorigin: 'https://frames.school.example/' }, 'framesorigin'],
        [{ framesorigin: 'https://school.example/frames' }, 'framesorigin'],
        // Its neighbour was forgotten.
        [{ framesorigin: 'https://frames.school.example' }, 'apporigin'],
        [{ apporigin: config.framesorigin }, 'apporigin'],
        [{ sites: [{ url: 'learn.school.example' }] }, 'sites'],
        [{ sites: ['https://learn.school.example'] }, 'sites'],
        [{ appname: ' ' }, 'appname'],
        [{ default_lang: 'xx' }, 'default_lang'],
        [{ accentcolor: 'red' }, 'accentcolor'],
        [{ privacypolicy: 'javascript:alert(1)' }, 'privacypolicy'],
        ...['pt_br', 'pt-BR', 'ger', 'cz', 'english', ''].map(code => [
            { languages: { en: 'English', [code]: 'x' } },
            'languages',
        ]),
    ] as const) {
        assert.deepEqual(findNames({ config: { ...config, ...(mistake as object) } }), [name]);
    }
});

test('Each setting that is missing or has a wrong type is named alone', () => {
    const optional = ['orvelaappurl'];

    for (const [name, value] of Object.entries(config)) {
        const wrong = typeof value === 'string' ? 1 : 'x';

        assert.deepEqual(findNames({ config: { ...config, [name]: wrong } }), [name]);
        assert.deepEqual(
            findNames({ config: { ...config, [name]: undefined } }),
            optional.includes(name) ? [] : [name],
        );
    }
    assert.deepEqual(findNames({ build: { ...build, isProduction: 'true' } }), ['isProduction']);
});

test('A comma too many is found by its line', () => {
    // The parser stops at the brace after the comma. Three line breaks come before it, so the text
    // up to there splits into four lines.
    const [mistake, ...others] = findMistakes('{\n  "config": {\n    "appname": "A",\n  }\n}');

    assert.match(mistake, /^line 4: /);
    assert.deepEqual(others, []);
});
