import { CoreError } from './error';

/** The capture ended without producing media. */
export const CAPTURE_ERROR_NO_MEDIA_FILES = 3;

/** Taking a photo, a video or a sound failed. */
export class CoreCaptureError extends CoreError {
    override name = 'CoreCaptureError';

    constructor(
        public code: number,
        message?: string,
    ) {
        super(message);
    }
}
