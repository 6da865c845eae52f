/** The site refuses the user's token: it is unknown to it, or no longer valid. */
export const EXPIRED_TOKEN_ERROR_CODES = ['invalidtoken', 'accessexception'];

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
