/** Under this name the pictures of labels are kept. */
export const LABEL_COMPONENT = 'zqaModLabel';
