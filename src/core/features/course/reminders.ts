/*
 * Connects taps on a component's notifications to opening the module, on the site named in the
 * notification's data.
 */
import { CoreLocalNotifications } from '@core/services/local-notifications';
import { ApplicationInit } from '@core/singletons/angular';

/** Has a tap on an activity's reminder open the activity. */
export function registerModuleReminderClick(component: string): void {
    CoreLocalNotifications.registerClick<{ instanceId: number; siteId: string }>(
        component,
        async ({ instanceId, siteId }) => {
            await ApplicationInit.donePromise;
            // Loaded at the tap, because course-helper itself imports this function and a static
            // import would close a circle.
            const { CoreCourseHelper } = await import('./services/course-helper');
            await CoreCourseHelper.navigateToModule(instanceId, { siteId });
        },
    );
}
