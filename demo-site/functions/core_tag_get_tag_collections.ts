/*
 * Lists the site's tag collections, which come from a constant and not from stored rows. The id
 * doubles as the sort order, so the two cannot disagree. Every collection is reported as
 * searchable, with no component or custom address of its own.
 */
import { TAG_COLLECTIONS } from '../content/tags';
import { defineFunction } from '../kit/function';
import { bool, int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: {},
    answer: {
        collections: list({
            id: int(),
            name: text(),
            isdefault: bool(),
            component: text().nullable(),
            sortorder: int(),
            searchable: bool(),
            customurl: text().nullable(),
        }),
        warnings: warnings(),
    },
    run: (_, call) => ({
        collections: TAG_COLLECTIONS.map(({ id, name, isdefault }) => ({
            id,
            name: call.html(name),
            isdefault,
            component: null,
            sortorder: id,
            searchable: true,
            customurl: null,
        })),
        warnings: [],
    }),
});
