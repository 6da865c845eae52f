/*
 * Describes the site and the caller in a single answer: names and addresses, the functions on
 * offer, limits, features and the caller's access key. Values come from the site's settings, the
 * home course, the user and a few helpers, while others are fixed. Clients can read from the
 * function list what this site supports. The feature list stands below the export, which works
 * because it is read only once a call runs.
 */
import { courses, SITE_HOME_ID } from '../content/courses';
import { fullName } from '../content/people';
import { getUploadLimit } from '../kit/drafts';
import { defineFunction } from '../kit/function';
import { getPictureUrl } from '../kit/people';
import { getQuota } from '../kit/private-files';
import { bool, int, list, text } from '../kit/types';
import { getThemeUrl } from '../site';

export default defineFunction({
    parameters: { serviceshortnames: list(text()).default([]) },
    answer: {
        sitename: text(),
        username: text(),
        firstname: text(),
        lastname: text(),
        fullname: text(),
        lang: text(),
        userid: int(),
        siteurl: text(),
        userpictureurl: text(),
        functions: list({ name: text(), version: text() }),
        downloadfiles: int(),
        uploadfiles: int(),
        release: text(),
        version: text(),
        mobilecssurl: text(),
        advancedfeatures: list({ name: text(), value: int() }),
        usercanmanageownfiles: bool(),
        userquota: int(),
        usermaxuploadfilesize: int(),
        userhomepage: int(),
        userprivateaccesskey: text(),
        siteid: int(),
        sitecalendartype: text(),
        usercalendartype: text(),
        userissiteadmin: bool(),
        theme: text(),
        limitconcurrentlogins: int(),
        policyagreed: int(),
    },
    run(_, { site, user }) {
        // The functions are a map keyed by name; only the names are used below.
        const { settings, functions } = site;

        // The site's name is the full name of its home course, whose id is also given as the site
        // id. Functions that the settings name as missing are held back from the list, and the
        // rest are sorted by name and all carry the site's version. Flags declared as int are sent
        // as numbers, so an agreed policy becomes 1 and one not agreed 0.
        return {
            sitename: site.rows(courses).get(SITE_HOME_ID).fullname,
            username: user.username,
            firstname: user.firstname,
            lastname: user.lastname,
            fullname: fullName(user),
            lang: user.lang,
            userid: user.id,
            siteurl: site.url,
            userpictureurl: getPictureUrl(site, user),
            functions: [...functions.keys()]
                .filter(name => !settings.missingFunctions.includes(name))
                .sort()
                .map(name => ({ name, version: settings.version })),
            downloadfiles: 1,
            uploadfiles: 1,
            release: settings.release,
            version: settings.version,
            mobilecssurl: getThemeUrl(site),
            advancedfeatures: FEATURES.map(name => ({ name, value: 1 })),
            usercanmanageownfiles: true,
            userquota: getQuota(site),
            usermaxuploadfilesize: getUploadLimit(site),
            userhomepage: 1,
            userprivateaccesskey: site.sessions.getAccessKey(user),
            siteid: SITE_HOME_ID,
            sitecalendartype: 'gregorian',
            usercalendartype: 'gregorian',
            userissiteadmin: user.isAdmin,
            theme: 'tavisk',
            limitconcurrentlogins: 0,
            policyagreed: Number(user.policyagreed),
        };
    },
});

/** Parts of the site that could be switched off. */
const FEATURES = [
    'usecomments',
    'usetags',
    'enablenotes',
    'messaging',
    'messagingallusers',
    'enableblogs',
    'enablecompletion',
    'enablebadges',
    'enablecompetencies',
    'enableavailability',
];
