/*
 * Runs `CoreLoader` inside rendered components. One group of cases opens a calendar page through
 * the router and checks which further navigations make it load again; the last test renders a list
 * and a form and triggers a late response. The pages note their loads in arrays that the tests
 * compare. The navigation cases share one root outlet and one static array, so each leaves the
 * calendar and starts with an empty array.
 */
import { Component, OnInit } from '@angular/core';
import { provideRouter, RouteReuseStrategy } from '@angular/router';
import { IonicRouteStrategy } from '@ionic/angular/ionic-route-strategy';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { CoreNavigator, type NavigationOptions } from '@core/services/navigator';
import { NgZone } from '@core/singletons/angular';
import { CoreEvents } from '@core/singletons/events';
import { useApp } from '../../../testing/unit/app';
import { render } from '../../../testing/unit/render';
import { CoreLoader } from './loader';

@Component({ selector: 'test-root', imports: [IonRouterOutlet], template: '<ion-router-outlet />' })
class RootComponent {}

@Component({ selector: 'test-page', template: '' })
class OtherPage {}

/** Loads the month that it was opened for. */
@Component({
    selector: 'test-calendar',
    imports: [CoreLoadedComponent, IonRouterOutlet],
    template: '<core-loaded [by]="loader" /><ion-router-outlet />',
})
class CalendarPage implements OnInit {
    /**
     * Static because the router creates the page, so the tests hold no instance of it.
     */
    static loads: unknown[] = [];

    protected readonly loader = new CoreLoader<{ month?: number }>({
        choice: {},
        // `push` returns a number, which the loader would try to call as the function that
        // displays the content; `void` prevents that.
        read: async ({ month }) => void CalendarPage.loads.push(month),
    });

    ngOnInit(): void {
        // Parameters that arrive before the first load only set the choice. Later ones also
        // restart the loader, which then reads the new month.
        this.loader.follow(params => {
            this.loader.choice = { month: CoreNavigator.getRouteNumberParam('month', { params }) };
        });
    }
}

/** A list and a form, as somebody sees them who has just opened them on a slow connection. */
@Component({
    selector: 'test-notes',
    imports: [CoreLoadedComponent],
    template: '<core-loaded [by]="list" /><core-loaded [by]="form" />',
})
class NotesPage {
    loads: string[] = [];
    protected readonly list = new CoreLoader({
        read: async (_, { isQuiet }) => void this.loads.push(isQuiet ? 'list again' : 'list'),
        forget: async () => undefined,
    });
    /**
     * It has `forget` like the list, so `hasForm` alone keeps it from following late responses.
     */
    protected readonly form = new CoreLoader({
        read: async () => void this.loads.push('form'),
        forget: async () => undefined,
        hasForm: true,
    });
}

const LINK = { isLink: true };

// The second and third cases differ only in `isLink`: month 5 is read again for the link, and
// nothing is read without it.
it.each([
    { step: 'another link', path: '/calendar', options: { params: { month: 6 }, ...LINK }, loads: [6] },
    { step: 'the same link again', path: '/calendar', options: { params: { month: 5 }, ...LINK }, loads: [5] },
    { step: 'a navigation of its own', path: '/calendar', options: { params: { month: 5 } }, loads: [] },
    { step: 'a page inside of it', path: '/calendar/event', options: { params: { month: 7 }, ...LINK }, loads: [] },
    { step: 'a page above it', path: '/other', options: { params: { month: 7 } }, loads: [] },
])('A page that was opened for a month, and then $step, loads $loads', async ({ path, options, loads }) => {
    await go('/other', { reset: true });
    // While the calendar of the case before is still there, the next navigation could reach it
    // instead of a new page.
    await vi.waitFor(() => expect(document.querySelector('test-calendar')).toBeNull());
    await go('/calendar', { params: { month: 5 }, ...LINK });
    await vi.waitFor(() => expect(CalendarPage.loads).toEqual([5]));

    CalendarPage.loads = [];
    await go(path, options);
    // An empty list would match at once, so unwanted loads get 100 ms to show up.
    await new Promise(resolve => setTimeout(resolve, 100));
    expect(CalendarPage.loads).toEqual(loads);
});

it('A list loads again when the site responds late, and a form does not', async () => {
    const page = render(app, NotesPage);
    const { loads } = page.instance;
    // The two first loads may come in either order. `sort` changes the array itself, so the next
    // comparison can rely on this order.
    await vi.waitFor(() => expect(loads.sort()).toEqual(['form', 'list']));

    CoreEvents.trigger('late_response', {});
    await vi.waitFor(() => expect(loads).toEqual(['form', 'list', 'list again']));
    page.destroy();
});

/**
 * Declared below the tests that use it, which works because their callbacks run after the whole
 * module has been evaluated.
 */
const app = useApp([
    provideRouter([
        { path: 'other', component: OtherPage },
        { path: 'calendar', component: CalendarPage, children: [{ path: 'event', component: OtherPage }] },
    ]),
    { provide: RouteReuseStrategy, useClass: IonicRouteStrategy },
]);
const go = (path: string, options: NavigationOptions): Promise<boolean> =>
    NgZone.run(() => CoreNavigator.navigate(path, { animated: false, ...options }));

beforeAll(() => void render(app, RootComponent));
beforeEach(() => (CalendarPage.loads = []));
