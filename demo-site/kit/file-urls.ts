import { getFilePath, type StoredFile } from '../content/files';
import type { Site } from '../site';

type Script = 'pluginfile.php' | 'webservice/pluginfile.php';

/** Where a file is, with parameters of the form "a=1&b=2". */
export function getFileUrl(site: Site, file: StoredFile, script: Script, parameters?: string): string {
    const url = getAreaUrl(site, getFilePath(file).replaceAll('/', site.settings.hasOldFiles ? '%2F' : '/'), script);

    return parameters ? `${url}${url.includes('?') ? '&' : '?'}${parameters}` : url;
}

/** The address that becomes that of a file with the file's path behind it. Old servers want the path as a parameter. */
export function getAreaUrl(site: Site, area: string, script: Script): string {
    return `${site.url}/${script}${site.settings.hasOldFiles ? '?file=' : ''}/${area}`;
}
