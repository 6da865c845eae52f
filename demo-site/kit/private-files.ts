import { files, getFileSize, type StoredFile } from '../content/files';
import type { User } from '../content/people';
import type { Site } from '../site';
import { contextId } from './contexts';

/** Bytes of private files that each user may have. Tests change it with the setting "userquota". */
export function getQuota(site: Site): number {
    return Number(site.config.userquota ?? 100 * 1024 * 1024);
}

export function getPrivateArea(user: User): Pick<StoredFile, 'contextid' | 'component' | 'filearea' | 'itemid'> {
    return { contextid: contextId('user', user.id), component: 'user', filearea: 'private', itemid: 0 };
}

export function getUsedSpace(site: Site, user: User): number {
    return site
        .rows(files)
        .where(getPrivateArea(user))
        .reduce((sum, file) => sum + getFileSize(file), 0);
}
