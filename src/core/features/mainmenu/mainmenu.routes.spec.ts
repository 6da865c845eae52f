/*
 * Starts an app with the real menu and home routes and checks that one navigation to /main ends on
 * a page of the home page's first tab. The redirects in the routes act only while the router has
 * not navigated yet, so the navigation in here has to be the first of the app. Three handlers with
 * different answers about being enabled show which page counts as the first.
 */
import { ApplicationInitStatus, ApplicationRef, Component, createComponent, EnvironmentInjector } from '@angular/core';
import { RouteReuseStrategy } from '@angular/router';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import { IonicRouteStrategy } from '@ionic/angular/ionic-route-strategy';
import { CoreNavigator } from '@core/services/navigator';
import { NgZone } from '@core/singletons/angular';
import { CoreApplicationInitStatus } from '@core/utils/application-init-status';
import { MAIN_MENU_HOME_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { useAccounts } from '../../../testing/unit/account';
import { CoreMainMenuHomeModule } from './mainmenu.feature';
import { CoreMainMenuModule } from './mainmenu.start';
import { CoreMainMenuDelegate } from './services/mainmenu-delegate';
import { CoreMainMenuHomeDelegate } from './services/home-delegate';

@Component({ selector: 'test-page', template: 'News' })
class PageComponent {}

@Component({ selector: 'test-outlet', template: '<ion-router-outlet />', imports: [IonRouterOutlet] })
class OutletComponent {}

describe('The start of the app', () => {
    const { app, signIn } = useAccounts([
        { provide: ApplicationInitStatus, useExisting: CoreApplicationInitStatus },
        CoreMainMenuModule,
        CoreMainMenuHomeModule,
        { provide: RouteReuseStrategy, useClass: IonicRouteStrategy },
        provideModuleRoutes(MAIN_MENU_HOME_ROUTES, { children: [{ path: 'news', component: PageComponent }] }),
    ]);

    it('loads the first tab of the home page while the site still has to tell whether it has others', async () => {
        // The answers go by index with the names below. The last promise never settles, so the
        // home page's list of handlers stays incomplete for the whole test.
        const isEnabled = [true, false, new Promise<boolean>(() => {})];
        for (const [index, name] of ['news', 'switched-off', 'slow'].entries()) {
            // The priorities come out as 9 for switched-off, 5 for news and 3 for slow. The
            // highest is disabled and the undecided one ranks below news, so news can be chosen
            // without waiting for slow.
            CoreMainMenuHomeDelegate.registerHandler({
                name,
                priority: name === 'switched-off' ? 9 : 5 - index,
                isEnabled: async () => isEnabled[index],
                getDisplayData: () => ({ title: name, page: name }),
            });
        }
        await signIn();
        // Waits for the main menu's handlers only. Waiting for those of the home page would never
        // end.
        await CoreMainMenuDelegate.getHandlersWhenLoaded();

        const hostElement = document.body.appendChild(document.createElement('ion-app'));
        const environmentInjector = app.injector.get(EnvironmentInjector);
        const { hostView } = createComponent(OutletComponent, { environmentInjector, hostElement });
        app.injector.get(ApplicationRef).attachView(hostView);

        await NgZone.run(() => CoreNavigator.navigate('/main'));
        // Checked without polling, as the redirects belong to the navigation that was awaited.
        expect(CoreNavigator.getCurrentPath()).toBe('/main/home/news');
        expect(document.querySelector('test-page')).toBeTruthy();
    });
});
