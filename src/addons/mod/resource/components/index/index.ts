import { Component, type OnDestroy, type OnInit } from '@angular/core';
import type { Subscription } from 'rxjs';
import { CoreError } from '@core/classes/errors/error';
import { CoreIframeComponent } from '@core/components/iframe/iframe';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreConstants } from '@core/constants';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreCourseModuleMainResourceComponent } from '@core/features/course/classes/main-resource-component';
import { CoreCourseModuleInfoComponent } from '@core/features/course/components/module-info/module-info';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreCourseModulePrefetchDelegate } from '@core/features/course/services/module-prefetch-delegate';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { CoreFileHelper } from '@core/services/file-helper';
import { CoreNetwork } from '@core/services/network';
import { CorePlatform } from '@core/services/platform';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreMimetypeUtils } from '@core/services/utils/mimetype';
import { CoreTextUtils } from '@core/services/utils/text';
import { OpenFileAction } from '@core/services/utils/utils/files';
import { NgZone } from '@core/singletons/angular';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { AddonModResource, AddonModResourceProvider } from '../../services/resource';
import { AddonModResourceHelper } from '../../services/resource-helper';

/** Shows a file: in the page, in a frame, or by what there is to know and a button that opens it. */
@Component({
    selector: 'addon-mod-resource-index',
    imports: [
        BASIC_PARTS,
        CoreCourseModuleInfoComponent,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreIframeComponent,
        CoreLoadingComponent,
        LIST_PARTS,
    ],
    templateUrl: './index.html',
    styleUrl: './index.scss',
    host: { '[class.core-resource-frame]': "mode === 'iframe'" },
})
export class AddonModResourceIndexComponent extends CoreCourseModuleMainResourceComponent implements OnInit, OnDestroy {
    override component = AddonModResourceProvider.COMPONENT;
    override pluginName = 'resource';

    mode: '' | 'embedded' | 'iframe' | 'external' = '';
    src = '';
    contentText = '';
    warning = '';
    isIOS = false;
    isOnline = false;
    isStreamedFile = false;
    shouldOpenInBrowser = false;
    type = '';
    readableSize = '';
    timecreated = -1;
    timemodified = -1;
    isExternalFile = false;

    readonly openFileAction = OpenFileAction;
    readonly outdatedStatus = CoreConstants.OUTDATED;
    private onlineObserver?: Subscription;

    constructor() {
        super('AddonModResourceIndexComponent');
    }

    override async ngOnInit(): Promise<void> {
        await super.ngOnInit();

        this.isIOS = CorePlatform.isIOS();
        this.isOnline = CoreNetwork.isOnline();
        this.onlineObserver = CoreNetwork.onChange().subscribe(() =>
            NgZone.run(() => (this.isOnline = CoreNetwork.isOnline())),
        );
        await this.loadContent();
    }

    override ngOnDestroy(): void {
        super.ngOnDestroy();
        this.onlineObserver?.unsubscribe();
    }

    async open(iOSOpenFileAction?: OpenFileAction): Promise<void> {
        const isDownloadable =
            (await CoreCourseModulePrefetchDelegate.isModuleDownloadable(this.module, this.courseId)) &&
            (await AddonModResourceHelper.isMainFileDownloadable(this.module));

        if (!isDownloadable) {
            await CoreSites.getCurrentSite()?.openInBrowserWithAutoLogin(this.module.url ?? '');

            return;
        }

        if (this.currentStatus === CoreConstants.OUTDATED && !this.isOnline && !this.isExternalFile) {
            const alert = await CoreDomUtils.showAlert(
                undefined,
                Translate.instant('addon.mod_resource.resourcestatusoutdatedconfirm'),
            );
            await alert.onWillDismiss();
        }

        await AddonModResourceHelper.openModuleFile(this.module, this.courseId, { iOSOpenFileAction });
    }

    protected override invalidateContent(): Promise<void> {
        return AddonModResource.invalidateContent(this.module.id, this.courseId);
    }

    protected override async fetchContent(refresh = false): Promise<void> {
        // Needed below. Both answers take their time on a slow connection.
        void ignoreErrors(CoreCourse.getModuleContents(this.module));

        const resource = await ignoreErrors(AddonModResource.getActivity(this.courseId, this.module.id));
        const customData = CoreTextUtils.parseJSON<{ display?: number | string }>(this.module.customdata ?? '', {});
        const display = resource?.display ?? customData.display;

        this.description = resource?.intro ?? this.description;
        if (resource) {
            this.dataRetrieved.emit(resource);
        }

        // Older sites, and links, tell the type of the file only in the list of files.
        if (!this.module.contentsinfo) {
            await CoreCourse.getModuleContents(this.module);
        }

        if (AddonModResourceHelper.isDisplayedInIframe(this.module)) {
            const download = await this.downloadResourceIfNeeded(refresh);

            // The address stays the same when the file changes: only a new frame shows the new page.
            this.mode = '';
            this.src = await AddonModResourceHelper.getIframeSrc(this.module);
            this.setWarning(download);
            this.mode = 'iframe';
        } else if (AddonModResourceHelper.isDisplayedEmbedded(this.module, display)) {
            await this.setStatusListener(refresh);
            this.contentText = await AddonModResourceHelper.getEmbeddedHtml(this.module);
            this.mode = 'embedded';
        } else {
            await this.setStatusListener(refresh);
            await this.showMainFile();
            this.mode = 'external';
        }
    }

    protected override async logActivity(): Promise<void> {
        await ignoreErrors(AddonModResource.logView(this.module.instance ?? 0));
        this.analyticsLogEvent('mod_resource_view_resource');
    }

    private setWarning({ failed, error }: { failed: boolean; error?: unknown }): void {
        this.warning = failed ? this.getErrorDownloadingSomeFilesMessage(error, true) : '';
    }

    private async showMainFile(): Promise<void> {
        const [file] = await CoreCourse.getModuleContents(this.module);
        if (!file) {
            throw new CoreError(Translate.instant('core.filenotfound'));
        }

        const mimetype =
            file.mimetype ?? CoreMimetypeUtils.getMimeType(CoreMimetypeUtils.getFileExtension(file.filename));

        this.type = CoreMimetypeUtils.getMimetypeDescription({ filename: file.filename, mimetype });
        this.readableSize = file.filesize ? CoreTextUtils.bytesToSize(file.filesize, 1) : '';
        this.timecreated = file.timecreated || -1;
        this.timemodified = file.timemodified || -1;
        this.isExternalFile = !!file.isexternalfile;
        this.isStreamedFile = CoreMimetypeUtils.isStreamedMimetype(mimetype);
        this.shouldOpenInBrowser = CoreFileHelper.shouldOpenInBrowser(file);
    }
}
