/*
 * Hands the four built-in course formats to the format delegate, which picks them up as handlers.
 * It is called once the app starts, and tests call it themselves before they update the delegate's
 * handlers.
 */
import { CoreCourseFormatDelegate } from '../services/format-delegate';
import { CoreCourseFormatSingleActivityHandler } from './singleactivity/singleactivity';
import { CoreCourseFormatSocialHandler } from './social/social';
import { CoreCourseFormatTopicsHandler } from './topics/topics';
import { CoreCourseFormatWeeksHandler } from './weeks/weeks';

/** Makes the formats known that the app itself brings. */
export function registerCourseFormats(): void {
    for (const handler of [
        CoreCourseFormatSingleActivityHandler,
        CoreCourseFormatSocialHandler,
        CoreCourseFormatTopicsHandler,
        CoreCourseFormatWeeksHandler,
    ]) {
        CoreCourseFormatDelegate.registerHandler(handler.instance);
    }
}
