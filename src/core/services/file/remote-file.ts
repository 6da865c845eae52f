/*
 * Prefers `fileurl`, even an empty one, to `url`; without either gives an empty string.
 */
import type { RemoteFileInfo } from '../file-helper';

export function getFileUrl({ fileurl, url }: RemoteFileInfo): string {
    return fileurl ?? url ?? '';
}
