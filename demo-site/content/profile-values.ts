/*
 * Fills the table of profile field values for the student and the teacher. Each row carries the
 * description of its field along with the value, so no second table is needed to read it. One more
 * row joins them when the site has plug-ins.
 */
import { defineTable } from '../kit/table';
import { multilang } from './courses';
import { STUDENT_ID, TEACHER_ID } from './people';

/** What somebody has filled in of the fields that the site adds to profiles. */
export interface ProfileValue {
    id: number;
    user: number;
    type: string;
    shortname: string;
    /**
     * May hold markup or several languages, unlike the short name.
     */
    name: string;
    /**
     * The raw value, a string whatever the type: "1" for a ticked checkbox, seconds since 1970 for
     * a date. Text may contain angle brackets that are not markup, as in the diet row.
     */
    value: string;
    /**
     * A readable form, given where the raw value would not do: 1377993600 becomes "1 September
     * 2013".
     */
    displayvalue?: string;
}

export const profileValues = defineTable<ProfileValue>('user_info_data', ({ hasPlugins }) => [
    ...(hasPlugins
        ? [{ id: 90, user: STUDENT_ID, type: 'colour', shortname: 'boots', name: 'Colour of boots', value: 'green' }]
        : []),
    {
        id: 1,
        user: STUDENT_ID,
        type: 'text',
        shortname: 'diet',
        name: multilang('Food we should know about', 'Was wir beim Kochen wissen sollten'),
        value: 'No <b and nothing with eyes> please',
    },
    {
        id: 2,
        user: STUDENT_ID,
        type: 'checkbox',
        shortname: 'newsletter',
        name: 'Send me the monthly letter',
        value: '1',
    },
    {
        id: 3,
        user: TEACHER_ID,
        type: 'datetime',
        shortname: 'since',
        name: '<strong>At the college</strong> since',
        value: '1377993600',
        displayvalue: '1 September 2013',
    },
    {
        id: 4,
        user: TEACHER_ID,
        type: 'social',
        shortname: 'homepage',
        name: 'Web page',
        value: 'https://lindqvist.example',
        displayvalue: '<a href="https://lindqvist.example">https://lindqvist.example</a>',
    },
]);
