/*
 * Registers the topics format with nothing but its name, its key and the fact that it is enabled.
 * The optional methods are left out, so the delegate's defaults apply.
 */
import { Injectable } from '@angular/core';
import { makeSingleton } from '@core/singletons/singletons';
import type { FormatTypeHandler } from '../../services/format-delegate';

/** Courses by topics: laid out like any course. */
@Injectable({ providedIn: 'root' })
export class CoreCourseFormatTopicsHandlerService implements FormatTypeHandler {
    name = 'CoreCourseFormatTopics';
    format = 'topics';

    async isEnabled(): Promise<boolean> {
        return true;
    }
}

export const CoreCourseFormatTopicsHandler = makeSingleton(CoreCourseFormatTopicsHandlerService);
