import { type EnvironmentProviders, Injectable, makeEnvironmentProviders } from '@angular/core';
import {
    type LangChangeEvent,
    provideTranslateService,
    TranslateLoader,
    TranslateService,
    type TranslationObject,
} from '@ngx-translate/core';
import { defer, type Observable, type Subject } from 'rxjs';
import { makeSingleton } from './singletons';

/** The translation library's service, which also lets the app announce that texts changed within a language. */
@Injectable()
export class CoreTranslateService extends TranslateService {
    override get onLangChange(): Subject<LangChangeEvent> {
        return this._onLangChange;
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
        provideTranslateService({ loader: PackagedTextsLoader }),
        CoreTranslateService,
        { provide: TranslateService, useExisting: CoreTranslateService },
    ]);
}
