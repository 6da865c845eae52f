import { files } from '../content/files';
import type { User } from '../content/people';
import type { Site } from '../site';
import { contextId } from './contexts';
import { getFileUrl } from './file-urls';

/** Where somebody's picture is: the one of the person, or the theme's drawing of nobody. */
export function getPictureUrl(site: Site, user: User, size: 'f1' | 'f2' = 'f1'): string {
    const picture = site
        .rows(files)
        .first({ contextid: contextId('user', user.id), component: 'user', filearea: 'icon' });

    return picture
        ? getFileUrl(site, picture, 'pluginfile.php')
        : `${site.url}/theme/image.php/tavisk/core/1/u/${size}`;
}
