import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { readDatesWords } from '../../src/core/utils/dates-locale';
import { type DurationWords, readDurationWords } from '../../src/core/utils/durations';
import { getIntlLocale } from '../../src/core/utils/intl-locale';
import type { GeneratedFiles } from '../generate';
import { readEnglishTexts } from '../texts';
import { PARENTS, readTranslations, type Texts } from '../translations';

/** Countries and territories of ISO 3166-1. */
const COUNTRIES = `
    AD AE AF AG AI AL AM AO AQ AR AS AT AU AW AX AZ BA BB BD BE BF BG BH BI BJ BL BM BN BO BQ BR BS BT BV BW
    BY BZ CA CC CD CF CG CH CI CK CL CM CN CO CR CU CV CW CX CY CZ DE DJ DK DM DO DZ EC EE EG EH ER ES ET FI
    FJ FK FM FO FR GA GB GD GE GF GG GH GI GL GM GN GP GQ GR GS GT GU GW GY HK HM HN HR HT HU ID IE IL IM IN
    IO IQ IR IS IT JE JM JO JP KE KG KH KI KM KN KP KR KW KY KZ LA LB LC LI LK LR LS LT LU LV LY MA MC MD ME
    MF MG MH MK ML MM MN MO MP MQ MR MS MT MU MV MW MX MY MZ NA NC NE NF NG NI NL NO NP NR NU NZ OM PA PE PF
    PG PH PK PL PM PN PR PS PT PW PY QA RE RO RS RU RW SA SB SC SD SE SG SH SI SJ SK SL SM SN SO SR SS ST SV
    SX SY SZ TC TD TF TG TH TJ TK TL TM TN TO TR TT TV TW TZ UA UG UM US UY UZ VA VC VE VG VI VN VU WF WS YE
    YT ZA ZM ZW
`;

const RIGHT_TO_LEFT = ['ar', 'ckb', 'fa', 'he', 'ur'];

/** Chromium doesn't know how they write dates. */
const UNKNOWN_TO_BROWSERS = ['az', 'eu', 'gl', 'hy', 'km', 'lo', 'mn', 'sq', 'tg', 'uz'];

/** Americans name the month before the day. */
const AMERICAN_TEXTS: Texts = {
    'core.strftimedatetime': '%B %d, %Y, %I:%M %p',
    'core.strftimedatetimeshort': '%b %d, %Y, %I:%M %p',
    'core.strftimedaydate': '%A, %B %d, %Y',
    'core.strftimedaydatetime': '%A, %B %d, %Y, %I:%M %p',
    'core.strftimedayshort': '%A, %B %d',
    'core.strftimerecentfull': '%a, %b %d, %Y, %I:%M %p',
};

/**
 * Joins the English texts into the file that the app loads, and gives each other configured language one with its
 * translations, parent, the names of countries, the language and direction of its texts, and the words of dates where
 * browsers lack them: what a language lacks, the app takes from its parent, and then shows in English. So these get a file even
 * if the configuration doesn't offer them. "languages.json" names those that have translations.
 */
export default function generateLanguages(root: string): GeneratedFiles {
    const { config } = JSON.parse(readFileSync(join(root, 'src/assets/config.json'), 'utf8'));
    const english = [...readEnglishTexts(root)].map(([key, { text }]) => [key, text]);
    const translations: Record<string, Texts> = {
        en: Object.fromEntries(english),
        'en-us': AMERICAN_TEXTS,
        ...readTranslations(root),
    };

    /** The language whose texts the app shows. */
    const findTextLanguage = (code: string): string =>
        code in translations ? code : PARENTS[code] ? findTextLanguage(PARENTS[code]) : 'en';

    const codes = new Set([...Object.keys(config.languages).flatMap(getFamily), 'en']);

    return {
        'languages.json': JSON.stringify(Object.keys(translations)),
        ...Object.fromEntries(
            [...codes].map(code => [
                `assets/lang/${code}.json`,
                JSON.stringify({ ...describe(code, findTextLanguage(code)), ...translations[code] }, undefined, 1),
            ]),
        ),
    };
}

/** A language and those that complete it. */
function getFamily(code: string): string[] {
    return code ? [code, ...getFamily(PARENTS[code])] : [];
}

function describe(code: string, textLanguage: string): Texts {
    const parent = PARENTS[code] ?? '';
    const countries = getCountries(code);
    const known = parent ? getCountries(parent) : {};

    return {
        'core.textlanguage': textLanguage,
        'core.thisdirection': RIGHT_TO_LEFT.includes(textLanguage) ? 'rtl' : 'ltr',
        'core.parentlanguage': parent,
        'core.dateswords': UNKNOWN_TO_BROWSERS.includes(textLanguage)
            ? JSON.stringify({ ...readDatesWords(textLanguage), ...getDurationWords(textLanguage) })
            : '',
        ...Object.fromEntries(Object.entries(countries).filter(([key, name]) => known[key] !== name)),
    };
}

function getDurationWords(language: string): DurationWords {
    const words = readDurationWords(language);

    if (language === 'tg') {
        // Of Tajik, only "3 hours ago" is known, and not "3 hours".
        words.long = words.narrow = JSON.parse(JSON.stringify(words.ago).replaceAll(' пеш', ''));
    }

    return words;
}

function getCountries(code: string): Texts {
    const names = new Intl.DisplayNames(getIntlLocale(code), { type: 'region', fallback: 'none' });

    return Object.fromEntries(
        COUNTRIES.trim()
            .split(/\s+/)
            .map(country => [`assets.countries.${country}`, names.of(country) ?? ''])
            .filter(([, name]) => name),
    );
}
