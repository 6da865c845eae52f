/*
 * Ties profile fields of type "textarea" to the rich text editor's component, and packs the text
 * together with its format into one JSON string for the site.
 */
import { Injectable, type Type } from '@angular/core';
import { CoreTextUtils } from '@core/services/utils/text';
import { makeSingleton } from '@core/singletons/singletons';
import { AddonUserProfileFieldBaseHandler } from './base';

/** The site's number for texts in HTML. */
const HTML_FORMAT = 1;

/** Long, formatted texts. */
@Injectable({ providedIn: 'root' })
export class AddonUserProfileFieldTextareaHandlerService extends AddonUserProfileFieldBaseHandler {
    readonly name = 'AddonUserProfileFieldTextareaHandler';
    readonly type = 'textarea';

    async getComponent(): Promise<Type<object>> {
        return (await import('../../components/textarea/textarea')).AddonUserProfileFieldTextareaComponent;
    }

    protected override getValueForSite(value: unknown): string {
        const text = String(value ?? '');

        // Plain lines become HTML first, as the format says HTML: "A\nB" goes out with the text
        // "<p>A<br>B</p>". Text that has tags already stays untouched, and an empty one skips the
        // formatting but is still sent as an object.
        return JSON.stringify({
            // Who edits the HTML can write lines without any.
            text: !text || CoreTextUtils.hasHTMLTags(text) ? text : CoreTextUtils.formatHtmlLines(text),
            format: HTML_FORMAT,
        });
    }
}

export const AddonUserProfileFieldTextareaHandler = makeSingleton(AddonUserProfileFieldTextareaHandlerService);
