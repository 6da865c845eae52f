/*
 * Adds one meeting room to the wetlands course, with two recordings that differ in what they offer
 * to play.
 */
import { GROUP_MODES } from '../../../src/core/site-protocol/groups';
import { meetingRooms } from '../activities/bigbluebuttonbn';
import { COURSES } from '../courses';

// The first recording has three playbacks, a description and markup in its name; the second has
// one playback and no description.
meetingRooms.add(() => [
    {
        id: 1,
        course: COURSES.wetlands,
        section: 4,
        position: 7,
        name: 'Before the field day',
        intro: '<p>Who drives, who brings soup, and what we do if it rains. It will rain.</p>',
        groupmode: GROUP_MODES.VISIBLE,
        userlimit: 25,
        recordings: [
            {
                name: 'Planning <em>the boat</em>',
                description: 'From minute 12 on it is about the boat.',
                playbacks: ['PRESENTATION', 'VIDEO', 'NOTES'],
            },
            { name: 'First meeting', playbacks: ['PODCAST'] },
        ],
    },
]);
