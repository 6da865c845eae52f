/*
 * Defines the view function for meeting rooms, which takes `bigbluebuttonbnid`.
 */
import { meetingRooms } from '../content/activities/bigbluebuttonbn';
import { defineViewFunction } from '../kit/view-function';

export default defineViewFunction(meetingRooms, 'bigbluebuttonbnid');
