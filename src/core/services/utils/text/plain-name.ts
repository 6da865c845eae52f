import { CoreLang } from '@core/services/lang';
import { CoreTextUtils } from '@core/services/utils/text';

/** A name that the site gives, without markup and in the user's language, for places where no filter sees it. */
export async function getPlainName(name = ''): Promise<string> {
    // Most names have no marks of languages, and need not wait for those who read them.
    const text = /[<{]/.test(name) ? await CoreLang.filterMultilang(name) : name;

    return CoreTextUtils.cleanTags(text, { singleLine: true });
}
