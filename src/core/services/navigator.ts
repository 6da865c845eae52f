import { inject, Injectable } from '@angular/core';
import {
    type ActivatedRoute,
    type ActivatedRouteSnapshot,
    type Event as RouterEvent,
    NavigationCancel,
    NavigationEnd,
    NavigationError,
    type Params,
    ResolveEnd,
    type RouterStateSnapshot,
} from '@angular/router';
import { filter, firstValueFrom } from 'rxjs';
import { CoreInternalError } from '@core/classes/errors/internalerror';
import { CoreSiteInfoUserHomepage, type SitePublicConfig } from '@core/classes/site/types';
import { CoreConstants } from '@core/constants';
import { Router } from '@core/singletons/angular';
import { CoreEvents } from '@core/singletons/events';
import { NavController } from '@core/singletons/ionic';
import { CoreObject } from '@core/singletons/object';
import { makeSingleton } from '@core/singletons/singletons';
import { isCodeMissing } from '@core/utils/missing-code';
import { ignoreErrors } from '@core/utils/promises';
import { LINK_INFO } from '@core/utils/routes';
import { setBackButtonPath } from '@core/utils/ionic';
import { isFalseOrZero } from '@core/utils/values';
import { isBeingLeft, isOpeningFirstPart } from './navigator/first-part';
import { CoreMainMenuTabs, MY_COURSES_PAGE } from './navigator/main-menu-tabs';
import { forgetObjectParams, ObjectParams } from './navigator/object-params';
import { getParentPath } from './navigator/parent-path';
import { findParam, findRoute, getActiveRoutes, getFullPath, type RouteFilter } from './navigator/routes';
import { CoreScreen } from './screen';
import { CoreSites } from './sites';
import type { SiteRedirectData } from './sites/types';
import { CoreDomUtils } from './utils/dom';
import { CoreTextUtils } from './utils/text';

type Transition = Pick<
    NonNullable<Parameters<typeof NavController.navigateForward>[1]>,
    'animated' | 'animation' | 'animationDirection'
>;

export interface NavigationOptions extends Transition {
    /** Values for the new page. Objects reach it too, though the address carries only their ids. */
    params?: Params;
    /** The new page becomes the only one: there is nothing to go back to. */
    reset?: boolean;
    /** The new page takes the place of the current one. */
    replace?: boolean;
    /** Where to go on to from the new page. */
    nextNavigation?: {
        path: string;
        isSitePath?: boolean;
        options?: NavigationOptions;
    };
    /** The account that a site path belongs to: the current one unless given. */
    siteId?: string;
    /** Whether a page of the main menu opens inside the tab that is shown. By default, yes. */
    preferCurrentTab?: boolean;
    /**
     * Whether an open page has to show what the parameters name, even if it got the same ones before. `navigateToSitePath`
     * always sets this.
     */
    isLink?: boolean;
}

export interface RouteOptions {
    /** Read in place of the current page's parameters, for instance those that a page has just received. */
    params?: Params;
    /** The page's own route, for the time before the router has a current one. */
    route?: ActivatedRoute;
}

export interface LoginCredentialsParams {
    siteUrl?: string;
    username?: string;
    urlToOpen?: string;
    siteConfig?: SitePublicConfig;
}

const CREDENTIALS_PATH = '/login/credentials';

/** What the site wants before it answers again. These pages lead back to where the user was. */
const REQUIRED_PAGES = /^\/login\/(reconnect|changepassword|sitepolicy)\b/;
const ADD_SITE_PATHS = ['/login/site', '/login/sites'];

/**
 * Takes the user from page to page, and tells pages where they are and what they were opened with.
 *
 * A path that begins with "/" is absolute, any other is relative to the current page. A site path ("course/5") belongs to
 * an account: its site becomes the current one, and the page opens inside a tab of the main menu.
 */
@Injectable({ providedIn: 'root' })
export class CoreNavigatorService {
    private readonly mainMenu = inject(CoreMainMenuTabs, { optional: true });
    private readonly objectParams = new ObjectParams();
    /** Open pages of the same path. */
    private readonly routesDepth: Record<string, number> = {};
    /** The account that the pages of the main menu were opened for. */
    private mainMenuSiteId?: string;

    constructor() {
        CoreEvents.once(CoreEvents.LOGIN, ({ siteId }) => (this.mainMenuSiteId ??= siteId));
    }

    // Going somewhere. All resolve with whether the user got there, or will without the caller's help.

    async navigate(path: string, options: NavigationOptions = {}): Promise<boolean> {
        const url = [/^[./]/.test(path) ? path : `./${path}`];
        const extras = CoreObject.withoutEmpty({
            animated: options.animated,
            animation: options.animation,
            animationDirection: options.animationDirection,
            queryParams: this.getQueryParams(options.params),
            relativeTo: path.startsWith('/') ? null : this.getCurrentRoute(),
            replaceUrl: options.replace,
            info: options.isLink ? LINK_INFO : undefined,
        });

        const go = (): Promise<boolean> => {
            const navigation = options.reset
                ? NavController.navigateRoot(url, extras)
                : NavController.navigateForward(url, extras);
            // Ionic forgets it when this navigation breaks off another one.
            NavController.setDirection(
                options.reset ? 'root' : 'forward',
                options.animated,
                options.animationDirection,
                options.animation,
            );

            return navigation;
        };

        try {
            let isThere = await go();

            // What somebody wants to see comes before what a page opens by itself, and then the page inside of that.
            while (isThere === false && !options.replace && isOpeningFirstPart()) {
                await firstValueFrom(Router.events.pipe(filter(isEnd)));
                isThere = await go();
            }
            // The router answers nothing when there was nothing to do.
            if (isThere === false) {
                return false;
            }
        } catch (error) {
            if (!isCodeMissing(error)) {
                throw error;
            }

            void CoreDomUtils.showErrorModal(error);

            return false;
        }

        const next = options.nextNavigation;

        if (!next?.path) {
            return true;
        }

        return next.isSitePath
            ? this.navigateToSitePath(next.path, next.options)
            : this.navigate(next.path, next.options);
    }

    /** Leaves another account, or loads the site, before it opens the page. */
    async navigateToSitePath(path: string, options: NavigationOptions = {}): Promise<boolean> {
        const { siteId = CoreSites.getCurrentSiteId(), ...navigationOptions } = options;
        const redirectData = getRedirectData(path, options);

        if (CoreSites.isLoggedIn() && !CoreSites.isCurrentSite(siteId)) {
            if (!(await this.leaveMainMenu())) {
                return false;
            }
            if (await CoreSites.logoutForRedirect(siteId, redirectData)) {
                return true;
            }
        }

        if (siteId === CoreConstants.NO_SITE_ID) {
            return this.navigate(path, { ...navigationOptions, reset: true });
        }

        if (!CoreSites.isLoggedIn()) {
            const modal = await CoreDomUtils.showModalLoading();

            try {
                if (!(await CoreSites.loadSite(siteId, redirectData))) {
                    // The user is asked to sign in, and gets to the page afterwards.
                    return true;
                }
            } catch {
                return await this.navigate('/login/sites', { reset: true });
            } finally {
                void modal.dismiss();
            }
        }

        return this.navigateToMainMenuPath(path, navigationOptions);
    }

    /**
     * Leaves the pages of an account, before the account itself is left: they may ask, and send what stands on them. Resolves with
     * whether they have let the user go.
     */
    async leaveMainMenu(): Promise<boolean> {
        const isOpen = /^\/main(\/|$)/.test(this.getCurrentPath());

        return !isOpen || this.navigate('/login/sites', { reset: true, animated: false });
    }

    /** Opens the first tab of the account's main menu. */
    navigateToSiteHome(options: NavigationOptions = {}): Promise<boolean> {
        const isCurrent = CoreSites.isLoggedIn() && (!options.siteId || CoreSites.isCurrentSite(options.siteId));

        return this.navigateToSitePath(isCurrent ? this.getLandingTabPage() : 'main', {
            ...options,
            reset: true,
            preferCurrentTab: false,
        });
    }

    /** Opens a page of the current site: inside the tab that is shown, or in the tab of its own that its path names. */
    async navigateToMainMenuPath(path: string, givenOptions: NavigationOptions = {}): Promise<boolean> {
        if (!(await this.leavePagesOfOtherAccount())) {
            return false;
        }

        // Nobody who is signed in goes back to the pages for it.
        const isSigningIn = this.getCurrentPath().startsWith('/login/');
        const options = { ...givenOptions, isLink: true, ...(isSigningIn && { reset: true }) };
        const { preferCurrentTab = true } = options;
        const pagePath = path.replace(/^(\.\/|\/main\/|\/)/, '');
        const root = pagePath.split('/')[0];

        // Both stand for the main menu itself.
        if (!root || pagePath === 'main') {
            return this.navigate('/main', options);
        }

        const currentTab = this.getCurrentMainMenuTab();
        const isTab =
            root === currentTab ||
            (!currentTab && pagePath === this.getLandingTabPage()) ||
            (await ignoreErrors(this.mainMenu?.isMainMenuTab(root), false));

        if (isTab && (!preferCurrentTab || !currentTab || root === currentTab)) {
            return this.navigate(`/main/${pagePath}`, options);
        }
        if (currentTab) {
            return this.navigate(`/main/${currentTab}/${pagePath}`, options);
        }
        if (this.isCurrent('/main')) {
            await this.waitForMainMenuTab();

            return this.navigate(`/main/${this.getCurrentMainMenuTab()}/${pagePath}`, options);
        }

        // The main menu opens the page once it knows its tabs.
        return this.navigate('/main', {
            ...options,
            params: {
                redirectPath: pagePath,
                redirectOptions: options.params || options.nextNavigation ? givenOptions : undefined,
            },
        });
    }

    /** Opens the form for name and password, with the choice of a site behind it. */
    async navigateToLoginCredentials(params: LoginCredentialsParams = {}): Promise<boolean> {
        // Whoever signs in there already goes on.
        const isOpen = this.isCurrent(CREDENTIALS_PATH) && this.getRouteParam('siteUrl') === params.siteUrl;

        if (!isOpen && !ADD_SITE_PATHS.some(path => this.isCurrent(path))) {
            await this.navigate((await CoreSites.hasSites()) ? '/login/sites' : '/login/site', { reset: true });
        }

        return this.navigate(CREDENTIALS_PATH, { params });
    }

    async back(): Promise<void> {
        // A form that was sent in vain is left all the same.
        if (REQUIRED_PAGES.test(Router.currentNavigation()?.extractedUrl.toString() ?? Router.url)) {
            return;
        }
        if (await this.leavePage()) {
            return;
        }

        // Only the browser knows what was before the page. It may have been another site.
        const { navigation } = window as { navigation?: { canGoBack: boolean } };
        if (navigation?.canGoBack ?? history.length > 1) {
            NavController.back();
        } else {
            await this.navigateToSiteHome();
        }
    }

    /** Goes back to the page before, or up to the one that holds this one. Resolves with whether there is such a page. */
    async leavePage(): Promise<boolean> {
        if (await NavController.pop()) {
            return true;
        }

        const path = this.getParentPath(Router.routerState.snapshot);
        if (path !== undefined) {
            await NavController.navigateBack(path);
        }

        return path !== undefined;
    }

    /** Gives the buttons for the way back a page to lead up to. The app calls it before it opens the first page. */
    followNavigations(): void {
        CoreEvents.on(CoreEvents.SITE_DELETED, ({ siteId }) => forgetObjectParams(siteId));

        // The new page makes its button right afterwards.
        Router.events
            .pipe(filter(event => event instanceof ResolveEnd))
            .subscribe(({ state }) => setBackButtonPath(this.getParentPath(state)));
    }

    // What a page was opened with.

    getRouteParam<T = string>(name: string, options: RouteOptions = {}): T | undefined {
        const currentRoute = this.getCurrentRoute();
        const value = options.params
            ? options.params[name]
            : findParam(name, currentRoute?.snapshot ? currentRoute : options.route);

        return this.objectParams.take(value, CoreSites.getCurrentSiteId()) as T | undefined;
    }

    /**
     * An object that another page of the app has passed, such as a record that the new page needn't read again. Nothing if the
     * address has a text of that name: anybody can write a link.
     */
    getRouteObjectParam<T extends object>(name: string, options?: RouteOptions): T | undefined {
        const value = this.getRouteParam<unknown>(name, options);

        return value instanceof Object ? (value as T) : undefined;
    }

    getRouteNumberParam(name: string, options?: RouteOptions): number | undefined {
        const value = this.getRouteParam<string | number>(name, options);
        const number = Number(value);

        return value === undefined || isNaN(number) ? undefined : number;
    }

    getRouteBooleanParam(name: string, options?: RouteOptions): boolean | undefined {
        const value = this.getRouteParam<unknown>(name, options);

        return value === undefined ? undefined : !!value && !isFalseOrZero(value);
    }

    /** Throws when the page wasn't given the parameter. */
    getRequiredRouteParam<T = string>(name: string, options?: RouteOptions): T {
        return requireParam(this.getRouteParam<T>(name, options), `Required param '${name}' not found.`);
    }

    getRequiredRouteNumberParam(name: string, options?: RouteOptions): number {
        return requireParam(this.getRouteNumberParam(name, options), `Required number param '${name}' not found.`);
    }

    getRequiredRouteBooleanParam(name: string, options?: RouteOptions): boolean {
        return requireParam(this.getRouteBooleanParam(name, options), `Required boolean param '${name}' not found.`);
    }

    // Where the user is.

    /** The innermost active route; with a filter, the outermost that matches, or null. */
    getCurrentRoute(): ActivatedRoute;
    getCurrentRoute(filter: RouteFilter): ActivatedRoute | null;
    getCurrentRoute(filter: RouteFilter = {}): ActivatedRoute | null {
        return findRoute(filter.route ?? Router.routerState.root, filter);
    }

    /** Begins with "/" and has no query. */
    getCurrentPath(): string {
        return decodeURIComponent(Router.url.replace(/[?#].*$/, ''));
    }

    isCurrent(path: string): boolean {
        return this.getCurrentPath() === path;
    }

    isRouteActive(route: ActivatedRoute): boolean {
        const path = getFullPath(route.snapshot);

        return getActiveRoutes(Router.routerState.root).some(({ snapshot }) => getFullPath(snapshot) === path);
    }

    /** Whether the user is still on the page, and not on the way to another one either. Nobody else is led on from there. */
    isStaying(page: ActivatedRoute): boolean {
        return this.isRouteActive(page) && !isBeingLeft(getFullPath(page.snapshot));
    }

    getRouteFullPath(snapshot: ActivatedRouteSnapshot | null): string {
        return getFullPath(snapshot);
    }

    /** The way up from the current page: "../../" from "/main/home/course/5" to "/main/home". */
    getRelativePathToParent(parentPath: string): string {
        const path = this.getCurrentPath();
        const parent = parentPath.endsWith('/') ? parentPath : `${parentPath}/`;
        const start = path.indexOf(parent);

        return start < 0 ? '' : '../'.repeat(path.slice(start + parent.length).split('/').length);
    }

    /** "home" of "/main/home/course/5". */
    getMainMenuTabFromPath(path: string): string | undefined {
        return path.match(/^\/main\/([^/?#]+)/)?.[1];
    }

    getCurrentMainMenuTab(): string | undefined {
        return this.getMainMenuTabFromPath(this.getCurrentPath());
    }

    /** The tab that the main menu opens first, by the site's choice; an empty text until it is known. */
    getLandingTabPage(): string {
        const pages = (this.mainMenu?.getTabs() ?? []).filter(tab => !tab.onlyInMore).map(({ page }) => page);
        const isMyCourses =
            CoreSites.getCurrentSite()?.getInfo()?.userhomepage === CoreSiteInfoUserHomepage.HOMEPAGE_MYCOURSES;

        return (isMyCourses && pages.find(page => page === MY_COURSES_PAGE)) || (pages[0] ?? '');
    }

    /** Whether the user has gone to another tab of the main menu than that of the page, or is on the way there. */
    isInOtherTab(page: ActivatedRoute): boolean {
        const target = Router.currentNavigation()?.extractedUrl.toString() ?? Router.url;
        const tab = this.getMainMenuTabFromPath(target);

        return !!tab && tab !== this.getMainMenuTabFromPath(getFullPath(page.snapshot));
    }

    async waitForMainMenuTab(): Promise<void> {
        if (!this.getCurrentMainMenuTab()) {
            const navigations = Router.events.pipe(filter(event => event instanceof NavigationEnd));

            await firstValueFrom(navigations.pipe(filter(() => !!this.getCurrentMainMenuTab())));
        }
    }

    /** Whether lists and details stand side by side, and the current path matches the glob pattern. */
    isCurrentPathInTablet(pattern: string): boolean {
        return CoreScreen.isTablet && CoreTextUtils.matchesGlob(this.getCurrentPath(), pattern);
    }

    /** Whether the current page may refuse to be left. */
    currentRouteCanBlockLeave(): boolean {
        return !!this.getCurrentRoute().snapshot.routeConfig?.canDeactivate?.length;
    }

    /** Counts a page that opened on a path where others of the same kind may be open. */
    increaseRouteDepth(path: string): void {
        this.routesDepth[path] = this.getRouteDepth(path) + 1;
    }

    decreaseRouteDepth(path: string): void {
        this.routesDepth[path] = this.getRouteDepth(path) - 1;
    }

    getRouteDepth(path: string): number {
        return this.routesDepth[path] ?? 0;
    }

    /** The router would go on with the open main menu, which shows what belongs to the account before. */
    private async leavePagesOfOtherAccount(): Promise<boolean> {
        const siteId = CoreSites.getCurrentSiteId();
        const isOtherAccount = !!this.mainMenuSiteId && this.mainMenuSiteId !== siteId;

        if (isOtherAccount && !(await this.leaveMainMenu())) {
            return false;
        }

        this.mainMenuSiteId = siteId;

        return true;
    }

    private getParentPath({ root }: RouterStateSnapshot): string | undefined {
        return getParentPath(root, Router.config, CoreSites.getCurrentSiteHomeId());
    }

    /** The parameters as the address carries them; nothing when there are none. */
    private getQueryParams(params: Params = {}): Params | undefined {
        const entries = Object.entries(CoreObject.withoutEmpty(params)).map(([name, value]) => [
            name,
            value instanceof Object ? this.objectParams.store(value, CoreSites.getCurrentSiteId()) : value,
        ]);

        return entries.length ? Object.fromEntries(entries) : undefined;
    }
}

export const CoreNavigator = makeSingleton(CoreNavigatorService);

/** Where to go on after signing in: past the main menu, to what it was asked to open. */
function getRedirectData(path: string, options: NavigationOptions): SiteRedirectData {
    const { redirectPath, redirectOptions, urlToOpen } = options.params ?? {};

    return path === 'main' && (redirectPath || urlToOpen)
        ? CoreObject.withoutEmpty({ redirectPath, redirectOptions, urlToOpen })
        : { redirectPath: path, redirectOptions: options };
}

const isEnd = (event: RouterEvent): boolean =>
    event instanceof NavigationEnd || event instanceof NavigationCancel || event instanceof NavigationError;

function requireParam<T>(value: T | undefined, message: string): T {
    if (value === undefined) {
        throw new CoreInternalError(message);
    }

    return value;
}
