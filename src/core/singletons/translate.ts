import { Injectable } from '@angular/core';
import { type LangChangeEvent, TranslateService } from '@ngx-translate/core';
import type { Subject } from 'rxjs';
import { makeSingleton } from './singletons';

/** The translation library's service, which also lets the app announce that texts changed within a language. */
@Injectable()
export class CoreTranslateService extends TranslateService {
    override get onLangChange(): Subject<LangChangeEvent> {
        return this._onLangChange;
    }
}

export const Translate = makeSingleton(CoreTranslateService);
