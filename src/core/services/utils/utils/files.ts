/*
 * Opens files of the device with another app, and online files with the in-app browser or, on
 * Android, with an app that takes their type. The MIME type is guessed from the extension, and for
 * online files the server is asked when that gives nothing. Failures are logged and reach the
 * caller as translated errors. A separate check finds repeated names in a list of files.
 */
import { CoreError } from '@core/classes/errors/error';
import { CoreConstants } from '@core/constants';
import { FileOpener } from '@core/native/file-opener';
import type { FileEntry } from '@core/native/file-system';
import { WebIntent } from '@core/native/web-intent';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CorePlatform } from '@core/services/platform';
import { CoreWS } from '@core/services/ws';
import { CoreLogger } from '@core/singletons/logger';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { valueIsFileEntry } from '@core/utils/values';
import { CoreMimetypeUtils } from '../mimetype';
import { escapeHTML } from '../text/html';
import { CoreUrlUtils } from '../url';
import { withoutForcedDownload } from '../url/file-scripts';
import { openInApp } from './browser';

const logger = CoreLogger.getInstance('CoreUtilsProvider');

/** How iOS opens a file of the device. */
export enum OpenFileAction {
    OPEN = 'open',
    /** The user picks the app. */
    OPEN_WITH = 'open-with',
}

export interface OpenFileOptions {
    iOSOpenFileAction?: OpenFileAction;
}

export function shouldOpenWithDialog(options: OpenFileOptions): boolean {
    // The caller's choice goes before the one in the configuration, and neither has an effect
    // outside iOS.
    const action = options.iOSOpenFileAction ?? CoreConstants.CONFIG.iOSDefaultOpenFileAction;

    return CorePlatform.isIOS() && action === OpenFileAction.OPEN_WITH;
}

export async function openFile(path: string, options: OpenFileOptions): Promise<void> {
    const mimeType = guessMimeType(path);

    try {
        if (shouldOpenWithDialog(options)) {
            await FileOpener.openWithDialog(path, mimeType ?? '');
        } else {
            await FileOpener.open(path, mimeType ?? '');
        }
    } catch (error) {
        logger.error('Error opening file', path, mimeType, error);

        // With a known type the likely cause is that no app handles it; without one, the extension
        // is blamed.
        throw new CoreError(Translate.instant(mimeType ? 'core.erroropenfilenoapp' : 'core.erroropenfilenoextension'));
    }
}

export async function openOnlineFile(fileUrl: string): Promise<void> {
    const url = withoutForcedDownload(fileUrl);

    if (!CorePlatform.isAndroid()) {
        openInApp(url, {});

        return;
    }

    // A failed lookup counts as an unknown type, so both end in the error about the extension.
    const mimeType = await ignoreErrors(getMimeTypeFromUrl(url), '');

    if (!mimeType) {
        throw new CoreError(Translate.instant('core.erroropenfilenoextension'));
    }

    // For the log and the analytics; the intent below still gets the URL that works.
    const shownUrl = CoreUrlUtils.unfixPluginfileURL(url);

    try {
        await WebIntent.view(url, mimeType);
    } catch (error) {
        logger.error(`Error opening online file ${shownUrl} with mimetype ${mimeType}`);
        logger.error('Error: ', JSON.stringify(error));

        throw new CoreError(Translate.instant('core.erroropenfilenoapp'));
    }

    void CoreAnalytics.logEvent({ type: CoreAnalyticsEventType.OPEN_LINK, link: shownUrl });
}

export async function getMimeTypeFromUrl(url: string): Promise<string> {
    // The extension goes first: the site's file script can answer with a wrong type.
    return guessMimeType(url) ?? (await CoreWS.getRemoteFileMimeType(url)) ?? '';
}

/** Names are compared exactly, letter case included. */
export function hasRepeatedFilenames(files: readonly (FileEntry | { filename?: string })[] = []): string | false {
    // Files without a name count as an empty one, so two of them are a repetition.
    const names = files.map(file => (valueIsFileEntry(file) ? file.name : file.filename) ?? '');
    // Finds the first name that already stood earlier: in a, b, a the last one has index 2 but is
    // first found at 0.
    const repeated = names.find((name, index) => names.indexOf(name) < index);

    // Compares with undefined because a repeated empty name is falsy too.
    return repeated === undefined ? false : Translate.instant('core.filenameexist', { $a: escapeHTML(repeated, true) });
}

function guessMimeType(url: string): string | undefined {
    const extension = CoreMimetypeUtils.guessExtensionFromUrl(url);

    // Turns an empty result into undefined, since the ?? in getMimeTypeFromUrl would stop at an
    // empty text and not ask the server.
    return (extension && CoreMimetypeUtils.getMimeType(extension)) || undefined;
}
