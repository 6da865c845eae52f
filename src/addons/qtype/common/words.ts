import { CoreTextUtils } from '@core/services/utils/text';

/** What is left of a text where there is no room for markup: in lists and labels. */
export function toWords(html?: string): string {
    return CoreTextUtils.cleanTags(html, { singleLine: true, trim: true });
}
