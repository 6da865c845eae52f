import { CoreFile } from '@core/services/file';
import { Translate } from '@core/singletons/translate';

/** The title of a list of shared files: the name of its folder, if it is one. */
export function getListTitle(path?: string): string {
    return path ? CoreFile.getFileAndDirectoryFromPath(path).name : Translate.instant('core.sharedfiles.sharedfiles');
}
