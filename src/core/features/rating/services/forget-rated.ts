import { CoreEvents, type CoreEventsData } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';

/**
 * Sites send ratings with what they are about. Once a site has those that waited, `forget` has that read anew.
 *
 * @param component Of the ratings, such as "mod_forum".
 */
export function forgetRatedThings(
    component: string,
    forget: (itemSet: CoreEventsData['core_rating_synced']) => Promise<unknown>,
): void {
    CoreEvents.on('core_rating_synced', itemSet => {
        if (itemSet.component === component) {
            void ignoreErrors(forget(itemSet));
        }
    });
}
