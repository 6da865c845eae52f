/*
 * Lets people write a new event or change one, and saves it to the site or on the device. The
 * loader fills data, start, end and the description from the device, the site or the defaults,
 * takes originalData as the measure for changes, and lays the draft on top; what can be chosen
 * loads as a part of its own. Each change detection puts unsaved input into the draft. On submit
 * the form first finds out whether its event got to the site meanwhile, then sends readForm, drops
 * the draft and goes back. The order matters in both paths.
 */
import { CoreMarkRequiredComponent } from '@core/components/mark-required/mark-required';
import { CoreTimeUtils } from '@core/services/utils/time';
import { Component, DestroyRef, type DoCheck, ElementRef, inject, type OnInit, ViewChild } from '@angular/core';
import { FormControl, FormsModule } from '@angular/forms';
import { ActivatedRoute } from '@angular/router';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { isSameContent } from '@core/classes/outbox/same-text';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { FORM_PARTS, LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreRefusalComponent } from '@core/components/refused-work/refusal';
import { makeWayBack } from '@core/components/split-view/way-back';
import { readForPage } from '@core/features/course/classes/route-records';
import { CoreCourses } from '@core/features/courses/services/courses';
import { FieldsDraft } from '@core/features/editor/classes/fields-draft';
import { sendForm } from '@core/features/editor/classes/send-form';
import { CoreEditorRichTextEditorComponent } from '@core/features/editor/components/rich-text-editor/rich-text-editor';
import { openReminderMenu } from '@core/features/reminders/components/set-reminder-menu/open-reminder-menu';
import { CoreReminders, CoreRemindersService } from '@core/features/reminders/services/reminders';
import type { CanLeave } from '@core/guards/can-leave';
import { CoreGroups } from '@core/services/groups';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreRefusedWork } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { CoreSync } from '@core/services/sync';
import { CoreDomUtils } from '@core/services/utils/dom';
import { compareNames, getPlainName } from '@core/services/utils/text/plain-name';
import { CoreEvents } from '@core/singletons/events';
import { CoreForms } from '@core/singletons/forms';
import { Translate } from '@core/singletons/translate';
import { CALENDAR_DURATIONS } from '@core/site-protocol/calendar';
import { dayjs } from '@core/utils/dates';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import { waitBriefly } from '@core/utils/wait-briefly';
import { AddonCalendar, AddonCalendarProvider } from '../../services/calendar';
import { AddonCalendarHelper } from '../../services/calendar-helper';
import { AddonCalendarOffline, type CalendarEventFormData } from '../../services/calendar-offline';
import { AddonCalendarSync, getEventBlockId, getFormName, readTexts } from '../../services/calendar-sync';
import { describeEvent } from '../../services/calendar/describe-event';
import { readLocalEvent } from '../../services/calendar/local-events';
import { EVENTS_TABLE } from '../../services/database/calendar-offline';
import { AddonCalendarEventType, type CalendarEventData } from '../../services/types';

interface Choice {
    id: number;
    name: string;
}

/** A reminder of a new event. Without a time it is the usual one. */
interface NewReminder {
    time?: number;
}

/** What the form's draft holds. */
interface FormOnDevice {
    /**
     * The description is left out, so taking up the draft must not replace the whole data object,
     * or the description in it would be lost.
     */
    data: Omit<CalendarEventFormData, 'description'>;
    start: string;
    end: string;
    reminders: NewReminder[];
    /**
     * Kept with the draft, so that the comparison with the site's event still works after the app
     * has ended.
     */
    known?: string;
    /**
     * Lets a form that is opened again save to the same place as before, where a fresh id would
     * leave a second event.
     */
    newId: number;
}

/** In the order in which people choose them: their own events are the most. */
const { CATEGORY, COURSE, GROUP, SITE, USER } = AddonCalendarEventType;
/**
 * The order also decides which kind a form gets when its own isn't allowed: readChoices takes the
 * first one left.
 */
const TYPES = [USER, GROUP, COURSE, CATEGORY, SITE];

/** What the browser's fields for dates hold. */
const DATE_FORMAT = 'YYYY-MM-DDTHH:mm';

/** The form for a new event, or one to change. */
@Component({
    selector: 'page-addon-calendar-edit-event',
    imports: [
        CoreEditorRichTextEditorComponent,
        CoreLoadedComponent,
        CoreMarkRequiredComponent,
        CoreRefusalComponent,
        FORM_PARTS,
        FormsModule,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './edit-event.html',
    styleUrl: './edit-event.scss',
})
export class AddonCalendarEditEventPage implements CanLeave, DoCheck, OnInit {
    @ViewChild('editEventForm') protected form?: ElementRef<HTMLFormElement>;

    readonly keepsDraft = true;

    /**
     * Undefined for a new event. An id below 0 belongs to an event that so far waits on the
     * device, and followEvent can swap it for the site's id.
     */
    eventId?: number;
    courseId = 0;
    eventTypes: AddonCalendarEventType[] = [];
    courses: Choice[] = [];
    categories: Choice[] = [];
    groups: Choice[] = [];

    /**
     * The type is written out because the initializer mentions the field itself, so TypeScript
     * can't infer it.
     */
    protected readonly loader: CoreLoader = new CoreLoader({
        read: () => readForPage(this.loader, this.route, () => this.readEvent()),
        errorText: 'addon.calendar.errorloadevent',
    });

    /** Kinds of events, courses and groups. Without them people can write events for themselves. */
    protected readonly choices = this.loader.addPart({
        read: () => this.readChoices(),
        // One that fails doesn't keep the others from being forgotten, and the whole doesn't fail
        // either.
        forget: () =>
            Promise.allSettled([
                AddonCalendar.invalidateEvents(),
                CoreCourses.invalidateUserCourses(),
                CoreCourses.invalidateCoursesByField(),
                CoreCourses.invalidateCategories(0, true),
            ]),
    });

    /** Of a new event. */
    reminders: NewReminder[] = [];

    /** Seconds before events at which people are reminded unless they say something else, or `DISABLED`. */
    private usualReminder = CoreRemindersService.DISABLED;

    /** How many events the series has that is changed. */
    protected seriesLength = 0;
    /**
     * What the fields are bound to, as typed. Times and description have their own fields, and
     * numbers may still be text, so code that saves or compares goes through readForm.
     */
    protected data: CalendarEventFormData = {
        name: '',
        timestart: 0,
        eventtype: USER,
        categoryid: null,
        courseid: null,
        groupcourseid: null,
        groupid: null,
        description: '',
        location: '',
        duration: CALENDAR_DURATIONS.NONE,
        timedurationuntil: null,
        timedurationminutes: null,
        repeat: 0,
        repeats: 1,
        repeatid: null,
        repeateditall: 1,
        isfiltered: 0,
        knowntime: null,
    };

    /** Why the site has refused what stands in the form. HTML. */
    protected refusal?: string;
    /**
     * Local times in DATE_FORMAT. All parts have a fixed width with the largest first, so two of
     * them can be compared as plain text.
     */
    protected start = '';
    protected end = '';

    /** The start before somebody began to type another. */
    private validStart = '';
    protected readonly description = new FormControl<string | null>('');
    protected readonly durations = CALENDAR_DURATIONS;
    protected readonly component = AddonCalendarProvider.COMPONENT;
    protected isTried = false;
    protected readonly earliest = CoreTimeUtils.getDatetimeDefaultMin();
    protected readonly latest = CoreTimeUtils.getDatetimeDefaultMax();

    private readonly route = inject(ActivatedRoute);
    private readonly goBack = makeWayBack({ isForm: true });
    private readonly destroyRef = inject(DestroyRef);
    private readonly siteId = CoreSites.getCurrentSiteId();

    /** A new event has it from its first save on, also when the site refuses that one: the next save takes its place. */
    private newId = -CoreTimeUtils.now();

    /** Changes are told by it. Nothing once the event is saved. */
    private originalData?: CalendarEventFormData;

    /** A new event as the form began with it, in HTML: the site may get it before the form is saved. */
    private known?: string;

    /** What was typed outlives the app. The description looks after itself. */
    protected draft?: FieldsDraft;
    /**
     * Ends the block on syncing. Undefined for an event that was new when the form opened.
     */
    private release?: () => void;

    /**
     * An id of 0 in the route counts as none, so it opens a new event. The end is set an hour
     * after the start even when no duration is chosen, so that it makes sense once the user picks
     * one.
     */
    ngOnInit(): void {
        this.eventId = CoreNavigator.getRouteNumberParam('eventId') || undefined;
        this.courseId = CoreNavigator.getRouteNumberParam('courseId') || 0;

        const time = dayjs(CoreNavigator.getRouteNumberParam('timestamp') ?? CoreTimeUtils.now());
        this.start = time.format(DATE_FORMAT);
        this.end = time.add(1, 'hour').format(DATE_FORMAT);
        this.data.courseid = this.courseId || null;

        if (this.eventId) {
            // While the form is open, syncing must leave this event alone, or it could send the
            // version that the user is about to replace.
            this.release = CoreSync.blockWhileOpen(
                this.destroyRef,
                AddonCalendarSync.component,
                getEventBlockId(this.eventId),
                this.siteId,
            );
        }
    }

    /**
     * Runs with each change detection, so no field has to report its input. A form that equals its
     * original hands over undefined instead of its values.
     */
    ngDoCheck(): void {
        this.draft?.keep(this.hasChanged() ? this.getValues() : undefined);
    }

    /**
     * Asks only when something has changed. The question rejects when the user declines, which
     * promiseWorks turns into false, and the page stays.
     */
    async canLeave(): Promise<boolean> {
        if (
            this.hasChanged() &&
            !(await promiseWorks(CoreDomUtils.showConfirm(Translate.instant('core.confirmcanceledit'))))
        ) {
            return false;
        }

        CoreForms.triggerFormCancelledEvent(this.form, this.siteId);
        // Who has followed a link comes back to the form. What they change then is saved again.
        this.draft?.replace(JSON.stringify(this.getValues()));

        return true;
    }

    /** An event that is moved stays as long as it was. */
    protected changeStart(start: string): void {
        // Keeps the last start that was valid while a date is half typed. With 10:00 to 11:30, a
        // start whose year reads 0026 for a moment leaves the end alone; when 14:00 of a valid day
        // follows, the 90 minutes are counted from 10:00 and the end becomes 15:30 of that day.
        const before = this.isStartValid ? this.start : this.validStart;

        this.validStart = before;
        this.start = start;
        // An end that already lies before the old start has no length to keep, so it stays where
        // it is.
        if (this.isStartValid && this.end >= before) {
            this.end = dayjs(start).add(dayjs(this.end).diff(before)).format(DATE_FORMAT);
        }
    }

    async groupCourseSelected(): Promise<void> {
        // A group belongs to its course, so the old choice can't stay. The restart reads the
        // groups of the course that groupcourseid now names.
        this.data.groupid = null;
        this.groups = [];
        await this.choices.restart();
    }

    async addReminder(event: Event): Promise<void> {
        const time = await openReminderMenu(event, { eventTime: dayjs(this.start).unix() });

        // Compared with undefined because 0 is a real choice: it reminds when the event begins.
        if (time !== undefined) {
            this.reminders.push({ time });
        }
    }

    /**
     * Shows the reminder as it would be saved now, so the text can change when the start does.
     * With a usual time of 3600 seconds, an event in 90 minutes says 1 hour before, one in 30
     * minutes says at the time.
     */
    protected describeReminder(reminder: NewReminder): string {
        const { time } = this.adaptReminder(reminder);
        const { value, unit } = CoreRemindersService.convertSecondsToValueAndUnit(time ?? this.usualReminder);

        return CoreReminders.getUnitValueLabel(value, unit, time === undefined);
    }

    /** An event can begin so soon that the time of a reminder has passed. It then comes when the event begins. */
    private adaptReminder({ time }: NewReminder): NewReminder {
        const start = dayjs(this.start).unix();
        const now = CoreTimeUtils.timestamp();

        // In numbers: with the start 1800 seconds away and a reminder of 3600, the reminder was
        // due 1800 seconds ago and becomes 0. An event whose start has passed keeps its reminder
        // as it is.
        return start > now && start - (time ?? this.usualReminder) <= now ? { time: 0 } : { time };
    }

    removeReminder(reminder: NewReminder): void {
        // Compares the objects, not their times, so that of two equal reminders just the chosen
        // one goes.
        this.reminders = this.reminders.filter(other => other !== reminder);
    }

    /** Browsers let people type years such as 0026. */
    protected get isStartValid(): boolean {
        // The limits are compared as text, which is right as long as they are written in the same
        // format as the start.
        return dayjs(this.start).isValid() && this.start >= this.earliest && this.start <= this.latest;
    }

    /** Whether the course, group or category of the event isn't chosen yet. */
    protected get isChoiceMissing(): boolean {
        // Only the field that goes with the chosen kind counts; what is left over in the others
        // doesn't matter.
        const { eventtype, categoryid, courseid, groupid } = this.data;

        return (
            (eventtype === CATEGORY && !categoryid) ||
            (eventtype === COURSE && !courseid) ||
            (eventtype === GROUP && !groupid)
        );
    }

    protected get isComplete(): boolean {
        const { name, duration, timedurationminutes } = this.data;

        // The end and the minutes are checked for the duration that uses them, so a stale value in
        // a hidden field can't block saving. An end equal to the start is allowed, and a name of
        // spaces is not.
        return (
            !!name.trim() &&
            this.isStartValid &&
            !this.isChoiceMissing &&
            (duration !== CALENDAR_DURATIONS.UNTIL || this.end >= this.start) &&
            (duration !== CALENDAR_DURATIONS.MINUTES || Number(timedurationminutes) > 0)
        );
    }

    /**
     * Calling it on an incomplete form sends nothing and just sets isTried.
     */
    async submit(): Promise<void> {
        this.isTried = true;
        if (!this.isComplete) {
            return;
        }

        // Has to run before the form is read: it may change the id and the series fields that are
        // sent next.
        await this.followEvent();
        await CoreDomUtils.whileLoading(async () => {
            const { sent, event } = await sendForm(this.form, this.draft, this.siteId, () =>
                AddonCalendar.submitEvent(this.eventId ?? this.newId, this.readForm(), {
                    siteId: this.siteId,
                    reminders: this.eventId ? undefined : this.reminders.map(reminder => this.adaptReminder(reminder)),
                }),
            );

            CoreForms.triggerFormSubmittedEvent(this.form, sent, this.siteId);
            // Comes after the sending, so that a failure leaves the draft in place and nothing
            // typed is lost.
            this.draft?.drop();
            void CoreDomUtils.showSaved(sent);
            await this.returnToList(event.id);
        }, 'core.sending');
    }

    /**
     * Leaves the form after a save. The original has to go before the way back, or the saved input
     * would still count as changed when the page is asked whether it can be left.
     */
    private async returnToList(eventId: number): Promise<void> {
        // What the news starts may send something.
        this.release?.();
        this.originalData = undefined;
        CoreEvents.trigger('addon_calendar_changed', { eventId }, this.siteId);
        await this.goBack();
    }

    /**
     * Gathers everything first and returns a function that shows it in one step, so a failed
     * reading leaves the form untouched. An event that waits on the device is preferred to the
     * site's, since it holds the user's latest version.
     */
    private async readEvent(): Promise<ShowContent> {
        const { courseId, destroyRef, eventId, siteId } = this;
        const [reminderTime, draft] = await Promise.all([
            CoreReminders.getDefaultNotificationTime(),
            FieldsDraft.open(destroyRef, ['course', courseId, getFormName(eventId), undefined], siteId),
        ]);
        const row = eventId && (await ignoreErrors(AddonCalendarOffline.getEvent(eventId)));
        // Just an event kept on the device can have been refused; the reason is shown with the
        // form.
        const refusal = row ? await CoreRefusedWork.getReason(EVENTS_TABLE, row, siteId) : undefined;
        const event = eventId && !row ? await this.readOnSite(eventId) : undefined;

        return () => {
            this.refusal = refusal;
            this.usualReminder = reminderTime;
            if (row) {
                // These belong to the stored row and not to the form, so they must not end up in
                // what is compared and sent.
                const { id: _, timecreated, userid, ...data } = row;
                this.loadEventData(data);
                // Needed for events that were made here, as those can get to the site while the
                // form is open. An event with an id from the site has no such comparison.
                this.known = row.id < 0 ? describeEvent(data) : undefined;
            } else if (event) {
                this.loadEventData(event);
            } else if (reminderTime !== CoreRemindersService.DISABLED) {
                // A new event begins with one reminder at the usual time, unless reminders are off
                // by default.
                this.reminders = [{}];
            }
            // Must stand between loading the event and taking up the draft. Taken later, the
            // draft's text would be part of the original and would no longer count as a change.
            this.originalData = this.readForm();
            this.useDraft(draft);
        };
    }

    /** In all its languages, or only in the user's when the site can't be asked. */
    private async readOnSite(eventId: number): Promise<CalendarEventFormData> {
        // Offline, on failure or after a long wait this is undefined, and the event is read in the
        // usual way instead.
        const written = CoreNetwork.isOnline()
            ? await waitBriefly(ignoreErrors(AddonCalendar.getEventOnSite(eventId, true)), CoreSites.getCurrentSite())
            : undefined;
        const event = written ?? (await AddonCalendar.getEventById(eventId));

        // Becomes 1 when the texts didn't come straight from the site and may hold just one
        // language, otherwise 0.
        return { ...this.toFormData(event), isfiltered: Number(!written) };
    }

    /**
     * Lays the draft over the loaded event. The draft may have been written while the event still
     * waited on the device; its name then ends differently from this form's, and the fields that
     * the site has settled since must win over the draft's.
     */
    private useDraft(draft: FieldsDraft): void {
        const { data, ...others } = draft.getValues<FormOnDevice>();
        const isOfWaiting = !draft.name.endsWith(getFormName(this.eventId));
        const onSite = isOfWaiting ? getSiteFields(this.data, others.known) : {};

        // The other keys of the draft go onto the page itself, so FormOnDevice has to use the
        // names of the page's fields.
        Object.assign(this, others, { draft });
        // The later source wins: the draft over the event, and the site's fields over both. The
        // description isn't in the draft and stays.
        Object.assign(this.data, data, onSite);
    }

    /** The event may have been saved in another tab of the menu: what is saved here changes the one that the site has. */
    private async followEvent(): Promise<void> {
        // Syncing and other tabs note here which id the site gave to an event from the device.
        // Without an entry the form keeps its id.
        const id = AddonCalendarSync.siteIds.get(this.eventId ?? 0);
        const event = id && (await ignoreErrors(readLocalEvent(id, this.siteId)));

        if (event) {
            // Typed texts and times stay as they are; the series and the known time come from the
            // site's event. If that can't be read, nothing is changed, not even the id.
            Object.assign(this.data, getSiteFields(this.toFormData(event), this.known));
            this.eventId = id;
        }
    }

    private getValues(): FormOnDevice {
        const { data, start, end, reminders, known, newId } = this;
        const { description: _, ...others } = data;

        return { data: others, start, end, reminders, known, newId };
    }

    private hasChanged(): boolean {
        // Compares the tidied values, so spaces around the name or a number held as text don't
        // count as changes.
        return AddonCalendarHelper.hasEventDataChanged(this.readForm(), this.originalData);
    }

    private loadEventData(data: CalendarEventFormData): void {
        this.data = data;
        // Stays 0 for an event outside a series, even if the data has a number of repeats.
        this.seriesLength = data.repeatid ? (data.repeats ?? 0) : 0;
        this.description.setValue(data.description);
        this.start = dayjs(data.timestart * 1000).format(DATE_FORMAT);
        // Stored times are in seconds, dayjs wants milliseconds. Without an end the field gets one
        // 3600 seconds after the start.
        this.end = dayjs((data.timedurationuntil ?? data.timestart + 3600) * 1000).format(DATE_FORMAT);
    }

    /**
     * Turns an event of the site into the fields of the form. The present data comes first and
     * fills what the event doesn't say, such as timedurationminutes and repeateditall.
     */
    private toFormData(event: CalendarEventData): CalendarEventFormData {
        const courseId = event.course?.id ?? event.courseid ?? null;
        const isLong = !!event.timeduration;

        return {
            ...this.data,
            ...readTexts(event),
            timestart: event.timestart,
            eventtype: event.eventtype as AddonCalendarEventType,
            categoryid: event.category?.id ?? event.categoryid ?? null,
            courseid: courseId,
            groupcourseid: courseId,
            groupid: event.groupid ?? null,
            duration: isLong ? CALENDAR_DURATIONS.UNTIL : CALENDAR_DURATIONS.NONE,
            timedurationuntil: isLong ? event.timestart + (event.timeduration ?? 0) : null,
            repeat: event.repeatid ? 1 : 0,
            repeats: event.eventcount || 1,
            repeatid: event.repeatid ?? null,
            knowntime: event.timemodified ?? null,
        };
    }

    /**
     * Reads the kinds first, because they decide which lists are worth asking for: without a kind
     * that needs a course or category, those requests are left out. Like readEvent it changes the
     * page in the function it returns.
     */
    private async readChoices(): Promise<ShowContent> {
        const allowed = await AddonCalendar.getAllowedEventTypes(this.courseId);
        // An event stays what it is, also when nobody could write another like it.
        const own = this.eventId && this.data.eventtype;
        // Filtering TYPES rather than the site's answer keeps the order in which people choose.
        const eventTypes = TYPES.filter(type => allowed.includes(type) || type === own);
        const [courses, categories, groups] = await Promise.all([
            eventTypes.some(type => type === COURSE || type === GROUP) ? getCourses(allowed.includes(SITE)) : [],
            eventTypes.includes(CATEGORY) ? CoreCourses.getCategories(0, true) : [],
            this.readGroups(),
        ]);
        const names = await Promise.all([
            toChoices(courses.map(({ id, fullname }) => ({ id, name: fullname }))),
            toChoices(categories),
        ]);

        return () => {
            const { data, originalData } = this;

            this.groups = groups;
            [this.courses, this.categories] = names;
            // Courses are sorted by name; categories and groups stay in the order they came in.
            this.courses.sort((a, b) => compareNames(a.name, b.name));
            this.eventTypes = eventTypes;
            if (!this.eventTypes.includes(data.eventtype)) {
                // Falls back to a personal event when the site allows none of the kinds. The
                // original, if there is one yet, gets the same value, or the form would ask about
                // changes on leaving.
                data.eventtype = this.eventTypes[0] ?? USER;
                // Nobody has changed it.
                Object.assign(originalData ?? {}, { eventtype: data.eventtype });
            }
        };
    }

    private async readGroups(): Promise<Choice[]> {
        // Uses the course chosen for the group, which is a field of its own beside the course of a
        // course event. Without one the list is empty.
        const { groupcourseid } = this.data;

        return toChoices(groupcourseid ? await CoreGroups.getUserGroupsInCourse(groupcourseid) : []);
    }

    /**
     * Gives the form as it is saved and compared, as a new object, so the fields on the page stay
     * as typed. Minutes that are empty or 0 become null, and repeats that are empty or 0 become 1.
     * Both the original and each later comparison have to come from here, or equal forms would
     * look different.
     */
    private readForm(): CalendarEventFormData {
        return {
            ...this.data,
            name: this.data.name.trim(),
            description: this.description.value ?? '',
            timestart: dayjs(this.start).unix(),
            timedurationuntil:
                this.data.duration === CALENDAR_DURATIONS.UNTIL ? dayjs(this.end).unix() : this.data.timedurationuntil,
            timedurationminutes: Number(this.data.timedurationminutes) || null,
            repeat: this.data.repeat ? 1 : 0,
            repeats: Number(this.data.repeats) || 1,
        };
    }
}

/**
 * What only the site knows of an event, or has settled.
 *
 * @param known The event as the user has sent it, in HTML. If the site has something else, they haven't seen that.
 */
function getSiteFields(event: CalendarEventFormData, known = ''): Partial<CalendarEventFormData> {
    const { isfiltered, repeat, repeatid, repeats } = event;
    // If the site's event still reads as the user sent it, its time is taken as known. If somebody
    // has changed it, or nothing is known of what was sent, this is 0, so the form doesn't claim
    // to have seen that version.
    const knowntime = isSameContent(describeEvent(event), known) ? event.knowntime : 0;

    return { isfiltered, knowntime, repeat, repeatid, repeats };
}

function toChoices(records: { id: number; name: string }[]): Promise<Choice[]> {
    // Ids are made numbers so that they match those in the form's data. The order of the records
    // is kept, whichever name is ready first.
    return Promise.all(records.map(async ({ id, name }) => ({ id: Number(id), name: await getPlainName(name) })));
}

/** Who writes events for everybody needs no place in a course to write some for it. */
async function getCourses(isForEverybody: boolean): Promise<{ id: number; fullname: string }[]> {
    // Somebody who may write events for the whole site is offered all courses the site returns,
    // others the courses they are in.
    const courses = isForEverybody ? await CoreCourses.getCoursesByField() : await CoreCourses.getUserCourses();

    // The home of the site is a course too, but isn't offered as one.
    return courses.filter(({ id }) => id !== CoreSites.getCurrentSiteHomeId());
}
