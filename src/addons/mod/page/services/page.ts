import { Injectable } from '@angular/core';
import { type ActivityInstance, CoreCourseActivityServiceBase } from '@core/features/course/classes/activity-service';
import { makeSingleton } from '@core/singletons/singletons';

export interface PageRecord extends ActivityInstance {
    /** What is shown beside the text, in the site's own notation. */
    displayoptions: string;
    revision: number;

    /** Seconds. */
    timemodified: number;
}

/** Reads pages and tells the site that they were seen. */
@Injectable({ providedIn: 'root' })
export class AddonModPageProvider extends CoreCourseActivityServiceBase<PageRecord> {
    static readonly COMPONENT = 'zqaModPage';

    constructor() {
        super({ modName: 'page', component: AddonModPageProvider.COMPONENT, isMadeOfFiles: true });
    }
}

export const AddonModPage = makeSingleton(AddonModPageProvider);
