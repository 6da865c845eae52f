/*
 * Lists the site's settings as pairs of name and value. A section keeps just the names that start
 * with it, and an empty one keeps them all.
 */
import { getSiteConfig } from '../kit/site-config';
import { defineFunction } from '../kit/function';
import { list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { section: text().default('') },
    answer: { settings: list({ name: text(), value: text() }), warnings: warnings() },
    run({ section }, { site }) {
        return {
            settings: Object.entries(getSiteConfig(site))
                .filter(([name]) => !section || name.startsWith(section))
                .map(([name, value]) => ({ name, value })),
            warnings: [],
        };
    },
});
