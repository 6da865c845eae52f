/*
 * Passes the lookup of a user's unfinished response to the shared builder.
 */
import { getUnfinished } from '../kit/feedback';
import { defineFeedbackValuesFunction } from '../kit/feedback-values-function';

export default defineFeedbackValuesFunction(getUnfinished);
