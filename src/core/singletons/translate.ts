import { type EnvironmentProviders, Injectable, makeEnvironmentProviders } from '@angular/core';
import {
    type InterpolatableTranslationObject,
    type InterpolationParameters,
    type LangChangeEvent,
    provideTranslateService,
    TranslateService,
    type TranslationObject,
} from '@ngx-translate/core';
import { from, type Observable, of, type Subject } from 'rxjs';
import { getIntlLocale } from '@core/utils/intl-locale';
import { makeSingleton } from './singletons';

/** The translation library's service, which also lets the app announce that texts changed within a language. */
@Injectable()
export class CoreTranslateService extends TranslateService {
    private readonly loading = new Map<string, Promise<InterpolatableTranslationObject>>();

    override get onLangChange(): Subject<LangChangeEvent> {
        return this._onLangChange;
    }

    /** The library's former name of `setFallbackLang()`. Scripts of plug-ins know it. */
    setDefaultLang(lang: string): Observable<InterpolatableTranslationObject> {
        return this.setFallbackLang(lang);
    }

    /** Emits the texts of a language, for scripts of plug-ins. */
    getTranslation(lang: string): Observable<InterpolatableTranslationObject> {
        return from(this.loadTexts(lang));
    }

    /** Resolves with the live texts of a language, which are loaded at most once. */
    async loadTexts(lang: string): Promise<InterpolatableTranslationObject> {
        const texts = this.getTranslations(lang) ?? this.loading.get(lang);
        if (texts) {
            return texts;
        }

        const loading = readPackagedTexts(lang)
            .then(packaged => {
                this.setTranslation(lang, packaged);

                return this.getTranslations(lang);
            })
            .finally(() => this.loading.delete(lang));
        this.loading.set(lang, loading);

        return loading;
    }

    /**
     * Texts with a number in them can have forms for it, such as "files" and "files_one". Each language has its own: the names
     * are those of `Intl.PluralRules`, and the text without one serves for all others.
     */
    protected override getParsedResultForKey(
        key: string,
        params?: InterpolationParameters,
        lang?: string,
    ): ReturnType<TranslateService['getParsedResultForKey']> {
        return super.getParsedResultForKey(this.findForm(key, readCount(params), lang), params, lang);
    }

    private findForm(key: string, count: number | undefined, lang = this.getCurrentLang()): string {
        if (count === undefined) {
            return key;
        }

        for (const language of [lang, this.getFallbackLang()]) {
            const texts = language
                ? (this.getTranslations(language) as Record<string, unknown> | undefined)
                : undefined;
            const form = texts && `${key}_${getPluralRules(language!).select(count)}`;
            if (form && texts[form]) {
                return form;
            }
            if (texts?.[key]) {
                return key;
            }
        }

        return key;
    }

    /** The library's own loading can do more than the app needs, and takes longer to start. */
    protected override loadOrExtendLanguage(lang: string): Observable<InterpolatableTranslationObject> {
        const texts = this.getTranslations(lang);

        return texts ? of(texts) : from(this.loadTexts(lang));
    }
}

const pluralRules = new Map<string, Intl.PluralRules>();

function getPluralRules(language: string): Intl.PluralRules {
    const rules = pluralRules.get(language) ?? new Intl.PluralRules(getIntlLocale(language));
    pluralRules.set(language, rules);

    return rules;
}

function readCount(params?: InterpolationParameters): number | undefined {
    const { $a, count } = (params ?? {}) as { $a?: unknown; count?: unknown };
    const value = count ?? ($a instanceof Object ? ($a as { count?: unknown }).count : $a);

    return typeof value === 'number' ? value : undefined;
}

/** Reads the texts that come with the app. */
async function readPackagedTexts(lang: string): Promise<TranslationObject> {
    const response = await fetch(`assets/lang/${encodeURIComponent(lang)}.json`);
    if (!response.ok) {
        throw new Error(`There are no texts for the language "${lang}"`);
    }

    return response.json() as Promise<TranslationObject>;
}

export const Translate = makeSingleton(CoreTranslateService);

export function provideTranslations(): EnvironmentProviders {
    return makeEnvironmentProviders([
        provideTranslateService(),
        CoreTranslateService,
        { provide: TranslateService, useExisting: CoreTranslateService },
    ]);
}
