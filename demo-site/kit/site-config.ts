/*
 * Builds the settings that the app reads from the site as one flat object of strings. Fixed
 * defaults come first, some filled in with the site's name and address, then the course colours,
 * and last whatever has been changed on this site.
 */
import { FRONT_PAGE_ITEMS } from '../../src/core/site-protocol/front-page';
import type { Site } from '../site';

/** Colours that the site gives to courses without a picture. */
const COURSE_COLOURS = [
    '#2f7d6d',
    '#4668a8',
    '#a8574a',
    '#8a6d2f',
    '#6d5aa0',
    '#3c8a9e',
    '#b0527c',
    '#5d7d34',
    '#8f5b3a',
    '#52606d',
];

/** The settings that signed-in users may read. `site.config` holds what a test or a page has changed. */
export function getSiteConfig(site: Site): Record<string, string> {
    const { NEWS_ITEMS, ENROLLED_COURSES, LIST_OF_CATEGORIES, COURSE_SEARCH_BOX } = FRONT_PAGE_ITEMS;

    // Numbers and switches are written as strings too, with '1' and '0' for on and off, to keep to
    // the declared type. The colours become numbered keys that start at 1, so the first is
    // core_admin_coursecolor1 and the tenth core_admin_coursecolor10. The spread of site.config
    // has to stay last: later keys win, so a changed setting, even a single colour, replaces its
    // default.
    return {
        fullname: site.settings.name,
        shortname: site.settings.name,
        summary: '',
        summaryformat: '1',
        frontpage: String(NEWS_ITEMS),
        frontpageloggedin: [NEWS_ITEMS, ENROLLED_COURSES, LIST_OF_CATEGORIES, COURSE_SEARCH_BOX].join(','),
        maxcategorydepth: '2',
        frontpagecourselimit: '200',
        numsections: '1',
        newsitems: '3',
        commentsperpage: '15',
        disableuserimages: '0',
        mygradesurl: `${site.url}/grade/report/overview/index.php`,
        sitepolicy: `${site.url}/policy.html`,
        sitepolicyhandler: '',
        timezone: 'Europe/London',
        forcetimezone: '99',
        calendar_startwday: '1',
        calendar_lookahead: '21',
        calendar_maxevents: '10',
        calendar_site_timeformat: '0',
        calendar_weekend: '65',
        coursegraceperiodbefore: '0',
        coursegraceperiodafter: '0',
        enablecustomreports: '1',
        enabledashboard: '1',
        searchallavailablecourses: '0',
        supportavailability: '2',
        supportpage: '',
        tool_mobile_disabledfeatures: '',
        tool_mobile_forcelogout: '0',
        tool_mobile_customlangstrings: '',
        tool_mobile_custommenuitems: '',
        tool_mobile_filetypeexclusionlist: '',
        tool_mobile_autologinmintimebetweenreq: '360',
        tool_mobile_apppolicy: '',
        ...Object.fromEntries(COURSE_COLOURS.map((colour, index) => [`core_admin_coursecolor${index + 1}`, colour])),
        ...site.config,
    };
}
