/*
 * Loads a resource's main file for the screen and decides between three ways to show it.
 * `fetchContent` gathers the record and the display setting, then `fetchFile` picks the mode: a
 * page goes into a frame, a picture or film into the text, and the rest gets details and a button.
 * Both do their waiting first and return a function that sets the fields, so a load that fails
 * halfway leaves the shown content as it was. `open` serves the button and relies on the status
 * and the network state kept up to date meanwhile.
 */
import { Component, type OnDestroy } from '@angular/core';
import type { Subscription } from 'rxjs';
import { CoreError } from '@core/classes/errors/error';
import { CoreIframeComponent } from '@core/components/iframe/iframe';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { CoreNoticeComponent } from '@core/components/notice/notice';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreConstants } from '@core/constants';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import {
    CoreCourseModuleMainResourceComponent,
    type ShowContent,
} from '@core/features/course/classes/main-resource-component';
import { CoreCourseModuleInfoComponent } from '@core/features/course/components/module-info/module-info';
import { isShownBeside } from '@core/features/course/display-options';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreCourseModulePrefetchDelegate } from '@core/features/course/services/module-prefetch-delegate';
import type { CourseModuleRecord, ModuleContentFile } from '@core/features/course/services/types';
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
import { AddonModResource } from '../../services/resource';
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
        CoreNoticeComponent,
    ],
    templateUrl: './index.html',
    styleUrl: './index.scss',
    host: { '[class.core-resource-frame]': "mode === 'iframe'" },
})
export class AddonModResourceIndexComponent extends CoreCourseModuleMainResourceComponent implements OnDestroy {
    protected override readonly service = AddonModResource;

    /**
     * Empty until the first load has been applied. The host class for frames depends on the value
     * `iframe`.
     */
    mode: '' | 'embedded' | 'iframe' | 'external' = '';

    /** A new one for each load: the address stays the same when the file changes, and only a new frame shows it. */
    frame = { src: '' };
    contentText = '';
    isIOS = false;
    isOnline = false;
    isStreamedFile = false;
    shouldOpenInBrowser = false;
    type = '';
    readableSize = '';
    /**
     * -1 stands for a time that isn't known, here and in `timemodified`.
     */
    timecreated = -1;
    timemodified = -1;
    isExternalFile = false;

    readonly openFileAction = OpenFileAction;
    readonly outdatedStatus = CoreConstants.OUTDATED;
    /**
     * Stays unset if the component is destroyed before `prepare` has run, hence the optional call
     * in `ngOnDestroy`.
     */
    private onlineObserver?: Subscription;

    protected override prepare(): void {
        super.prepare();

        this.isIOS = CorePlatform.isIOS();
        this.isOnline = CoreNetwork.isOnline();
        // The change may be reported outside Angular's zone. Running the update inside it makes
        // the view notice the new value.
        this.onlineObserver = CoreNetwork.onChange().subscribe(() =>
            NgZone.run(() => (this.isOnline = CoreNetwork.isOnline())),
        );
    }

    override ngOnDestroy(): void {
        super.ngOnDestroy();
        this.onlineObserver?.unsubscribe();
    }

    async open(iOSOpenFileAction?: OpenFileAction): Promise<void> {
        // The order matters: `isMainFileDownloadable` throws for a module without files, and it is
        // asked only once the delegate has agreed.
        const isDownloadable =
            (await CoreCourseModulePrefetchDelegate.isModuleDownloadable(this.module, this.courseId)) &&
            (await AddonModResourceHelper.isMainFileDownloadable(this.module));

        // What can't be downloaded is opened on the site itself, with the user logged in there,
        // and the rest of the method is skipped.
        if (!isDownloadable) {
            await CoreSites.getCurrentSite()?.openInBrowserWithAutoLogin(this.module.url ?? '');

            return;
        }

        // Without a connection the newer file can't be fetched, so the user is told that the copy
        // is old. The file opens only after the message has been closed. External files skip this;
        // `isExternalFile` is set by `showMainFile`, so it keeps its initial false in the other
        // modes.
        if (this.currentStatus === CoreConstants.OUTDATED && !this.isOnline && !this.isExternalFile) {
            const alert = await CoreDomUtils.showAlert(
                undefined,
                Translate.instant('addon.mod_resource.resourcestatusoutdatedconfirm'),
            );
            await alert.onWillDismiss();
        }

        await AddonModResourceHelper.openModuleFile(this.module, this.courseId, { iOSOpenFileAction });
    }

    protected override async fetchContent(refresh = false): Promise<ShowContent> {
        const { module } = this;
        // Needed below. Both answers take their time on a slow connection.
        void ignoreErrors(CoreCourse.getModuleContents(module));

        // A failure here isn't fatal. The file can be shown without the record; only the
        // description and the `dataRetrieved` event are left out.
        const resource = await ignoreErrors(AddonModResource.getActivity(this.courseId, module.id));
        const customData = CoreTextUtils.parseJSON<{ display?: number | string }>(module.customdata ?? '', {});

        // Older sites, and links, tell the type of the file only in the list of files.
        if (!module.contentsinfo) {
            // Unlike the early request above, this one may fail the whole load: without a type or
            // a list of files there is nothing to choose the mode by.
            await CoreCourse.getModuleContents(module);
        }

        // The record's setting wins over the one in `customdata`. With `??` a display of 0 in the
        // record still counts as a setting.
        const showFile = await this.fetchFile(module, resource?.display ?? customData.display, refresh);

        return () => {
            if (resource) {
                this.description = resource.intro;
                this.displayDescription = isShownBeside(resource.displayoptions, 'printintro');
                this.dataRetrieved.emit(resource);
            }
            showFile();
        };
    }

    private async fetchFile(
        module: CourseModuleRecord,
        display: number | string | undefined,
        refresh: boolean,
    ): Promise<ShowContent> {
        // Frames are tested first, so a page never reaches the test for embedding, whatever its
        // display setting.
        if (AddonModResourceHelper.isDisplayedInIframe(module)) {
            // The download has to come before the address is asked for. `getIframeSrc` looks for
            // the folder of the download and falls back to the site's address only when there is
            // none and the device is online.
            const download = await this.downloadResourceIfNeeded(refresh);
            const src = await AddonModResourceHelper.getIframeSrc(module);

            return () => {
                this.mode = 'iframe';
                this.frame = { src };
                this.showDownload(download);
            };
        }

        await this.setStatusListener(refresh);
        if (AddonModResourceHelper.isDisplayedEmbedded(module, display)) {
            const contentText = await AddonModResourceHelper.getEmbeddedHtml(module);

            return () => {
                this.mode = 'embedded';
                this.contentText = contentText;
            };
        }

        // The first file in the list is the main one; the others belong to it. An empty list ends
        // the load with an error.
        const [file] = await CoreCourse.getModuleContents(module);
        if (!file) {
            throw new CoreError(Translate.instant('core.filenotfound'));
        }

        return () => {
            this.mode = 'external';
            this.showMainFile(file);
        };
    }

    private showMainFile(file: ModuleContentFile): void {
        // A type sent by the site wins. Without one it is looked up by the extension, so `a.mp4`
        // is judged by `mp4`.
        const mimetype =
            file.mimetype ?? CoreMimetypeUtils.getMimeType(CoreMimetypeUtils.getFileExtension(file.filename));

        this.type = CoreMimetypeUtils.getMimetypeDescription({ filename: file.filename, mimetype });
        this.readableSize = file.filesize ? CoreTextUtils.bytesToSize(file.filesize, 1) : '';
        // `||` and not `??`: a time of 0 means unknown as well and becomes -1.
        this.timecreated = file.timecreated || -1;
        this.timemodified = file.timemodified || -1;
        this.isExternalFile = !!file.isexternalfile;
        this.isStreamedFile = CoreMimetypeUtils.isStreamedMimetype(mimetype);
        this.shouldOpenInBrowser = CoreFileHelper.shouldOpenInBrowser(file);
    }
}
