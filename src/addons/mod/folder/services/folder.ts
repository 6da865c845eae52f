import { Injectable } from '@angular/core';
import { CoreCourseActivityServiceBase } from '@core/features/course/classes/activity-service';
import { makeSingleton } from '@core/singletons/singletons';

/** Reads folders and tells the site that they were seen. */
@Injectable({ providedIn: 'root' })
export class AddonModFolderProvider extends CoreCourseActivityServiceBase {
    static readonly COMPONENT = 'zqaModFolder';

    constructor() {
        super({ modName: 'folder', component: AddonModFolderProvider.COMPONENT, isMadeOfFiles: true });
    }
}

export const AddonModFolder = makeSingleton(AddonModFolderProvider);
