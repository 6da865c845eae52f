/*
 * Defines the view function for assignments, which takes `assignid`.
 */
import { assignments } from '../content/activities/assign';
import { defineViewFunction } from '../kit/view-function';

export default defineViewFunction(assignments, 'assignid');
