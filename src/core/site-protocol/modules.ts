/** What an activity type supports, under the names that the site gives it. */
export const MODULE_FEATURES = {
    GRADE_HAS_GRADE: 'grade_has_grade',
    GRADE_OUTCOMES: 'grade_outcomes',
    COMPLETION_TRACKS_VIEWS: 'completion_tracks_views',
    NO_VIEW_LINK: 'no_view_link',
    GROUPS: 'groups',
    GROUPINGS: 'groupings',
    MOD_ARCHETYPE: 'mod_archetype',
    MOD_INTRO: 'mod_intro',
    MOD_PURPOSE: 'mod_purpose',
    BACKUP_ORVELA2: 'backup_orvela2',
    SHOW_DESCRIPTION: 'show_description',
} as const;

/** How the site wants a file resource or a URL to be shown. */
export const RESOURCE_DISPLAY = {
    AUTO: 0,
    EMBED: 1,
    FRAME: 2,
    OPEN: 3,
    DOWNLOAD: 4,
    POPUP: 5,
} as const;

/** The types of activities that a site comes with. New ones go to the end: the demo site makes module ids of their places. */
export const MODULE_NAMES = [
    'assign',
    'bigbluebuttonbn',
    'book',
    'chat',
    'choice',
    'data',
    'feedback',
    'folder',
    'forum',
    'glossary',
    'h5pactivity',
    'imscp',
    'label',
    'lesson',
    'lti',
    'page',
    'quiz',
    'resource',
    'scorm',
    'survey',
    'url',
    'wiki',
    'workshop',
] as const;
