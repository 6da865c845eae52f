import { CoreFile } from '@core/services/file';
import type { FileItem } from '@core/services/file-helper';

/**
 * Names under which all files of a list can lie in one folder, however their letters are written.
 *
 * @param keepsName Whether a file has its name there already. The others make room.
 */
export function getFreeNames(
    files: readonly FileItem[],
    keepsName: (file: FileItem) => boolean,
): Map<FileItem, string> {
    const names = new Map<FileItem, string>();
    const usedNames: Record<string, true> = {};

    for (const file of [...files.filter(keepsName), ...files.filter(file => !keepsName(file))]) {
        const name = CoreFile.calculateUniqueName(usedNames, CoreFile.getFileName(file) ?? '');
        usedNames[name.toLowerCase()] = true;
        names.set(file, name);
    }

    return names;
}
