import { Injectable } from '@angular/core';
import { chooseLanguageBlocks } from '@core/features/filter/classes/language-blocks';
import { CoreFilterDefaultHandler } from '@core/features/filter/services/handlers/default-filter';
import { makeSingleton } from '@core/singletons/singletons';

/** Anything but the begin or end of a span. There is one way only to match a text, so that none takes long. */
const NO_SPAN = String.raw`[^<]*(?:<(?!\/?span\b)[^<]*)*`;

/** What a span holds, with spans inside of it: editors write colours and sizes so. */
const inSpan = (depth: number): string =>
    depth ? String.raw`${NO_SPAN}(?:<span\b${inSpan(depth - 1)}<\/span>${NO_SPAN})*` : NO_SPAN;

/** `<span lang="en" class="multilang">…</span>`, with the two attributes in any order. */
const BLOCK = new RegExp(
    String.raw`<span(?=[^>]*\sclass=["']?multilang["'\s>])[^>]*?\slang=["']?(?<language>[\w-]+)[^>]*>` +
        String.raw`(?<text>${inSpan(3)})<\/span>`,
);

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
