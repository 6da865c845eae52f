import { CoreAjaxError } from './ajaxerror';
import { CoreAjaxWSError } from './ajaxwserror';
import { CoreCanceledError } from './cancelederror';
import { CoreCaptureError } from './captureerror';
import { CoreError } from './error';
import { CoreErrorWithOptions } from './errorwithoptions';
import { CoreHttpError } from './httperror';
import { CoreLoginError } from './loginerror';
import { CoreNetworkError } from './networkerror';
import { CoreSilentError } from './silenterror';
import { CoreSiteError } from './siteerror';
import { CoreWSError } from './wserror';

/** All error classes, for code that gets the app's classes as a set. */
export const CORE_ERRORS_CLASSES = [
    CoreAjaxError,
    CoreAjaxWSError,
    CoreCanceledError,
    CoreCaptureError,
    CoreError,
    CoreNetworkError,
    CoreSilentError,
    CoreSiteError,
    CoreLoginError,
    CoreWSError,
    CoreErrorWithOptions,
    CoreHttpError,
];
