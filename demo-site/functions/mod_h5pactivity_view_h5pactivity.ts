/*
 * Handles views of an H5P activity, named by its h5pactivityid parameter.
 */
import { h5pActivities } from '../content/activities/h5pactivity';
import { defineViewFunction } from '../kit/view-function';

export default defineViewFunction(h5pActivities, 'h5pactivityid');
