import { Injectable } from '@angular/core';
import { chooseLanguageBlocks } from '@core/features/filter/classes/language-blocks';
import { CoreFilterDefaultHandler } from '@core/features/filter/services/handlers/default-filter';
import { makeSingleton } from '@core/singletons/singletons';

/** `{mlang en}…{mlang}` */
const BLOCK = /\{\s*mlang\s+(?<language>[\w-]+)\s*\}(?<text>.*?)\{\s*mlang\s*\}/;

/** The second form of texts in several languages, which also fits where no tags do. */
@Injectable({ providedIn: 'root' })
export class AddonFilterMultilang2HandlerService extends CoreFilterDefaultHandler {
    override name = 'AddonFilterMultilang2Handler';
    override filterName = 'multilang2';

    override filter(text: string): Promise<string> {
        return chooseLanguageBlocks(text, BLOCK);
    }
}

export const AddonFilterMultilang2Handler = makeSingleton(AddonFilterMultilang2HandlerService);
