import { getModuleFor } from './access';
import { getModuleId, type Activity, type ActivityType } from './activities';
import { markViewed } from './completion';
import { defineFunction, type SiteFunction } from './function';
import { bool, int, warnings } from './types';

/** Declares the function that tells the site that somebody has opened an activity, such as `mod_page_view_page`. */
export function defineViewFunction<T extends Activity>(type: ActivityType<T>, parameter: string): SiteFunction {
    return defineFunction({
        parameters: { [parameter]: int() },
        answer: { status: bool(), warnings: warnings() },
        run(values, { site, user }) {
            markViewed(site, user, getModuleFor(site, user, getModuleId(type.name, values[parameter])));

            return { status: true, warnings: [] };
        },
    });
}
