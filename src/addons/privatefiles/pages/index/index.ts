import { Component, type OnDestroy, type OnInit } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { IonSegment } from '@ionic/angular/ion-segment';
import { IonSegmentButton } from '@ionic/angular/ion-segment-button';
import { Md5 } from 'ts-md5';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreFileComponent } from '@core/components/file/file';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { CoreTime } from '@core/singletons/time';
import { Translate } from '@core/singletons/translate';
import { PRIVATE_FILES_PAGE } from '@core/site-protocol/private-files';
import { ignoreErrors } from '@core/utils/promises';
import {
    AddonPrivateFiles,
    type AddonPrivateFilesEntry,
    type AddonPrivateFilesPathParams,
    AddonPrivateFilesProvider,
    type AddonPrivateFilesQuotaInfo,
    type PrivateFilesRoot,
} from '../../services/privatefiles';
import { AddonPrivateFilesHelper } from '../../services/privatefiles-helper';

/** The user's own files or those of the site, folder by folder. */
@Component({
    selector: 'page-addon-private-files-index',
    imports: [
        CoreEmptyBoxComponent,
        CoreFileComponent,
        CoreLoadingComponent,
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
    root?: PrivateFilesRoot;

    /** The folder that is shown, unless it is the whole root. */
    path?: AddonPrivateFilesPathParams;
    files?: AddonPrivateFilesEntry[];
    filesLoaded = false;
    showPrivateFiles = false;
    showSiteFiles = false;
    showUpload = false;
    userQuota?: number;
    filesInfo?: AddonPrivateFilesQuotaInfo;
    spaceUsed = '';
    userQuotaReadable = '';
    component = '';

    private updateSiteObserver?: ListenerHandle;
    private loading?: unknown;
    private readonly logView = CoreTime.once(() =>
        CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM_LIST,
            ws: 'core_files_get_files',
            name: Translate.instant('addon.privatefiles.files'),
            data: { category: 'files' },
            url: PRIVATE_FILES_PAGE,
        }),
    );

    get folderName(): string | undefined {
        return this.path?.filepath.split('/').filter(Boolean).at(-1);
    }

    async ngOnInit(): Promise<void> {
        try {
            this.root = CoreNavigator.getRouteParam<PrivateFilesRoot>('root');
            this.path = readFolder();
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            void CoreNavigator.back();

            return;
        }

        this.title = this.path?.filename || Translate.instant('addon.privatefiles.files');
        this.setVisibility();
        this.updateSiteObserver = CoreEvents.on(
            CoreEvents.SITE_UPDATED,
            () => this.setVisibility(),
            CoreSites.getCurrentSiteId(),
        );
        this.userQuota = CoreSites.getCurrentSite()?.getInfo()?.userquota;
        this.root ??= this.showPrivateFiles ? 'my' : this.showSiteFiles ? 'site' : undefined;

        if (this.root) {
            await this.rootChanged(this.root);
        } else {
            this.filesLoaded = true;
        }
    }

    ngOnDestroy(): void {
        this.updateSiteObserver?.off();
    }

    async rootChanged(root: PrivateFilesRoot): Promise<void> {
        const { PRIVATE_FILES_COMPONENT, SITE_FILES_COMPONENT } = AddonPrivateFilesProvider;

        this.root = root;
        this.component = root === 'my' ? PRIVATE_FILES_COMPONENT : SITE_FILES_COMPONENT;
        await this.whileLoading(() => this.fetchFiles());
    }

    async refreshData(refresher?: HTMLIonRefresherElement): Promise<void> {
        await ignoreErrors(this.refreshFiles());
        void refresher?.complete();
    }

    async openFolder(entry: AddonPrivateFilesEntry): Promise<void> {
        const { contextid, component = '', filearea = '', itemid = 0, filepath = '', filename = '' } = entry;
        // Inside an area the path says it all, and a name would look for a file.
        const params = { contextid, component, filearea, itemid, filepath, filename: component ? '' : filename };

        await CoreNavigator.navigate(`../${Md5.hashStr(JSON.stringify(params))}`, { params });
    }

    async uploadFile(): Promise<void> {
        if (!CoreNetwork.isOnline()) {
            void CoreDomUtils.showErrorModal('core.fileuploader.errormustbeonlinetoupload', true);

            return;
        }

        try {
            await AddonPrivateFilesHelper.uploadPrivateFile(this.filesInfo);
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'core.fileuploader.errorwhileuploading', true);

            return;
        }

        await this.whileLoading(() => ignoreErrors(this.refreshFiles()));
    }

    protected retry(): Promise<void> {
        return this.whileLoading(() => this.fetchFiles());
    }

    private setVisibility(): void {
        this.showPrivateFiles = AddonPrivateFiles.canViewPrivateFiles();
        this.showSiteFiles = AddonPrivateFiles.canViewSiteFiles();
        this.showUpload = AddonPrivateFiles.canUploadFiles();
    }

    /** What the user no longer wants to see is dropped. */
    private async fetchFiles(): Promise<void> {
        const { path, root } = this;

        try {
            const files = await this.readFiles();
            if (root !== this.root) {
                return;
            }

            this.files = files;
            if (!path && root === 'my') {
                await this.loadQuota();
                void this.logView();
            }
        } catch (error) {
            if (root === this.root) {
                void CoreDomUtils.showErrorModalDefault(error, 'addon.privatefiles.couldnotloadfiles', true);
            }
        }
    }

    private readFiles(): Promise<AddonPrivateFilesEntry[]> {
        if (this.path) {
            return AddonPrivateFiles.getFiles(this.path);
        }

        switch (this.root) {
            case 'site':
                this.title = Translate.instant('addon.privatefiles.sitefiles');

                return AddonPrivateFiles.getSiteFiles();
            case 'my':
                this.title = Translate.instant('addon.privatefiles.files');

                return AddonPrivateFiles.getPrivateFiles();
            default:
                return Promise.reject();
        }
    }

    private async loadQuota(): Promise<void> {
        if (!this.showUpload || !this.userQuota || this.userQuota <= 0) {
            this.userQuota = undefined;

            return;
        }

        this.filesInfo = await AddonPrivateFiles.getPrivateFilesInfo();
        this.spaceUsed = CoreTextUtils.bytesToSize(this.filesInfo.filesizewithoutreferences, 1);
        this.userQuotaReadable = CoreTextUtils.bytesToSize(this.userQuota, 1);
    }

    private async refreshFiles(): Promise<void> {
        try {
            await Promise.all([
                AddonPrivateFiles.invalidateDirectory(this.root, this.path),
                AddonPrivateFiles.invalidatePrivateFilesInfoForUser(),
            ]);
        } finally {
            await this.fetchFiles();
        }
    }

    private async whileLoading(run: () => Promise<unknown>): Promise<void> {
        const loading = (this.loading = {});
        this.filesLoaded = false;

        try {
            await run();
        } finally {
            // A newer one may be under way.
            this.filesLoaded = this.loading === loading;
        }
    }
}

/** The folder that the page's address names, if any. */
function readFolder(): AddonPrivateFilesPathParams | undefined {
    const contextid = CoreNavigator.getRouteNumberParam('contextid');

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
