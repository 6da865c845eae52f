/*
 * Describes a room's recordings as a table, with the column definitions and the rows side by side,
 * so that the client can draw it without knowing the columns beforehand. The rows come from
 * getRecordingRows, built from the site's address and the stored room.
 */
import { getRecordingRows, meetingRooms } from '../content/activities/bigbluebuttonbn';
import { getModuleFor } from '../kit/access';
import { getModuleId } from '../kit/activities';
import { defineFunction } from '../kit/function';
import { bool, int, list, record, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { bigbluebuttonbnid: int(), groupid: int().default(0) },
    answer: {
        status: bool(),
        tabledata: record({
            activity: text(),
            columns: list({ key: text(), label: text(), formatter: text().optional(), allowHTML: bool().optional() }),
            data: text(),
        }).optional(),
        warnings: warnings(),
    },
    run({ bigbluebuttonbnid }, { site, user }) {
        // The result is dropped, as the call is here to stop users who can't reach the module
        // before any recordings are read.
        getModuleFor(site, user, getModuleId('bigbluebuttonbn', bigbluebuttonbnid));

        // `data` is declared as text, so the rows travel as a JSON string inside the answer and
        // the client has to parse them separately. The status and the activity are fixed, whatever
        // state the room is in.
        return {
            status: true,
            tabledata: {
                activity: 'ended',
                columns: [
                    { key: 'playback', label: 'Playback', allowHTML: true },
                    { key: 'recording', label: 'Name', allowHTML: true },
                    { key: 'description', label: 'Description', allowHTML: true },
                    { key: 'date', label: 'Date', formatter: 'customDate' },
                    { key: 'duration', label: 'Duration' },
                    { key: 'actionbar', label: 'Toolbar', allowHTML: true },
                ],
                data: JSON.stringify(getRecordingRows(site.url, site.rows(meetingRooms).get(bigbluebuttonbnid))),
            },
            warnings: [],
        };
    },
});
