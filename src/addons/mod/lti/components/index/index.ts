import { Component } from '@angular/core';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { BASIC_PARTS } from '@core/components/parts';
import {
    CoreCourseModuleMainResourceComponent,
    type ShowContent,
} from '@core/features/course/classes/main-resource-component';
import { CoreCourseModuleInfoComponent } from '@core/features/course/components/module-info/module-info';
import { ignoreErrors } from '@core/utils/promises';
import { AddonModLti } from '../../services/lti';
import { AddonModLtiHelper } from '../../services/lti-helper';

/** Tells what a tool is for, and opens it. */
@Component({
    selector: 'addon-mod-lti-index',
    imports: [BASIC_PARTS, CoreCourseModuleInfoComponent, CoreLoadingComponent],
    templateUrl: './index.html',
})
export class AddonModLtiIndexComponent extends CoreCourseModuleMainResourceComponent {
    protected override readonly service = AddonModLti;

    protected async launch(): Promise<void> {
        await AddonModLtiHelper.getDataAndLaunch(this.courseId, this.module);
    }

    protected override async invalidateContent(): Promise<void> {
        await AddonModLti.invalidateLti(this.courseId);
    }

    protected override async fetchContent(): Promise<ShowContent> {
        // The tool opens without what the site says about it.
        const tool = await ignoreErrors(AddonModLti.getLti(this.courseId, this.module.id));

        return () => {
            if (tool) {
                this.description = tool.intro;
                this.dataRetrieved.emit(tool);
            }
        };
    }

    protected override async logActivity(): Promise<void> {
        // The site is told when the tool opens. Whoever is back may have completed it there.
    }
}
