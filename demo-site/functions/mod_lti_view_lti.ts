/*
 * Ties the shared view function to the tools table, under the parameter ltiid.
 */
import { tools } from '../content/activities/lti';
import { defineViewFunction } from '../kit/view-function';

export default defineViewFunction(tools, 'ltiid');
