/** What the site answers when a draft area holds a file of the same name. */
export const UPLOAD_FILE_EXISTS = 'fileexist';

/** For files that are larger than the user may send. */
export const UPLOAD_TOO_LARGE = 'maxbytes';

/** For types that the site takes from nobody. */
export const UPLOAD_REFUSED_TYPE = 'invalidfiletype';
