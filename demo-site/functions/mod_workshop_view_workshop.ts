/*
 * Builds the view function for the workshop rows, with `workshopid` as its parameter.
 */
import { workshops } from '../content/activities/workshop';
import { defineViewFunction } from '../kit/view-function';

export default defineViewFunction(workshops, 'workshopid');
