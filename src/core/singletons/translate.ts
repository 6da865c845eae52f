import { type EnvironmentProviders, Injectable, makeEnvironmentProviders } from '@angular/core';
import {
    type InterpolatableTranslationObject,
    type LangChangeEvent,
    provideTranslateLoader,
    provideTranslateService,
    TranslateLoader,
    TranslateService,
    type TranslationObject,
} from '@ngx-translate/core';
import { defer, firstValueFrom, type Observable, type Subject } from 'rxjs';
import { makeSingleton } from './singletons';

/** The translation library's service, which also lets the app announce that texts changed within a language. */
@Injectable()
export class CoreTranslateService extends TranslateService {
    override get onLangChange(): Subject<LangChangeEvent> {
        return this._onLangChange;
    }

    /** Resolves with the live texts of a language, which are loaded at most once. */
    async loadTexts(lang: string): Promise<InterpolatableTranslationObject> {
        return this.getTranslations(lang) ?? (await firstValueFrom(this.loadOrExtendLanguage(lang)!));
    }
}

/** Reads the texts that come with the app. */
@Injectable()
class PackagedTextsLoader extends TranslateLoader {
    getTranslation(lang: string): Observable<TranslationObject> {
        return defer(async () => {
            const response = await fetch(`assets/lang/${encodeURIComponent(lang)}.json`);
            if (!response.ok) {
                throw new Error(`There are no texts for the language "${lang}"`);
            }

            return response.json() as Promise<TranslationObject>;
        });
    }
}

export const Translate = makeSingleton(CoreTranslateService);

export function provideTranslations(): EnvironmentProviders {
    return makeEnvironmentProviders([
        provideTranslateService({ loader: provideTranslateLoader(PackagedTextsLoader) }),
        CoreTranslateService,
        { provide: TranslateService, useExisting: CoreTranslateService },
    ]);
}
