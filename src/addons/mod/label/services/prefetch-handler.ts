import { Injectable } from '@angular/core';
import { CoreCourseResourcePrefetchHandlerBase } from '@core/features/course/classes/resource-prefetch-handler';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { makeSingleton } from '@core/singletons/singletons';
import { LABEL_COMPONENT } from '../component';

/** Brings the pictures of texts in a course to the device. The texts come with the course. */
@Injectable({ providedIn: 'root' })
export class AddonModLabelPrefetchHandlerService extends CoreCourseResourcePrefetchHandlerBase {
    override name = 'AddonModLabel';
    override modName = 'label';
    override component = LABEL_COMPONENT;

    /** Most have none, and wouldn't be missed. */
    async isDownloadable(module: CourseModuleRecord): Promise<boolean> {
        return this.getIntroFilesFromInstance(module).length > 0;
    }

    override async getIntroFiles(module: CourseModuleRecord): Promise<RemoteFileInfo[]> {
        return this.getIntroFilesFromInstance(module);
    }

    /** There is nothing beside the text. */
    override async loadContents(): Promise<void> {
        return undefined;
    }
}

export const AddonModLabelPrefetchHandler = makeSingleton(AddonModLabelPrefetchHandlerService);
