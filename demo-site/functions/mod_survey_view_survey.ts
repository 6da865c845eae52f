/*
 * Builds the view function for surveys, with surveyid as its parameter.
 */
import { surveys } from '../content/activities/survey';
import { defineViewFunction } from '../kit/view-function';

export default defineViewFunction(surveys, 'surveyid');
