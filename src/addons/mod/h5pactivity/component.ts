/** Under this name the answers, files and views of interactive contents are kept. */
export const H5PACTIVITY_COMPONENT = 'zqaModH5PActivity';
