/*
 * Supplies video meeting rooms as an activity type, one meeting that is under way, and the HTML
 * rows for a room's recordings. Meetings have a table of their own, while recordings lie in the
 * room itself and have no ids, so `getRecordingRows` tells them apart by their place.
 */
import { MEETING_PLAYBACK_TYPES } from '../../../src/core/site-protocol/meeting';
import { type Activity, defineActivityType, getModuleId } from '../../kit/activities';
import { daysAgo, now } from '../../kit/clock';
import { defineTable } from '../../kit/table';

export interface MeetingRoom extends Activity {
    userlimit?: number;
    openingtime?: number;
    closingtime?: number;
    recordings?: { name: string; description?: string; playbacks: (keyof typeof MEETING_PLAYBACK_TYPES)[] }[];
}

export const meetingRooms = defineActivityType<MeetingRoom>('bigbluebuttonbn', {
    plural: 'Video meetings',
    // A time that is missing or 0 gets no entry, so a room with neither has an empty list.
    dates: ({ openingtime, closingtime }) => [
        ...(openingtime ? [{ label: 'Open:', timestamp: openingtime, dataid: 'openingtime' }] : []),
        ...(closingtime ? [{ label: 'Close:', timestamp: closingtime, dataid: 'closingtime' }] : []),
    ],
});

/** A meeting that is going on. Each group has its own. */
interface Meeting {
    id: number;
    room: number;
    group: number;
    startedat: number;
    users: number[];
}

/**
 * Reckoned back from the clock: the meeting began 15 minutes before this row is made.
 */
export const meetings = defineTable<Meeting>('bigbluebuttonbn_meetings', () => [
    { id: 1, room: 1, group: 2, startedat: now() - 900, users: [3, 9, 10] },
]);

/** The table of recordings, as the site makes it for its own pages: HTML in every cell. */
export function getRecordingRows(siteUrl: string, { id, recordings = [] }: MeetingRoom): object[] {
    // A recording's place goes into its links as `rid` and sets its date and duration: the first
    // is 7 days old with 35, the second 14 days old with 45. Reordering the list therefore changes
    // all three. Dates are multiplied by 1000 to get milliseconds from seconds.
    return recordings.map(({ name, description = '', playbacks }, index) => ({
        playback: `<div id="playbacks-${index}">${playbacks
            .map(
                kind =>
                    `<a class="btn" data-target="${MEETING_PLAYBACK_TYPES[kind]}" href="${siteUrl}/mod/bigbluebuttonbn/bbb_view.php?action=play&amp;bn=${id}&amp;rid=${index}&amp;rtype=${MEETING_PLAYBACK_TYPES[kind]}">${kind.toLowerCase()}</a>`,
            )
            .join('')}</div>`,
        recording: `<span class="quickeditlink"><span>${name}</span><a href="#" title="Edit"></a></span>`,
        description: `<span class="quickeditlink"><span>${description}</span><a href="#" title="Edit"></a></span>`,
        date: daysAgo(7 * (index + 1)) * 1000,
        duration: 35 + 10 * index,
        actionbar: `<a href="${siteUrl}/mod/bigbluebuttonbn/view.php?id=${getModuleId('bigbluebuttonbn', id)}">Delete</a>`,
    }));
}
