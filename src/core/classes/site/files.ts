/*
 * Builds addresses below the site's URL, recognises those that belong to it, and uploads files
 * with the user's token. File URLs can carry the user's access key instead of the token, which not
 * every site supports. One request tests this, and its result is kept in the object and steers all
 * later file URLs.
 */
import { CoreNetwork } from '@core/services/network';
import { isBelowAddress } from '@core/services/sites/addresses';
import { CoreUrlUtils } from '@core/services/utils/url';
import { isSiteFileUrl } from '@core/services/utils/url/file-scripts';
import { CoreWS } from '@core/services/ws';
import type { WSUploadOptions, WSUploadResult } from '@core/services/ws/types';
import { CorePath } from '@core/singletons/path';
import { waitBriefly } from '@core/utils/wait-briefly';
import type { CoreSite } from './site';

/** Builds and checks the URLs of the site and of its files. */
export class SiteFiles {
    /** Whether the site serves files for the user's access key. Undefined until it was tested. */
    private tokenPluginFileWorks?: boolean;
    /**
     * Shared by callers that ask while the test is still running, so that it is sent once.
     */
    private tokenPluginFileWorksPromise?: Promise<boolean>;

    constructor(private readonly site: CoreSite) {}

    containsUrl(url?: string): boolean {
        return !!url && isBelowAddress(url, this.site.getURL());
    }

    /**
     * Leaves out parameters that are null or undefined but keeps `0`, `false` and empty strings.
     * For example, `{ id: 0, q: 'a b', x: null }` becomes `id` '0' and `q` 'a%20b'.
     */
    createSiteUrl(path: string, parameters: Record<string, unknown> = {}): string {
        const encoded = Object.entries(parameters)
            .filter(([, value]) => value !== undefined && value !== null)
            .map(([name, value]) => [name, encodeURIComponent(String(value))]);

        return CoreUrlUtils.addParamsToUrl(
            CorePath.concatenatePaths(this.site.getURL(), path),
            Object.fromEntries(encoded),
        );
    }

    /**
     * Passes the access key on unless the test has failed. Before the test the key is used too,
     * which the test itself relies on.
     */
    fixPluginfileURL(url: string): string {
        return CoreUrlUtils.fixPluginfileURL(
            url,
            this.site.getToken() ?? '',
            this.site.getURL(),
            this.tokenPluginFileWorks === false ? undefined : this.getAccessKey(),
        );
    }

    async checkTokenPluginFile(url: string): Promise<boolean> {
        if (!CoreUrlUtils.canUseTokenPluginFile(url, this.site.getURL(), this.getAccessKey())) {
            return false;
        }
        if (this.tokenPluginFileWorks !== undefined) {
            return this.tokenPluginFileWorks;
        }
        // Assumes success while offline without storing it, so that the test can still run once
        // there is a connection.
        if (!this.tokenPluginFileWorksPromise && !CoreNetwork.isOnline()) {
            return true;
        }

        this.tokenPluginFileWorksPromise ??= CoreWS.urlWorks(this.fixPluginfileURL(url)).then(
            works => (this.tokenPluginFileWorks = works),
        );

        // If the wait ends without a result, the answer is true. The test goes on and stores its
        // result for later calls.
        return (await waitBriefly(this.tokenPluginFileWorksPromise, this.site)) ?? true;
    }

    /**
     * The answer is ignored here: waiting gives the test time to set `tokenPluginFileWorks`, which
     * `fixPluginfileURL` reads.
     */
    async checkAndFixPluginfileURL(url: string): Promise<string> {
        await this.checkTokenPluginFile(url);

        return this.fixPluginfileURL(url);
    }

    isSitePluginFileUrl(url: string): boolean {
        return isSiteFileUrl(url, this.site.getURL());
    }

    isSiteThemeImageUrl(url: string): boolean {
        return CoreUrlUtils.isThemeImageUrl(url) && this.containsUrl(url);
    }

    uploadFile(
        filePath: string,
        options: WSUploadOptions,
        onProgress?: (event: ProgressEvent) => void,
    ): Promise<WSUploadResult> {
        // Changes the caller's object, and replaces an empty area as well as a missing one.
        options.fileArea ||= 'draft';

        return CoreWS.uploadFile(
            filePath,
            options,
            { siteUrl: this.site.getURL(), wsToken: this.site.getToken() ?? '' },
            onProgress,
        );
    }

    private getAccessKey(): string | undefined {
        return this.site.getInfo()?.userprivateaccesskey;
    }
}
