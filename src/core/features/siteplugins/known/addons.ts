/*
 * Describes, at type level only, how callers may use a fixed set of services: the exported
 * interface maps service names to method signatures. Every method spelled out here returns a
 * promise, even those that look like plain calculations, so callers must await before using a
 * result. Online, offline and sync services are joined by shared types: the form accepted for an
 * online submit is also accepted for an offline save, and offline rows reappear in the results of
 * the online-facing services. The imports are type-only and vanish on compilation, so nothing here
 * loads or runs a service.
 */
import type { KnownSync } from './bases';
import type { IssuedBadge } from '@addons/badges/services/badges';
import type { BlogEntriesAnswer } from '@addons/blog/services/types';
import type { EventReminderDisplay } from '@addons/calendar/services/calendar-helper';
import type { CalendarEventFormData } from '@addons/calendar/services/calendar-offline';
import type { EventWithStart } from '@addons/calendar/services/calendar/local-events';
import type { CalendarEventRow } from '@addons/calendar/services/database/calendar';
import type {
    DeletedCalendarEventRow,
    OfflineCalendarEventRow,
} from '@addons/calendar/services/database/calendar-offline';
import type {
    CalendarDaysEvents,
    CalendarEventData,
    CalendarFilter,
    CalendarMonthAnswer,
    CalendarWeek,
    CategoriesById,
    FormattedCalendarEvent,
} from '@addons/calendar/services/types';
import type {
    CompetencyInCourseReply,
    CompetencyInPlanReply,
    CourseCompetenciesReply,
    LearningPlan,
    LearningPlanReply,
    UserCompetencySummaryRecord,
} from '@addons/competency/services/types';
import type {
    CourseCompletionReadOptions,
    CourseCompletionStatus,
} from '@addons/coursecompletion/services/coursecompletion';
import type { OfflineConversationMessageRow, OfflineMessageRow } from '@addons/messages/services/database/messages';
import type { LegacyMessagesAnswer, LegacyMessagesParams } from '@addons/messages/services/messages/legacy';
import type { InstantMessage } from '@addons/messages/services/messages/sending';
import type {
    ContactGroups,
    ContactRequestsPage,
    ContactsPage,
    ConversationCounts,
    ConversationMember,
    ConversationMessage,
    ConversationMessagesOptions,
    ConversationMessagesPage,
    ConversationSummary,
    ConversationsPage,
    FoundMessage,
    LegacyDiscussion,
    LegacyMessage,
    MessagePreferences,
    OfflineConversationMessage,
    OfflineMessage,
    SentMessage,
    StoredConversation,
    UserInList,
} from '@addons/messages/services/types';
import type { DeletedNoteRow, OfflineNoteRow } from '@addons/notes/services/database/notes';
import type { CourseNotesAnswer, NewNoteEntry, NoteRecord } from '@addons/notes/services/types';
import type {
    AddonNotificationsGetReadType,
    NotificationsReadOptions,
} from '@addons/notifications/services/notifications';
import type {
    FormattedNotification,
    NotificationMessage,
    NotificationPreferences,
    UnreadNotificationsCount,
} from '@addons/notifications/services/types';
import type {
    AddonPrivateFilesEntry,
    AddonPrivateFilesPathParams,
    AddonPrivateFilesQuotaInfo,
    PrivateFilesRoot,
} from '@addons/privatefiles/services/privatefiles';
import type { CoreSite } from '@core/classes/site/site';
import type { WSPreSets } from '@core/classes/site/types';
import type { PushNotificationData } from '@core/features/pushnotifications/services/push-delegate';
import type { ReminderRow } from '@core/features/reminders/services/database/reminders';
import type { ReminderNotificationData } from '@core/features/reminders/services/reminders';
import type { AddonCalendarEventType } from '@core/site-protocol/calendar';
import type { Observable } from 'rxjs';

/**
 * Indexing with a key, as in KnownAddons['AddonNotes'], yields the method set of that service, so
 * renaming a key or dropping a method breaks code typed through it at compile time. Nothing in
 * this declaration ties a signature to its implementation, so a change on one side has to be
 * carried to the other by hand.
 */
export interface KnownAddons {
    AddonBadges: {
        isPluginEnabled(siteId?: string): Promise<boolean>;
        /**
         * The course comes before the user. Both are plain numbers, so swapped arguments still
         * compile.
         */
        getUserBadges(courseId: number, userId: number, siteId?: string): Promise<IssuedBadge[]>;
    };

    AddonBlog: {
        isPluginEnabled(siteId?: string): Promise<boolean>;
        /**
         * The filter accepts only the six listed keys, each optional and numeric. The page sits
         * between the filter and the site, so naming a site without a page needs a placeholder:
         * getEntries({ courseid: 5 }, undefined, siteId).
         */
        getEntries(
            filter?: Partial<Record<'courseid' | 'userid' | 'groupid' | 'cmid' | 'entryid' | 'tagid', number>>,
            page?: number,
            siteId?: string,
        ): Promise<BlogEntriesAnswer>;
        /**
         * There is no page argument here, unlike getEntries, so the site is the second argument
         * and a caller cannot single out one page.
         */
        invalidateEntries(
            filter?: Partial<Record<'courseid' | 'userid' | 'groupid' | 'cmid' | 'entryid' | 'tagid', number>>,
            siteId?: string,
        ): Promise<void>;
        logView(
            filter?: Partial<Record<'courseid' | 'userid' | 'groupid' | 'cmid' | 'entryid' | 'tagid', number>>,
            siteId?: string,
        ): Promise<void>;
    };

    AddonCalendar: {
        getEventById(id: number, siteId?: string): Promise<CalendarEventData>;
        invalidateTimeFormat(siteId?: string): Promise<void>;
        /**
         * In this service the InSite suffix marks methods that take a CoreSite object, while
         * canEditEvents takes a site id string. Passing an id here is a type error. AddonMessages
         * uses the suffix the other way round.
         */
        canEditEventsInSite(site?: CoreSite): Promise<boolean>;
        getCalendarLookAhead(siteId?: string): Promise<number>;
        getCalendarTimeFormat(siteId?: string): Promise<string>;
        isCalendarDisabledInSite(site?: CoreSite): Promise<boolean>;
        isDisabled(siteId?: string): Promise<boolean>;
        getDayRepresentation(time: number, useCommonWords?: boolean): Promise<string>;
        deleteEventOnline(id: number, deleteAll?: boolean, siteId?: string): Promise<void>;
        /**
         * Resolves with stored reminder rows. The helper method of the same name also needs the
         * event time and resolves with display objects, so the two cannot stand in for each other.
         */
        getEventReminders(eventId: number, siteId?: string): Promise<ReminderRow[]>;
        /**
         * Takes an event object instead of an id, because the type requires whatever
         * EventWithStart demands of the event. A bare id from a list has to be turned into an
         * event first.
         */
        addEventReminder(event: EventWithStart, timeBefore?: number, siteId?: string): Promise<void>;
        deleteLocalEvent(id: number, siteId?: string): Promise<void>;
        /**
         * The site id is required here, whereas updateAllSitesEventReminders accepts none.
         */
        updateSiteEventReminders(siteId: string): Promise<void>;
        updateAllSitesEventReminders(siteId?: string): Promise<void>;
        notificationClicked(notification: ReminderNotificationData): Promise<void>;
        invalidateEvent(id: number, siteId?: string): Promise<void>;
        getEvent(id: number, siteId?: string): Promise<CalendarEventData>;
        /**
         * Five numbers come first, then the cache flag, then the site. To set only the site, fill
         * the gap: getDayEvents(year, month, day, undefined, undefined, undefined, siteId).
         */
        getDayEvents(
            year: number,
            month: number,
            day: number,
            courseId?: number,
            categoryId?: number,
            ignoreCache?: boolean,
            siteId?: string,
        ): Promise<CalendarDaysEvents>;
        /**
         * Without a day argument, everything after the month moves one place left compared with
         * getDayEvents. A copied call such as getMonthlyEvents(2024, 5, 17) still compiles, but 17
         * is then the courseId and not a day.
         */
        getMonthlyEvents(
            year: number,
            month: number,
            courseId?: number,
            categoryId?: number,
            ignoreCache?: boolean,
            siteId?: string,
        ): Promise<CalendarMonthAnswer>;
        /**
         * Takes no date at all, so the first number is a course. It resolves with the same type as
         * getDayEvents, which lets one consumer handle both answers.
         */
        getUpcomingEvents(
            courseId?: number,
            categoryId?: number,
            ignoreCache?: boolean,
            siteId?: string,
        ): Promise<CalendarDaysEvents>;
        /**
         * All three leading arguments are numbers, a time followed by two day counts, so the
         * compiler cannot catch a wrong order.
         */
        getEventsList(
            initialTime?: number,
            daysToStart?: number,
            daysInterval?: number,
            siteId?: string,
        ): Promise<CalendarEventData[]>;
        /**
         * The result is unknown, so callers must narrow or cast it before reading any property.
         */
        getAccessInformation(courseId?: number, siteId?: string): Promise<unknown>;
        /**
         * The index signature types every string lookup as boolean, yet a key absent from the
         * object gives undefined at run time. Test for truthiness instead of comparing with false,
         * or a missing type will be mistaken for an allowed one.
         */
        getAllowedEventTypes(courseId?: number, siteId?: string): Promise<{ [k: string]: boolean }>;
        canEditEvents(siteId?: string): Promise<boolean>;
        getViewUrl(view: string, time?: number, courseId?: number, siteId?: string): Promise<string>;
        getEventType(event: CalendarEventData): Promise<AddonCalendarEventType>;
        /**
         * The third parameter holds its place even when a caller has nothing to say about it, so
         * the shown day must stay fourth: formatEventTime(event, format, undefined, shownDay).
         */
        formatEventTime(
            event: CalendarEventData,
            format: string,
            _isDayView?: boolean,
            shownDay?: number,
        ): Promise<string>;
        /**
         * The event id may be undefined but cannot be left out, since the required form follows
         * it. The sent flag and the event are not linked in the result type: checking sent does
         * not narrow event to CalendarEventData or OfflineCalendarEventRow, so callers need their
         * own test or cast.
         */
        submitEvent(
            eventId: number | undefined,
            form: Pick<CalendarEventFormData, 'name' | 'timestart' | 'eventtype'> &
                Partial<Omit<CalendarEventFormData, 'description'>> & {
                    /**
                     * The form type first omits its own description and then adds this wider one.
                     * Intersecting without the Omit would narrow the property to what both
                     * declarations allow, instead of accepting either a plain string or an object
                     * with text. Name, start time and event type stay required through the Pick,
                     * and the remaining fields are optional.
                     */
                    description?: string | { text?: string } | undefined;
                },
            options?: { forceOffline?: boolean; siteId?: string; reminders?: { time?: number }[] },
        ): Promise<{ sent: boolean; event: CalendarEventData | OfflineCalendarEventRow }>;
        /**
         * Accepts the same form as submitEvent but has no forceOffline option and resolves only
         * with CalendarEventData, so there is no sent flag to check. A failed submit can therefore
         * reach the caller only as a rejection.
         */
        submitEventOnline(
            eventId: number | undefined,
            form: Pick<CalendarEventFormData, 'name' | 'timestart' | 'eventtype'> &
                Partial<Omit<CalendarEventFormData, 'description'>> & {
                    /**
                     * Must stay in step with the description accepted by submitEvent and by the
                     * offline saveEvent. If one of them is narrowed, a form that suits the others
                     * no longer compiles for it.
                     */
                    description?: string | { text?: string } | undefined;
                },
            siteId?: string,
        ): Promise<CalendarEventData>;
        /**
         * The name is required here but absent from deleteEventOnline. The offline markDeleted
         * also accepts a name, together with the id and the deleteAll flag.
         */
        deleteEvent(
            id: number,
            name: string,
            deleteAll?: boolean,
            forceOffline?: boolean,
            siteId?: string,
        ): Promise<boolean>;
        /**
         * Resolves with CalendarEventData, while the two list readers below resolve with
         * CalendarEventRow. Code that moves between one event and many has to allow for the
         * different shapes.
         */
        getEventFromLocalDb(id: number, siteId?: string): Promise<CalendarEventData>;
        getAllEventsFromLocalDb(siteId?: string): Promise<CalendarEventRow[]>;
        getLocalEventsByRepeatIdFromLocalDb(repeatid: number, siteId?: string): Promise<CalendarEventRow[]>;
        /**
         * The site travels inside the options object here, not as a last string argument. Passing
         * a bare site id in that position is rejected by the compiler, because a string shares no
         * property with the options type.
         */
        storeEventInLocalDb(
            event: CalendarEventData,
            options?: { siteId?: string; addDefaultReminder?: boolean },
        ): Promise<void>;
        /**
         * The name ends in DB, whereas the single-event method ends in Db. Property names are case
         * sensitive, so both spellings must be kept exactly.
         */
        storeEventsInLocalDB(
            events: CalendarEventData[],
            options?: { siteId?: string; addDefaultReminder?: boolean },
        ): Promise<void>;
        updateLocalEvents(
            events: CalendarEventData[],
            options?: { siteId?: string; addDefaultReminder?: boolean },
        ): Promise<void>;
        addDefaultEventReminder(event: CalendarEventData, siteId?: string): Promise<void>;
        updateEventsReminders(events: CalendarEventData[], siteId?: string): Promise<void>;
        scheduleEventsNotifications(events: CalendarEventData[], siteId?: string): Promise<void>;
        invalidateEventsList(siteId?: string): Promise<void>;
        invalidateAllDayEvents(siteId?: string): Promise<void>;
        /**
         * The three date parts are required although their names start with an underscore, so the
         * site id is the fourth argument and cannot be moved forward. invalidateAllDayEvents takes
         * only the site.
         */
        invalidateDayEvents(_year: number, _month: number, _day: number, siteId?: string): Promise<void>;
        invalidateAllMonthlyEvents(siteId?: string): Promise<void>;
        invalidateMonthlyEvents(_year: number, _month: number, siteId?: string): Promise<void>;
        invalidateAllUpcomingEvents(siteId?: string): Promise<void>;
        /**
         * Here the leading arguments are optional, unlike those of the day and month variants, but
         * they still occupy their places: invalidateUpcomingEvents(undefined, undefined, siteId).
         */
        invalidateUpcomingEvents(_courseId?: number, _categoryId?: number, siteId?: string): Promise<void>;
        invalidateAllowedEventTypes(_courseId?: number, siteId?: string): Promise<void>;
        invalidateAccessInformation(_courseId?: number, siteId?: string): Promise<void>;
        invalidateLookAhead(siteId?: string): Promise<void>;
    };

    AddonCalendarHelper: {
        getEventReminders(eventId: number, eventTime: number, siteId?: string): Promise<EventReminderDisplay[]>;
        formatEventData(event: CalendarEventData): Promise<FormattedCalendarEvent>;
        /**
         * Offline rows and online events are brought to the same FormattedCalendarEvent type by
         * this method and formatEventData, so that both kinds can sit in one list and go through
         * getFilteredEvents together.
         */
        formatOfflineEventData(row: OfflineCalendarEventRow): Promise<FormattedCalendarEvent>;
        /**
         * Only the three picked fields are needed, so different event shapes can be passed in. The
         * method is not generic, so the returned elements are typed with those three fields alone,
         * and a caller that passed fuller events loses the other fields in the type.
         */
        sortEvents(
            events: Pick<CalendarEventData, 'name' | 'timestart' | 'timeduration'>[],
        ): Promise<Pick<CalendarEventData, 'name' | 'timestart' | 'timeduration'>[]>;
        getFilteredEvents(
            events: FormattedCalendarEvent[],
            filter: CalendarFilter,
            categories?: CategoriesById,
        ): Promise<FormattedCalendarEvent[]>;
        /**
         * An optional now lets a caller compare a whole list against one fixed moment, instead of
         * leaving the time to each call.
         */
        isEventPast(event: CalendarEventData, now?: number): Promise<boolean>;
        hasEventDataChanged(data: CalendarEventFormData, original?: CalendarEventFormData): Promise<boolean>;
        getEventIcon(type: AddonCalendarEventType): Promise<string>;
        /**
         * Takes a course before the site, unlike the method of the same name in AddonCalendar,
         * whose first argument is the site id. A call moved from there as it stands fails to
         * compile, since a string is not a course id.
         */
        canEditEvents(courseId?: number, siteId?: string): Promise<boolean>;
        getOfflineMonthWeeks(
            year: number,
            month: number,
            siteId?: string,
        ): Promise<{ weeks: CalendarWeek[]; startOfWeek: number }>;
    };

    AddonCalendarOffline: {
        /**
         * The result type has no undefined, so a missing row cannot be reported as an empty value.
         * A caller that is unsure whether the event exists must be ready for a rejection or look
         * at the id list first.
         */
        getEvent(id: number, siteId?: string): Promise<OfflineCalendarEventRow>;
        deleteEvent(id: number, siteId?: string): Promise<void>;
        getAllEditedEvents(siteId?: string): Promise<OfflineCalendarEventRow[]>;
        getAllEditedEventsIds(siteId?: string): Promise<number[]>;
        /**
         * Records a deletion and resolves with its own row type, distinct from the edited-event
         * row handled by getEvent and saveEvent. The known time comes after the site id, so
         * passing it means filling the site position too, and it accepts null as well as
         * undefined.
         */
        markDeleted(
            id: number,
            name?: string,
            deleteAll?: boolean,
            siteId?: string,
            knowntime?: number | null,
        ): Promise<DeletedCalendarEventRow>;
        /**
         * Takes the same event id as markDeleted, which makes the two a pair. The deleteEvent
         * method of this service resolves with nothing and belongs with the edited rows.
         */
        unmarkDeleted(id: number, siteId?: string): Promise<void>;
        getAllDeletedEventsIds(siteId?: string): Promise<number[]>;
        isEventDeleted(id: number, siteId?: string): Promise<boolean>;
        hasOfflineData(siteId?: string): Promise<boolean>;
        /**
         * Takes the same form type as submitEvent, so one form object can go either way. The row
         * it resolves with is the offline half of the event union in the submitEvent result.
         */
        saveEvent(
            eventId: number | undefined,
            form: Pick<CalendarEventFormData, 'name' | 'timestart' | 'eventtype'> &
                Partial<Omit<CalendarEventFormData, 'description'>> & {
                    description?: string | { text?: string } | undefined;
                },
            siteId?: string,
        ): Promise<OfflineCalendarEventRow>;
        hasEditedEvents(siteId?: string): Promise<boolean>;
        getDeletedEvent(id: number, siteId?: string): Promise<DeletedCalendarEventRow>;
        getAllDeletedEvents(siteId?: string): Promise<DeletedCalendarEventRow[]>;
        getAllEventsIds(siteId?: string): Promise<number[]>;
    };

    /**
     * The intersection adds the members shared through KnownSync to the ones written here. Should
     * both sides declare a method of the same name, the compiler treats the two signatures as
     * overloads; neither replaces the other.
     */
    AddonCalendarSync: KnownSync & {
        syncAllEvents(siteId?: string, force?: boolean): Promise<unknown>;
        syncEvents(siteId?: string): Promise<{
            updated: boolean;
            warnings: string[];
            events: CalendarEventData[];
            /**
             * Number keys become strings in a JavaScript object. With { 7: 41 }, offlineIdMap[7]
             * gives 41, but Object.keys gives '7', which needs converting before it is compared
             * with an event id. An id that is not in the map gives undefined although the type
             * says number.
             */
            offlineIdMap: Record<number, number>;
            /**
             * These are bare ids, while events and toinvalidate carry whole events. Code that
             * needs a date or course of a deleted event cannot read it from this list.
             */
            deleted: number[];
            toinvalidate: CalendarEventData[];
        }>;
        /**
         * Undefined is a separate outcome from a result whose updated flag is false: the latter
         * still has warnings and lists to read. Check for undefined before using any field. The
         * object shape repeats that of syncEvents, so a new field has to be added in both places.
         */
        syncEventsIfNeeded(siteId?: string): Promise<
            | {
                  updated: boolean;
                  warnings: string[];
                  events: CalendarEventData[];
                  offlineIdMap: Record<number, number>;
                  deleted: number[];
                  toinvalidate: CalendarEventData[];
              }
            | undefined
        >;
    };

    AddonCompetency: {
        /**
         * The answer is true when the feature is off, the opposite sense of
         * isPluginForCourseEnabled just below. Negate one of them when combining the two.
         */
        allCompetenciesDisabled(siteId?: string): Promise<boolean>;
        isPluginForCourseEnabled(courseId: number, siteId?: string): Promise<boolean>;
        canViewUserCompetenciesInCourse(courseId: number, userId?: number, siteId?: string): Promise<boolean>;
        getLearningPlans(userId?: number, siteId?: string): Promise<LearningPlan[]>;
        getLearningPlan(planId: number, siteId?: string): Promise<LearningPlanReply>;
        getCompetencyInPlan(planId: number, competencyId: number, siteId?: string): Promise<CompetencyInPlanReply>;
        /**
         * The cache flag comes after the site id here, whereas the calendar readers place it
         * before. As one is a boolean and the other a string, mixing them up is caught by the
         * compiler.
         */
        getCompetencyInCourse(
            courseId: number,
            competencyId: number,
            userId?: number,
            siteId?: string,
            ignoreCache?: boolean,
        ): Promise<CompetencyInCourseReply>;
        getCompetencySummary(
            competencyId: number,
            userId?: number,
            siteId?: string,
            ignoreCache?: boolean,
        ): Promise<UserCompetencySummaryRecord>;
        /**
         * Has no user argument, so the site is second, while getCourseCompetencies has it third.
         * Compare getCourseCompetenciesPage(5, siteId) with getCourseCompetencies(5, undefined,
         * siteId). Both resolve with the same reply type.
         */
        getCourseCompetenciesPage(
            courseId: number,
            siteId?: string,
            ignoreCache?: boolean,
        ): Promise<CourseCompetenciesReply>;
        getCourseCompetencies(
            courseId: number,
            userId?: number,
            siteId?: string,
            ignoreCache?: boolean,
        ): Promise<CourseCompetenciesReply>;
        invalidateLearningPlans(userId?: number, siteId?: string): Promise<void>;
        invalidateLearningPlan(planId: number, siteId?: string): Promise<void>;
        invalidateCompetencyInPlan(planId: number, competencyId: number, siteId?: string): Promise<void>;
        /**
         * Takes the same course, competency and user as getCompetencyInCourse. Pass the values
         * used for the read, or the call refers to a different entry from the one that was
         * fetched.
         */
        invalidateCompetencyInCourse(
            courseId: number,
            competencyId: number,
            userId?: number,
            siteId?: string,
        ): Promise<void>;
        invalidateCompetencySummary(competencyId: number, userId?: number, siteId?: string): Promise<void>;
        invalidateCourseCompetencies(courseId: number, userId?: number, siteId?: string): Promise<void>;
        /**
         * The plan status is third and required, with the user after it. In the course variant
         * below, the third number is the user: the 2 in (3, 9, 2) is a status here and a user id
         * there, and both calls compile.
         */
        logCompetencyInPlanView(
            planId: number,
            competencyId: number,
            planStatus: number,
            userId?: number,
            siteId?: string,
        ): Promise<void>;
        logCompetencyInCourseView(
            courseId: number,
            competencyId: number,
            userId?: number,
            siteId?: string,
        ): Promise<void>;
        logCompetencyView(competencyId: number, siteId?: string): Promise<void>;
    };

    AddonCompetencyHelper: {
        getCompetencyStatusName(status?: number): Promise<string>;
    };

    AddonCourseCompletion: {
        /**
         * The observable is wrapped in a promise, so it must be awaited before anything can
         * subscribe to it. Subscribing directly on the returned value fails, because a promise has
         * no subscribe method.
         */
        getCompletionObservable(
            courseId: number,
            options?: CourseCompletionReadOptions,
        ): Promise<Observable<CourseCompletionStatus>>;
        /**
         * A single-value alternative to the observable. The request settings stand between the
         * user and the site, so a call that names only the site needs two placeholders:
         * getCompletion(courseId, undefined, undefined, siteId).
         */
        getCompletion(
            courseId: number,
            userId?: number,
            preSets?: WSPreSets,
            siteId?: string,
        ): Promise<CourseCompletionStatus>;
        invalidateCourseCompletion(courseId: number, userId?: number, siteId?: string): Promise<void>;
        getCompletedStatusText(status: CourseCompletionStatus): Promise<string>;
        /**
         * Works on a status the caller already holds, as getCompletedStatusText does, so
         * getCompletion or the observable has to deliver first. Make sure the status was read for
         * the same user that is passed here.
         */
        canMarkSelfCompleted(userId: number, status: CourseCompletionStatus): Promise<boolean>;
        markCourseAsSelfCompleted(courseId: number, siteId?: string): Promise<void>;
        /**
         * Neither this check nor the course check below takes a site, so a caller cannot direct
         * them at a particular one. The user check does accept a site id.
         */
        isPluginViewEnabled(): Promise<boolean>;
        isPluginViewEnabledForCourse(courseId?: number, preferCache?: boolean): Promise<boolean>;
        isPluginViewEnabledForUser(courseId: number, userId?: number, siteId?: string): Promise<boolean>;
    };

    AddonMessages: {
        isPluginEnabled(siteId?: string): Promise<boolean>;
        /**
         * Resolves with no value, unlike the boolean checks around it. It must not be used as a
         * condition: the only outcomes a caller can tell apart are a resolved and a rejected
         * promise.
         */
        isMessagingEnabledForSite(siteId?: string): Promise<void>;
        /**
         * In this service the plain name takes a CoreSite object and the InSite variant takes a
         * site id string, which is the reverse of AddonCalendar and AddonPrivateFiles. The same
         * split holds for the self-conversation and mute checks below.
         */
        isGroupMessagingEnabled(site?: CoreSite): Promise<boolean>;
        isGroupMessagingEnabledInSite(siteId?: string): Promise<boolean>;
        isSelfConversationEnabled(site?: CoreSite): Promise<boolean>;
        isSelfConversationEnabledInSite(siteId?: string): Promise<boolean>;
        isMuteConversationEnabled(site?: CoreSite): Promise<boolean>;
        isMuteConversationEnabledInSite(siteId?: string): Promise<boolean>;
        /**
         * The site precedes the user, and both precede the two cache flags. Those flags are
         * adjacent booleans with different names, so a swap compiles; count the positions when
         * setting either one.
         */
        getConversations(
            type?: number,
            favourites?: boolean,
            limitFrom?: number,
            siteId?: string,
            userId?: number,
            forceCache?: boolean,
            ignoreCache?: boolean,
        ): Promise<ConversationsPage>;
        /**
         * limitTo accepts null as well as undefined, so callers may pass either one. The members
         * come with a canLoadMore flag, which tells a paging caller whether to ask again.
         */
        getConversationMembers(
            conversationId: number,
            limitFrom?: number,
            limitTo?: number | null,
            includeContactRequests?: boolean,
            siteId?: string,
            userId?: number,
        ): Promise<{ members: ConversationMember[]; canLoadMore: boolean }>;
        getConversationMessages(
            conversationId: number,
            options?: ConversationMessagesOptions,
        ): Promise<ConversationMessagesPage>;
        getMemberInfo(otherUserId: number, siteId?: string, userId?: number): Promise<ConversationMember>;
        getMessagePreferences(siteId?: string): Promise<MessagePreferences>;
        /**
         * Input and output share one type, so the compiler cannot tell a formatted conversation
         * from an unformatted one. Callers have to keep track of that themselves. The user id is
         * required here, unlike in most of the conversation readers.
         */
        formatConversation(conversation: ConversationSummary, userId: number): Promise<ConversationSummary>;
        sortConversations(conversations: ConversationSummary[]): Promise<ConversationSummary[]>;
        sortMessages(messages: ConversationMessage[]): Promise<ConversationMessage[]>;
        getConversationCounts(siteId?: string): Promise<ConversationCounts>;
        getUnreadConversationCounts(siteId?: string): Promise<ConversationCounts>;
        refreshUnreadConversationCounts(siteId?: string): Promise<ConversationCounts>;
        markMessageRead(messageId: number, siteId?: string): Promise<unknown>;
        markAllConversationMessagesRead(conversationId: number): Promise<void>;
        markAllMessagesRead(userIdFrom: number): Promise<boolean>;
        setFavouriteConversation(conversationId: number, set: boolean): Promise<void>;
        /**
         * The single-conversation variant has no site or user argument. To address a certain site,
         * use this one with a one-element list, as in setFavouriteConversations([12], true,
         * siteId). Muting and deleting conversations follow the same pattern.
         */
        setFavouriteConversations(ids: number[], set: boolean, siteId?: string, userId?: number): Promise<void>;
        muteConversation(conversationId: number, set: boolean): Promise<void>;
        muteConversations(ids: number[], set: boolean, siteId?: string, userId?: number): Promise<void>;
        /**
         * The sent flag has to be checked even when the promise resolves, because a resolved call
         * may report false. sendMessageOnline resolves with the bare message and has no such flag.
         */
        sendMessage(toUserId: number, text: string, siteId?: string): Promise<{ sent: boolean; message: SentMessage }>;
        /**
         * Members and messages are left out of the required shape, so a conversation without them
         * is accepted. A variable holding a full ConversationSummary still fits, since extra
         * properties matter only in a fresh object literal.
         */
        sendMessageToConversation(
            conversation: Omit<ConversationSummary, 'members' | 'messages'>,
            text: string,
            siteId?: string,
        ): Promise<{ sent: boolean; message: SentMessage }>;
        sendMessageOnline(toUserId: number, text: string, siteId?: string): Promise<SentMessage>;
        sendMessagesOnline(messages: InstantMessage[], siteId?: string): Promise<SentMessage[]>;
        sendMessageToConversationOnline(conversationId: number, text: string, siteId?: string): Promise<SentMessage>;
        /**
         * One conversation id applies to the whole list, so messages for different conversations
         * need separate calls. sendMessagesOnline has no recipient argument and relies on what
         * each InstantMessage holds.
         */
        sendMessagesToConversationOnline(
            conversationId: number,
            messages: { text: string; textformat?: number }[],
            siteId?: string,
        ): Promise<SentMessage[]>;
        /**
         * Accepts online and offline message shapes alike, so a caller with a mixed list need not
         * sort it first. The two online delete methods below take a numeric id, which the offline
         * message types returned by AddonMessagesOffline do not have.
         */
        deleteMessage(
            message: OfflineMessage | ConversationMessage | OfflineConversationMessage | LegacyMessage,
            deleteForAll?: boolean,
        ): Promise<void>;
        /**
         * The second argument is the read flag and the user is third, whereas
         * deleteMessageForAllOnline takes the user second. This method also offers no site
         * argument.
         */
        deleteMessageOnline(messageId: number, read?: boolean, userId?: number): Promise<void>;
        deleteMessageForAllOnline(messageId: number, userId?: number, siteId?: string): Promise<void>;
        deleteConversation(conversationId: number): Promise<void>;
        deleteConversations(ids: number[], siteId?: string, userId?: number): Promise<void>;
        createContactRequest(userId: number, siteId?: string): Promise<void>;
        confirmContactRequest(userId: number, siteId?: string): Promise<void>;
        declineContactRequest(userId: number, siteId?: string): Promise<void>;
        removeContact(userId: number, siteId?: string): Promise<void>;
        addContact(userId: number, siteId?: string): Promise<void>;
        blockContact(userId: number, siteId?: string): Promise<void>;
        unblockContact(userId: number, siteId?: string): Promise<void>;
        getUserContacts(limitFrom?: number, limitNum?: number, siteId?: string): Promise<ContactsPage>;
        getContactRequests(limitFrom?: number, limitNum?: number, siteId?: string): Promise<ContactRequestsPage>;
        getContactRequestsCount(siteId?: string): Promise<number>;
        refreshContactRequestsCount(siteId?: string): Promise<number>;
        getContacts(siteId?: string): Promise<ContactGroups>;
        /**
         * The users property is optional, so fall back to an empty list before looping or reading
         * its length.
         */
        getBlockedContacts(siteId?: string): Promise<{ users?: UserInList[] }>;
        getAllContacts(siteId?: string): Promise<ContactGroups>;
        isBlocked(userId: number, siteId?: string): Promise<boolean>;
        isContact(userId: number, siteId?: string): Promise<boolean>;
        /**
         * Contacts and other users come back in separate lists with a flag each, but there is one
         * limitFrom for both. One list may be exhausted while the other still has more, so check
         * both flags before stopping.
         */
        searchUsers(
            query: string,
            limitFrom?: number,
            limitNum?: number,
            siteId?: string,
        ): Promise<{
            contacts: UserInList[];
            nonContacts: UserInList[];
            canLoadMoreContacts: boolean;
            canLoadMoreNonContacts: boolean;
        }>;
        searchMessages(
            query: string,
            userId?: number,
            limitFrom?: number,
            limitNum?: number,
            siteId?: string,
        ): Promise<{ messages: FoundMessage[]; canLoadMore: boolean }>;
        /**
         * Resolves with a bare array and has one limit but no offset, so there is no flag or
         * position to continue from, unlike searchUsers.
         */
        searchContacts(query: string, limit?: number, siteId?: string): Promise<UserInList[]>;
        getMessages(params: LegacyMessagesParams, preSets: WSPreSets, siteId?: string): Promise<LegacyMessagesAnswer>;
        /**
         * The unread limit comes before the read limit. The fifth argument only holds its place,
         * and the site follows it as the sixth.
         */
        getRecentMessages(
            params: LegacyMessagesParams,
            preSets: WSPreSets,
            limitFromUnread?: number,
            limitFromRead?: number,
            _notUsed?: boolean,
            siteId?: string,
        ): Promise<LegacyMessage[]>;
        /**
         * The placeholder comes first here, so a cache flag passed as the only argument lands in
         * the wrong position without a type error. To ignore the cache, write
         * getUnreadReceivedMessages(undefined, false, true, siteId).
         */
        getUnreadReceivedMessages(
            _notUsed?: boolean,
            forceCache?: boolean,
            ignoreCache?: boolean,
            siteId?: string,
        ): Promise<LegacyMessagesAnswer>;
        /**
         * Resolves with an object and not an array, so use Object.values to loop over it. The
         * object can be handed as it is to getDiscussionsUserImg and storeUsersFromDiscussions,
         * which take the same type.
         */
        getDiscussions(siteId?: string): Promise<Record<string, LegacyDiscussion>>;
        /**
         * Four numbers in a row follow a fixed order: received before sent and, within each,
         * unread before read. The compiler cannot notice a swap. The overall limit stands after
         * the site id, apart from the others.
         */
        getDiscussion(
            userId: number,
            excludePending?: boolean,
            lfReceivedUnread?: number,
            lfReceivedRead?: number,
            lfSentUnread?: number,
            lfSentRead?: number,
            siteId?: string,
            limit?: number,
        ): Promise<{ messages: LegacyMessage[]; canLoadMore: boolean }>;
        getDiscussionsUserImg(
            discussions: Record<string, LegacyDiscussion>,
            siteId?: string,
        ): Promise<Record<string, LegacyDiscussion>>;
        storeUsersFromDiscussions(discussions: Record<string, LegacyDiscussion>, siteId?: string): Promise<void>;
        invalidateConversations(siteId?: string, userId?: number): Promise<void>;
        invalidateConversation(conversationId: number, siteId?: string, userId?: number): Promise<void>;
        invalidateConversationBetweenUsers(otherUserId: number, siteId?: string, userId?: number): Promise<void>;
        invalidateSelfConversation(siteId?: string, userId?: number): Promise<void>;
        invalidateConversationMembers(conversationId: number, siteId?: string, userId?: number): Promise<void>;
        invalidateConversationMessages(conversationId: number, siteId?: string, userId?: number): Promise<void>;
        invalidateMemberInfo(otherUserId: number, siteId?: string, userId?: number): Promise<void>;
        invalidateMessagePreferences(siteId?: string): Promise<void>;
        invalidateConversationCounts(siteId?: string): Promise<void>;
        invalidateUnreadConversationCounts(siteId?: string): Promise<void>;
        invalidateDiscussionCache(otherUserId: number, siteId?: string): Promise<void>;
        invalidateDiscussionsCache(siteId?: string): Promise<void>;
        invalidateContactsCache(siteId?: string): Promise<void>;
        invalidateBlockedContactsCache(siteId?: string): Promise<void>;
        invalidateAllContactsCache(siteId?: string): Promise<void>;
        invalidateUserContacts(siteId?: string): Promise<void>;
        invalidateContactRequestsCache(siteId?: string): Promise<void>;
        invalidateContactRequestsCountCache(siteId?: string): Promise<void>;
        /**
         * Both arguments are required and the second is a CoreSite object, unlike the other
         * invalidation methods here, which take an optional site id.
         */
        invalidateAllMemberInfo(userId: number, site: CoreSite): Promise<void>;
        /**
         * With eleven positional arguments, the site is ninth and the user tenth. The message
         * range comes before the member range, and all four of those values are numbers, so a
         * shifted call can compile with the wrong meaning.
         */
        getConversation(
            id: number,
            includeContactRequests?: boolean,
            includePrivacyInfo?: boolean,
            messageOffset?: number,
            messageLimit?: number,
            memberOffset?: number,
            memberLimit?: number,
            newestFirst?: boolean,
            siteId?: string,
            userId?: number,
            preferCache?: boolean,
        ): Promise<ConversationSummary>;
        /**
         * The argument list matches getConversation except for the first number, which is the
         * other user and not a conversation. Passing the wrong kind of id compiles and asks about
         * something else.
         */
        getConversationBetweenUsers(
            otherUserId: number,
            includeContactRequests?: boolean,
            includePrivacyInfo?: boolean,
            messageOffset?: number,
            messageLimit?: number,
            memberOffset?: number,
            memberLimit?: number,
            newestFirst?: boolean,
            siteId?: string,
            userId?: number,
            preferCache?: boolean,
        ): Promise<ConversationSummary>;
        /**
         * Needs no id, and the member range and the include flags are gone, so the message offset
         * is first and the site fourth. Arguments copied from getConversation do not line up.
         */
        getSelfConversation(
            messageOffset?: number,
            messageLimit?: number,
            newestFirst?: boolean,
            siteId?: string,
            userId?: number,
        ): Promise<ConversationSummary>;
    };

    AddonMessagesOffline: {
        /**
         * An offline message has no id, so the recipient, text and creation time together identify
         * it. Pass back the values as stored: an edited text or a newly taken time describes a
         * different message.
         */
        deleteMessage(toUserId: number, text: string, timeCreated: number, siteId?: string): Promise<void>;
        saveMessage(toUserId: number, text: string, siteId?: string): Promise<OfflineMessageRow>;
        saveConversationMessage(
            conversation: Omit<ConversationSummary, 'members' | 'messages'>,
            text: string,
            siteId?: string,
        ): Promise<OfflineConversationMessageRow>;
        hasMessages(toUserId: number, siteId?: string): Promise<boolean>;
        hasConversationMessages(conversationId: number, siteId?: string): Promise<boolean>;
        /**
         * Uses the same kind of composite key, with the conversation in place of the recipient.
         * deleteConversationMessages needs only the conversation, as it is not aimed at one
         * message.
         */
        deleteConversationMessage(
            conversationId: number,
            text: string,
            timeCreated: number,
            siteId?: string,
        ): Promise<void>;
        deleteConversationMessages(conversationId: number, siteId?: string): Promise<void>;
        getMessages(
            toUserId: number,
            siteId?: string,
        ): Promise<
            {
                deviceoffline: number;
                /**
                 * An id that can only be undefined lets code read message.id on a mix of online
                 * and offline messages without a type error. A defined id then rules out this
                 * shape.
                 */
                id?: undefined;
                touserid: number;
                smallmessage: string;
                /**
                 * The literal true marks the message as pending in its type, so no offline message
                 * from these readers can be typed as already delivered.
                 */
                pending: true;
                useridfrom: number;
                text: string;
                timecreated: number;
            }[]
        >;
        getConversationMessages(
            id: number,
            userIdFrom?: number,
            siteId?: string,
        ): Promise<
            {
                deviceoffline: number;
                id?: undefined;
                conversationid: number;
                /**
                 * The stored conversation may be absent while conversationid is not, so use the id
                 * for matching and treat this object as an extra.
                 */
                conversation?: StoredConversation;
                pending: true;
                useridfrom: number;
                text: string;
                timecreated: number;
            }[]
        >;
        /**
         * Direct and conversation messages arrive in one array. They can be told apart by
         * property: 'conversationid' in message narrows to the second shape, and 'touserid' in
         * message to the first. The two shapes repeat those of getMessages and
         * getConversationMessages, so change them together.
         */
        getAllMessages(siteId?: string): Promise<
            (
                | {
                      deviceoffline: number;
                      id?: undefined;
                      touserid: number;
                      smallmessage: string;
                      pending: true;
                      useridfrom: number;
                      text: string;
                      timecreated: number;
                  }
                | {
                      deviceoffline: number;
                      id?: undefined;
                      conversationid: number;
                      conversation?: StoredConversation;
                      pending: true;
                      useridfrom: number;
                      text: string;
                      timecreated: number;
                  }
            )[]
        >;
    };

    AddonMessagesSync: KnownSync & {
        /**
         * Both ids are optional and both are numbers. For a user without a conversation, write
         * getSyncId(undefined, userId), since a single argument is read as a conversation.
         */
        getSyncId(conversationId?: number, userId?: number): Promise<string>;
        waitForSyncConversation(conversationId?: number, userId?: number, siteId?: string): Promise<void>;
        /**
         * The last id stands after the site id, away from the time it goes with, so a caller that
         * wants it must fill three positions in between.
         */
        getMessagesSentAfter(
            time: number,
            conversationId?: number,
            userId?: number,
            siteId?: string,
            lastId?: number,
        ): Promise<ConversationMessage[]>;
        syncAllDiscussions(siteId?: string, force?: boolean): Promise<unknown>;
        /**
         * The result names either a conversation or a user. The userId property may itself be
         * undefined, so testing its value is not enough; 'conversationId' in result separates the
         * two cases.
         */
        syncDiscussion(
            conversationId?: number,
            userId?: number,
            siteId?: string,
        ): Promise<{ warnings: string[]; conversationId: number } | { warnings: string[]; userId: number | undefined }>;
    };

    AddonNotes: {
        /**
         * The user comes first and the course second, while getNotes, invalidateNotes and logView
         * take the course first. Both are numbers, so the order must be checked by eye. The
         * boolean result differs from addNoteOnline, which resolves with a number.
         */
        addNote(
            userId: number,
            courseId: number,
            publishState: 'course' | 'personal' | 'site',
            text: string,
            siteId?: string,
        ): Promise<boolean>;
        addNoteOnline(
            userId: number,
            courseId: number,
            publishState: 'course' | 'personal' | 'site',
            text: string,
            siteId?: string,
        ): Promise<number>;
        /**
         * Each item of the result may carry an errormessage, so a resolved promise alone does not
         * show that every note was accepted. Go through the items and check.
         */
        addNotesOnline(notes: NewNoteEntry[], siteId?: string): Promise<{ noteid: number; errormessage?: string }[]>;
        /**
         * Takes the whole note record, because the type does not promise callers a bare-id
         * variant; deleteNotesOnline is the one that works from a list of ids.
         */
        deleteNote(note: NoteRecord, courseId: number, siteId?: string): Promise<boolean>;
        deleteNotesOnline(noteIds: number[], courseId: number, siteId?: string): Promise<void>;
        isPluginAddNoteEnabledForCourse(courseId: number, siteId?: string): Promise<boolean>;
        /**
         * The two flags are neighbouring booleans with different effects, cache use and the
         * exclusion of anything not online, so a swap is not caught. The site follows them as the
         * fifth argument.
         */
        getNotes(
            courseId: number,
            userId?: number,
            ignoreCache?: boolean,
            onlyOnline?: boolean,
            siteId?: string,
        ): Promise<CourseNotesAnswer>;
        setOfflineDeletedNotes(notes: NoteRecord[], courseId: number, siteId?: string): Promise<void>;
        getNotesUserData(notes: NoteRecord[]): Promise<NoteRecord[]>;
        invalidateNotes(courseId: number, userId?: number, siteId?: string): Promise<void>;
        logView(courseId: number, userId?: number, siteId?: string): Promise<void>;
        getNotesCacheKey(courseId: number, userId?: number): Promise<string>;
        getNotesPrefixCacheKey(courseId: number): Promise<string>;
    };

    AddonNotesOffline: {
        saveNote(
            userId: number,
            courseId: number,
            publishState: 'course' | 'personal' | 'site',
            content: string,
            siteId?: string,
        ): Promise<OfflineNoteRow>;
        getNotesForCourseAndUser(courseId: number, userId?: number, siteId?: string): Promise<OfflineNoteRow[]>;
        /**
         * Removes a note that exists only offline, identified by user, content and creation time.
         * getNote takes the same three values, so both need them exactly as saved. Compare
         * deleteNote below, which works with a numeric note id.
         */
        deleteOfflineNote(userId: number, content: string, created: number, siteId?: string): Promise<boolean>;
        /**
         * Takes the note id that deleteNote was given, without the course. The two methods work on
         * deletion records and not on the offline notes themselves.
         */
        undoDeleteNote(noteId: number, siteId?: string): Promise<void>;
        getCourseDeletedNotes(courseId: number, siteId?: string): Promise<DeletedNoteRow[]>;
        getAllNotes(siteId?: string): Promise<OfflineNoteRow[]>;
        getNotesForCourse(courseid: number, siteId?: string): Promise<OfflineNoteRow[]>;
        getNotesForUser(userid: number, siteId?: string): Promise<OfflineNoteRow[]>;
        getNotesWithPublishState(
            publishstate: 'course' | 'personal' | 'site',
            siteId?: string,
        ): Promise<OfflineNoteRow[]>;
        getNote(userid: number, content: string, created: number, siteId?: string): Promise<OfflineNoteRow>;
        /**
         * Resolves with a deletion row, which shows that it records a wish to delete instead of
         * returning a removed offline note. Those rows are what getCourseDeletedNotes and
         * getAllDeletedNotes list.
         */
        deleteNote(id: number, courseId: number, siteId?: string): Promise<DeletedNoteRow>;
        getAllDeletedNotes(siteId?: string): Promise<DeletedNoteRow[]>;
    };

    AddonNotesSync: KnownSync & {
        /**
         * newId is optional, so a successful sync may come without one. Test for undefined before
         * using it.
         */
        syncNotes(courseId: number, siteId?: string): Promise<{ updated: boolean; warnings: string[]; newId?: number }>;
        syncAllNotes(siteId?: string, force?: boolean): Promise<unknown>;
        /**
         * May resolve with undefined, unlike syncNotes. Check the result before reading updated or
         * warnings.
         */
        syncNotesIfNeeded(
            courseId: number,
            siteId?: string,
        ): Promise<{ updated: boolean; warnings: string[]; newId?: number } | undefined>;
    };

    AddonNotifications: {
        getNotificationsWithStatus(
            type: AddonNotificationsGetReadType,
            options?: NotificationsReadOptions,
        ): Promise<FormattedNotification[]>;
        /**
         * The offset is removed from the options, so the already loaded list is the only paging
         * input. Start without a list, then pass the loaded notifications on the next call while
         * canLoadMore is true.
         */
        getNotifications(
            loaded?: FormattedNotification[],
            options?: Omit<NotificationsReadOptions, 'offset'>,
        ): Promise<{ notifications: FormattedNotification[]; canLoadMore: boolean }>;
        getUnreadNotificationsCount(userId?: number, siteId?: string): Promise<UnreadNotificationsCount>;
        markNotificationRead(notificationId: number, siteId?: string): Promise<unknown>;
        markAllNotificationsAsRead(siteId?: string): Promise<boolean>;
        /**
         * Of the read options, only the site and the reading strategy are accepted, so paging
         * settings in an object literal are a type error.
         */
        getNotificationPreferences(
            options?: Pick<NotificationsReadOptions, 'siteId' | 'readingStrategy'>,
        ): Promise<NotificationPreferences>;
        invalidateNotificationsList(siteId?: string): Promise<void>;
        invalidateNotificationPreferences(siteId?: string): Promise<void>;
        formatNotificationsData(notifications: NotificationMessage[]): Promise<FormattedNotification[]>;
        /**
         * Turns push data into the same type that formatNotificationsData gives for fetched
         * messages, so code that shows a notification needs no separate case for its origin.
         */
        convertPushToMessage(notification: PushNotificationData): Promise<FormattedNotification>;
    };

    AddonPrivateFiles: {
        /**
         * The two shortcuts below take no site. To list the private root for a given site, await
         * getPrivateFilesRootParams and pass the result here together with the site id.
         */
        getFiles(params: AddonPrivateFilesPathParams, siteId?: string): Promise<AddonPrivateFilesEntry[]>;
        getPrivateFiles(): Promise<AddonPrivateFilesEntry[]>;
        getSiteFiles(): Promise<AddonPrivateFilesEntry[]>;
        getPrivateFilesRootParams(): Promise<AddonPrivateFilesPathParams>;
        getSiteFilesRootParams(): Promise<AddonPrivateFilesPathParams>;
        getPrivateFilesInfo(userId?: number, siteId?: string): Promise<AddonPrivateFilesQuotaInfo>;
        /**
         * Both the root and the path are optional and come before the site, so naming a site alone
         * takes two placeholders.
         */
        invalidateDirectory(
            root?: PrivateFilesRoot,
            params?: AddonPrivateFilesPathParams,
            siteId?: string,
        ): Promise<void>;
        invalidatePrivateFilesInfo(siteId?: string): Promise<void>;
        /**
         * The user is first and the site second, whereas invalidatePrivateFilesInfo takes the site
         * first. The differing types make a mix-up a compile error.
         */
        invalidatePrivateFilesInfoForUser(userId?: number, siteId?: string): Promise<void>;
        isPrivateFilesDisabled(siteId?: string): Promise<boolean>;
        /**
         * The InSite form takes a CoreSite object and the plain form an id string, as in
         * AddonCalendar and contrary to AddonMessages.
         */
        isPrivateFilesDisabledInSite(site?: CoreSite): Promise<boolean>;
        moveFromDraftToPrivate(draftId: number, siteId?: string): Promise<void>;
        canViewPrivateFiles(): Promise<boolean>;
        canViewSiteFiles(): Promise<boolean>;
        canUploadFiles(): Promise<boolean>;
    };
}
