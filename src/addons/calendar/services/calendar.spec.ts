/*
 * Tests how calendar events get from the device to a site and back. The site is played by
 * functions that read and write one array, `onSite`; tests cut the connection with `setOnline`,
 * lose an answer with `isReceiptLost` or replace `network.answer`, and then compare that array
 * with the names and reminder times on the device. The array, the stored events and the connection
 * begin anew before each test, but replaced answers and waiting rows do not, so tests put those
 * right themselves. A smaller group at the end checks the helper's filter, its reading of waiting
 * rows and its month grid.
 */
import { REMINDERS_SITE_SCHEMA } from '@core/features/reminders/services/database/reminders';
import { CoreReminders, CoreRemindersService } from '@core/features/reminders/services/reminders';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreLang } from '@core/services/lang';
import { CoreLocalNotifications } from '@core/services/local-notifications';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreRefusedWork, type RefusedPiece } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { type Dayjs, dayjs } from '@core/utils/dates';
import { useAccounts } from '../../../testing/unit/account';
import { AddonCalendarDaySlidesItemsManagerSource } from '../classes/day-slides-source';
import { makeFilter } from '../classes/filter';
import { AddonCalendarMonthSlidesItemsManagerSource } from '../classes/month-slides-source';
import { CalendarViewData } from '../classes/view-data';
import { AddonCalendar } from './calendar';
import { AddonCalendarHelper } from './calendar-helper';
import { AddonCalendarOffline, type CalendarEventFormData } from './calendar-offline';
import { AddonCalendarSync } from './calendar-sync';
import { storeEvents, waitForStoredEvents } from './calendar/local-events';
import { CALENDAR_SITE_SCHEMA, EVENTS_TABLE } from './database/calendar';
import {
    CALENDAR_OFFLINE_SITE_SCHEMA,
    DELETED_EVENTS_TABLE,
    type OfflineCalendarEventRow,
} from './database/calendar-offline';
import {
    AddonCalendarEventType,
    type CalendarDaysEvents,
    type CalendarEventData,
    type FormattedCalendarEvent,
} from './types';

/**
 * In seconds, as the times of events are.
 */
const HOUR = 3600;
/**
 * Noon in three days: reminders before it still lie ahead, and an hour more stays on the same day,
 * which is the one that `getNames` reads.
 */
const start = dayjs().add(3, 'day').startOf('day').add(12, 'hour').unix();

/** What a site makes of a text in two languages for somebody who reads English. */
const filter = (text: string): string => text.replace(/{mlang de}.*?{mlang}|{mlang( en)?}/g, '');
/**
 * `filter` takes out the German part as a whole and only the tags of the English one, which leaves
 * 'High tide'.
 */
const TIDES = '{mlang en}High tide{mlang}{mlang de}Flut{mlang}';

describe('AddonCalendar', () => {
    const { network, server, signIn } = useAccounts([
        {
            provide: CORE_SITE_SCHEMAS,
            useValue: [CALENDAR_SITE_SCHEMA, CALENDAR_OFFLINE_SITE_SCHEMA, REMINDERS_SITE_SCHEMA],
            multi: true,
        },
    ]);
    // What the site has. The functions below look at the variable at each call, so tests may
    // change the array or put another in its place.
    let onSite: CalendarEventData[];
    // Makes the site keep the next submitted event but lose its answer, once.
    let isReceiptLost = false;

    const setOnline = (online: boolean): void => {
        vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(online);
    };
    // The name has characters that show whether it was escaped. `knowntime` 5 is the
    // `timemodified` of the event 'Old', so a change of it counts as made with the site's version
    // in view.
    const makeForm = (values: Partial<CalendarEventFormData> = {}): CalendarEventFormData => ({
        name: 'Exam & <more>',
        timestart: start,
        eventtype: AddonCalendarEventType.USER,
        categoryid: null,
        courseid: null,
        groupcourseid: null,
        groupid: null,
        description: '',
        location: '',
        duration: 0,
        timedurationuntil: null,
        timedurationminutes: null,
        repeat: 0,
        repeats: 1,
        repeatid: null,
        repeateditall: 1,
        isfiltered: 0,
        knowntime: 5,
        ...values,
    });
    // Lists the day of `start` as the calendar shows it: the site's events merged with what waits
    // on the device. '(waits)' marks events that are not sent, '(goes)' those that are to be
    // deleted.
    const getNames = async (): Promise<string[]> => {
        const data = new CalendarViewData();
        await AddonCalendar.invalidateEvents();
        await data.load();
        const day = dayjs(start * 1000);
        const { events } = await AddonCalendar.getDayEvents(day.year(), day.month() + 1, day.date());

        return (await data.merge(events, day)).map(
            ({ name, offline, deleted }) => `${name}${offline ? ' (waits)' : ''}${deleted ? ' (goes)' : ''}`,
        );
    };
    const getRefused = (): Promise<RefusedPiece[]> => CoreRefusedWork.getAll(CoreSites.getCurrentSiteId());
    // When reminders ring, taking the default as the time of the event itself. One with `time`
    // 50000 and `timebefore` 3600 gives 46400.
    const getReminderTimes = async (id: number): Promise<number[]> =>
        (await AddonCalendar.getEventReminders(id)).map(({ time, timebefore }) =>
            timebefore === CoreRemindersService.DEFAULT_REMINDER_TIMEBEFORE ? time : time - timebefore,
        );

    beforeAll(async () => {
        vi.spyOn(CoreLocalNotifications.instance, 'schedule').mockResolvedValue();
        vi.spyOn(CoreLocalNotifications.instance, 'cancel').mockResolvedValue();
        Object.assign(server.functions, {
            // Gives all events whatever day is asked for, so keeping an event off the wrong day is
            // left to the code under test.
            core_calendar_get_calendar_day_view: () => ({ events: onSite }),
            // The month has a single day, that of `start`, which is why tests look into
            // `weeks[0].days[0]`.
            core_calendar_get_calendar_monthly_view: () => ({
                weeks: [
                    { prepadding: [], postpadding: [], days: [{ mday: dayjs(start * 1000).date(), events: onSite }] },
                ],
                daynames: [],
            }),
            core_calendar_get_calendar_upcoming_view: () => ({ events: onSite }),
            // With the setting 'false' the name comes as it was written, in all its languages;
            // otherwise it comes as an English reader sees it. An unknown id is answered as a
            // deleted event, not as a failure of the site.
            core_calendar_get_calendar_event_by_id: ({ eventid, orvelawssettingfilter }: Record<string, string>) => {
                const event = onSite.find(({ id }) => id === Number(eventid));

                return event
                    ? { event: orvelawssettingfilter === 'false' ? event : { ...event, name: filter(event.name) } }
                    : { exception: 'x', errorcode: 'invalidrecord', message: 'It is gone' };
            },
            core_calendar_submit_create_update_form: ({ formdata }: Record<string, string>) => {
                const form = new URLSearchParams(formdata);
                // A new event gets 100 plus the number of events there are: 101 beside 'Old'. An
                // id in the form means a change of that event.
                const id = Number(form.get('id')) || 100 + onSite.length;
                // The one name that the site refuses.
                if (form.get('name') === 'Bad') {
                    return { validationerror: true };
                }

                const event = {
                    id,
                    name: form.get('name')!,
                    eventtype: form.get('eventtype')!,
                    timestart: Number(form.get('timestart')),
                    location: form.get('location') ?? '',
                    // Its clock is ahead.
                    timemodified: dayjs().unix() + 2,
                };
                // The new version replaces the old one and moves to the end, so the order of names
                // in `onSite` tells what was sent last.
                onSite = [...onSite.filter(other => other.id !== id), event];

                return { event, validationerror: false };
            },
            core_calendar_delete_calendar_events: (sent: Record<string, string>) => {
                onSite = onSite.filter(({ id }) => id !== Number(sent['events[0][eventid]']));

                return null;
            },
            core_course_get_categories: () => [],
            core_user_get_user_preferences: () => ({ preferences: [], warnings: [] }),
        });
        network.answer = async request => {
            // The site answers before anything else happens, so the event is in `onSite` even when
            // its receipt is then lost.
            const answer = server.answer(request);
            if (isReceiptLost && request.body['wsfunction'] === 'core_calendar_submit_create_update_form') {
                // Set back before the answer, or the next attempt would fail as well.
                isReceiptLost = false;

                return { status: 502, body: '' };
            }

            return answer;
        };
        await signIn();
        // Some tests look for English words in the reasons that are shown.
        await CoreLang.changeCurrentLanguage('en');
    });

    beforeEach(async () => {
        // The site begins anew, and with it the ids.
        const db = await CoreSites.getSiteDb();
        // Ids start at 101 again in each test. Events or sent work kept from the test before would
        // be taken for the new ones with the same ids.
        await Promise.all([db.deleteRecords('sync'), db.deleteRecords(EVENTS_TABLE)]);
        onSite = [{ id: 1, name: 'Old', eventtype: 'user', timestart: start, timemodified: 5 }];
        setOnline(true);
    });

    it('keeps new events without a connection, sends each once, and takes their reminders along', async () => {
        setOnline(false);
        // Two of the three reminders are the same and the third has no time, which makes it a
        // default one. Two are left: an hour before, and at the start.
        const { sent, event } = await AddonCalendar.submitEvent(undefined, makeForm(), {
            reminders: [{ time: HOUR }, { time: HOUR }, {}],
        });
        // A negative id marks an event that the site doesn't know yet.
        expect([sent, event.id < 0]).toEqual([false, true]);
        expect(await getReminderTimes(event.id)).toEqual([start - HOUR, start]);
        // Kept from before the sending, for the notification at the end that still carries the old
        // id.
        const [{ id: reminderId }] = await AddonCalendar.getEventReminders(event.id);
        setOnline(true);
        // A waiting name is escaped by the device. Once sent, it is shown as this site gives it
        // back, without escapes.
        expect(await getNames()).toEqual(['Exam &amp; &lt;more&gt; (waits)', 'Old']);

        // Two runs at once must not send the event twice.
        await Promise.all([AddonCalendarSync.syncEvents(), AddonCalendarSync.syncEvents()]);
        expect((await getNames()).sort()).toEqual(['Exam & <more>', 'Old']);

        const siteId = AddonCalendarSync.siteIds.get(event.id)!;
        expect(await getReminderTimes(siteId)).toEqual([start - HOUR, start]);
        // Somebody was still choosing the time of another.
        await AddonCalendar.addEventReminder(event, 60);
        // The event was handed over with its negative id, yet its reminder has to land with the id
        // of the site, and nothing may stay behind under the old one.
        expect(await getReminderTimes(siteId)).toContain(start - 60);
        expect(await getReminderTimes(event.id)).toEqual([]);

        // One that rang before names the event by its old id.
        const navigate = vi.spyOn(CoreNavigator.instance, 'navigateToSitePath').mockResolvedValue(true);
        const account = CoreSites.getCurrentSiteId();
        // The old id has to be turned into the new one before the page is opened, since nothing is
        // stored under the old one any more.
        await AddonCalendar.notificationClicked({ instanceId: event.id, reminderId, siteId: account });
        expect(navigate.mock.lastCall?.[1]?.nextNavigation?.path).toBe(`calendar/event/${siteId}`);
    });

    it('has what was sent in the background also without a connection', async () => {
        // Lets the device keep the day as it was without the new event. Without a fresh reading
        // after the sync, that old list would be shown later.
        await getNames();
        setOnline(false);
        await AddonCalendar.submitEvent(undefined, makeForm({ name: 'New' }));
        setOnline(true);
        const readings = vi.spyOn(server.functions, 'core_calendar_get_calendar_day_view');
        await AddonCalendarSync.syncEvents();
        // The sync does not wait for the day to be read again. Going offline before that request
        // would leave only the old list.
        await vi.waitFor(() => expect(readings).toHaveBeenCalled());

        setOnline(false);
        // The answer may still be on its way into storage, so the names are asked for until they
        // fit.
        await vi.waitFor(async () => expect((await getNames()).sort()).toEqual(['New', 'Old']));
    });

    it('has events as they were written, changed and deleted right before the connection ended', async () => {
        const day = dayjs(start * 1000);
        // The same events as the day, the month and the upcoming list show them, each of which is
        // kept separately.
        const getShown = async (): Promise<string[][]> => {
            const { weeks } = await AddonCalendar.getMonthlyEvents(day.year(), day.month() + 1);
            const { events: upcoming } = await AddonCalendar.getUpcomingEvents();

            return [
                await getNames(),
                weeks[0].days[0].events.map(({ name }) => name),
                upcoming.map(({ name }) => name),
            ];
        };
        const { answer } = network;
        onSite.push({ id: 2, name: 'Cancelled', eventtype: 'user', timestart: start, timemodified: 5 });
        // All three lists are read while 'Cancelled' is still there, so that the device has old
        // answers which it must bring up to date by itself.
        await getShown();
        await AddonCalendar.submitEvent(1, makeForm({ name: 'Changed' }));
        await AddonCalendar.submitEvent(undefined, makeForm({ name: 'New', timestart: start + HOUR }));
        await AddonCalendar.deleteEvent(2, 'Cancelled');

        setOnline(false);
        // From here on no request gets an answer, so the lists can only come from the device.
        network.answer = () => undefined;
        const shown = await getShown();
        network.answer = answer;
        const names = ['Changed', 'New'];
        // The change has taken the place of 'Old', the deleted event is gone, and 'New' follows as
        // it starts an hour later.
        expect(shown).toEqual([names, names, names]);
    });

    it('has among the upcoming events only those that the user wants to see so early, also without a connection', async () => {
        const reading = vi
            .spyOn(server.functions, 'core_user_get_user_preferences')
            .mockReturnValue({ preferences: [{ value: '10' }], warnings: [] });
        // A preference read earlier would otherwise still hold; it is forgotten again at the end,
        // so that the 10 doesn't reach later tests.
        await AddonCalendar.invalidateTimeFormat();
        onSite.push({ id: 2, name: 'Postponed', eventtype: 'user', timestart: start, timemodified: 5 });
        await AddonCalendar.getUpcomingEvents();
        // Ten days after `start` is about 13 days from now, and so beyond the 10 of the
        // preference. 'Old' and 'Soon' are about three days away.
        const late = start + 10 * 24 * HOUR;
        // This one was in the list that the device has kept, and has to leave it because of its
        // new time.
        await AddonCalendar.submitEvent(2, makeForm({ name: 'Postponed', timestart: late }));
        await AddonCalendar.submitEvent(undefined, makeForm({ name: 'Late', timestart: late }));
        await AddonCalendar.submitEvent(undefined, makeForm({ name: 'Soon', timestart: start + HOUR }));

        setOnline(false);
        expect((await AddonCalendar.getUpcomingEvents()).events.map(({ name }) => name)).toEqual(['Old', 'Soon']);
        reading.mockRestore();
        await AddonCalendar.invalidateTimeFormat();
    });

    it('asks a site that does not tell where the user lives only once while he turns the pages', async () => {
        const asking = vi.fn(() => ({ exception: 'x', errorcode: 'x', message: 'Out of order' }));
        server.functions['core_user_get_users_by_field'] = asking;
        await AddonCalendar.invalidateTimeFormat();

        // None of these months has been read before, so each needs the user's time zone. The
        // failed answer has to be remembered for the second and third month not to ask again.
        for (const month of [1, 2, 3]) {
            await AddonCalendar.getMonthlyEvents(2031, month);
        }
        expect(asking).toHaveBeenCalledOnce();
    });

    it('has an event that was moved on no other day without a connection, and reminds of it then', async () => {
        expect(await getNames()).toEqual(['Old']);
        await AddonCalendar.getEventById(1);
        const moved = start + 24 * HOUR;
        // Others move the event by a day on the site, and the device isn't told.
        Object.assign(onSite[0], { timestart: moved, timemodified: 6 });
        // Only the upcoming events are read again. The day that the device has kept still lists
        // the event at its old time.
        await AddonCalendar.getUpcomingEvents();
        await waitForStoredEvents(CoreSites.getCurrentSiteId());

        setOnline(false);
        // The stored event has the newer time and must win over the kept day, or the event would
        // appear on both days.
        expect(await getNames()).toEqual([]);
        expect((await AddonCalendar.getEventById(1)).timestart).toBe(moved);
        await waitForStoredEvents(CoreSites.getCurrentSiteId());
        // The reminder was made when the event was first read, and has moved along with it.
        expect(await getReminderTimes(1)).toEqual([moved]);
    });

    it('shows a changed event as it was sent, and reminds of it then, also without a connection', async () => {
        await AddonCalendar.getEventById(1);
        await AddonCalendar.submitEvent(1, makeForm({ name: 'New', timestart: start + HOUR }), { reminders: [{}] });
        // Kept answers count as old now, but without a connection they are all there is, and they
        // must hold the version that was sent.
        await AddonCalendar.invalidateEvents();

        setOnline(false);
        expect((await AddonCalendar.getEventById(1)).name).toBe('New');
        await waitForStoredEvents(CoreSites.getCurrentSiteId());
        expect(await getReminderTimes(1)).toEqual([start + HOUR]);
    });

    // The second name has typed tags and an entity, which the comparison with the site's version
    // must treat as the same words.
    it.each(['Once', '<b>Once</b> &amp; for all'])('recognises "%s" when its receipt got lost', async name => {
        // The site has the event, while the device takes the sending for failed and keeps it
        // waiting.
        isReceiptLost = true;
        const { event } = await AddonCalendar.submitEvent(undefined, makeForm({ name }), { reminders: [{}] });
        await AddonCalendarSync.syncEvents();
        // The event is found on the site by its name, start and type, and is not sent a second
        // time.
        expect((await getNames()).sort()).toEqual([name, 'Old'].sort());

        isReceiptLost = true;
        const { id } = onSite.find(other => other.name === name) ?? event;
        expect(await getReminderTimes(id)).toEqual([start]);
        // The same loss with a change. The form still says `knowntime` 5 although the site's
        // version is newer, but that version came from this device and is no conflict.
        await AddonCalendar.submitEvent(id, makeForm({ name, timestart: start + HOUR }));
        await AddonCalendarSync.syncEvents();
        expect(await getRefused()).toEqual([]);
    });

    it.each([
        { change: 'changed', left: ['Old', 'Twice'] },
        { change: 'deleted', left: ['Old'] },
    ])('has a new event once, or not at all, that is $change while it is on its way', async ({ change, left }) => {
        const { answer } = network;
        setOnline(false);
        const { id } = (await AddonCalendar.submitEvent(undefined, makeForm({ name: 'Once' }))).event;
        setOnline(true);
        network.answer = async request => {
            if (request.body['wsfunction'] === 'core_calendar_submit_create_update_form') {
                // Set back first, so that only the first submission is disturbed and the later
                // ones pass straight through.
                network.answer = answer;
                // The row changes after the request has left and before its answer is there, so
                // the answer belongs to a version that the device no longer has.
                await (change === 'deleted'
                    ? AddonCalendar.deleteEvent(id, 'Once')
                    : AddonCalendarOffline.saveEvent(id, makeForm({ name: 'Twice' })));
            }

            return answer(request);
        };
        await AddonCalendarSync.syncEvents();
        // The site took 'Once' in both cases. A change has to follow under the same id, and a
        // deletion has to remove what arrived after all.
        expect(onSite.map(({ name }) => name)).toEqual(left);

        if (change === 'changed') {
            // Its form was open meanwhile.
            await AddonCalendar.submitEvent(id, makeForm({ name: 'Thrice' }));
            // The form still had the negative id. If that weren't led to the event of the site, a
            // second one would stand here.
            expect(onSite.map(({ name }) => name)).toEqual(['Old', 'Thrice']);
        }
        expect(await AddonCalendarOffline.hasOfflineData()).toBe(false);
    });

    it('has a new event once that is changed after its receipt got lost', async () => {
        isReceiptLost = true;
        const { event } = await AddonCalendar.submitEvent(undefined, makeForm({ name: 'Once' }));
        setOnline(false);
        // Writes over the waiting row under the same negative id, so what the site already has
        // differs from what now waits.
        await AddonCalendar.submitEvent(event.id, makeForm({ name: 'Twice' }));
        setOnline(true);
        await AddonCalendarSync.syncEvents();
        // 'Once' has to be recognised as an earlier version and changed; sending 'Twice' as new
        // would leave both.
        expect(onSite.map(({ name }) => name)).toEqual(['Old', 'Twice']);
    });

    it('deletes a new event whose change still waits', async () => {
        const { answer } = network;
        const isSubmitted = ({ body }: Parameters<typeof answer>[0]): boolean =>
            body['wsfunction'] === 'core_calendar_submit_create_update_form';
        setOnline(false);
        const { id } = (await AddonCalendar.submitEvent(undefined, makeForm({ name: 'Once' }))).event;
        setOnline(true);
        network.answer = async request => {
            if (isSubmitted(request)) {
                // Only the first submission is answered. It brings 'Once' to the site, while the
                // change made meanwhile gets no answer and goes on waiting.
                network.answer = other => (isSubmitted(other) ? undefined : answer(other));
                await AddonCalendarOffline.saveEvent(id, makeForm({ name: 'Twice' }));
            }

            return answer(request);
        };
        await expect(AddonCalendarSync.syncEvents()).rejects.toThrow();
        expect(onSite.map(({ name }) => name)).toEqual(['Old', 'Once']);

        network.answer = answer;
        // Deletes by the old id. Both the event on the site and the waiting change have to go, or
        // the change would be sent to an event that is gone.
        await AddonCalendar.deleteEvent(id, 'Twice');
        await AddonCalendarSync.syncEvents();
        expect(onSite.map(({ name }) => name)).toEqual(['Old']);
        expect(await AddonCalendarOffline.hasOfflineData()).toBe(false);
    });

    it('leaves an event alone that has long been there when the same is taken back that never arrived', async () => {
        const { answer } = network;
        // Here the submission never reaches the site, unlike with a lost receipt. The device can't
        // tell the two apart.
        network.answer = request =>
            request.body['wsfunction'] === 'core_calendar_submit_create_update_form' ? undefined : answer(request);
        const { event } = await AddonCalendar.submitEvent(undefined, makeForm({ name: 'Old' }));
        // The device has to look on the site for an event that may have arrived, so as to delete
        // it there.
        await AddonCalendar.deleteEvent(event.id, 'Old');

        network.answer = answer;
        await AddonCalendarSync.syncEvents();
        // 'Old' has the same name, start and type, but its `timemodified` 5 lies long before the
        // sending, so it can't be the one that was sent.
        expect(onSite.map(({ name }) => name)).toEqual(['Old']);
    });

    it('lets people write events while nobody can ask which kinds they may write', async () => {
        const { answer } = network;
        network.answer = () => undefined;
        // No answer isn't taken for a no, as events can be written without a connection and the
        // site still decides when they are sent.
        expect(await AddonCalendar.canEditEvents(5)).toBe(true);
        network.answer = answer;
    });

    it('sends an event again to which the site has answered with nothing', async () => {
        const { answer } = network;
        network.answer = request =>
            request.body['wsfunction'] === 'core_calendar_submit_create_update_form' ? { body: [] } : answer(request);
        await AddonCalendar.submitEvent(undefined, makeForm({ name: 'Once' }));
        // An answer without an event does not count as a receipt, so the event stays on the
        // device.
        expect(await getNames()).toEqual(['Old', 'Once (waits)']);

        network.answer = answer;
        await AddonCalendarSync.syncEvents();
        expect(onSite.map(({ name }) => name)).toEqual(['Old', 'Once']);
    });

    it('keeps what the site refuses, and tells why', async () => {
        // A refusal is passed on to the form at once, unlike a missing connection, and the text is
        // kept as refused work.
        await expect(AddonCalendar.submitEvent(undefined, makeForm({ name: 'Bad' }))).rejects.toThrow(/does not take/);

        const [work, ...others] = await getRefused();
        expect([work.reason, others]).toEqual([expect.stringMatching(/does not take/), []]);
        // A new event that was refused is still listed, since the device has the only copy.
        expect(await getNames()).toEqual(['Bad (waits)', 'Old']);
        // Throws the refused work away as a user would; otherwise it would still be there in the
        // tests that follow.
        await AddonCalendarSync.discard(work.source, JSON.parse(work.row) as object, CoreSites.getCurrentSiteId());
        expect(await AddonCalendarOffline.hasOfflineData()).toBe(false);
    });

    // With `isfiltered` 1 the form had only the English name, so 'Low tide' replaces 'High tide'
    // inside the tags and 'Flut' stays. With 0 the author had all languages in view, and the new
    // name replaces the whole text.
    it.each([
        { title: 'left alone', own: 'High tide', kept: TIDES },
        { title: 'changed', own: 'Low tide', kept: TIDES.replace('High', 'Low') },
        { title: 'changed in a form that had all of them', own: 'Low tide', isfiltered: 0, kept: 'Low tide' },
    ])('keeps the other languages of a name that was $title', async ({ own, isfiltered = 1, kept }) => {
        onSite[0].name = TIDES;
        // The lost receipt adds a second demand: the merged name on the site has to be recognised
        // as this device's change of one language, or it would be held back as somebody else's.
        isReceiptLost = true;
        await AddonCalendar.submitEvent(1, makeForm({ name: own, location: 'Weir', isfiltered }));
        await AddonCalendarSync.syncEvents();

        expect(onSite).toMatchObject([{ name: kept }]);
        expect(await AddonCalendarOffline.hasOfflineData()).toBe(false);
        expect(await getRefused()).toEqual([]);
    });

    it('shows names in several languages that wait as those of the site', async () => {
        const [en, de] = ['en', 'de'].map(lang => `<span lang="${lang}" class="multilang">${lang}</span>`);
        setOnline(false);
        const { event } = await AddonCalendar.submitEvent(undefined, makeForm({ name: `${en}${de} <b>` }));

        // The tags that mark languages stay HTML, while the typed `<b>` is escaped, although all
        // of it stands in one name.
        expect(await getNames()).toContain(`${en}${de} &lt;b&gt; (waits)`);
        // The event was never sent; deleting it leaves nothing to wait for the next test.
        await AddonCalendar.deleteEvent(event.id, event.name);
    });

    it.each([
        { title: 'after', time: 60 },
        { title: 'before', time: -60 },
    ])(
        'leaves an event alone that others have changed $title somebody did so without a connection',
        async ({ time }) => {
            await AddonCalendar.getEventById(1);
            setOnline(false);
            // The change is made with version 5 in view, which is what `knowntime` says.
            await AddonCalendar.submitEvent(1, makeForm({ name: 'Mine', timestart: start + HOUR }));
            setOnline(true);
            // Either a minute older or a minute newer than the change on the device. Both differ
            // from version 5, so both have to be held back; comparing the two clocks alone would
            // let the older one through.
            Object.assign(onSite[0], { name: 'Theirs', timemodified: dayjs().unix() + time });
            // The calendar is open, and has read it before the change goes.
            expect(await getNames()).toEqual(['Mine (waits)']);
            await waitForStoredEvents(CoreSites.getCurrentSiteId());

            await AddonCalendarSync.syncEvents();
            // Held back, not lost: the user can still decide about it.
            expect(await getRefused()).toMatchObject([
                { reason: expect.stringContaining('changed on the site since') },
            ]);
            // A refused change of an event of the site is no longer shown in the calendar, which
            // gives the site's version again.
            expect(await getNames()).toEqual(['Theirs']);
        },
    );

    it('deletes no event that others have rewritten meanwhile, unless the user has seen that', async () => {
        const siteId = CoreSites.getCurrentSiteId();
        await getNames();
        setOnline(false);
        // The last argument is the version that the user saw when deleting.
        await AddonCalendar.deleteEvent(1, 'Old', false, siteId, 5);
        expect(await getNames()).toEqual(['Old (goes)']);
        setOnline(true);
        // Version 6 is not the one that was seen, so the deletion must not go through by itself.
        Object.assign(onSite[0], { name: 'Theirs', timemodified: 6 });

        await AddonCalendarSync.syncEvents();
        // A deletion that was held back no longer marks the event.
        expect(await getNames()).toEqual(['Theirs']);
        const work = (await getRefused()).find(({ source }) => source === DELETED_EVENTS_TABLE)!;
        const newer = await AddonCalendarSync.findNewerWork(work.rows, siteId);
        expect(newer).toMatchObject({ onSite: expect.stringContaining('Theirs') });
        // A deletion has no text of its own to set beside the site's version.
        expect(newer?.own).toBeUndefined();

        // Handing over `newer` tells that the user has now seen the other version, and so the same
        // deletion passes.
        expect(await AddonCalendarSync.sendAgain(work.rows, siteId, newer)).toBe(true);
        expect(onSite).toEqual([]);
    });

    it('deletes events also without a connection, and their changes with them', async () => {
        expect(await AddonCalendar.getEventById(1)).toMatchObject({ name: 'Old' });
        setOnline(false);
        await AddonCalendar.submitEvent(1, makeForm({ name: 'Changed' }));
        // False, as it has not been sent yet.
        expect(await AddonCalendar.deleteEvent(1, 'Old')).toBe(false);
        setOnline(true);
        // Change and deletion wait side by side, and the event carries both marks until they are
        // sent.
        expect(await getNames()).toEqual(['Changed (waits) (goes)']);

        // Sending the deletion also removes the waiting change. Sent on its own, that change would
        // find no event.
        expect((await AddonCalendarSync.syncEvents()).warnings).toEqual([]);
        expect([onSite, await AddonCalendarOffline.hasOfflineData()]).toEqual([[], false]);
        // Nor does it come back from what the device had read.
        await expect(AddonCalendar.getEventById(1)).rejects.toThrow('It is gone');
    });

    it('reads what the device has kept, and forgets what was cancelled', async () => {
        const { core_calendar_get_calendar_event_by_id: getEvent } = server.functions;
        // Three events of one series, tied together by `repeatid`. They are stored on the device
        // only and never put into `onSite`.
        const series = [60, 61, 62].map(id => ({
            id,
            name: 'Lecture',
            eventtype: 'user',
            timestart: start,
            repeatid: 60,
        }));
        await storeEvents(series);
        // Event 61 is gone for good, whereas the site is merely out of order for the others. Only
        // the first may make the device forget something.
        server.functions['core_calendar_get_calendar_event_by_id'] = ({ eventid }: Record<string, string>) =>
            eventid === '61'
                ? { exception: 'x', errorcode: 'invalidrecord', message: 'It is gone' }
                : { exception: 'x', errorcode: 'sitemaintenance', message: 'Later' };
        server.functions['core_calendar_get_calendar_events'] = () => ({ events: [series[0]] });
        server.functions['core_enrol_get_users_courses'] = () => [];
        server.functions['core_group_get_course_user_groups'] = () => ({ groups: [] });

        // The site gives no event, so this comes from the device, with its series.
        expect(await AddonCalendar.getEventById(62)).toMatchObject({ name: 'Lecture', repeatid: 60 });
        await AddonCalendar.getEventsList();
        await vi.waitFor(async () => expect(await getReminderTimes(61)).toEqual([]));
        // Event 60 is in the list that the site gave. Event 62 is missing from it, but as the site
        // couldn't say that it is gone, its reminder stays.
        expect([await getReminderTimes(60), await getReminderTimes(62)]).toEqual([[start], [start]]);

        // With the last one of the series, all the others go.
        server.functions['core_calendar_get_calendar_event_by_id'] = getEvent;
        await AddonCalendar.deleteEvent(62, 'Lecture', true);
        // The rest of the series is found by `repeatid` in the stored events, so the reminder of
        // 60 goes as well.
        expect([await getReminderTimes(60), await getReminderTimes(62)]).toEqual([[], []]);
    });

    it.each([
        ['a day', () => AddonCalendar.getDayEvents(2031, 5, 1)],
        ['a month', () => AddonCalendar.getMonthlyEvents(2031, 5)],
        ['what comes next', () => AddonCalendar.getUpcomingEvents()],
    ])('reminds only who has read %s, though somebody else signs in before the answer', async (_, read) => {
        const { answer } = network;
        const ana = CoreSites.getCurrentSiteId();
        // All three cases use the same id, so the event of the case before has to go with its
        // reminder.
        await AddonCalendar.deleteLocalEvent(80);
        onSite = [{ id: 80, name: 'Of Ana', eventtype: 'user', timestart: start }];
        network.answer = async request => {
            if (request.body['wsfunction']?.startsWith('core_calendar_get')) {
                // Set back before signing in, so that the second account signs in only once and
                // with ordinary answers.
                network.answer = answer;
                await signIn('bo');
            }

            return answer(request);
        };
        await read();

        const bo = CoreSites.getCurrentSiteId();
        // Storing goes on after the answer, for either account, and the reminders can only be
        // counted once both are done.
        await Promise.all([ana, bo].map(waitForStoredEvents));
        const reminders = await Promise.all([ana, bo].map(id => AddonCalendar.getEventReminders(80, id)));
        await signIn();
        // If both ids were the same account, the counts below would prove nothing.
        expect(bo).not.toBe(ana);
        // Ana asked and gets the reminder. Bo is the current account when the answer comes, and
        // must get none.
        expect(reminders.map(({ length }) => length)).toEqual([1, 0]);
    });

    it.each([
        {
            view: 'month',
            read: async (day: Dayjs) => {
                const source = new AddonCalendarMonthSlidesItemsManagerSource(day.startOf('month'), makeFilter());
                await Promise.all([source.data.load(), source.load()]);
                const month = source.getItem(day.format('YYYY-MM'));

                // Flattened, the weeks hold the days in order, so the 10th stands at index 9.
                return [month?.failed, month?.weeks?.flatMap(({ days }) => days)[day.date() - 1].filteredEvents];
            },
        },
        {
            view: 'day',
            read: async (day: Dayjs) => {
                const source = new AddonCalendarDaySlidesItemsManagerSource(day, makeFilter());
                await Promise.all([source.data.load(), source.load()]);
                const item = source.getItem(day.format('YYYY-MM-DD'));

                return [item?.failed, item?.filteredEvents];
            },
        },
    ])('shows what waits in a $view that the site has trouble with', async ({ read }) => {
        const { answer } = network;
        const day = dayjs('2032-02-10');
        // Saved straight to the table, without an attempt to send it.
        const { id } = await AddonCalendarOffline.saveEvent(undefined, makeForm({ timestart: day.hour(9).unix() }));
        // The site can be reached but fails, which is not the same as being without a connection.
        network.answer = () => ({ status: 503, body: '' });
        const shown = await read(day);
        network.answer = answer;

        const event = { id, offline: true, ispast: false, formattedtime: expect.stringMatching(/^9:00/) };
        // The trouble is reported and the waiting event is shown all the same.
        expect(shown).toEqual([true, [expect.objectContaining(event)]]);
        await AddonCalendarOffline.deleteEvent(id);
    });

    it.each(['Pacific/Pago_Pago', 'Pacific/Kiritimati', 'unknown'])(
        'shows events on the days of the device when the site counts those of %s',
        async timezone => {
            const first = dayjs('2030-05-01');
            // The first and the last minute of May on the device are to be shown; a minute before
            // and a minute after the month are not.
            const minutes = [first, first.add(1, 'month').subtract(1, 'minute')];
            const outside = [first.subtract(1, 'minute'), first.add(1, 'month')];
            const events = [...outside, ...minutes].map((time, index) => ({
                id: 1000 + index,
                name: time.format('D HH:mm'),
                eventtype: 'user',
                timestart: time.unix(),
            }));
            // For an unknown zone the site counts in one that the device can't learn from it, so
            // the result must not rest on knowing the zone.
            const timeZone = timezone === 'unknown' ? 'Europe/London' : timezone;
            // Picks events by their date in the site's zone. The asked date is written in the same
            // format, so the two can be compared as text.
            const getSiteDay = ({ year, month }: Record<string, string>, mday: number): CalendarDaysEvents => {
                const date = new Date(Number(year), Number(month) - 1, mday).toLocaleDateString('en-US');

                return {
                    events: events.filter(
                        ({ timestart }) =>
                            new Date(timestart * 1000).toLocaleDateString('en-US', { timeZone }) === date,
                    ),
                };
            };
            const { core_calendar_get_calendar_day_view: getDay } = server.functions;

            Object.assign(server.functions, {
                core_user_get_users_by_field: () => [{ id: 1, fullname: 'A', timezone }],
                core_calendar_get_calendar_day_view: (body: Record<string, string>) =>
                    getSiteDay(body, Number(body['day'])),
                core_calendar_get_calendar_monthly_view: (body: Record<string, string>) => {
                    // Day 0 of the following month is the last day of the asked one: the months
                    // sent count from 1, those of `Date` from 0, so 2030 and 5 give 31.
                    const length = new Date(Number(body['year']), Number(body['month']), 0).getDate();
                    const days = Array.from({ length }, (_, index) => ({
                        mday: index + 1,
                        ...getSiteDay(body, index + 1),
                    }));

                    return { weeks: [{ prepadding: [], postpadding: [], days }], daynames: [] };
                },
            });
            // The time zone and the months may have been kept from earlier tests and have to be
            // read anew for each case.
            await AddonCalendar.invalidateTimeFormat();
            await AddonCalendar.invalidateEvents();

            const { weeks } = await AddonCalendar.getMonthlyEvents(2030, 5);
            // On a device at UTC, 1 May 00:00 is 30 April 13:00 in Pago Pago, so the site lists it
            // in another month. The device has to look beyond the asked days and sort events by
            // its own clock.
            expect(weeks[0].days.flatMap(day => day.events.map(({ name }) => `${day.mday}: ${name}`))).toEqual([
                '1: 1 00:00',
                '31: 31 23:59',
            ]);
            const days = await Promise.all([1, 31].map(day => AddonCalendar.getDayEvents(2030, 5, day)));
            expect(days.map(day => day.events.map(({ name }) => name))).toEqual([['1 00:00'], ['31 23:59']]);

            server.functions['core_calendar_get_calendar_day_view'] = getDay;
        },
    );

    it('reminds of events that it sees for the first time, and follows them', async () => {
        const event = { id: 50, name: 'Deadline', eventtype: 'due', timestart: start };
        // Storing the same event twice at once must still make only one reminder.
        await Promise.all([storeEvents([event]), storeEvents([event])]);
        expect(await getReminderTimes(50)).toEqual([start]);

        await storeEvents([{ ...event, timestart: start + HOUR }]);
        // The one reminder has moved; no second was added for the new time.
        expect(await getReminderTimes(50)).toEqual([start + HOUR]);

        // Somebody who doesn't want it isn't asked again.
        const [{ id }] = await AddonCalendar.getEventReminders(50);
        await CoreReminders.removeReminder(id);
        // The event comes again with another name, and its missing reminder must not be taken for
        // a first sight of it.
        await storeEvents([{ ...event, name: 'New name' }]);
        expect(await getReminderTimes(50)).toEqual([]);
    });

    it('reminds of an event at the time that the site has when it refuses another', async () => {
        onSite.push({ id: 70, name: 'Exam', eventtype: 'user', timestart: start, timemodified: 5 });
        const read = async (): Promise<number[]> => {
            await getNames();
            await waitForStoredEvents(CoreSites.getCurrentSiteId());

            return getReminderTimes(70);
        };
        expect(await read()).toEqual([start]);
        const change = makeForm({ name: 'Bad', timestart: start + HOUR });
        // The refused change would have moved the event by an hour.
        await expect(AddonCalendar.submitEvent(70, change)).rejects.toThrow();
        // The reminder has to follow the site's time, not the one in the refused form, since the
        // event still takes place at `start`.
        expect(await read()).toEqual([start]);

        const [{ source, row }] = await getRefused();
        await AddonCalendarSync.discard(source, JSON.parse(row) as object, CoreSites.getCurrentSiteId());
    });
});

describe('AddonCalendarHelper', () => {
    const { signIn } = useAccounts();
    // The filter asks for the home of the current site, so somebody has to be signed in.
    beforeAll(async () => void (await signIn()));

    it.each([
        ['user events, whatever the course', { eventtype: 'user' }, true],
        ['those of the course', { eventtype: 'course', courseid: 5 }, true],
        ['not those of others', { eventtype: 'course', courseid: 6 }, false],
        ['those of a category above', { eventtype: 'category', categoryid: 1 }, true],
        ['not those of another category', { eventtype: 'category', categoryid: 3 }, false],
        ['no type that is switched off', { eventtype: 'group', courseid: 5 }, false],
    ])('lets through %s', (_, values, isShown) => {
        const event = { formattedType: values.eventtype, ...values } as FormattedCalendarEvent;
        // Course 5 lies in category 2, and group events are switched off. The last case therefore
        // falls out by its type although its course fits.
        const filter = { ...makeFilter(5), categoryId: 2, group: false };
        // Category 2 lies below 1, and 3 stands apart. Going up from 2 reaches 1 but never 3.
        const categories = Object.fromEntries(
            [
                { id: 1, parent: 0 },
                { id: 2, parent: 1 },
                { id: 3, parent: 0 },
            ].map(category => [category.id, category]),
        );

        expect(AddonCalendarHelper.getFilteredEvents([event], filter, categories as never)).toHaveLength(
            Number(isShown),
        );
    });

    it('shows events that wait without what their form has kept of another type', () => {
        // Holds ids for every type at once, as a form does when somebody has tried several types
        // before saving.
        const row = { id: -1, name: 'Trip', timestart: 1, courseid: 5, groupcourseid: 6, groupid: 7, categoryid: 8 };
        const show = (eventtype: string): unknown =>
            AddonCalendarHelper.formatOfflineEventData({ ...row, eventtype } as OfflineCalendarEventRow);

        expect(show('user')).toMatchObject({ courseid: undefined, groupid: undefined, contextLevel: 'user' });
        // The course of a group event comes from `groupcourseid`, so 6 and not 5, and its context
        // is that course.
        expect(show('group')).toMatchObject({ courseid: 6, groupid: 7, contextInstanceId: 6 });
    });

    it('draws months that the site has never shown', async () => {
        // February 2026 has 28 days: 1 in the first week, three full weeks, and 6 in the last.
        // With weeks from Monday, six blanks come before the 1st, and one follows Saturday the
        // 28th.
        const { weeks } = await AddonCalendarHelper.getOfflineMonthWeeks(dayjs('2026-02-01'));

        // It begins on a Sunday, the last day of the week.
        expect(
            weeks.map(({ prepadding, days, postpadding }) => [prepadding.length, days.length, postpadding.length]),
        ).toEqual([
            [6, 1, 0],
            [0, 7, 0],
            [0, 7, 0],
            [0, 7, 0],
            [0, 6, 1],
        ]);
    });
});
