import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { getIntlLocale } from '../src/core/utils/intl-locale';
import { findFiles, ROOT } from './files';

export type Texts = Record<string, string>;

/** Languages whose missing texts are better taken from a relative than from English. Their files hold only what differs. */
export const PARENTS: Texts = { 'de-du': 'de', 'en-us': 'en', 'es-mx': 'es', 'pt-br': 'pt' };

/** A text's form for a number, such as in "files_one". */
const PLURAL_FORM = /_(zero|one|two|few|many)$/;

/** What must be the same in each language: places of values, and tags. */
const FIXED_PARTS = /\{\{.*?\}\}|<[^>]+>/g;

/** The texts of "src/translations/de.json" and its like, by the codes of their languages. */
export function readTranslations(root = ROOT): Record<string, Texts> {
    return Object.fromEntries(
        findFiles('src/translations', '.json', root).map(path => [
            path.replace(/^.*\/|\.json$/g, ''),
            JSON.parse(readFileSync(join(root, path), 'utf8')) as Texts,
        ]),
    );
}

/** What is wrong with the texts of a language: missing, left over, or with other parameters than the English ones. */
export function findProblems(code: string, texts: Texts, english: Map<string, { text: string }>): string[] {
    const expected = new Set(PARENTS[code] ? [] : getExpectedKeys(code, [...english.keys()]));
    const missing = [...expected].filter(key => !texts[key]);

    return [
        ...missing.map(key => `"${key}" is missing.`),
        ...Object.entries(texts).flatMap(([key, text]) => {
            const source = english.get(key) ?? english.get(key.replace(PLURAL_FORM, ''));
            if (!source) {
                return `"${key}" is left over: there is no English text with this key.`;
            }

            // "One file" needs no number.
            const isSame = PLURAL_FORM.test(key) || getFixedParts(text) === getFixedParts(source.text);

            return isSame ? [] : `"${key}" has other parameters or tags than the English text.`;
        }),
    ].map(problem => `src/translations/${code}.json: ${problem}`);
}

/** Texts with a number have a form for each kind of number that the language knows. */
function getExpectedKeys(code: string, english: string[]): string[] {
    const forms = new Intl.PluralRules(getIntlLocale(code)).resolvedOptions().pluralCategories;

    return english.flatMap(key => {
        if (PLURAL_FORM.test(key)) {
            return [];
        }

        return english.includes(`${key}_one`)
            ? [key, ...forms.filter(form => form !== 'other').map(form => `${key}_${form}`)]
            : key;
    });
}

const getFixedParts = (text: string): string => (text.match(FIXED_PARTS) ?? []).sort().join();
