import { getFinished } from '../kit/feedback';
import { defineFeedbackRecordFunction } from '../kit/feedback-record-function';

export default defineFeedbackRecordFunction('completed', getFinished);
