import { CoreConstants } from '@core/constants';
import { CoreFile } from '@core/services/file';
import { CoreFilepool } from '@core/services/filepool';
import { CoreSites } from '@core/services/sites';
import { CoreUrlUtils } from '@core/services/utils/url';
import { CoreWS } from '@core/services/ws';
import { SCORM_VERSION } from '@core/site-protocol/scorm';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import { SCORM_COMPONENT } from '../../component';
import type { ScormRecord, ScormSco } from '../types';

/** Why the app can't play a package, as a language key. Nothing when it can. */
export function isScormUnsupported({ version, protectpackagedownloads, packageurl }: ScormRecord): string | undefined {
    if (version && version !== SCORM_VERSION) {
        return 'addon.mod_scorm.errorinvalidversion';
    }
    if (protectpackagedownloads) {
        return 'addon.mod_scorm.errornotdownloadable';
    }

    return /\.zip(\?|$)/i.test(packageurl ?? '') ? undefined : 'addon.mod_scorm.errorpackagefile';
}

/** -1 when nobody can tell. */
export async function calculateScormSize({ packagesize, packageurl = '' }: ScormRecord): Promise<number> {
    return packagesize || ignoreErrors(CoreWS.getRemoteFileSize(packageurl), -1);
}

/** Where the package is unpacked, whether it is there or not. */
export async function getScormFolder(
    { coursemodule }: Pick<ScormRecord, 'coursemodule'>,
    siteId?: string,
): Promise<string> {
    const site = await CoreSites.getSite(siteId);

    return CoreFilepool.getPackageDirPathByUrl(site.getId(), getAddress(site.getURL(), coursemodule));
}

/** Whether the package's files are there. */
export async function isUnpacked(scorm: ScormRecord, siteId?: string): Promise<boolean> {
    return promiseWorks(CoreFile.getDir(await getScormFolder(scorm, siteId)));
}

/**
 * Whether the archive has to be fetched. It is deleted once it is unpacked, so the pool of files can't tell.
 *
 * @param isOutdated Whether the site has something new of the activity. Without it, the stored status says so.
 */
export async function shouldDownloadMainFile(
    scorm: ScormRecord,
    isOutdated?: boolean,
    siteId = CoreSites.getCurrentSiteId(),
): Promise<boolean> {
    const { OUTDATED, DOWNLOADING } = CoreConstants;
    const row = await ignoreErrors(CoreFilepool.getPackageData(siteId, SCORM_COMPONENT, scorm.coursemodule));
    const isStillGood = isOutdated ?? (row?.status === DOWNLOADING ? row.previous : row?.status) === OUTDATED;

    return !isStillGood || !row?.extra || row.extra !== scorm.sha1hash || !(await isUnpacked(scorm, siteId));
}

/** The address under which a frame shows a part of the package. */
export async function getScoSrc(
    scorm: ScormRecord,
    { launch, extradata = [] }: ScormSco,
    siteId = CoreSites.getCurrentSiteId(),
): Promise<string> {
    const parameters = extradata.find(({ element }) => element === 'parameters')?.value?.replace(/^\?/, '');
    const address = parameters ? `${launch}${launch.includes('?') ? '&' : '?'}${parameters}` : launch;

    if (/^www\./i.test(address)) {
        return `https://${address}`;
    }
    if (CoreUrlUtils.isHttpURL(address)) {
        return address;
    }

    const folder = await getScormFolder(scorm, siteId);
    const url = (await CoreFile.getDir(folder)).toURL().replace(/\/$/, '');
    const [path] = address.split('?');
    const encoded = path.split('/').map(encodeURIComponent).join('/');
    // Some manifests give plain file names, others encoded addresses. Encoding those again leads to no file.
    const isName = /[#%\s]/.test(path) && (await promiseWorks(CoreFile.getExternalFile(`${url}/${encoded}`)));

    return `${url}/${isName ? encoded : path}${address.slice(path.length)}`;
}

const getAddress = (siteUrl: string, moduleId: number): string => `${siteUrl}/mod/scorm/view.php?id=${moduleId}`;
