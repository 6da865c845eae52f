import { CoreLang } from '@core/services/lang';
import { CoreTextUtils } from '@core/services/utils/text';

/** By the words that people read, whatever markup stands around them. */
export function compareNames(a: string, b: string): number {
    return CoreTextUtils.cleanTags(a).toLowerCase().localeCompare(CoreTextUtils.cleanTags(b).toLowerCase());
}

/** A name that the site gives, without markup and in the user's language, for places where no filter sees it. */
export async function getPlainName(name = ''): Promise<string> {
    // Most names have no marks of languages, and need not wait for those who read them.
    const text = /[<{]/.test(name) ? await CoreLang.filterMultilang(name) : name;

    return CoreTextUtils.cleanTags(text, { singleLine: true });
}
