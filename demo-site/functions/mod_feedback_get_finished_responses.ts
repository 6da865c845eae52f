import { getFinished } from '../kit/feedback';
import { defineFeedbackValuesFunction } from '../kit/feedback-values-function';

export default defineFeedbackValuesFunction(getFinished);
