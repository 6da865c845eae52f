/*
 * Handles the files of pages through the course's shared content file handler, which is told only
 * the handler's name and the component 'mod_page'.
 */
import { Injectable } from '@angular/core';
import { CoreCourseContentFileHandler } from '@core/features/course/classes/content-file-handler';
import { makeSingleton } from '@core/singletons/singletons';

@Injectable({ providedIn: 'root' })
export class AddonModPagePluginFileHandlerService extends CoreCourseContentFileHandler {
    constructor() {
        super('AddonModPagePluginFileHandler', 'mod_page');
    }
}

export const AddonModPagePluginFileHandler = makeSingleton(AddonModPagePluginFileHandlerService);
