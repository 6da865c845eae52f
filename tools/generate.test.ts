/*
 * Runs the generators on a small project in a temporary folder and checks the texts they return.
 * Most tests put a few sources there and call one generator directly with that folder; nothing is
 * written then. `generate` itself reads the real project and only writes into the temporary one.
 * The tests share the folder, so they must run one after another.
 */
import assert from 'node:assert/strict';
import { cpSync, existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { after, beforeEach, test } from 'node:test';
import { ROOT } from './files';
import { generate } from './generate';
import generateFeatures from './generate/features';
import generateInitializers from './generate/initializers';
import generateLanguages from './generate/languages';

const root = mkdtempSync(join(tmpdir(), 'generate-'));

// Only `src` is emptied between tests; what was put under `generated` stays until the end. `force`
// is for the first test, when there is no `src` yet.
beforeEach(() => {
    rmSync(join(root, 'src'), { recursive: true, force: true });
    // The real settings then overwrite this empty file, so a test that puts none of its own works
    // with the app's configured languages.
    put('src/assets/config.json', '');
    cpSync(join(ROOT, 'src/assets/config.json'), join(root, 'src/assets/config.json'));
});
after(() => rmSync(root, { recursive: true }));

function put(path: string, text: string): void {
    mkdirSync(dirname(join(root, path)), { recursive: true });
    writeFileSync(join(root, path), text);
}

test('Features are found by their files', () => {
    put('src/addons/mod/choice/choice.feature.ts', 'export const AddonModChoiceModule = 1;');
    put('src/core/features/user/user.feature.ts', 'const X = 1;\nexport const CoreUserModule = 1;');
    put('src/core/features/login/login.start.ts', 'export const CoreLoginModule = 1;');

    // `X` isn't exported, so the user feature still has exactly one constant. The ending
    // `.start.ts` sends a feature to the second list instead of the first.
    const { 'features.ts': features, 'start.ts': start } = generateFeatures(root);

    assert.match(features, /import { AddonModChoiceModule } from '@addons\/mod\/choice\/choice\.feature';/);
    assert.match(features, /\[\n {4}AddonModChoiceModule,\n {4}CoreUserModule,\n\]/);
    assert.match(start, /\[\n {4}CoreLoginModule,\n\]/);

    // The name has lost its `Module`, so the file counts as exporting none. The generator must
    // throw then, as the feature would otherwise be missing from the app without a word.
    put('src/core/features/login/login.start.ts', 'export const CoreLogin = 1;');
    assert.throws(() => generateFeatures(root), /login\.start\.ts must export exactly one constant/);
});

test('Each file of the initializers folder gives one initializer, but for the index and tests', () => {
    put('src/core/initializers/watch-network.ts', '');
    put('src/core/initializers/watch-network.spec.ts', '');
    put('src/core/initializers/index.ts', '');

    const code = generateInitializers(root)['initializers.ts'];

    // All import lines are joined, so a second one, for the index or the spec, would make the
    // texts differ.
    assert.equal(code.match(/^import .*$/gm)?.join(), "import watchNetwork from '@core/initializers/watch-network';");
});

test('Files that nothing makes any more leave the app', async () => {
    // No generator returns this name, so `generate` has to delete it after writing, while
    // `en.json`, which it has just made, must survive.
    put('generated/assets/lang/xx.json', '{}');

    await generate(join(root, 'generated'));

    assert.ok(!existsSync(join(root, 'generated/assets/lang/xx.json')));
    assert.ok(existsSync(join(root, 'generated/assets/lang/en.json')));
});

test('English texts get the prefix of their folder', () => {
    put('src/core/lang.json', '{ "ok": "OK" }');
    put('src/core/features/login/lang.json', '{ "login": "Log in" }');
    put('src/addons/mod/assign/submission/file/lang.json', '{ "pluginname": "File submissions" }');

    // Below `core/features` the folder's name follows `core.`; below `addons` the folders are
    // joined with `_` after `addon.`. The names of countries come without any `lang.json`.
    const texts = JSON.parse(generateLanguages(root)['assets/lang/en.json']);

    assert.equal(texts['core.ok'], 'OK');
    assert.equal(texts['core.login.login'], 'Log in');
    assert.equal(texts['addon.mod_assign_submission_file.pluginname'], 'File submissions');
    assert.equal(texts['assets.countries.SE'], 'Sweden');
});

test('Every configured language gets its direction, its parent and the names of countries', () => {
    const files = generateLanguages(root);
    const read = (code: string): Record<string, string> => JSON.parse(files[`assets/lang/${code}.json`]);

    // The number follows from the languages in the copied `config.json`, so a change there can
    // change it.
    assert.equal(Object.keys(files).filter(path => path.startsWith('assets/')).length, 56);
    assert.deepEqual(JSON.parse(files['languages.json']), ['en', 'en-us']);
    // Its texts are English, which is written from the left.
    assert.equal(read('he')['core.thisdirection'], 'ltr');
    assert.equal(read('de-du')['core.textlanguage'], 'en');
    assert.equal(read('fr')['assets.countries.SE'], 'Suède');
    // Serbian is usually written in Cyrillic; this code must give Latin letters.
    assert.equal(read('sr-lt')['assets.countries.SE'], 'Švedska');
    assert.equal(read('pt-br')['core.parentlanguage'], 'pt');
    // European Portuguese has "Polónia", so this shows that the names aren't taken from the parent
    // `pt`.
    assert.equal(read('pt-br')['assets.countries.PL'], 'Polônia');
});

test('A language that is offered alone comes with those that complete it', () => {
    put('src/assets/config.json', '{ "config": { "languages": { "pt-br": "Português (Brasil)" } } }');
    put('src/core/lang.json', '{ "ok": "OK" }');
    put('src/translations/pt.json', '{ "core.ok": "Certo" }');
    put('src/translations/pt-br.json', '{}');

    const files = generateLanguages(root);

    // The order counts here: the language itself, its parent `pt`, then English, though the
    // settings offer only the first.
    assert.deepEqual(
        Object.keys(files).filter(path => path.startsWith('assets/')),
        ['assets/lang/pt-br.json', 'assets/lang/pt.json', 'assets/lang/en.json'],
    );
    assert.equal(JSON.parse(files['assets/lang/pt.json'])['core.ok'], 'Certo');
});

test('Languages that browsers don’t know bring the words of their dates', () => {
    put('src/translations/gl.json', '{}');
    put('src/translations/de.json', '{}');

    const files = generateLanguages(root);
    const read = (code: string): Record<string, string> => JSON.parse(files[`assets/lang/${code}.json`]);
    // `core.dateswords` is a text that holds JSON itself, so it is parsed a second time after its
    // file.
    const { months, ago } = JSON.parse(read('gl')['core.dateswords']);

    assert.equal(months.alone[0], 'xaneiro');
    assert.deepEqual(ago.day, ['hai {0} día', 'hai {0} días']);
    assert.equal(read('de')['core.dateswords'], '');
});
