/** Under which the tools' answers and views are kept. */
export const LTI_COMPONENT = 'zqaModLti';
