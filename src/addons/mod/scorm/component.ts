/** Under this name the answers, files and views of learning packages are kept. */
export const SCORM_COMPONENT = 'zqaModScorm';
