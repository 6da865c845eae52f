import { InjectionToken, type Injector, type Provider } from '@angular/core';
import {
    type ActivatedRoute,
    type ActivatedRouteSnapshot,
    NavigationSkipped,
    type Params,
    type Route,
    type Routes,
    type UrlMatcher,
    type UrlMatchResult,
    type UrlSegment,
    type UrlSegmentGroup,
} from '@angular/router';
import { distinctUntilChanged, filter, map, merge, type Observable, tap } from 'rxjs';
import { Router } from '@core/singletons/angular';
import { CoreFeaturesProvider } from './feature';

/** Routes that a feature adds to those of another one: inside of its page, and beside it. A plain list stands beside. */
export type ModuleRoutesConfig = Routes | Partial<ModuleRoutes>;

export interface ModuleRoutes {
    children: Routes;
    siblings: Routes;
}

/** Beside the pages of the main menu, and inside of it. */
export const MAIN_MENU_ROUTES = new InjectionToken<ModuleRoutesConfig[]>('MAIN_MENU_ROUTES');
/** Below the first page of every tab of the main menu. */
export const MAIN_MENU_TAB_ROUTES = new InjectionToken<ModuleRoutesConfig[]>('MAIN_MENU_TAB_ROUTES');
/** The tabs of the home page. */
export const MAIN_MENU_HOME_ROUTES = new InjectionToken<ModuleRoutesConfig[]>('MAIN_MENU_HOME_ROUTES');
/** The tabs of a course. */
export const COURSE_INDEX_ROUTES = new InjectionToken<ModuleRoutesConfig[]>('COURSE_INDEX_ROUTES');
/** Beside the contents of a course. */
export const COURSE_CONTENTS_ROUTES = new InjectionToken<ModuleRoutesConfig[]>('COURSE_CONTENTS_ROUTES');
export const SITE_PREFERENCES_ROUTES = new InjectionToken<ModuleRoutesConfig[]>('SITE_PREFERENCES_ROUTES');

/** Adds routes of one feature to those of another, from the feature's file. */
export function provideModuleRoutes(token: InjectionToken<ModuleRoutesConfig[]>, routes: ModuleRoutesConfig): Provider {
    return { provide: token, multi: true, useValue: routes };
}

/** Gathers the routes that all features have added. */
export function resolveModuleRoutes(injector: Injector, token: InjectionToken<ModuleRoutesConfig[]>): ModuleRoutes {
    const provided = injector.get(CoreFeaturesProvider, null)?.getProvided(token) ?? injector.get(token, []);
    const configs = provided.map(routes => (Array.isArray(routes) ? { siblings: routes, children: [] } : routes));

    return {
        children: configs.flatMap(({ children = [] }) => children),
        siblings: configs.flatMap(({ siblings = [] }) => siblings),
    };
}

/** The routes of a tab of the main menu: its first page, and what features offer in every tab. */
export function buildTabMainRoutes(injector: Injector, mainRoute: Route): Routes {
    const routes = resolveModuleRoutes(injector, MAIN_MENU_TAB_ROUTES);

    mainRoute.path ??= '';
    if (!mainRoute.redirectTo) {
        mainRoute.children = [...(mainRoute.children ?? []), ...routes.children];
    }

    return [mainRoute, ...routes.siblings];
}

/** Makes routes that count only while a condition holds, such as the layout of tablets. */
export function conditionalRoutes(routes: Routes, condition: () => boolean): Routes {
    return routes.map(({ path, matcher, ...route }) => {
        const pathOrMatcher = matcher ?? path;
        if (pathOrMatcher === undefined) {
            throw new Error('Route defined without matcher nor path');
        }

        // Without a path: the router would prefer an empty one to the matcher.
        return { ...route, matcher: buildConditionalUrlMatcher(pathOrMatcher, condition) };
    });
}

/** Matches like the path or the matcher, but only while the condition holds. */
export function buildConditionalUrlMatcher(pathOrMatcher: string | UrlMatcher, condition: () => boolean): UrlMatcher {
    return (segments, group, route) => {
        if (!condition()) {
            return null;
        }

        return typeof pathOrMatcher === 'function'
            ? pathOrMatcher(segments, group, route)
            : matchPath(pathOrMatcher, segments, group, route);
    };
}

/**
 * Matches whole segments, from the first one on, whose path fits the expression.
 *
 * @public
 */
export function buildRegExpUrlMatcher(regexp: RegExp): UrlMatcher {
    return segments => {
        const path = segments.map(segment => segment.path).join('/');
        const match = path.match(regexp)?.[0];
        if (!segments.length || match === undefined || !path.startsWith(match)) {
            return null;
        }

        for (let count = 1; count <= segments.length; count++) {
            const consumed = segments.slice(0, count);
            if (consumed.map(segment => segment.path).join('/') === match) {
                return { consumed };
            }
        }

        return null;
    };
}

/** The router's own way of matching a path. */
export function matchPath(
    path: string,
    segments: UrlSegment[],
    group: UrlSegmentGroup,
    route: Route,
): UrlMatchResult | null {
    const isFull = route.pathMatch === 'full';
    if (!path) {
        return isFull && (group.hasChildren() || segments.length) ? null : { consumed: [] };
    }

    const parts = path.split('/');
    if (parts.length > segments.length || (isFull && (group.hasChildren() || parts.length < segments.length))) {
        return null;
    }

    const posParams: Record<string, UrlSegment> = {};
    for (const [index, part] of parts.entries()) {
        if (part.startsWith(':')) {
            posParams[part.slice(1)] = segments[index];
        } else if (part !== segments[index].path) {
            return null;
        }
    }

    return { consumed: segments.slice(0, parts.length), posParams };
}

/** The `info` of a navigation whose parameters an open page has to show, even if it got the same ones before. */
export const LINK_INFO = 'link';

/**
 * Emits the page's query parameters, now and each time that a link leads to the open page. The same link counts again,
 * because the user may have moved on to another month or search there. Links to pages inside or above this page don't count.
 */
export function followParams(route: ActivatedRoute): Observable<Params> {
    let isOpened = false;
    const isLink = (): boolean => Router.currentNavigation()?.extras.info === LINK_INFO;
    const repeated = Router.events.pipe(
        filter(event => event instanceof NavigationSkipped && isLink()),
        map(() => route.snapshot.queryParams),
    );

    return merge(route.queryParams, repeated).pipe(
        filter(() => !isOpened || isTarget(route.snapshot)),
        distinctUntilChanged((before, after) => !isLink() && JSON.stringify(before) === JSON.stringify(after)),
        tap(() => (isOpened = true)),
    );
}

/** Whether the navigation in progress leads to this very page. */
export function isTarget({ pathFromRoot }: ActivatedRouteSnapshot): boolean {
    const { finalUrl, extractedUrl } = Router.currentNavigation() ?? {};
    const target = (finalUrl ?? extractedUrl)?.toString().replace(/[?#].*$/, '');
    const path = pathFromRoot.flatMap(({ url }) => url.map(String)).join('/');

    return !path || target === undefined || target === `/${path}`;
}
