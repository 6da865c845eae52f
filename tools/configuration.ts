import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { AppConfiguration } from '../src/core/constants';
import { getIntlLocale } from '../src/core/utils/intl-locale';
import { ROOT } from './files';

/** What `src/assets/config.json` sets. Only a build reads it. */
export type PackagedConfiguration = AppConfiguration & {
    /** The app's own address. Course content talks to no other page. */
    apporigin: string;
    accentcolor?: string;
};

interface Declaration {
    name: string;
    /** As in the code, such as "string" or "ConfiguredSite[]". */
    type: string;
    isOptional?: boolean;
}

const PATH = 'src/assets/config.json';

/** How a setting has to be written, by the type that the app declares for it. */
const FORMS: [type: RegExp, form: string, isWrittenSo: (value: unknown) => boolean][] = [
    [/^string$/, 'a text in quotes', value => typeof value === 'string'],
    [/^number$/, 'a number without quotes', value => typeof value === 'number'],
    [/^boolean$/, 'true or false, without quotes', value => typeof value === 'boolean'],
    [/\[\]$/, 'a list in [ ]', value => Array.isArray(value)],
    [/^[A-Z]/, 'a list of names and values in { }', value => value instanceof Object && !Array.isArray(value)],
];

const LANGUAGE_NAMES = new Intl.DisplayNames('en', { type: 'language', fallback: 'none' });

export function readConfiguration(root = ROOT): PackagedConfiguration {
    return JSON.parse(readFileSync(join(root, PATH), 'utf8')).config;
}

/** Ends the program if the app can't work with its settings, and says why: whoever builds it has to know, not its users. */
export function checkConfiguration(): void {
    const mistakes = findMistakes(readFileSync(join(ROOT, PATH), 'utf8'));

    if (mistakes.length) {
        console.error(mistakes.map(mistake => `${PATH}, ${mistake}`).join('\n'));
        process.exit(1);
    }
}

/** What can't work with the settings of this text, each with the name of its setting. */
export function findMistakes(text: string): string[] {
    let settings: { config?: object; build?: object };
    try {
        settings = JSON.parse(text);
    } catch (error) {
        const { message } = error as Error;
        const position = /at position (\d+)/.exec(message)?.[1] ?? text.length;

        return [`line ${text.slice(0, Number(position)).split('\n').length}: ${message}`];
    }

    const { config = {}, build = {} } = settings;
    const mistakes = [
        ...findWrongTypes(config, [...readDeclarations(), { name: 'apporigin', type: 'string' }]),
        ...findWrongTypes(
            build,
            ['isProduction', 'isTesting', 'isDevelopment'].map(name => ({ name, type: 'boolean' })),
        ),
    ];

    return mistakes.length ? mistakes : findWrongValues(config as PackagedConfiguration);
}

/** The settings that `AppConfiguration` declares. */
function readDeclarations(): Declaration[] {
    const code = readFileSync(join(ROOT, 'src/core/constants.ts'), 'utf8');
    const [, members = ''] = /^export interface AppConfiguration \{(.+?)^\}/ms.exec(code) ?? [];

    return [...members.matchAll(/^ {4}(\w+)(\?)?: (.+);$/gm)].map(([, name, mark, type]) => ({
        name,
        type,
        isOptional: !!mark,
    }));
}

function findWrongTypes(settings: object, declarations: Declaration[]): string[] {
    return declarations.flatMap(({ name, type, isOptional }) => {
        const value: unknown = settings[name as keyof typeof settings];
        if (value === undefined) {
            return isOptional ? [] : `${name}: this setting is missing.`;
        }

        const [, form, isWrittenSo] = FORMS.find(([types]) => types.test(type)) ?? [];

        return !isWrittenSo || isWrittenSo(value) ? [] : `${name}: ${JSON.stringify(value)} must be ${form}.`;
    });
}

function findWrongValues(config: PackagedConfiguration): string[] {
    const { appname, sites, apporigin, framesorigin, privacypolicy, languages, default_lang, accentcolor } = config;
    const mistakes = [
        appname.trim() ? '' : 'appname: the app needs a name.',
        isOrigin(framesorigin)
            ? ''
            : `framesorigin: "${framesorigin}" is no address such as "https://frames.school.example", without a path or a slash at its end.`,
        !isOrigin(framesorigin) || isNeighbour(apporigin, framesorigin)
            ? ''
            : `apporigin: "${apporigin}" is not the address of the app, such as "https://app.school.example". It must be another name of the same site as "${framesorigin}".`,
        default_lang in languages ? '' : `default_lang: "${default_lang}" is not among the languages.`,
        !accentcolor || /^#([\da-f]{3}|[\da-f]{6})$/i.test(accentcolor)
            ? ''
            : `accentcolor: "${accentcolor}" is no colour such as "#a11d33".`,
        !privacypolicy || isWebAddress(privacypolicy) ? '' : `privacypolicy: "${privacypolicy}" is no address.`,
        ...Object.entries(languages).map(([code, name]) =>
            isLanguage(code) && typeof name === 'string'
                ? ''
                : `languages: ${JSON.stringify({ [code]: name })} is no language such as { "pt-br": "Português (Brasil)" }.`,
        ),
        ...sites.map(site =>
            isWebAddress(site?.url)
                ? ''
                : `sites: ${JSON.stringify(site)} has no address such as { "url": "https://learn.school.example" }.`,
        ),
    ];

    return mistakes.filter(Boolean);
}

/** Whether this is the code of a language as the app writes it: "pt-br", not "pt_br" or "pt-BR", and "de", not "ger". */
function isLanguage(code: string): boolean {
    try {
        const locale = getIntlLocale(code);
        const isUsual = Intl.getCanonicalLocales(locale)[0].toLowerCase() === locale.toLowerCase();

        return isUsual && code === code.toLowerCase() && !!LANGUAGE_NAMES.of(locale);
    } catch {
        return false;
    }
}

/** Whether the second address can serve the frames of an app at the first: browsers keep things for frames of the same site only. */
function isNeighbour(apporigin: string, framesorigin: string): boolean {
    const getSite = (address: string): string => new URL(address).hostname.split('.').slice(-2).join('.');

    return isOrigin(apporigin) && apporigin !== framesorigin && getSite(apporigin) === getSite(framesorigin);
}

function isOrigin(address: string): boolean {
    return isWebAddress(address) && new URL(address).origin === address;
}

function isWebAddress(address: string): boolean {
    return URL.canParse(address) && /^https?:$/.test(new URL(address).protocol);
}
