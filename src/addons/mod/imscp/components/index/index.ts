/*
 * Gathers a package's table of contents, its activity record and the page that was viewed last,
 * and offers them as the way into the pages. `fetchContent` collects everything first and hands
 * back a function that puts it on the component in one go. That function also sets the package's
 * id, with which a later return to this screen reads the last page anew. Opening the package leads
 * to the 'view' page, with the wanted `href` among the parameters.
 */
import { Component } from '@angular/core';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { BASIC_PARTS } from '@core/components/parts';
import {
    CoreCourseModuleMainResourceComponent,
    type ShowContent,
} from '@core/features/course/classes/main-resource-component';
import { CoreCourseModuleInfoComponent } from '@core/features/course/components/module-info/module-info';
import {
    CoreCourseTableOfContentsComponent,
    type TocEntry,
} from '@core/features/course/components/table-of-contents/table-of-contents';
import { CoreCourse } from '@core/features/course/services/course';
import { AddonModImscp } from '../../services/imscp';
import { createItemList } from '../../services/package-contents';

/** What a content package is about, its pages, and the way back to where the user stopped. */
@Component({
    selector: 'addon-mod-imscp-index',
    imports: [
        BASIC_PARTS,
        CoreCourseModuleInfoComponent,
        CoreCourseTableOfContentsComponent,
        CoreEmptyBoxComponent,
        CoreLoadingComponent,
    ],
    templateUrl: './index.html',
    styleUrl: './index.scss',
})
export class AddonModImscpIndexComponent extends CoreCourseModuleMainResourceComponent {
    protected override readonly service = AddonModImscp;

    protected items: TocEntry<string>[] = [];

    /** Where the user stopped. */
    protected lastHref?: string;
    /**
     * Undefined until a load has been shown, so entering the screen before that doesn't ask for a
     * last page.
     */
    private packageId?: number;

    /** Back from the pages. */
    override async ionViewDidEnter(): Promise<void> {
        super.ionViewDidEnter();
        if (this.packageId) {
            this.lastHref = await AddonModImscp.getLastItemViewed(this.packageId);
        }
    }

    protected async openPackage(initialHref?: string): Promise<void> {
        await this.openPage('view', { module: this.module, initialHref });
    }

    protected override async fetchContent(refresh = false): Promise<ShowContent> {
        // Neither request needs the other, so they run together. If one fails, the load fails.
        const [contents, imscp] = await Promise.all([
            CoreCourse.getModuleContents(this.module, undefined, undefined, false, refresh),
            AddonModImscp.getActivity(this.courseId, this.module.id),
        ]);
        const items = createItemList(contents);
        // Stored under the activity's own id, not the module's, so it has to wait for the record
        // above.
        const lastHref = await AddonModImscp.getLastItemViewed(imscp.id);

        // These fields change when this function runs and not before, so a failed load leaves the
        // former list standing.
        return () => {
            this.packageId = imscp.id;
            this.description = imscp.intro;
            this.items = items;
            this.lastHref = lastHref;
            this.dataRetrieved.emit(imscp);
        };
    }
}
