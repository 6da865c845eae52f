/*
 * Adds one chat to the wetlands course, its time set two days ahead of the demo clock, so it stays
 * upcoming.
 */
import { daysAhead } from '../../kit/clock';
import { chats } from '../activities/chat';
import { COURSES } from '../courses';

chats.add(() => [
    {
        id: 1,
        course: COURSES.wetlands,
        section: 3,
        position: 9,
        name: 'Thursday at the hide',
        intro: '<p>An hour to talk about what you saw. Come late, leave early, bring tea.</p>',
        chattime: daysAhead(2),
        regulars: [6, 11],
    },
]);
