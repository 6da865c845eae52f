import { getUnfinished } from '../kit/feedback';
import { defineFeedbackRecordFunction } from '../kit/feedback-record-function';

export default defineFeedbackRecordFunction('feedback', getUnfinished);
