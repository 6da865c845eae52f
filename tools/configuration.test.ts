import assert from 'node:assert/strict';
import { test } from 'node:test';
import { findMistakes, readConfiguration } from './configuration';

test("What can't work is named before the app is built", () => {
    const config = readConfiguration();

    assert.deepEqual(findMistakes(config), []);
    for (const [mistake, name] of [
        [{ framesorigin: 'https://frames.school.example/' }, 'framesorigin'],
        [{ framesorigin: 'https://school.example/frames' }, 'framesorigin'],
        // Its neighbour was forgotten.
        [{ framesorigin: 'https://frames.school.example' }, 'apporigin'],
        [{ apporigin: config.framesorigin }, 'apporigin'],
        [{ sites: [{ url: 'learn.school.example' }] }, 'sites'],
        [{ appname: ' ' }, 'appname'],
        [{ default_lang: 'xx' }, 'default_lang'],
        [{ accentcolor: 'red' }, 'accentcolor'],
        [{ privacypolicy: 'javascript:alert(1)' }, 'privacypolicy'],
    ] as const) {
        const mistakes = findMistakes({ ...config, ...mistake } as typeof config);
        assert.deepEqual(
            mistakes.map(text => text.split(':')[0]),
            [name],
        );
    }
});
