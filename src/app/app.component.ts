/*
 * Draws the root of the app: the connection notice, the outlet for pages and the offer for a page
 * that doesn't come. At the start it sets up the back button and the helpers for focus, titles and
 * overlays, and begins to follow the current site and the network. Both are mirrored as mode
 * classes for styles to use, and the network classes also serve as the memory of the last state.
 * The splash screen goes once the first page is in the outlet; after that the features are
 * registered and an interrupted redirect is followed.
 */
import { type AfterViewInit, Component, type OnInit, ViewChild } from '@angular/core';
import { IonApp } from '@ionic/angular/ion-app';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import type { BackButtonEvent } from '@ionic/core';
import { TranslatePipe } from '@ngx-translate/core';
import { SplashScreen } from '@core/native/splash-screen';
import { CoreApp } from '@core/services/app';
import { CoreLang } from '@core/services/lang';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CorePlatform } from '@core/services/platform';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { closeOverlaysOnBack, closeOverlaysOnEscape, leaveOverlayOnBack } from '@core/services/utils/dom/back';
import { moveFocusWithPages, nameMenus } from '@core/services/utils/dom/page-focus';
import { keepPageReadable } from '@core/services/utils/dom/page-readability';
import { keepWindowTitle } from '@core/services/utils/dom/page-title';
import { NgZone } from '@core/singletons/angular';
import { CoreEvents } from '@core/singletons/events';
import { CoreLogger } from '@core/singletons/logger';
import { CoreSubscriptions } from '@core/singletons/subscriptions';
import { CoreUrl } from '@core/singletons/url';
import { BackPriority } from '@core/utils/back-button';
import { CoreFeatures } from '@core/utils/feature';
import { ignoreErrors } from '@core/utils/promises';
import { wait } from '@core/utils/timing';
import { MissingPageComponent } from './missing-page';

const ORVELA_VERSION_PREFIX = 'version-';
const ORVELA_SITE_URL_PREFIX = 'site-';

/** What Ionic needs to go back by itself. */
const GO_BACK_TIME = 50;

/** How long the app says that the connection has come back. */
const ONLINE_TIME = 3000;

/** How long a way that a restart interrupted is worth following, in milliseconds. */
const REDIRECT_TIME = 5 * 60 * 1000;

/** Holds the screens, and does what belongs to none of them. */
@Component({
    selector: 'app-root',
    imports: [IonApp, IonRouterOutlet, MissingPageComponent, TranslatePipe],
    template: `
        <ion-app>
            <p class="core-connection" role="status">{{ connectionNotice && (connectionNotice | translate) }}</p>
            <ion-router-outlet />
            <app-missing-page />
        </ion-app>
    `,
})
export class AppComponent implements OnInit, AfterViewInit {
    /**
     * Set by Angular just before ngAfterViewInit, so ngOnInit can't use it yet.
     */
    @ViewChild(IonRouterOutlet) outlet?: IonRouterOutlet;

    /** Language key. */
    protected connectionNotice = '';
    protected readonly logger = CoreLogger.getInstance('AppComponent');

    ngOnInit(): void {
        // Ionic sends this event at each press of the back button and runs the registered handler
        // with the highest priority. A lower one gets its turn when that handler calls
        // processNextHandler.
        document.addEventListener('ionBackButton', event => {
            const { register } = (event as BackButtonEvent).detail;

            register(BackPriority.DIALOG, leaveOverlayOnBack);
            register(BackPriority.PAGE, processNextHandler => void this.leavePage(processNextHandler));
            register(BackPriority.APP, () => this.closeAppOnBack());
        });

        CoreNavigator.followNavigations();
        keepPageReadable();
        // Outside the zone, what this listens to doesn't make Angular check the whole app for
        // changes. The same goes for the Escape key below.
        NgZone.runOutsideAngular(keepWindowTitle);
        moveFocusWithPages();
        nameMenus();
        closeOverlaysOnBack();
        NgZone.runOutsideAngular(closeOverlaysOnEscape);
        this.followSite();
        void this.onPlatformReady();
    }

    ngAfterViewInit(): void {
        if (!this.outlet) {
            return;
        }

        this.logger.debug('App component initialized');
        // Once, as later pages must not hide the splash screen or register the features again.
        // Waiting for the first page keeps an empty outlet from showing.
        CoreSubscriptions.once(this.outlet.activateEvents, async () => {
            await CorePlatform.ready();
            this.logger.debug('Hide splash screen');
            SplashScreen.hide();
            // Whoever signs in needn't wait for them then, and stored accounts have their jobs without being used.
            void ignoreErrors(CoreFeatures.register());
            void this.followRedirect();
        });
    }

    protected async onPlatformReady(): Promise<void> {
        await CorePlatform.ready();
        this.logger.debug('Platform is ready');

        // The change may be reported outside Angular's zone, where the new notice wouldn't be
        // drawn.
        CoreNetwork.onChange().subscribe(() => NgZone.run(() => this.showNetworkChange()));
        // The first state is set directly, so starting online doesn't announce a return.
        // showNetworkChange later reads this class to learn whether the app was offline.
        toggleModeClass('core-offline', !CoreNetwork.isOnline());
        this.connectionNotice = CoreNetwork.isOnline() ? '' : 'core.youareoffline';
        CoreApp.setStatusBarColor();
    }

    /** The texts and the looks of the current site. */
    protected loadCustomStrings(): void {
        const site = CoreSites.getCurrentSite();
        if (site) {
            CoreLang.loadCustomStringsFromSite(site);
        }
    }

    /**
     * Adds one class for each level of detail, so that styles can aim at a major version or at an
     * exact one. "4.1.2" gives "version-4", "version-4-1" and "version-4-1-2"; "4" gives
     * "version-4", "version-4-0" and "version-4-0-0". It removes nothing, so the classes of the
     * previous site have to go first.
     */
    protected addVersionClass(prefix: string, release: string): void {
        const [major, minor, patch] = release.split('.', 3);
        const versions = [major, minor || '0', patch || '0'];

        for (const length of [1, 2, 3]) {
            toggleModeClass(prefix + versions.slice(0, length).join('-'), true);
        }
    }

    /**
     * Takes away the classes that begin with one of the prefixes. Others, such as "core-offline",
     * stay.
     */
    protected removeModeClasses(prefixes: string[]): void {
        for (const className of CoreDomUtils.getModeClasses()) {
            if (prefixes.some(prefix => className.startsWith(prefix))) {
                toggleModeClass(className, false);
            }
        }
    }

    /** "https://school.example:81/learn/" gives "school-example--81--learn". */
    protected urlToClassName(url: string): string {
        const { domain = '', port, path = '' } = CoreUrl.parse(url) ?? {};
        const parts = [domain.replace(/\./g, '-')];
        // Without the outer slashes cut off, "/learn/" would become "-learn-". Inner ones turn
        // into single dashes, so "/a/b" gives "a-b", while double dashes part domain, port and
        // path.
        const folders = path.replace(/^\/+|\/+$/g, '');

        if (port) {
            parts.push(port);
        }
        if (folders) {
            parts.push(folders.replace(/\//g, '-'));
        }

        return parts.join('--');
    }

    protected addSiteUrlClass(siteUrl: string): void {
        CoreDomUtils.toggleModeClass(ORVELA_SITE_URL_PREFIX + this.urlToClassName(siteUrl), true);
    }

    private followSite(): void {
        // Starts from a clean state at each run, so the classes of two sites never mix. Without a
        // current site it stops after the removal.
        const update = (): void => {
            const site = CoreSites.getCurrentSite();

            this.removeModeClasses([ORVELA_VERSION_PREFIX, ORVELA_SITE_URL_PREFIX]);
            if (site) {
                this.addVersionClass(
                    ORVELA_VERSION_PREFIX,
                    CoreSites.getReleaseNumber(site.getInfo()?.release ?? '') ?? '',
                );
                this.addSiteUrlClass(site.getURL());
                this.loadCustomStrings();
            }
        };

        CoreEvents.onMultiple([CoreEvents.LOGIN, CoreEvents.SITE_UPDATED], ({ siteId }: { siteId?: string }) => {
            // An event can concern an account other than the current one, while update reads the
            // current site.
            if (siteId === CoreSites.getCurrentSiteId()) {
                update();
            }
        });
        CoreEvents.on(CoreEvents.LOGOUT, () => {
            CoreLang.clearCustomStrings();
            update();
            if (CoreSites.restartsAfterLogout) {
                // Comes last, as it leaves the page. It goes to the base address of the app and
                // not to the current one, which may belong to the account just left.
                location.assign(document.baseURI);
            }
        });
        // The listeners tell of later changes; a site that is current already needs this first
        // run.
        update();
    }

    /** Takes the user to where they were going when the app had to start anew. */
    private async followRedirect(): Promise<void> {
        const { redirect } = CoreApp;

        // Forgotten before anything else, so that a redirect is tried at most once and one that is
        // too old is dropped too. The limit is 300000 milliseconds: after 299 seconds it is still
        // followed, after 301 it isn't.
        CoreApp.redirect = undefined;
        if (!redirect || Date.now() - redirect.timemodified > REDIRECT_TIME) {
            return;
        }

        const { siteId, redirectPath, redirectOptions, urlToOpen } = redirect;
        if (redirectPath) {
            // A path wins over an address to open. The siteId comes after the spread, so it also
            // wins over one in the options.
            await CoreNavigator.navigateToSitePath(redirectPath, { ...redirectOptions, siteId });
        } else if (urlToOpen) {
            await CoreNavigator.navigateToSiteHome({ siteId, params: { urlToOpen } });
        }
    }

    /** Isn't waited for by Ionic: a page may ask before it is left, and its question goes away by the same button. */
    private async leavePage(processNextHandler: () => void): Promise<void> {
        // When there was no page to leave, the turn passes to the handler that closes the app.
        if (!(await CoreNavigator.leavePage())) {
            processNextHandler();
        }
    }

    private async closeAppOnBack(): Promise<void> {
        const path = CoreNavigator.getCurrentPath();

        // Inside the main menu, whoever could go back has had the turn.
        if (!path.startsWith('/main/')) {
            // Ionic may be going back at this moment. If the path differs after the wait, the
            // press has had its effect and the app stays open.
            await wait(GO_BACK_TIME);
            if (CoreNavigator.getCurrentPath() !== path) {
                return;
            }
        }

        CoreApp.closeApp();
    }

    private showNetworkChange(): void {
        const isOnline = CoreNetwork.isOnline();
        // Has to be read before the class is toggled below, which would erase the answer. It also
        // keeps quiet a change from one connection to another, where the app was never offline.
        const wasOffline = CoreDomUtils.hasModeClass('core-offline');

        toggleModeClass('core-offline', !isOnline);
        if (!isOnline) {
            this.connectionNotice = 'core.youareoffline';
            toggleModeClass('core-online', false);
        } else if (wasOffline) {
            this.connectionNotice = 'core.youareonlineagain';
            toggleModeClass('core-online', true);
            setTimeout(() => {
                toggleModeClass('core-online', false);
                // The connection may have gone again within the three seconds. Then the notice
                // already says so and must stay.
                if (CoreNetwork.isOnline()) {
                    this.connectionNotice = '';
                }
            }, ONLINE_TIME);
        }
    }
}

function toggleModeClass(className: string, enable: boolean): void {
    CoreDomUtils.toggleModeClass(className, enable, { includeLegacy: true });
}
