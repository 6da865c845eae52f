import { Injectable } from '@angular/core';
import type { CoreSite } from '@core/classes/site/site';
import { CoreConstants } from '@core/constants';
import { CoreLogger } from '@core/singletons/logger';
import { makeSingleton } from '@core/singletons/singletons';
import { CoreSubscriptions } from '@core/singletons/subscriptions';
import { Translate } from '@core/singletons/translate';
import { setDatesLocale } from '@core/utils/dates';
import { findSameLanguage } from '@core/utils/intl-locale';
import { ignoreErrors } from '@core/utils/promises';
import { CoreAppProvider } from './app';
import { CoreConfig } from './config';
import { InheritedTexts } from './lang/inherited-texts';
import { getLoadedTable, showChanges, SiteStrings, type TranslationTable } from './lang/site-strings';
import { CorePlatform } from './platform';

/** The site writes "pt_br" for the app's "pt-br". */
export type LanguageFormat = 'lms';

const CURRENT_LANGUAGE_SETTING = 'current_language';

const PARENT_KEY = 'core.parentlanguage';

/** The language that the texts of a language are in: English where nobody has translated them. */
const TEXT_LANGUAGE_KEY = 'core.textlanguage';

/** How a language that browsers don't know writes dates and durations. */
const DATES_WORDS_KEY = 'core.dateswords';

/** Where keys of custom texts began in older apps, and where they begin now. The order counts. */
const LEGACY_KEYS = [
    ['zq.core', 'core'],
    ['zq.', 'core.'],
    ['zqa.', 'addon.'],
    ['core.sidemenu', 'core.mainmenu'],
    ['addon.grades', 'core.grades'],
    ['addon.participants', 'core.user'],
];

/** Decides which language the app speaks, and lays the site's own texts over the app's. */
@Injectable({ providedIn: 'root' })
export class CoreLangProvider {
    private readonly logger = CoreLogger.getInstance('CoreLangProvider');
    /** Its texts are complete. */
    private readonly fallbackLanguage = 'en';
    private readonly defaultLanguage = CoreConstants.CONFIG.default_lang || 'en';
    private currentLanguage?: string;
    private readonly customStrings = new SiteStrings();
    private customStringsRaw?: string;
    private readonly sitePluginsStrings = new SiteStrings();
    private readonly inheritedTexts = new InheritedTexts();

    /**
     * Starts to choose the language. Until it is chosen the app speaks its default one. Resolves when that has its texts, with
     * those of the languages that complete it: the first page would show and keep their names instead.
     */
    async initialize(): Promise<void> {
        Translate.setFallbackLang(this.fallbackLanguage);
        Translate.use(this.defaultLanguage);
        Translate.onLangChange.subscribe(({ lang }) => {
            const texts = getLoadedTable(lang);
            const textLanguage = texts?.[TEXT_LANGUAGE_KEY] ?? lang;
            const datesWords = texts?.[DATES_WORDS_KEY];

            setDatesLocale(textLanguage, datesWords ? JSON.parse(datesWords) : undefined);
            document.documentElement.lang = textLanguage;
            document.documentElement.dir = Translate.instant('core.thisdirection').includes('rtl') ? 'rtl' : 'ltr';
        });

        this.initializeCurrentLanguage().catch(error => this.logger.error("The language can't be set", error));
        await Promise.all([
            ignoreErrors(this.getTranslationTable(this.defaultLanguage)),
            ignoreErrors(Translate.loadTexts(this.fallbackLanguage)),
        ]);
    }

    // The language in use.

    /** The app's language, which is found out on first use. */
    async getCurrentLanguage(format?: LanguageFormat): Promise<string> {
        if (!this.currentLanguage) {
            const language = await this.detectLanguage();
            // Another one may have been chosen meanwhile.
            this.currentLanguage ??= language;
        }

        return this.formatLanguage(this.currentLanguage, format);
    }

    /** Makes the app speak another language, now and from the next start on. */
    async changeCurrentLanguage(language: string): Promise<void> {
        await this.useLanguage(language, () => CoreConfig.set(CURRENT_LANGUAGE_SETTING, language));
    }

    private async useLanguage(language: string, store?: () => Promise<void>): Promise<void> {
        this.currentLanguage = language;

        try {
            await Promise.all([this.reloadLanguageStrings(), store?.()]);
        } finally {
            if (this.applySiteStrings(language)) {
                this.announceChanges(language);
            }
        }
    }

    getDefaultLanguage(): string {
        return this.defaultLanguage;
    }

    getFallbackLanguage(): string {
        return this.fallbackLanguage;
    }

    /** The language that completes the current one, such as "en" for "en-us". */
    getParentLanguage(): string | undefined {
        const table = this.currentLanguage && getLoadedTable(this.currentLanguage);

        return (table && table[PARENT_KEY]) || undefined;
    }

    formatLanguage(language: string, format?: LanguageFormat): string {
        return format === 'lms' ? language.replaceAll('-', '_') : language;
    }

    /** All texts of a language by their keys, with those of its parent where it has none. */
    async getTranslationTable(language: string): Promise<TranslationTable> {
        const table = (await Translate.loadTexts(language)) as TranslationTable;
        const parent = table[PARENT_KEY];

        if (parent) {
            try {
                await Translate.loadTexts(parent);
                this.applySiteStrings(parent);
                this.inheritTexts(language, parent);
            } catch (error) {
                this.logger.warn(`The texts of "${parent}" can't complete those of "${language}"`, error);
            }
        }

        return table;
    }

    // The site's own texts.

    /**
     * Replaces the texts that a site's administrator wrote. Texts that equal the last ones change nothing.
     *
     * @param text A line "key|text|language" for each.
     */
    loadCustomStrings(text?: string): void {
        if (text === this.customStringsRaw) {
            return;
        }

        this.clearCustomStrings();
        if (!text) {
            return;
        }

        const languages = new Set<string>();
        for (const line of text.split(/\r\n|\r|\n/)) {
            const [key, value, language] = line.split('|').map(field => field.trim());

            if (language !== undefined) {
                const code = toAppCode(language);
                this.customStrings.loadString(code, updateKey(key), value);
                languages.add(code);
            }
        }

        this.customStringsRaw = text;
        languages.forEach(language => this.announceChanges(language));
    }

    loadCustomStringsFromSite(site: CoreSite): void {
        this.loadCustomStrings(site.getStoredConfig('tool_mobile_customlangstrings'));
    }

    /** Gives the app its own texts back. */
    clearCustomStrings(): void {
        this.customStrings.clear();
        this.customStringsRaw = undefined;

        const parent = this.getParentLanguage();
        if (this.currentLanguage && parent) {
            this.inheritTexts(this.currentLanguage, parent);
        }
    }

    /** Adds the texts of a site's plug-in. Those of the site's administrator win. */
    addSitePluginsStrings(language: string, strings: Record<string, string>, prefix = ''): void {
        const code = toAppCode(language);
        const added = Object.entries(strings)
            .map(([name, text]) => [prefix + name, text])
            .filter(([key]) => !this.customStrings.has(code, key));

        if (added.length) {
            added.forEach(([key, text]) => this.sitePluginsStrings.loadString(code, key, convertPlaceholders(text)));
            this.announceChanges(code);
        }
    }

    /** Keeps the part of a text that is in the user's language. */
    async filterMultilang(text: string): Promise<string> {
        const [{ AddonFilterMultilangHandler }, { AddonFilterMultilang2Handler }] = await Promise.all([
            import('@addons/filter/multilang/services/handlers/multilang'),
            import('@addons/filter/multilang2/services/handlers/multilang2'),
        ]);

        return AddonFilterMultilang2Handler.filter(await AddonFilterMultilangHandler.filter(text));
    }

    protected async initializeCurrentLanguage(): Promise<void> {
        await CorePlatform.ready();

        const stored = await CoreConfig.get<string>(CURRENT_LANGUAGE_SETTING, '');
        const language = CoreAppProvider.isAutomated() ? 'en' : await this.getCurrentLanguage();

        // Everything that the first page reads would wait for the disk.
        await (language === stored ? this.useLanguage(language) : this.changeCurrentLanguage(language));
    }

    /** The user's choice, a default that is forced, the device's language or the default, whichever comes first. */
    protected async detectLanguage(): Promise<string> {
        const chosen = await CoreConfig.get<string>(CURRENT_LANGUAGE_SETTING, '');
        if (chosen) {
            return chosen;
        }

        const { default_lang, forcedefaultlanguage, languages = {} } = CoreConstants.CONFIG;
        if (default_lang && forcedefaultlanguage) {
            return default_lang;
        }

        const deviceLanguage = navigator.language.toLowerCase();

        return (
            [deviceLanguage, deviceLanguage.split('-')[0]].find(language => language in languages) ??
            findSameLanguage(deviceLanguage, Object.keys(languages)) ??
            this.defaultLanguage
        );
    }

    protected async reloadLanguageStrings(): Promise<void> {
        const language = this.currentLanguage;
        if (!language) {
            return;
        }

        await new Promise<unknown>((resolve, reject) =>
            CoreSubscriptions.once(Translate.use(language), resolve, reject, () => resolve(undefined)),
        );

        await this.getTranslationTable(language);
    }

    /** Tells everybody who shows texts that some of a language have changed. */
    protected announceChanges(language: string): void {
        showChanges(language);

        const lang = this.currentLanguage;
        const translations = lang && getLoadedTable(lang);
        if (!translations) {
            return;
        }

        const isParent = language === this.getParentLanguage();
        if (isParent) {
            this.inheritTexts(lang, language);
        }
        if (isParent || language === lang) {
            Translate.onLangChange.next({ lang, translations });
        }
    }

    /** Lays the site's texts over a language that has been loaded, and tells whether any were waiting for it. */
    private applySiteStrings(language: string): boolean {
        const hasCustomStrings = this.customStrings.loadLangStrings(language);
        const hasPluginStrings = this.sitePluginsStrings.loadLangStrings(language, key =>
            this.customStrings.has(language, key),
        );

        return hasCustomStrings || hasPluginStrings;
    }

    private inheritTexts(language: string, parent: string): void {
        this.inheritedTexts.update(
            language,
            parent,
            key => this.customStrings.has(language, key) || this.sitePluginsStrings.has(language, key),
        );
    }
}

function toAppCode(language: string): string {
    return language.replaceAll('_', '-');
}

function updateKey(key: string): string {
    return LEGACY_KEYS.reduce(
        (text, [old, current]) => (text.startsWith(old) ? current + text.slice(old.length) : text),
        key,
    );
}

/** The site writes "{$a->name}" for the app's "{{$a.name}}". */
function convertPlaceholders(text: string): string {
    return text
        .replaceAll('$a->', '$a.')
        .replace(/\{[^ {}]+\}/g, '{$&}')
        .replace(/\{(\{\{[^ {}]+\}\})\}/g, '$1');
}

export const CoreLang = makeSingleton(CoreLangProvider);
