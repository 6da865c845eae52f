/*
 * Tests the form of an event against a pretend site that remembers the last event it got. The site
 * answers each request for an event with that one, always as a series of three, so a test can tell
 * whether the form changed the existing series or made another. The tests open the page by its
 * route, type by writing into its fields and then look at the form data that was sent. They cover
 * drafts, series that were sent meanwhile, reminders and leaving the form.
 */
import { Component, NgZone } from '@angular/core';
import { provideRouter } from '@angular/router';
import { SITE_SCHEMA } from '@core/features/editor/services/database/editor';
import { REMINDERS_SITE_SCHEMA } from '@core/features/reminders/services/database/reminders';
import { CoreLocalNotifications } from '@core/services/local-notifications';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreDomUtils } from '@core/services/utils/dom';
import { Router } from '@core/singletons/angular';
import { dayjs } from '@core/utils/dates';
import { LOAD_FEATURES } from '@core/utils/feature';
import { useAccounts } from '../../../../testing/unit/account';
import { offline } from '../../../../testing/unit/offline';
import { render } from '../../../../testing/unit/render';
import { AddonCalendarModule } from '../../calendar.feature';
import { AddonCalendar } from '../../services/calendar';
import { AddonCalendarSync } from '../../services/calendar-sync';
import { AddonCalendarEditEventPage } from './edit-event';

/**
 * Gives the router something to show for any path, as the tests render the form themselves.
 */
@Component({ template: '' })
class AnyPage {}

describe('The form of an event', () => {
    const { app, server, signIn } = useAccounts([
        provideRouter([{ path: '**', component: AnyPage }]),
        { provide: LOAD_FEATURES, useValue: async () => [AddonCalendarModule] },
        { provide: CORE_SITE_SCHEMAS, useValue: [SITE_SCHEMA, REMINDERS_SITE_SCHEMA], multi: true },
    ]);
    // The one id that the site gives out; a request that carries it changes the series instead of
    // making a new one.
    const SERIES = 50;
    let event: { name: string; timestart: number };
    let sent: URLSearchParams[];

    const open = async (eventId: number) => {
        // The form reads its event from the route, so this has to come before rendering.
        await Router.navigateByUrl(`/edit?eventId=${eventId}`);
        const page = app.injector.get(NgZone).run(() => render(app, AddonCalendarEditEventPage));
        // The form sets this last before it takes up its draft, in one go, so from here on it is
        // ready to type in.
        await vi.waitFor(() => expect(page.instance['originalData']).toBeDefined());

        return page;
    };
    /** Writes a series without a connection, and opens it to change it. */
    const openWaiting = async () => {
        await offline(async () => {
            const page = await open(0);
            Object.assign(page.instance['data'], { name: 'Buy boots', repeat: 1, repeats: 3 });
            await page.instance.submit();
            // Destroying the page ends its hold on the event, so that the same one can be opened
            // again.
            page.destroy();
        });
        // The id was given on the device; it is the one under which the event waits.
        const [{ id }] = await (await signIn()).getDb().getRecords<{ id: number }>('addon_calendar_offline_events');

        return open(id);
    };

    beforeAll(async () => {
        vi.spyOn(CoreLocalNotifications.instance, 'schedule').mockResolvedValue();
        vi.spyOn(CoreLocalNotifications.instance, 'cancel').mockResolvedValue();
        const getEvent = () => ({
            event: { ...event, id: SERIES, eventtype: 'user', repeatid: SERIES, eventcount: 3, timemodified: 900 },
        });
        Object.assign(server.functions, {
            core_calendar_get_allowed_event_types: () => ({ allowedeventtypes: ['user'] }),
            core_calendar_get_calendar_event_by_id: getEvent,
            core_calendar_submit_create_update_form: ({ formdata }: Record<string, string>) => {
                const form = new URLSearchParams(formdata);
                sent.push(form);
                // From here on the site answers with what it was just sent, also when asked for
                // the event by its id.
                event = { name: form.get('name')!, timestart: Number(form.get('timestart')) };

                return getEvent();
            },
        });
        await signIn();
    });
    beforeEach(() => (sent = []));

    it('has what was typed when the app ended, though the site got the event, and changes its whole series', async () => {
        // Stands for a question to the user. The test ends by checking that none came up.
        const ask = vi.spyOn(CoreDomUtils.instance, 'openModal').mockResolvedValue(false);
        const waiting = await openWaiting();
        waiting.instance['data'].name = 'Buy rubber boots';
        // Angular would do this in its next round of change detection. Calling it by hand puts the
        // typed name into the draft before the page is gone.
        waiting.instance.ngDoCheck();
        waiting.destroy();
        // Sends the event as it was saved, without the newer name, which lives in the draft alone.
        await AddonCalendarSync.syncEvents();
        expect(event.name).toBe('Buy boots');

        // The event now has the site's id, while the draft was written under the one from the
        // device. The form must find it all the same.
        const page = await open(SERIES);
        expect(page.instance['data'].name).toBe('Buy rubber boots');
        await page.instance.submit();
        expect(ask).not.toHaveBeenCalled();
        expect(Object.fromEntries(sent.at(-1)!)).toMatchObject({
            ...{ id: String(SERIES), name: 'Buy rubber boots' },
            ...{ repeatid: String(SERIES), repeateditall: '1' },
        });
        page.destroy();
    });

    it('changes the whole series that was sent from another tab of the menu', async () => {
        const page = await openWaiting();
        page.instance['data'].name = 'Buy socks';
        // The original is private and holds what was saved before the name changed, so sending it
        // acts like a second tab that knows nothing of the socks.
        const { originalData, eventId } = { ...page.instance, originalData: page.instance['originalData']! };
        await AddonCalendar.submitEvent(eventId, originalData);

        // The form still has the old id here and must learn the new one while it submits.
        await page.instance.submit();
        expect(Object.fromEntries(sent.at(-1)!)).toMatchObject({
            ...{ id: String(SERIES), name: 'Buy socks', repeatid: String(SERIES) },
        });
        page.destroy();
    });

    // The usual reminder is an hour before. At 90 minutes there are 30 left until it is due; at 30
    // minutes it would have been due half an hour ago, so it moves to the start.
    it('reminds of an event that begins soon when it begins', async () => {
        const page = await open(0);
        const describe = (minutes: number) => {
            page.instance['start'] = dayjs().add(minutes, 'minute').format('YYYY-MM-DDTHH:mm');

            return page.instance.reminders.map(reminder => page.instance['describeReminder'](reminder));
        };

        expect(describe(90)).toEqual(['Default (1 hour before)']);
        expect(describe(30)).toEqual(['At the time']);
        page.destroy();
    });

    it('forgets what the user gives up, and keeps what they type after they have come back to the form', async () => {
        // A promise that resolves means that the user agrees to give up the changes.
        vi.spyOn(CoreDomUtils.instance, 'showConfirm').mockResolvedValue(undefined as never);
        event = { name: 'Buy boots', timestart: 2_000_000_000 };
        const leave = async (typedLater?: string) => {
            const page = await open(SERIES);
            page.instance['data'].name = 'Buy sandals';
            page.instance.ngDoCheck();
            await page.instance.canLeave();
            // Without an argument the name stays the one that was given up, which must not count
            // as something new.
            page.instance['data'].name = typedLater ?? page.instance['data'].name;
            page.instance.ngDoCheck();
            page.destroy();

            // A second page shows what the draft has kept.
            const again = await open(SERIES);
            again.destroy();

            return again.instance['data'].name;
        };

        expect(await leave()).toBe('Buy boots');
        expect(await leave('Buy gloves')).toBe('Buy gloves');
    });
});
