/*
 * Gives the scripts of a content their interface words in the app's language, by looking up a
 * fixed list of names in the app's translations.
 */
import { Translate } from '@core/singletons/translate';

/** The words that the scripts of all contents use, by their own names for them. */
const NAMES = [
    ...['author', 'authorComments', 'by', 'cancelLabel', 'changelog', 'close', 'confirmDialogBody'],
    ...['confirmDialogHeader', 'confirmLabel', 'connectionLost', 'connectionReestablished', 'contentChanged'],
    ...['contentType', 'copyrightInformation', 'copyrights', 'copyrightsDescription', 'disableFullscreen'],
    ...['fullscreen', 'h5pDescription', 'license', 'licenseC', 'licenseCC010', 'licenseCC10', 'licenseCC20'],
    ...['licenseCC25', 'licenseCC30', 'licenseCC40', 'licenseCCBY', 'licenseCCBYNC', 'licenseCCBYNCND'],
    ...['licenseCCBYNCSA', 'licenseCCBYND', 'licenseCCBYSA', 'licenseExtras', 'licenseGPL', 'licensePD'],
    ...['licensePDM', 'licenseU', 'licenseV1', 'licenseV2', 'licenseV3', 'noCopyrights', 'showLess', 'showMore'],
    ...['source', 'startingOver', 'subLevel', 'thumbnail', 'title', 'year'],
];

/**
 * Name and key differ only by the prefix: 'close' is looked up as 'core.h5p.close' and returned
 * under 'close'. A new word needs both an entry in the list and a text under that key.
 */
export function getLocalization(): Record<string, string> {
    return Object.fromEntries(NAMES.map(name => [name, Translate.instant(`core.h5p.${name}`)]));
}
