import { Injectable } from '@angular/core';
import { type ActivityInstance, CoreCourseActivityServiceBase } from '@core/features/course/classes/activity-service';
import { makeSingleton } from '@core/singletons/singletons';

export interface ResourceRecord extends ActivityInstance {
    /** How the teacher wants the file to be shown. */
    display: number;
    displayoptions: string;
    timemodified: number;
}

/** Reads file resources and tells the site that they were seen. */
@Injectable({ providedIn: 'root' })
export class AddonModResourceProvider extends CoreCourseActivityServiceBase<ResourceRecord> {
    static readonly COMPONENT = 'zqaModResource';

    constructor() {
        super({ modName: 'resource', component: AddonModResourceProvider.COMPONENT, isMadeOfFiles: true });
    }
}

export const AddonModResource = makeSingleton(AddonModResourceProvider);
