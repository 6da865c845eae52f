/** The user has changed something in a workshop, which may be on the device only. */
export const WORKSHOP_CHANGED = 'addon_mod_workshop_changed';

declare module '@core/singletons/events' {
    interface CoreEventsData {
        [WORKSHOP_CHANGED]: { workshopId: number };
    }
}
