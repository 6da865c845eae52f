/*
 * Shows one folder, or a whole root, of the user's own files or the site's files. The address
 * decides which: ngOnInit reads folder and root from the route, and the loader then calls
 * readFiles with the chosen root. Opening a folder navigates to the same page under another
 * address, with the folder's values as parameters. Uploads go through the helper, and when one
 * arrives at the site the list is marked as outdated. What the user may see or upload is worked
 * out again whenever the site's data is updated.
 */
import { Component, type OnDestroy, type OnInit } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { IonSegment } from '@ionic/angular/ion-segment';
import { IonSegmentButton } from '@ionic/angular/ion-segment-button';
import type { Subscription } from 'rxjs';
import { Md5 } from 'ts-md5';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { CoreShownRows } from '@core/classes/shown-rows';
import { CoreFileComponent } from '@core/components/file/file';
import { CoreInfiniteLoadingComponent } from '@core/components/infinite-loading/infinite-loading';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { CoreTime } from '@core/singletons/time';
import { Translate } from '@core/singletons/translate';
import { PRIVATE_FILES_PAGE } from '@core/site-protocol/private-files';
import { ignoreErrors } from '@core/utils/promises';
import { AddonPrivateFilesUploadsComponent } from '../../components/uploads/uploads';
import {
    AddonPrivateFiles,
    type AddonPrivateFilesEntry,
    type AddonPrivateFilesPathParams,
    AddonPrivateFilesProvider,
    type AddonPrivateFilesQuotaInfo,
    type PrivateFilesRoot,
} from '../../services/privatefiles';
import { AddonPrivateFilesHelper } from '../../services/privatefiles-helper';
import { AddonPrivateFilesUploads } from '../../services/uploads';

/** The user's own files or those of the site, folder by folder. */
@Component({
    selector: 'page-addon-private-files-index',
    imports: [
        AddonPrivateFilesUploadsComponent,
        CoreFileComponent,
        CoreInfiniteLoadingComponent,
        CoreLoadedComponent,
        FormsModule,
        IonSegment,
        IonSegmentButton,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './index.html',
    styleUrl: './index.scss',
})
export class AddonPrivateFilesIndexPage implements OnInit, OnDestroy {
    title = '';
    /** The folder that is shown, unless it is the whole root. */
    path?: AddonPrivateFilesPathParams;
    /** Where the title doesn't have it. */
    folderName?: string;
    files: AddonPrivateFilesEntry[] = [];
    protected readonly rows = new CoreShownRows();
    showPrivateFiles = false;
    showSiteFiles = false;
    showUpload = false;
    userQuota?: number;
    filesInfo?: AddonPrivateFilesQuotaInfo;
    spaceUsed = '';
    userQuotaReadable = '';
    component = '';

    private updateSiteObserver?: ListenerHandle;
    /**
     * The root is the loader's choice, while the folder stays fixed in path for the life of the
     * page. Forgetting has to cover both answers that readFiles may use, the list and the quota,
     * or a refresh could show a new list beside an old amount of used space.
     */
    protected readonly loader = new CoreLoader<{ root?: PrivateFilesRoot }>({
        read: ({ root }) => this.readFiles(root),
        forget: ({ root }) =>
            Promise.all([
                AddonPrivateFiles.invalidateDirectory(root, this.path),
                AddonPrivateFiles.invalidatePrivateFilesInfoForUser(),
            ]),
        errorText: 'addon.privatefiles.couldnotloadfiles',
    });
    private arrivals?: Subscription;
    /**
     * Wrapped in once because the function that shows the content runs after each reading, while a
     * visit should be logged a single time.
     */
    private readonly logView = CoreTime.once(() =>
        CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM_LIST,
            ws: 'core_files_get_files',
            name: Translate.instant('addon.privatefiles.files'),
            data: { category: 'files' },
            url: PRIVATE_FILES_PAGE,
        }),
    );

    ngOnInit(): void {
        try {
            this.path = readFolder();
        } catch (error) {
            // A folder's address that lacks a required parameter ends up here. The loader gets the
            // error, and no listener is set, which is why ngOnDestroy has to cope with missing
            // ones.
            this.loader.leave(error);

            return;
        }

        // For a root, path and so name are undefined, and the general title is used. A folder with
        // a filename gets its name as the title. One without a filename, as inside an area, keeps
        // the general title for now and has its name in folderName instead.
        const name = this.path && (CoreNavigator.getRouteParam('name') ?? this.path.filename);
        this.title = (this.path?.filename && name) || Translate.instant('addon.privatefiles.files');
        this.folderName = this.path?.filename ? undefined : name;
        // Has to run before the root is chosen below, which depends on these flags.
        this.setVisibility();
        this.updateSiteObserver = CoreEvents.on(
            CoreEvents.SITE_UPDATED,
            () => this.setVisibility(),
            CoreSites.getCurrentSiteId(),
        );
        // An upload that reaches the site makes the list on the screen old.
        this.arrivals = AddonPrivateFilesUploads.arrivals.subscribe(() => this.loader.setOutdated());
        this.userQuota = CoreSites.getCurrentSite()?.getInfo()?.userquota;
        // The route wins, then the user's own files, then those of the site. If neither may be
        // seen, root stays undefined, and a page without a folder shows an empty list.
        this.loader.choice.root =
            CoreNavigator.getRouteParam<PrivateFilesRoot>('root') ??
            (this.showPrivateFiles ? 'my' : this.showSiteFiles ? 'site' : undefined);
    }

    ngOnDestroy(): void {
        this.updateSiteObserver?.off();
        this.arrivals?.unsubscribe();
    }

    async openFolder(entry: AddonPrivateFilesEntry): Promise<void> {
        // Sites send null for what the place of a folder doesn't have.
        const params = {
            contextid: entry.contextid,
            component: entry.component || '',
            filearea: entry.filearea || '',
            itemid: entry.itemid || 0,
            filepath: entry.filepath || '',
            // Inside an area the path says it all, and a name would look for a file.
            filename: (!entry.component && entry.filename) || '',
        };

        // The hash gives each folder an address of its own, and the same folder the same one
        // again. It can't be turned back into a folder, so the values travel along as parameters
        // for readFolder. The ".." swaps the last part of the address, as the root and the folders
        // are neighbours in the routes.
        await CoreNavigator.navigate(`../${Md5.hashStr(JSON.stringify(params))}`, {
            params: { ...params, name: entry.plainName, root: this.loader.choice.root },
        });
    }

    async uploadFile(): Promise<void> {
        try {
            // Without quota information, filesInfo is undefined and the helper doesn't limit the
            // file by the space that is left.
            await AddonPrivateFilesHelper.uploadPrivateFile(this.filesInfo);
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'core.fileuploader.errorwhileuploading', true);
        }
    }

    private setVisibility(): void {
        this.showPrivateFiles = AddonPrivateFiles.canViewPrivateFiles();
        this.showSiteFiles = AddonPrivateFiles.canViewSiteFiles();
        this.showUpload = AddonPrivateFiles.canUploadFiles();
    }

    /**
     * Reads everything first and returns a function that shows it. A folder goes before the root,
     * so root matters for the list just where there is no path.
     */
    private async readFiles(root?: PrivateFilesRoot): Promise<ShowContent> {
        const { path } = this;
        const isOwn = root === 'my';
        // List and quota are asked for together. The quota is wanted only at the top of the user's
        // own files, when uploads are allowed and the site has told a quota above 0. If the list
        // fails, the whole reading fails.
        const [files, quota] = await Promise.all([
            path
                ? AddonPrivateFiles.getFiles(path)
                : isOwn
                  ? AddonPrivateFiles.getPrivateFiles()
                  : root
                    ? AddonPrivateFiles.getSiteFiles()
                    : [],
            // People see their files without it.
            !path && isOwn && this.showUpload && (this.userQuota ?? 0) > 0
                ? ignoreErrors(AddonPrivateFiles.getPrivateFilesInfo())
                : undefined,
        ]);

        // The page's fields stay untouched until this function is called, so list, quota and title
        // change in one go.
        return () => {
            const { PRIVATE_FILES_COMPONENT, SITE_FILES_COMPONENT } = AddonPrivateFilesProvider;

            this.files = files;
            // Set even when there is no quota, so that numbers from an earlier reading don't stay
            // behind.
            this.filesInfo = quota;
            if (quota) {
                // Takes the size without references, the same one that the helper subtracts from
                // the quota before an upload.
                this.spaceUsed = CoreTextUtils.bytesToSize(quota.filesizewithoutreferences, 1);
                this.userQuotaReadable = CoreTextUtils.bytesToSize(this.userQuota ?? 0, 1);
            }
            this.component = isOwn ? PRIVATE_FILES_COMPONENT : SITE_FILES_COMPONENT;
            // A folder keeps the title that ngOnInit gave it. A root gets the title that fits the
            // choice, which may have changed since then.
            if (!path) {
                this.title = Translate.instant(`addon.privatefiles.${isOwn ? 'files' : 'sitefiles'}`);
            }
            if (!path && isOwn) {
                void this.logView();
            }
        };
    }
}

/** The folder that the page's address names, if any. The way up from one brings its parameters to the root, too. */
function readFolder(): AddonPrivateFilesPathParams | undefined {
    const isFolder = !!CoreNavigator.getRouteParam('hash');
    const contextid = isFolder ? CoreNavigator.getRouteNumberParam('contextid') : undefined;

    // With a hash but no contextid, the page falls back to the whole root. Once there is a
    // contextid, the other five values are required, and a missing one throws, which ngOnInit
    // hands to the loader.
    return contextid === undefined
        ? undefined
        : {
              contextid,
              component: CoreNavigator.getRequiredRouteParam<string>('component'),
              filearea: CoreNavigator.getRequiredRouteParam<string>('filearea'),
              itemid: CoreNavigator.getRequiredRouteNumberParam('itemid'),
              filepath: CoreNavigator.getRequiredRouteParam<string>('filepath'),
              filename: CoreNavigator.getRequiredRouteParam<string>('filename'),
          };
}
