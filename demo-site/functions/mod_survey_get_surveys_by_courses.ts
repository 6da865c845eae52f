/*
 * Adds to each survey the number of the caller's submissions, which is 0 until they have answered
 * it.
 */
import { surveyAnswers, surveys } from '../content/activities/survey';
import { defineInstancesFunction } from '../kit/instances-function';
import { int } from '../kit/types';

export default defineInstancesFunction(surveys, 'surveys', { surveydone: int() }, ({ id }, { site, user }) => ({
    surveydone: site.rows(surveyAnswers).where({ survey: id, user: user.id }).length,
}));
