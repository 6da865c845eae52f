import { CoreTextUtils } from '@core/services/utils/text';

/** The marks of texts in several languages, as they look when they are escaped. */
const LANGUAGE_MARK = /&lt;(?:\/span|span(?: lang=&quot;[\w-]+&quot;| class=&quot;multilang&quot;){2})&gt;/g;

/** What people type into plain fields, as HTML. Of their tags, sites take only those that tell languages apart. */
export const toHtml = (typed = ''): string =>
    CoreTextUtils.escapeHTML(typed).replace(LANGUAGE_MARK, mark => CoreTextUtils.decodeHTML(mark));
