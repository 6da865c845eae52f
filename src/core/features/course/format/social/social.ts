/*
 * Registers the social format under its own name and format key, and leaves all behaviour,
 * including the component that shows the first activity, to the single activity handler it
 * extends.
 */
import { Injectable } from '@angular/core';
import { makeSingleton } from '@core/singletons/singletons';
import { CoreCourseFormatSingleActivityHandlerService } from '../singleactivity/singleactivity';

/** Courses that are one forum. */
@Injectable({ providedIn: 'root' })
export class CoreCourseFormatSocialHandlerService extends CoreCourseFormatSingleActivityHandlerService {
    override name = 'CoreCourseFormatSocial';
    override format = 'social';
}

export const CoreCourseFormatSocialHandler = makeSingleton(CoreCourseFormatSocialHandlerService);
