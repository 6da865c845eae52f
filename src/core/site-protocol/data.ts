/** Where a database's record has the templates that its teacher wrote. */
export const DATA_TEMPLATES = {
    LIST_HEADER: 'listtemplateheader',
    LIST: 'listtemplate',
    LIST_FOOTER: 'listtemplatefooter',
    SINGLE: 'singletemplate',
    SEARCH: 'asearchtemplate',
    ADD: 'addtemplate',
} as const;

/** What entries can be sorted by, beside the id of a field. */
export const DATA_SORTS = { TIME_ADDED: 0, FIRST_NAME: -1, LAST_NAME: -2, APPROVED: -3, TIME_MODIFIED: -4 } as const;

/** Several options that were chosen are stored in one text. */
export const DATA_OPTION_SEPARATOR = '##';

/** Names of the parts of an answer that has several. */
export const DATA_SUBFIELDS = {
    ALT_TEXT: 'alttext',
    DAY: 'day',
    FILE: 'file',
    FORMAT: 'content1',
    LATITUDE: 'lat',
    LINK_TEXT: '1',
    LONGITUDE: 'long',
    MONTH: 'month',
    URL: '0',
    YEAR: 'year',
} as const;

/** In a search, the field's own name stands before these. */
export const DATA_SEARCH_SUFFIXES = { ALL_REQUIRED: '_allreq', DATE: '_date' } as const;

export const DATA_RATINGS = { COMPONENT: 'mod_data', AREA: 'entry' } as const;
export const DATA_COMMENTS = { COMPONENT: 'mod_data', AREA: 'database_entry' } as const;
