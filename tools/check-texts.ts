import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import ts from 'typescript';
import { findFiles, ROOT } from './files';
import { readEnglishTexts } from './texts';
import { findProblems, readTranslations } from './translations';

// Compares the texts that the code asks for with the English ones: each key in the code must exist, and each text must
// be used. Then the translations with the English texts. `core.reason${code}` uses all texts that begin so.

interface Use {
    /** Matches the keys that the code may mean here. */
    pattern: RegExp;
    key: string;
    place: string;
}

const KEY = /^(core|addon|assets)\.[\w.:-]*$/;

/** Texts in a template, and what is joined to them. */
const TEMPLATE_TEXT = /(\+\s*)?(['"])((?:core|addon|assets)\.[\w.:-]*)\2(\s*\+)?/g;

const WILDCARD = '[\\w.:-]+';

/** Markers of the same form that are no texts. */
const NO_TEXTS = ['addon.grades', 'addon.participants', 'core.dont_show_error', 'core.tag'];

/** Site plug-ins may ask for these. The app itself has a better form, such as one for each plural. */
const TEXTS_FOR_PLUG_INS = ['core.ago', 'core.allgroups', 'core.reminders.timebefore', 'core.site'];

/** `Translate` chooses it by the number in the text. */
const PLURAL_FORM = /_(zero|one|two|few|many)$/;

const texts = readEnglishTexts();
const keys = Object.keys(JSON.parse(read('generated/assets/lang/en.json')));
const uses = [...findFiles('src', '.ts'), ...findFiles('src', '.html')]
    .filter(path => !/\.(spec|worker|d)\.ts$|^src\/testing\//.test(path))
    .flatMap(path => (path.endsWith('.html') ? findInTemplate(read(path), path, 1) : findInCode(path)))
    .filter(({ key }) => !NO_TEXTS.includes(key));

const problems = [
    ...uses
        .filter(({ pattern }) => !keys.some(key => pattern.test(key)))
        .map(({ place, key }) => `${place}: no English text has the key "${key}".`),
    ...findUnused(),
    ...Object.entries(readTranslations()).flatMap(([code, translated]) => findProblems(code, translated, texts)),
];

if (problems.length) {
    console.error(problems.join('\n'));
    process.exit(1);
}

function findUnused(): string[] {
    const plain = new Set(uses.map(({ key }) => key));
    const patterns = uses.filter(({ key }) => key.includes('…')).map(({ pattern }) => pattern);

    return [...texts]
        .filter(([key]) => {
            const asked = key.replace(PLURAL_FORM, '');

            return (
                !TEXTS_FOR_PLUG_INS.includes(asked) &&
                !plain.has(asked) &&
                !patterns.some(pattern => pattern.test(asked))
            );
        })
        .map(([key, { path }]) => `${path}: nothing uses "${key}".`);
}

function findInCode(path: string): Use[] {
    const file = ts.createSourceFile(path, read(path), ts.ScriptTarget.Latest, true);
    const found: Use[] = [];

    visit(file);

    return found;

    function visit(node: ts.Node): void {
        const line = file.getLineAndCharacterOfPosition(node.getStart()).line + 1;

        if (ts.isTemplateExpression(node)) {
            add([node.head.text, ...node.templateSpans.map(({ literal }) => literal.text)], line);
        } else if (ts.isStringLiteralLike(node) && !ts.isImportDeclaration(node.parent)) {
            if (KEY.test(node.text)) {
                if (!isCompared(node)) {
                    add(isPlus(node.parent) ? [node.text, ''] : [node.text], line);
                }
            } else {
                found.push(...findInTemplate(node.text, path, line));
            }
        }

        ts.forEachChild(node, visit);
    }

    function add(parts: string[], line: number): void {
        if (KEY.test(parts[0])) {
            found.push(toUse(parts, `${path}:${line}`));
        }
    }
}

function isPlus(node: ts.Node): boolean {
    return ts.isBinaryExpression(node) && node.operatorToken.kind === ts.SyntaxKind.PlusToken;
}

/** `key.startsWith('core.df')` asks for no text. */
function isCompared({ parent }: ts.Node): boolean {
    return ts.isCallExpression(parent) && parent.expression.getText().endsWith('.startsWith');
}

function findInTemplate(template: string, path: string, firstLine: number): Use[] {
    return [...template.matchAll(TEMPLATE_TEXT)].map(match => {
        const line = firstLine + template.slice(0, match.index).split('\n').length - 1;

        return toUse(match[4] ? [match[3], ''] : [match[3]], `${path}:${line}`);
    });
}

function toUse(parts: string[], place: string): Use {
    // A beginning alone, such as "assets.countries.", is there to be completed.
    if (parts.at(-1)?.endsWith('.')) {
        parts = [...parts, ''];
    }

    const pattern = parts.map(part => part.replace(/[.\\$]/g, '\\$&')).join(WILDCARD);

    return { pattern: new RegExp(`^${pattern}$`), key: parts.join('…'), place };
}

function read(path: string): string {
    return readFileSync(join(ROOT, path), 'utf8');
}
