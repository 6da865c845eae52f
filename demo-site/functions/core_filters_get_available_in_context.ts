/*
 * Answers the state of the site's filters for each asked context. The result depends on nothing
 * but the parameters and the fixed list, so all contexts get the same filters and states.
 */
import { type ContextLevel, contextId } from '../kit/contexts';
import { defineFunction } from '../kit/function';
import { int, list, text, warnings } from '../kit/types';

/** The filters that the site has switched on everywhere, in their order. */
const FILTERS = ['multilang', 'mathjaxloader', 'mediaplugin', 'displayh5p'];

export default defineFunction({
    parameters: { contexts: list({ contextlevel: text(), instanceid: int() }) },
    answer: {
        filters: list({
            contextlevel: text(),
            instanceid: int(),
            contextid: int(),
            filter: text(),
            localstate: int(),
            inheritedstate: int(),
        }),
        warnings: warnings(),
    },
    run({ contexts }) {
        // Gives one row for each pair of context and filter, grouped by context: two contexts make
        // eight rows. The level and instance id are repeated in each row so that a client can
        // match it to its request.
        return {
            filters: contexts.flatMap(({ contextlevel, instanceid }) =>
                FILTERS.map(filter => ({
                    contextlevel,
                    instanceid,
                    contextid: contextId(contextlevel as ContextLevel, instanceid),
                    filter,
                    localstate: 0,
                    inheritedstate: 1,
                })),
            ),
            warnings: [],
        };
    },
});
