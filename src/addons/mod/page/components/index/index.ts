/*
 * Shows one page activity, with its intro and last change where its display options ask for them.
 * fetchContent gathers the download's result, the activity's record and the finished HTML, then
 * hands back a function that puts them on the component. The record may be missing, since its
 * errors are ignored. The HTML may not: if it can't be had, fetchContent rejects and there is
 * nothing to show.
 */
import { Component } from '@angular/core';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { CoreNoticeComponent } from '@core/components/notice/notice';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import {
    CoreCourseModuleMainResourceComponent,
    type ShowContent,
} from '@core/features/course/classes/main-resource-component';
import { CoreCourseModuleInfoComponent } from '@core/features/course/components/module-info/module-info';
import { isShownBeside } from '@core/features/course/display-options';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { ignoreErrors } from '@core/utils/promises';
import { AddonModPage, type PageRecord } from '../../services/page';
import { AddonModPageHelper } from '../../services/page-helper';

/** Shows a page that the teacher has written. */
@Component({
    selector: 'addon-mod-page-index',
    imports: [
        BASIC_PARTS,
        CoreCourseModuleInfoComponent,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreLoadingComponent,
        CoreNoticeComponent,
    ],
    templateUrl: './index.html',
    styleUrl: './index.scss',
})
export class AddonModPageIndexComponent extends CoreCourseModuleMainResourceComponent {
    protected override readonly service = AddonModPage;

    protected override fetchContentDefaultError = 'addon.mod_page.errorwhileloadingthepage';
    protected contents = '';
    protected timemodified = 0;

    protected override async fetchContent(refresh = false): Promise<ShowContent> {
        const { module } = this;
        const [download, page] = await Promise.all([
            this.downloadResourceIfNeeded(refresh),
            // Older sites don't tell; the text is there all the same.
            ignoreErrors(AddonModPage.getActivity(this.courseId, module.id)),
        ]);
        // Waits for the download step, and reads module.contents only after it, so a list that was
        // put on the same module object meanwhile is seen. An empty list makes getPageHtml throw.
        const contents = await AddonModPageHelper.getPageHtml(module.contents ?? [], module.id);

        // No field of this class is touched before this function runs.
        return () => {
            if (page) {
                this.showPageData(page);
            }
            this.contents = contents;
            this.showDownload(download);
        };
    }

    private showPageData(page: PageRecord): void {
        this.description = page.intro;
        this.displayDescription = isShownBeside(page.displayoptions, 'printintro');
        // Zero means that no date is to be shown.
        this.timemodified = isShownBeside(page.displayoptions, 'printlastmodified') ? page.timemodified : 0;
        this.dataRetrieved.emit(page);
    }
}
