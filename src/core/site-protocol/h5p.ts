/** Bits of an activity's "displayoptions": what the frame around its content hides. */
export const H5P_HIDDEN_PARTS = { FRAME: 1, COPYRIGHT: 8 } as const;

/** Where the site keeps the packages that it has checked, and gives to players. */
export const H5P_CHECKED_PACKAGES = { COMPONENT: 'core_h5p', AREA: 'export' } as const;

/** The page by which the site itself plays a package. */
export const H5P_PLAYER_PATH = '/h5p/embed.php';

/** Results and states are sent for this part of the site. */
export const H5P_TRACK_COMPONENT = 'mod_h5pactivity';

/** The id of the state in which somebody has left a content. */
export const H5P_STATE_ID = 'state';

/** Which attempts make the grade: "grademethod". */
export const H5P_GRADE_METHODS = { MANUAL: 0, HIGHEST: 1, AVERAGE: 2, LAST: 3, FIRST: 4 } as const;

/** Marks what a player tells the app: its "context". */
export const H5P_MESSAGE_CONTEXT = 'orvelaapp';

/** What such a message asks for: its "action". */
export const H5P_MESSAGE_ACTIONS = {
    POST_STATEMENTS: 'xapi_post_statement',
    POST_STATE: 'xapi_post_state',
    DELETE_STATE: 'xapi_delete_state',
} as const;
