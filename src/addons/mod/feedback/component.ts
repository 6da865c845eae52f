/** Under this name the answers, files and views of feedback forms are kept. */
export const FEEDBACK_COMPONENT = 'zqaModFeedback';
