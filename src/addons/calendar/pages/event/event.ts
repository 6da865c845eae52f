/*
 * Shows one calendar event with its reminders, and lets the user edit it, delete it, take back a
 * stored deletion or swipe to the other events of a day. Data comes in through `loader`: its
 * `read` calls `readEvent`, which gathers everything first and hands back a function that fills
 * the page's fields in one go. Deleting and undoing don't reload by themselves; they trigger
 * `addon_calendar_changed`, which the page listens to as well, and that starts the next load.
 * `eventId` has to be set before anything is loaded, and it can change when a local event gets its
 * id on the site.
 */
import { Component, type OnDestroy, type OnInit } from '@angular/core';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { CoreSwipeNavigationItemsManager } from '@core/classes/items-management/swipe-navigation-items-manager';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { syncFirst } from '@core/classes/loader/sync-first';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUnsentWorkComponent } from '@core/components/refused-work/unsent-work';
import { makeWayBack } from '@core/components/split-view/way-back';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreLinkDirective } from '@core/directives/link';
import { CoreSwipeNavigationDirective } from '@core/directives/swipe-navigation';
import { CoreCourses } from '@core/features/courses/services/courses';
import { openReminderMenu } from '@core/features/reminders/components/set-reminder-menu/open-reminder-menu';
import { CoreReminders } from '@core/features/reminders/services/reminders';
import { CoreGroups } from '@core/services/groups';
import { CoreLocalNotifications } from '@core/services/local-notifications';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils, ToastDuration } from '@core/services/utils/dom';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import { AddonCalendarEventsSource } from '../../classes/events-source';
import { AddonCalendar } from '../../services/calendar';
import { AddonCalendarHelper, type EventReminderDisplay } from '../../services/calendar-helper';
import { AddonCalendarOffline } from '../../services/calendar-offline';
import { AddonCalendarSync, CALENDAR_SYNC_ID } from '../../services/calendar-sync';
import { waitForStoredEvents } from '../../services/calendar/local-events';
import type { DeletedCalendarEventRow, OfflineCalendarEventRow } from '../../services/database/calendar-offline';
import type { FormattedCalendarEvent } from '../../services/types';

class AddonCalendarEventsSwipeItemsManager extends CoreSwipeNavigationItemsManager<
    FormattedCalendarEvent,
    AddonCalendarEventsSource
> {}

/** An event, and when the user is reminded of it. */
@Component({
    selector: 'page-addon-calendar-event',
    imports: [
        CoreFormatTextDirective,
        CoreLinkDirective,
        CoreLoadedComponent,
        CoreSwipeNavigationDirective,
        CoreUnsentWorkComponent,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './event.html',
    styleUrl: './event.scss',
})
export class AddonCalendarEventPage implements OnDestroy, OnInit {
    /** Below 0 for events that the site doesn't have yet. */
    eventId = 0;
    /**
     * Undefined until a load has succeeded. Until then `canEdit` and `canDelete` are false, and
     * the methods that need the event return without doing anything.
     */
    event?: FormattedCalendarEvent;
    reminders: EventReminderDisplay[] = [];
    readonly remindsOnlyWhileOpen = !CoreLocalNotifications.isPluginAvailable();

    /** The other events of the day that the page was opened from. */
    events?: AddonCalendarEventsSwipeItemsManager;

    /**
     * What the user has written of it and the site doesn't have, or a deletion that was held back. A change that was refused isn't
     * shown in the event itself.
     */
    protected unsent?: OfflineCalendarEventRow | DeletedCalendarEventRow;
    protected readonly sync = AddonCalendarSync.instance;
    protected readonly syncId = CALENDAR_SYNC_ID;
    /**
     * An arrow function, so that `this` stays the page when it is handed on as a value. `loader`
     * is set further down, which works because it is only looked up when this is called.
     */
    protected readonly synchronise = (): Promise<unknown> => this.loader.refresh();
    protected courseName = '';
    protected groupName = '';
    /**
     * Kept from the moment the page is created, so that reminders, deletions and listeners stay
     * with one site even if another becomes the current one during an await.
     */
    private readonly siteId = CoreSites.getCurrentSiteId();
    private readonly goBack = makeWayBack();
    private listeners: ListenerHandle[] = [];

    /** When the site's event had been changed last, in seconds, as it is shown. */
    private knowntime?: number | null;

    /** It was deleted, as the user wanted. */
    private isGone = false;

    protected readonly loader = new CoreLoader({
        read: async (_, load) => {
            if (load.isRefresh) {
                // Has to finish before `readEvent` runs, which then sees what the synchronisation
                // changed, such as a new id for an event that was local until now.
                await syncFirst(AddonCalendarSync.syncEvents(), load);
                // Not awaited, so warnings don't hold up the event.
                void ignoreErrors(AddonCalendarSync.tellWarnings(CALENDAR_SYNC_ID));
            }

            return this.readEvent();
        },
        // A local event has no copy from the site to forget. For an id such as -3 the first entry
        // is just `false`, which `Promise.all` lets through.
        forget: () =>
            Promise.all([
                this.eventId > 0 && AddonCalendar.invalidateEvent(this.eventId),
                AddonCalendar.invalidateTimeFormat(),
            ]),
        errorText: 'addon.calendar.errorloadevent',
    });

    /**
     * Events that belong to a module can't be edited here, nor can those marked as deleted,
     * whatever `canedit` says. The check for the whole site comes last and is only made when the
     * event itself allows editing.
     */
    protected get canEdit(): boolean {
        const { event } = this;

        return !!event?.canedit && !event.deleted && !event.modulename && AddonCalendar.canEditEventsInSite();
    }

    protected get canDelete(): boolean {
        return !!this.event && !this.event.deleted && !this.event.modulename && !!this.event.candelete;
    }

    async ngOnInit(): Promise<void> {
        try {
            // Without an id there is nothing to show: the page is left before any listener is
            // registered, and `ngOnDestroy` then finds an empty list.
            this.eventId = CoreNavigator.getRequiredRouteNumberParam('id');
        } catch (error) {
            this.loader.leave(error);

            return;
        }

        // Uses `load` and not `refresh`, since `read` synchronises on a refresh: each automatic
        // synchronisation would otherwise start another one.
        const refresh = (): void => void this.loader.load();
        this.listeners = [
            CoreEvents.on('addon_calendar_changed', refresh, this.siteId),
            CoreEvents.on('addon_calendar_autom_synced', refresh, this.siteId),
        ];
        await this.initializeSwipeManager();
    }

    ngOnDestroy(): void {
        this.listeners.forEach(listener => listener.off());
        this.events?.destroy();
    }

    async addReminder(event: Event): Promise<void> {
        const { event: calendarEvent } = this;
        if (!calendarEvent) {
            return;
        }

        const timeBefore = await openReminderMenu(event, { eventTime: calendarEvent.timestart });

        // Compared with `undefined` because 0 is a valid choice too; a plain truth check would
        // drop it.
        if (timeBefore !== undefined) {
            await AddonCalendar.addEventReminder(calendarEvent, timeBefore, this.siteId);
            await this.loadReminders();
        }
    }

    async deleteReminder(id: number, event: Event): Promise<void> {
        event.preventDefault();
        // Keeps the click from also reaching the elements around the button.
        event.stopPropagation();

        if (await promiseWorks(CoreDomUtils.showDeleteConfirm())) {
            await CoreReminders.removeReminder(id, this.siteId);
            await this.loadReminders();
        }
    }

    async openEdit(): Promise<void> {
        await CoreNavigator.navigateToSitePath(`calendar/edit/${this.eventId}`);
    }

    async deleteEvent(): Promise<void> {
        const { event } = this;
        if (!event) {
            return;
        }

        // Only an event with an id of the site can be treated as a series. Id 12 with an
        // `eventcount` of 5 brings up the choice between one and all; id -3, or a missing count,
        // which is taken as 0, leads to the plain confirmation.
        const isSeries = this.eventId > 0 && (event.eventcount ?? 0) > 1;
        const deleteAll = isSeries ? await this.askForSeries(event) : false;
        // Left undefined for a series, whose dialog has already asked the user, so that the second
        // question below is skipped.
        const name = isSeries ? undefined : event.name;
        // `undefined` means that the series dialog was cancelled, whereas `false` means deleting
        // just this one. Testing `!deleteAll` would stop the second case as well.
        if (
            deleteAll === undefined ||
            (name && !(await promiseWorks(CoreDomUtils.showDeleteConfirm('addon.calendar.confirmeventdelete'))))
        ) {
            return;
        }

        const knowntime = this.knowntime;
        const isOnSite = await AddonCalendar.deleteEvent(this.eventId, event.name, deleteAll, this.siteId, knowntime);

        // Set before the change is announced, because the page's own listener starts a load, and
        // `readEvent` must already know that there is nothing left to read.
        this.isGone = isOnSite;
        this.announceChange();
        void CoreDomUtils.showToast(
            isOnSite ? 'addon.calendar.eventcalendareventdeleted' : 'core.datastoredoffline',
            true,
            ToastDuration.LONG,
        );
        // A deletion that is only stored on the device keeps the page open, so the event can be
        // shown as deleted and `undoDelete` stays within reach.
        if (isOnSite) {
            await this.goBack();
        }
    }

    async undoDelete(): Promise<void> {
        await AddonCalendarOffline.unmarkDeleted(this.eventId);
        this.announceChange();
    }

    private async readEvent(): Promise<ShowContent | void> {
        if (this.isGone) {
            return;
        }

        // It has got another id on the site.
        const eventId = (this.eventId = AddonCalendarSync.siteIds.get(this.eventId) ?? this.eventId);

        try {
            const unsent = await ignoreErrors(AddonCalendarOffline.getEvent(eventId));
            // An unsent change that isn't in this list is kept in `unsent`, but the event itself
            // is then read with `getEventById`.
            const isShown = (await AddonCalendarOffline.getAllEditedEventsIds()).includes(eventId);
            const event =
                unsent && isShown
                    ? AddonCalendarHelper.formatOfflineEventData(unsent)
                    : await AddonCalendarHelper.formatEventData(await AddonCalendar.getEventById(eventId));
            const timeFormat = await AddonCalendar.getCalendarTimeFormat();

            event.deleted = await AddonCalendarOffline.isEventDeleted(eventId);
            const deletion = await AddonCalendarOffline.getRefusedDeletion(eventId);
            event.formattedtime = AddonCalendar.formatEventTime(event, timeFormat);
            const [courseName, groupName, reminders] = await Promise.all([
                getCourseName(event),
                getGroupName(event),
                AddonCalendarHelper.getEventReminders(eventId, event.timestart, this.siteId),
            ]);

            // Nothing is assigned before this point, so a read that fails halfway leaves the
            // fields as they were, and the old event never appears with new names or reminders.
            return () => {
                this.event = event;
                this.unsent = unsent ?? deletion;
                // The time stored with the unsent change goes first, as that is the version the
                // user started from. With a stored 100 and an event changed at 160, it stays 100;
                // without a stored time it becomes 160.
                this.knowntime = unsent?.knowntime ?? event.timemodified;
                this.courseName = courseName;
                this.groupName = groupName;
                this.reminders = reminders;
                // An event that is seen for the first time gets one just now.
                void waitForStoredEvents(this.siteId).then(() => this.loadReminders());
            };
        } catch (error) {
            // Decides whether the failure means that the event is gone. A local event counts as
            // gone if it had been shown before. One from the site does if it was shown as deleted
            // and its deletion is no longer stored; while the mark is still there, the failure is
            // passed on as an error.
            const isGone =
                eventId < 0
                    ? !!this.event
                    : this.event?.deleted && !(await AddonCalendarOffline.isEventDeleted(eventId));
            if (!isGone) {
                throw error;
            }

            return () => {
                this.isGone = true;
                void CoreDomUtils.showToast('addon.calendar.eventcalendareventdeleted', true, ToastDuration.LONG);
                void this.goBack();
            };
        }
    }

    /**
     * Reads only the reminders again, so adding or removing one doesn't need a full load.
     */
    private async loadReminders(): Promise<void> {
        if (this.event) {
            this.reminders = await AddonCalendarHelper.getEventReminders(
                this.eventId,
                this.event.timestart,
                this.siteId,
            );
        }
    }

    private async initializeSwipeManager(): Promise<void> {
        const date = CoreNavigator.getRouteParam('date');
        // Without a date in the route there is no list to move through; `events` stays undefined
        // and the page works without swiping.
        const source = date && CoreRoutedItemsManagerSourcesTracker.getSource(AddonCalendarEventsSource, [date]);

        if (source) {
            this.events = new AddonCalendarEventsSwipeItemsManager(source);
            await this.events.start();
        }
    }

    /** Resolves with whether the whole series is to go; with nothing when the user wants neither. */
    private async askForSeries({ eventcount }: FormattedCalendarEvent): Promise<boolean | undefined> {
        // A promise settles only once, so the `undefined` on dismissal counts only if neither
        // handler came first. Choosing to delete one resolves with `false`, and the later call is
        // ignored; cancelling has no handler and ends as `undefined`.
        return new Promise(resolve => {
            void CoreDomUtils.showAlertWithOptions({
                header: Translate.instant('addon.calendar.deleteseries'),
                message: Translate.instant('addon.calendar.deleteseriesinfo', { $a: eventcount }),
                buttons: [
                    { text: Translate.instant('core.cancel'), role: 'cancel' },
                    { text: Translate.instant('addon.calendar.deleteone'), handler: () => resolve(false) },
                    { text: Translate.instant('addon.calendar.deleteall'), handler: () => resolve(true) },
                ],
            }).then(alert => alert.onDidDismiss().then(() => resolve(undefined)));
        });
    }

    private announceChange(): void {
        CoreEvents.trigger('addon_calendar_changed', { eventId: this.eventId }, this.siteId);
    }
}

/**
 * Empty for the site home, which isn't named as a course. The name that comes with the event saves
 * a lookup, and a failed lookup gives an empty text instead of failing the whole load.
 */
async function getCourseName({ courseid, course }: FormattedCalendarEvent): Promise<string> {
    if (!courseid || courseid === CoreSites.getCurrentSiteHomeId()) {
        return '';
    }

    return course?.fullname ?? (await ignoreErrors(CoreCourses.getUserCourse(courseid, true)))?.fullname ?? '';
}

/**
 * Groups are looked up per course, so both ids are needed. If the event has group 4 and the lookup
 * returns 2 and 9, or fails, the name is empty.
 */
async function getGroupName({ groupid, courseid }: FormattedCalendarEvent): Promise<string> {
    const groups = groupid && courseid ? await ignoreErrors(CoreGroups.getUserGroupsInCourse(courseid), []) : [];

    return groups.find(({ id }) => id === groupid)?.name ?? '';
}
