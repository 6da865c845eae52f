/*
 * Reads the colours back from the text that `makeAccentStyle` returns and measures their contrast,
 * for light and dark surfaces. A second test expects an error for a colour name.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { getContrast, makeAccentStyle } from './accent';

const SURFACES = { light: '#eceef5', dark: '#1a1d27' };

test("Each school's colour can be read in light and dark", () => {
    for (const color of ['#a11d33', '#ffe600', '#000', '#ffffff', '#00b894', '#3d4fc4', '#808080']) {
        const style = makeAccentStyle(color, SURFACES.light, SURFACES.dark);
        // Splitting at the closing brace gives the light rule first and the dark one second. The
        // colon in each pattern keeps `--core-accent` from matching `--core-accent-soft`.
        const [light, dark] = style.split('}').map(rule => ({
            accent: /--core-accent:(#\w+)/.exec(rule)?.[1] ?? '',
            soft: /--core-accent-soft:(#\w+)/.exec(rule)?.[1] ?? '',
            on: /--core-on-accent:(#\w+)/.exec(rule)?.[1] ?? '',
        }));

        for (const [name, { accent, soft, on }, surface] of [
            ['light', light, SURFACES.light],
            ['dark', dark, SURFACES.dark],
        ] as const) {
            for (const background of [surface, soft, on]) {
                assert.ok(getContrast(accent, background) >= 4.5, `${color} in ${name}: ${accent} on ${background}`);
            }
        }
    }
});

test('What is no colour stops the build', () => {
    assert.throws(() => makeAccentStyle('red', SURFACES.light, SURFACES.dark), /"red" is no colour/);
});
