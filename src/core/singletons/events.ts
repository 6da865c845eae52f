/*
 * Keeps a set of listeners for each event name and calls them synchronously when that event is
 * triggered. The ways to register differ only in the record they hand to `listen`, which files it
 * under the names and returns a handle that takes it out again; `trigger` walks the same sets.
 * Nothing is stored for latecomers, so a listener has to register before the trigger. The types
 * tie names to payloads at compile time only: at run time any string is a valid event and no
 * payload is checked.
 */
import { CoreLogger } from './logger';

/**
 * Whoever registers has to keep this handle: the static map holds the callback, and all that it
 * closes over, until `off` is called or a `once` listener has been served.
 */
export interface ListenerHandle {
    /** Stops listening. */
    off(): void;
}

interface OfSite {
    siteId: string;
}

interface RefusedCall extends OfSite {
    params: Record<string, unknown>;
}

/** What listeners receive, by event. Other files add their events by declaring members of this interface. */
export interface CoreEventsData {
    /**
     * The keys are the event strings, not the names of the constants in `CoreEvents`. An event
     * without a member here can still be used, but its data is `unknown`.
     */
    login: OfSite;
    logout: OfSite & {
        /** Whoever ended the session takes the user on to another page. */
        isRedirected?: boolean;
    };
    session_expired: OfSite & {
        redirectPath?: string;
        redirectOptions?: object;
        urlToOpen?: string;
    };
    site_added: OfSite;
    site_storage_deleted: OfSite;
    ws_cache_invalidated: OfSite;
    app_launched_url: { url: string };
    /** The browser above the app goes to another page. */
    iab_load_start: { url: string; browser: { close(): void } };
    language_changed: string;
    package_status_changed: OfSite & { component: string; componentId?: string | number; status: string };
    course_status_changed: OfSite & { courseId: number; status: string };
    section_status_changed: OfSite & { sectionId: number; courseId: number };
    component_file_action: OfSite & {
        component: string;
        componentId?: string | number;
        fileId: string;
        action: 'download' | 'downloading' | 'deleted' | 'outdated';
        success?: boolean;
    };
    completion_module_viewed: { courseId?: number; cmId?: number };
    course_module_viewed: OfSite & { courseId: number; cmId: number; timeaccess: number; sectionId?: number };
    manual_completion_changed: {
        completion: { courseId?: number; cmid?: number; state?: number; valueused?: boolean; offline?: boolean };
    };
    activity_data_sent: { module: string };
    select_course_tab: {
        name?: string;
        sectionId?: number;
        sectionNumber?: number;
        moduleId?: number;
        courseId?: number;
    };
    full_screen_changed: { enabled: boolean };
    main_home_loaded: undefined;
    keyboard_change: number;
    orientation_change: { orientation: string };
    iab_exit: undefined;
    form_action: OfSite & { form: HTMLElement; action: string; online?: boolean };
    file_shared: OfSite & { name: string };
    login_site_checked: { config: unknown };
    login_site_unchecked: { config?: unknown; loginSuccessful?: boolean; siteId?: string };
    complete_required_profile_data_finished: OfSite & { path: string };
    user_deleted: RefusedCall;
    user_suspended: RefusedCall;
    user_no_login: RefusedCall;
    user_not_fully_setup: OfSite;
    password_change_forced: OfSite;
    site_policy_not_agreed: OfSite;
    user_profile_picture_updated: OfSite & { userId: number; picture: string };
    send_on_enter_changed: OfSite & { sendOnEnter: boolean };
    notification_sound_changed: OfSite & { enabled: boolean };
    device_registered_in_orvela: OfSite;
    site_plugins_loaded: OfSite;
    site_plugins_course_restrict_updated: object;
}

/**
 * Given several names it yields the union of their data: 'login' and 'language_changed' together
 * make `OfSite | string`.
 */
type EventData<Name> = Name extends keyof CoreEventsData ? CoreEventsData[Name] : unknown;

/**
 * Makes `siteId` optional for the sender, since `trigger` can fill it in from its own parameter.
 * For 'course_status_changed' the sender must give `courseId` and `status` only, while
 * 'language_changed' stays a plain string. `infer Data` makes the inner condition treat each
 * member of a union by itself.
 */
type TriggerData<Name> =
    EventData<Name> extends infer Data
        ? Data extends object
            ? Omit<Data, 'siteId'> & { siteId?: string }
            : Data
        : never;

/**
 * The identity of this record is what counts as a registration: the same function registered twice
 * gives two records, is called twice and needs two `off` calls. `never` as the parameter lets
 * callbacks for different payloads share one set, at the price of a cast when they are called.
 */
interface Listener {
    callback: (data: never) => void;
    siteId?: string;
    once: boolean;
}

/** How parts of the app tell each other about changes. An event reaches those who listen at that moment. */
export class CoreEvents {
    /**
     * These constants have no type annotation on purpose of inference: each keeps its literal
     * type, such as 'login', by which `on` and `trigger` look up the data. Declared as `string`,
     * they would turn all data into `unknown`.
     */
    static readonly LOGIN = 'login';
    static readonly LOGOUT = 'logout';
    static readonly SESSION_EXPIRED = 'session_expired';
    static readonly SITE_ADDED = 'site_added';
    static readonly SITE_UPDATED = 'site_updated';
    static readonly SITE_DELETED = 'site_deleted';
    static readonly SITE_STORAGE_DELETED = 'site_storage_deleted';
    static readonly WS_CACHE_INVALIDATED = 'ws_cache_invalidated';
    static readonly APP_LAUNCHED_URL = 'app_launched_url';
    static readonly LANGUAGE_CHANGED = 'language_changed';
    static readonly PACKAGE_STATUS_CHANGED = 'package_status_changed';
    static readonly COURSE_STATUS_CHANGED = 'course_status_changed';
    static readonly SECTION_STATUS_CHANGED = 'section_status_changed';
    static readonly COMPONENT_FILE_ACTION = 'component_file_action';
    static readonly COMPLETION_MODULE_VIEWED = 'completion_module_viewed';
    static readonly COURSE_MODULE_VIEWED = 'course_module_viewed';
    static readonly MANUAL_COMPLETION_CHANGED = 'manual_completion_changed';
    static readonly ACTIVITY_DATA_SENT = 'activity_data_sent';
    static readonly SELECT_COURSE_TAB = 'select_course_tab';
    static readonly FULL_SCREEN_CHANGED = 'full_screen_changed';
    static readonly MAIN_HOME_LOADED = 'main_home_loaded';
    static readonly KEYBOARD_CHANGE = 'keyboard_change';
    static readonly ORIENTATION_CHANGE = 'orientation_change';
    static readonly IAB_LOAD_START = 'iab_load_start';
    static readonly IAB_EXIT = 'iab_exit';
    static readonly FORM_ACTION = 'form_action';
    static readonly FILE_SHARED = 'file_shared';
    static readonly LOGIN_SITE_CHECKED = 'login_site_checked';
    static readonly LOGIN_SITE_UNCHECKED = 'login_site_unchecked';
    static readonly COMPLETE_REQUIRED_PROFILE_DATA_FINISHED = 'complete_required_profile_data_finished';
    static readonly USER_DELETED = 'user_deleted';
    static readonly USER_SUSPENDED = 'user_suspended';
    static readonly USER_NO_LOGIN = 'user_no_login';
    static readonly USER_NOT_FULLY_SETUP = 'user_not_fully_setup';
    static readonly PASSWORD_CHANGE_FORCED = 'password_change_forced';
    static readonly SITE_POLICY_NOT_AGREED = 'site_policy_not_agreed';
    static readonly SEND_ON_ENTER_CHANGED = 'send_on_enter_changed';
    static readonly NOTIFICATION_SOUND_CHANGED = 'notification_sound_changed';
    static readonly DEVICE_REGISTERED_IN_ORVELA = 'device_registered_in_orvela';
    static readonly SITE_PLUGINS_LOADED = 'site_plugins_loaded';
    static readonly SITE_PLUGINS_COURSE_RESTRICT_UPDATED = 'site_plugins_course_restrict_updated';

    /**
     * A set stays in the map after its last listener has gone. Sets keep the order of insertion,
     * which is the order of the calls.
     */
    private static readonly listeners = new Map<string, Set<Listener>>();
    private static readonly logger = CoreLogger.getInstance('CoreEvents');

    /** Listens to an event. With a site id, other sites' events are left out; those of no site are not. */
    static on<Name extends string, Data = EventData<Name>>(
        eventName: Name,
        callback: (data: Data) => void,
        siteId?: string,
    ): ListenerHandle {
        // `Data` follows the callback's own annotation if it has one, and nothing compares that
        // with the event's declared data.
        return CoreEvents.listen([eventName], { callback, siteId, once: false });
    }

    /** Like `on`, for one event only. */
    static once<Name extends string, Data = EventData<Name>>(
        eventName: Name,
        callback: (data: Data) => void,
        siteId?: string,
    ): ListenerHandle {
        // An event of another site doesn't use the listener up; it waits for the first one that it
        // accepts.
        return CoreEvents.listen([eventName], { callback, siteId, once: true });
    }

    /** Listens to several events with one callback. */
    static onMultiple<Name extends string, Data = EventData<Name>>(
        eventNames: Name[],
        callback: (data: Data) => void,
        siteId?: string,
    ): ListenerHandle {
        // The callback isn't told which of the events has happened, so it has to work for all of
        // them alike.
        return CoreEvents.listen(eventNames, { callback, siteId, once: false });
    }

    /** Calls the listeners before it returns. With a site id, the data record gains the member `siteId`. */
    static trigger<Name extends string>(eventName: Name, data?: TriggerData<Name>, siteId?: string): void {
        let received: unknown = data;
        if (siteId && (data === undefined || data === null)) {
            received = { siteId };
        } else if (siteId && typeof data === 'object') {
            // Writes into the sender's own object and replaces a `siteId` that it already had. A
            // frozen object makes this throw before any listener is called. Other values, such as
            // the number 0, go on unchanged and without the site.
            Object.assign(data as object, { siteId });
        }

        const listeners = CoreEvents.listeners.get(eventName);
        // Walks over a copy because callbacks may register or stop listeners. Without it, a
        // listener added during the walk would be called for this same event, and one that
        // registers itself anew each time would keep the loop going forever.
        for (const listener of [...(listeners ?? [])]) {
            // A site rules a listener out only if both sides name one and they differ: event A
            // skips a listener of B, but reaches one without a site, and an event without a site
            // reaches a listener of A.
            const accepted = !siteId || !listener.siteId || listener.siteId === siteId;
            // One of the listeners before may have stopped this one.
            if (!accepted || !listeners?.has(listener)) {
                continue;
            }
            // Removed before the call, so that a callback that triggers the same event again isn't
            // called twice, and one that throws is used up as well.
            if (listener.once) {
                listeners.delete(listener);
            }

            // Keeps one failure from the remaining listeners and from the sender. It catches only
            // what is thrown synchronously: the result isn't awaited, so an async callback must
            // handle its own rejections.
            try {
                listener.callback(received as never);
            } catch (error) {
                CoreEvents.logger.error(`A listener of "${eventName}" failed`, error);
            }
        }
    }

    private static listen(eventNames: string[], listener: Listener): ListenerHandle {
        for (const eventName of eventNames) {
            // `add` returns the set itself, so a new set and a known one are stored by the same
            // line. A name given twice still leads to one call, as a set holds the record once.
            const listeners = CoreEvents.listeners.get(eventName) ?? new Set();
            CoreEvents.listeners.set(eventName, listeners.add(listener));
        }

        return {
            // Removes the one record under every name, so it also works in the middle of a
            // trigger, and a repeated call finds nothing to delete. The array is read again here:
            // it must still hold the names that it had on registration.
            off: () => eventNames.forEach(eventName => CoreEvents.listeners.get(eventName)?.delete(listener)),
        };
    }
}
