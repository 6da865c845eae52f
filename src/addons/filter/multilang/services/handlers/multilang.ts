import { Injectable } from '@angular/core';
import { chooseLanguageBlocks } from '@core/features/filter/classes/language-blocks';
import { CoreFilterDefaultHandler } from '@core/features/filter/services/handlers/default-filter';
import { makeSingleton } from '@core/singletons/singletons';

/** `<span lang="en" class="multilang">…</span>`, with the two attributes in any order. */
const BLOCK =
    /<span(?=[^>]*\sclass=["']?multilang["'\s>])[^>]*?\slang=["']?(?<language>[\w-]+)[^>]*>(?<text>.*?)<\/span>/;

/** Shows the user's language of texts that are written in several. */
@Injectable({ providedIn: 'root' })
export class AddonFilterMultilangHandlerService extends CoreFilterDefaultHandler {
    override name = 'AddonFilterMultilangHandler';
    override filterName = 'multilang';

    override filter(text: string): Promise<string> {
        return chooseLanguageBlocks(text, BLOCK);
    }
}

export const AddonFilterMultilangHandler = makeSingleton(AddonFilterMultilangHandlerService);
