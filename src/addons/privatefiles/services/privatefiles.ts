/*
 * Reads folders and quota information from the site, drops them from the cache, and tells what the
 * current site allows. Reading and invalidating build their cache keys with the same methods, so a
 * change to a key has to be made there to keep both in step. Roots are folders with preset
 * parameters and go through getFiles like the others. An uploaded file comes in by its draft id,
 * through moveFromDraftToPrivate, which leaves the cached lists as they are.
 */
import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreSite } from '@core/classes/site/site';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreSites } from '@core/services/sites';
import { CoreMimetypeUtils } from '@core/services/utils/mimetype';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { PRIVATE_FILES_ROOT, SITE_FILES_ROOT } from '@core/site-protocol/private-files';
import { arePrivateFilesEnabled, areSiteFilesEnabled, ownsFiles } from '../enabled';

/**
 * "my" stands for the user's own files, "site" for those of the site.
 */
export type PrivateFilesRoot = 'my' | 'site';

/** Names a folder on the site. Only roots have the last two members. */
export interface AddonPrivateFilesPathParams {
    contextid: number;
    component: string;
    filearea: string;
    itemid: number;
    /**
     * Path inside the area. Empty for places above it, such as a course.
     */
    filepath: string;
    filename: string;
    contextlevel?: string;
    /**
     * For the user's own root, the id of the user.
     */
    instanceid?: number;
}

/** A file or a folder. Not every place of the site has all names. */
export interface AddonPrivateFilesEntry
    extends RemoteFileInfo, Partial<Omit<AddonPrivateFilesPathParams, 'contextid' | 'contextlevel' | 'instanceid'>> {
    contextid: number;
    isdir: boolean;
    url: string;
    /**
     * The same address as url, copied by getFiles under the name that file components read.
     */
    fileurl: string;

    /** What people read. Courses and the like have names with markup. */
    plainName: string;

    /** Address of its icon. */
    imgPath: string;
}

export interface AddonPrivateFilesQuotaInfo {
    filecount: number;
    foldercount: number;
    filesize: number;

    /** What counts for the quota. */
    filesizewithoutreferences: number;
}

/** The user's own files on the site, and those that the site shows to its people. */
@Injectable({ providedIn: 'root' })
export class AddonPrivateFilesProvider {
    /**
     * Tells the page's two kinds of files apart where a component name is needed.
     */
    static readonly PRIVATE_FILES_COMPONENT = 'zqaFilesMy';
    static readonly SITE_FILES_COMPONENT = 'zqaFilesSite';

    /**
     * Gives the entries of one folder, or an empty list when the answer has no files. The names
     * and icons are added after reading, so the cache holds the site's plain answer.
     */
    async getFiles(params: AddonPrivateFilesPathParams, siteId?: string): Promise<AddonPrivateFilesEntry[]> {
        const site = await CoreSites.getSite(siteId);
        const { files = [] } = await site.read<{ files?: AddonPrivateFilesEntry[] }>(
            'core_files_get_files',
            { ...params },
            {
                cacheKey: this.getFilesListCacheKey(params),
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
                typeExpected: 'record',
            },
        );

        return Promise.all(
            files.map(async entry => {
                const { filename = '', filepath, isdir } = entry;
                // A folder with no path, or with "/", is a place such as a course, and its name
                // may hold markup that has to be removed. A folder at "/notes/" was named by a
                // user, so its name is shown as it is, and so are names of files.
                const isPlace = isdir && (!filepath || filepath === '/');

                return {
                    ...entry,
                    plainName: isPlace ? await getPlainName(filename) : filename,
                    fileurl: entry.url,
                    imgPath: isdir ? CoreMimetypeUtils.getFolderIcon() : CoreMimetypeUtils.getFileIcon(filename),
                };
            }),
        );
    }

    getPrivateFiles(): Promise<AddonPrivateFilesEntry[]> {
        return this.getFiles(this.getPrivateFilesRootParams());
    }

    getSiteFiles(): Promise<AddonPrivateFilesEntry[]> {
        return this.getFiles(this.getSiteFilesRootParams());
    }

    getPrivateFilesRootParams(): AddonPrivateFilesPathParams {
        // Copies the shared constant, so that adding the user's id doesn't change it for others.
        return { ...PRIVATE_FILES_ROOT, instanceid: CoreSites.getCurrentSiteUserId() };
    }

    getSiteFilesRootParams(): AddonPrivateFilesPathParams {
        return { ...SITE_FILES_ROOT };
    }

    /** How much the user has stored. */
    async getPrivateFilesInfo(userId?: number, siteId?: string): Promise<AddonPrivateFilesQuotaInfo> {
        const site = await CoreSites.getSite(siteId);
        // The default is the user of the given site, who may differ from the one of the current
        // site.
        const userid = userId ?? site.getUserId();

        return site.read(
            'core_user_get_private_files_info',
            { userid },
            {
                cacheKey: this.getPrivateFilesInfoCacheKey(userid),
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
                typeExpected: 'record',
            },
        );
    }

    /** Without a folder, the whole root is meant. */
    async invalidateDirectory(
        root?: PrivateFilesRoot,
        params?: AddonPrivateFilesPathParams,
        siteId?: string,
    ): Promise<void> {
        // No root was chosen, so nothing was read that could be dropped. This holds even if a
        // folder is given.
        if (!root) {
            return;
        }

        // A given folder goes before the root. It must have the same values as when it was read,
        // or the key won't match and the old list stays.
        const folder = params ?? (root === 'site' ? this.getSiteFilesRootParams() : this.getPrivateFilesRootParams());
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getFilesListCacheKey(folder));
    }

    async invalidatePrivateFilesInfo(siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        // Works by the beginning of the key and so drops the information of all users on that
        // site.
        await site.invalidateWsCacheForKeyStartingWith(this.getPrivateFilesInfoCommonCacheKey());
    }

    async invalidatePrivateFilesInfoForUser(userId?: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        // Drops the information of one user, by the exact key that getPrivateFilesInfo uses.
        await site.invalidateWsCacheForKey(this.getPrivateFilesInfoCacheKey(userId ?? site.getUserId()));
    }

    async isPrivateFilesDisabled(siteId?: string): Promise<boolean> {
        return this.isPrivateFilesDisabledInSite(await CoreSites.getSite(siteId));
    }

    isPrivateFilesDisabledInSite(site = CoreSites.getCurrentSite()): boolean {
        // Without a site the answer is false, that is, not disabled.
        return !!site?.isFeatureDisabled('AddonPrivateFilesPrivateFiles');
    }

    /** Adds what was uploaded to the user's own files. */
    async moveFromDraftToPrivate(draftId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        // Success comes without an answer, so the request mustn't insist on one. An array is
        // therefore a sign of failure, and the error keeps the caller from taking the file as
        // stored.
        const answer = await site.write(
            'core_user_add_user_private_files',
            { draftid: draftId },
            { responseExpected: false },
        );

        if (Array.isArray(answer)) {
            // The site says nothing when it has them. In trouble, some sites say this to everything.
            throw new CoreError(Translate.instant('core.errorunreadableanswer'));
        }
    }

    // What the current site allows.

    canViewPrivateFiles(): boolean {
        return arePrivateFilesEnabled();
    }

    canViewSiteFiles(): boolean {
        return areSiteFilesEnabled();
    }

    canUploadFiles(): boolean {
        const site = CoreSites.getCurrentSite();

        // Four things have to hold: there is a site, the user may own files, the site accepts
        // uploads, and the feature isn't turned off. For ownsFiles, a site that says nothing
        // counts as a yes.
        return !!site && ownsFiles(site) && site.canUploadFiles() && !site.isFeatureDisabled('AddonPrivateFilesUpload');
    }

    protected getFilesListCacheKey(params: AddonPrivateFilesPathParams): string {
        // Folders below a root have no instanceid and get 0, so the key has the same number of
        // parts for all of them.
        const { contextid, instanceid = 0, component, filearea, itemid, filepath, filename } = params;

        // Context 5, component "user", area "private", item 0 and path "/" give
        // "zqaFiles:list:5:0:user:private:0:/:", with the empty filename after the last colon.
        return `zqaFiles:list:${[contextid, instanceid, component, filearea, itemid, filepath, filename].join(':')}`;
    }

    protected getPrivateFilesInfoCacheKey(userId: number): string {
        // Has to begin with the common key, or invalidatePrivateFilesInfo would no longer find it.
        return `${this.getPrivateFilesInfoCommonCacheKey()}:${userId}`;
    }

    protected getPrivateFilesInfoCommonCacheKey(): string {
        return 'zqaFiles:privateInfo';
    }
}

export const AddonPrivateFiles = makeSingleton(AddonPrivateFilesProvider);
