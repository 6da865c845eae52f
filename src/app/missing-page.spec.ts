/*
 * Tests when the user is offered to load the app anew while the first page is missing. A small
 * outlet stands beside the tested component, and the single route loads its page from a promise
 * that the tests settle by hand. Faked timers let long waits pass at once.
 */
import { Component, type ComponentRef } from '@angular/core';
import { provideRouter, RouteReuseStrategy } from '@angular/router';
import { IonContent } from '@ionic/angular/ion-content';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import { IonicRouteStrategy } from '@ionic/angular/ionic-route-strategy';
import { updateTables } from '@core/classes/database/update-tables';
import type { SQLiteDB } from '@core/classes/sqlitedb';
import { NgZone, Router } from '@core/singletons/angular';
import { CorePromisedValue } from '@core/utils/promised-value';
import { useApp } from '../testing/unit/app';
import { render } from '../testing/unit/render';
import { MissingPageComponent } from './missing-page';

@Component({ selector: 'test-page', imports: [IonContent], template: '<ion-content>Page</ion-content>' })
class PageComponent {}

@Component({
    selector: 'test-outlet',
    imports: [IonRouterOutlet, MissingPageComponent],
    template: '<ion-router-outlet /><app-missing-page />',
})
class OutletComponent {}

describe('Who waits for the first page', () => {
    // The route reads this variable when it loads, so each test can put in a fresh promise, as a
    // settled one can't be used again.
    let code: CorePromisedValue<typeof PageComponent>;
    let screen: ComponentRef<OutletComponent>;
    const app = useApp([
        provideRouter([{ path: 'page', loadComponent: () => code }]),
        { provide: RouteReuseStrategy, useClass: IonicRouteStrategy },
    ]);
    const getWords = (): string => {
        // Timers of the test redraw nothing.
        NgZone.run(() => undefined);

        // innerText leaves out what styles hide, so the tests see the words that a user would see.
        return screen.location.nativeElement.innerText;
    };

    beforeEach(() => {
        // Just these two are faked, so dates and animation frames stay real.
        vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
        code = new CorePromisedValue();
        screen = render(app, OutletComponent);
    });

    afterEach(async () => {
        screen.destroy();
        vi.useRealTimers();
        await app.restart();
    });

    it('is offered to load the app anew after a while, until the page comes', async () => {
        void Router.navigateByUrl('/page');
        await vi.advanceTimersByTimeAsync(15_000);
        expect(getWords()).toBe('');
        // That makes 25 seconds in all: nothing was offered after 15, so the limit lies in
        // between.
        await vi.advanceTimersByTimeAsync(10_000);
        expect(getWords()).toContain('Try again');

        code.resolve(PageComponent);
        await vi.waitFor(() => expect(getWords()).toBe('Page'));
    });

    it('is not offered it while the device brings up to date what older versions have stored', async () => {
        const migration = new CorePromisedValue<void>();
        const update = updateTables({} as SQLiteDB, { migrate: () => migration }, 1);
        void Router.navigateByUrl('/page');
        // Much longer than the 25 seconds above, so it is the running migration that holds the
        // offer back.
        await vi.advanceTimersByTimeAsync(60_000);
        expect(getWords()).toBe('');

        migration.resolve();
        await update;
        // One second is enough here, so the wait doesn't begin from zero when the migration ends.
        await vi.advanceTimersByTimeAsync(1000);
        expect(getWords()).toContain('Try again');
    });

    it('is offered it at once when the code of the page is missing', async () => {
        code.reject(new TypeError('Failed to fetch dynamically imported module'));
        // The navigation fails with the error of the import. Awaiting it here also keeps it from
        // counting as an unhandled rejection.
        await expect(Router.navigateByUrl('/page')).rejects.toThrow('module');

        // Far below the usual wait, so the offer comes from the failure and not from the time
        // passed.
        await vi.advanceTimersByTimeAsync(100);
        expect(getWords()).toContain('Try again');
    });
});
