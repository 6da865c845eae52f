/** The place in the site's tree of files where everything begins that its people share. */
export const SITE_FILES_ROOT = {
    contextid: 0,
    component: '',
    filearea: '',
    contextlevel: '',
    instanceid: 0,
    itemid: 0,
    filepath: '',
    filename: '',
};

/** The place of a user's own files, together with the user's id as `instanceid`. */
export const PRIVATE_FILES_ROOT = {
    contextid: -1,
    component: 'user',
    filearea: 'private',
    contextlevel: 'user',
    itemid: 0,
    filepath: '',
    filename: '',
};

/** The site's page of the user's own files. */
export const PRIVATE_FILES_PAGE = '/user/files.php';
