/** The site refuses the user's token: it is unknown to it, or no longer valid. */
export const INVALID_TOKEN_ERROR_CODE = 'invalidtoken';

/** The site lets nobody in this way. The message says whether the token is the reason, or the function, or the network. */
export const ACCESS_ERROR_CODE = 'accessexception';

/** These tell the state of the user's account or of the site, not that something is wrong with the request. */
export const ACCOUNT_OR_SITE_STATE_ERROR_CODES = [
    'userdeleted',
    'upgraderunning',
    'forcepasswordchangenotice',
    'usernotfullysetup',
    'sitepolicynotagreed',
    'sitemaintenance',
    'wsaccessusersuspended',
    'wsaccessuserdeleted',
];

/** The site refuses a call because of the person whom it concerns. */
export const REFUSED_USER_ERROR_CODES = {
    DELETED: ['userdeleted', 'wsaccessuserdeleted'],
    SUSPENDED: ['wsaccessusersuspended'],
    NO_LOGIN: ['wsaccessusernologin'],
};

/** The user must do something on the site before it answers. */
export const UNFINISHED_ACCOUNT_ERROR_CODES = {
    NOT_FULLY_SETUP: 'usernotfullysetup',
    PASSWORD_CHANGE: 'forcepasswordchangenotice',
    POLICY: 'sitepolicynotagreed',
} as const;

/** Something that the request names is not there, or no longer. */
export const MISSING_RECORD_ERROR_CODE = 'invalidrecord';

/** The site has no such activity, or no longer. */
export const MISSING_MODULE_ERROR_CODES = [
    MISSING_RECORD_ERROR_CODE,
    'invalidcoursemodule',
    'invalidrecordunknown',
    'modulenotfound',
];

/** A file has more bytes than the site takes. */
export const TOO_LARGE_ERROR_CODE = 'upload_error_ini_size';

/** The site's database can't store what was sent. Old ones have no room for emoji. */
export const WRITE_ERROR_CODE = 'dmlwriteexception';

/** The site has trouble with its own database. A record that is missing is no such trouble: its code is "invalidrecord". */
const DATABASE_ERROR_CODE = /^(dml|ddl|db|database)/;

/** Other troubles of its own: with its disk, its sessions, its settings or its program. */
const SITE_FAULT_ERROR_CODES = [
    'cannotcreatetempdir',
    'codingerror',
    'enablewsdescription',
    'generalexceptionmessage',
    'invalidsesskey',
    'locktimeout',
    'servererror',
    'servicenotavailable',
    'sessioncannotobtainlock',
    'sessionhandlerproblem',
    'storedfilecannotcreatefile',
    'storedfilecannotcreatefiledirs',
];

const STATE_ERROR_CODES = new Set([
    ...ACCOUNT_OR_SITE_STATE_ERROR_CODES,
    ...REFUSED_USER_ERROR_CODES.NO_LOGIN,
    ...SITE_FAULT_ERROR_CODES,
    INVALID_TOKEN_ERROR_CODE,
    // Also for a function that the site's service lacks, or a network that it doesn't trust.
    ACCESS_ERROR_CODE,
]);

/**
 * Whether an error record or a warning of the site is its word on what was sent, which no other time would change. A
 * record without a code comes from a fault in the site's own program.
 */
export function isRefusal({ errorcode, warningcode }: { errorcode?: string; warningcode?: string }): boolean {
    const code = errorcode || warningcode;

    return !!code && !STATE_ERROR_CODES.has(code) && !DATABASE_ERROR_CODE.test(code);
}
