/*
 * Defines links to web addresses, each passed on as the one item of its module's contents.
 */
import { RESOURCE_DISPLAY } from '../../../src/core/site-protocol/modules';
import { defineActivityType, type Activity } from '../../kit/activities';
import { daysAgo } from '../../kit/clock';

export interface Link extends Activity {
    externalurl: string;
    display?: number;
}

export const urls = defineActivityType<Link>('url', {
    plural: 'URLs',
    // The address travels in `fileurl` and the activity's name serves as file name. A link without
    // a time of change counts as changed 30 days ago.
    contents: ({ name, externalurl, timemodified }) => [
        {
            type: 'url',
            filename: name,
            filepath: null,
            filesize: 0,
            fileurl: externalurl,
            timecreated: null,
            timemodified: timemodified ?? daysAgo(30),
            sortorder: null,
            userid: null,
            author: null,
            license: null,
        },
    ],
    moduleData: ({ display }) => ({
        customdata: JSON.stringify({ display: display ?? RESOURCE_DISPLAY.AUTO }),
    }),
});
