/*
 * Lists meeting rooms by course, giving 0 as the modification time where none is set.
 */
import { meetingRooms } from '../content/activities/bigbluebuttonbn';
import { defineInstancesFunction } from '../kit/instances-function';
import { int } from '../kit/types';

export default defineInstancesFunction(
    meetingRooms,
    'bigbluebuttonbns',
    { timemodified: int() },
    ({ timemodified }) => ({ timemodified: timemodified ?? 0 }),
);
