import type { H5PSemanticsField, H5PSelectOption } from './types';

/**
 * choose('4.0', '3.0') gives [{ value: '4.0' }, { value: '3.0' }]; the options have no labels.
 */
const choose = (...values: string[]): H5PSelectOption[] => values.map(value => ({ value }));

const LICENSES = choose(
    ...['U', 'CC BY', 'CC BY-SA', 'CC BY-ND', 'CC BY-NC', 'CC BY-NC-SA', 'CC BY-NC-ND', 'CC0 1.0', 'CC PDM'],
    ...['GNU GPL', 'PD', 'ODC PDDL', 'C'],
);
const VERSIONS = choose('4.0', '3.0', '2.5', '2.0', '1.0', 'v3', 'v2', 'v1', 'CC0 1.0', 'CC PDM', '-');

/**
 * Takes one parameter only, so "map" can call it directly: the index that "map" passes along is
 * ignored.
 */
const text = (name: string): H5PSemanticsField => ({ name, type: 'text', optional: true });
const year = (name: string): H5PSemanticsField => ({ name, type: 'number', min: -9999, max: 9999, optional: true });

/** What a package says of itself: who made it, and what others may do with it. */
export const METADATA_FIELDS: H5PSemanticsField = {
    type: 'group',
    fields: [
        ...['title', 'a11yTitle', 'source', 'licenseExtras', 'authorComments', 'contentType', 'defaultLanguage'].map(
            text,
        ),
        { name: 'license', type: 'select', options: LICENSES },
        { name: 'licenseVersion', type: 'select', options: VERSIONS, optional: true },
        year('yearFrom'),
        year('yearTo'),
        {
            name: 'authors',
            type: 'list',
            field: {
                type: 'group',
                fields: [
                    text('name'),
                    { name: 'role', type: 'select', options: choose('Author', 'Editor', 'Licensee', 'Originator') },
                ],
            },
        },
        {
            name: 'changes',
            type: 'list',
            field: { type: 'group', fields: [text('date'), text('author'), text('log')] },
        },
    ],
};

/** The same for a picture, a sound or a film of an older package. */
export const COPYRIGHT_FIELDS: H5PSemanticsField = {
    type: 'group',
    fields: [
        ...['title', 'author', 'year', 'source'].map(text),
        { name: 'license', type: 'select', options: LICENSES },
        { name: 'version', type: 'select', options: VERSIONS, optional: true },
    ],
};
