import { type EnvironmentProviders, Injectable, makeEnvironmentProviders } from '@angular/core';
import {
    type InterpolatableTranslationObject,
    type LangChangeEvent,
    provideTranslateService,
    TranslateService,
    type TranslationObject,
} from '@ngx-translate/core';
import { from, type Observable, of, type Subject } from 'rxjs';
import { makeSingleton } from './singletons';

/** The translation library's service, which also lets the app announce that texts changed within a language. */
@Injectable()
export class CoreTranslateService extends TranslateService {
    private readonly loading = new Map<string, Promise<InterpolatableTranslationObject>>();

    override get onLangChange(): Subject<LangChangeEvent> {
        return this._onLangChange;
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

    /** The library's own loading can do more than the app needs, and takes longer to start. */
    protected override loadOrExtendLanguage(lang: string): Observable<InterpolatableTranslationObject> {
        const texts = this.getTranslations(lang);

        return texts ? of(texts) : from(this.loadTexts(lang));
    }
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
