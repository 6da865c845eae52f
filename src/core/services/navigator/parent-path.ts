import {
    type ActivatedRouteSnapshot,
    type Params,
    type Route,
    type Routes,
    type UrlSegment,
    UrlSegmentGroup,
} from '@angular/router';
import { matchPath } from '@core/utils/routes';

/** The router keeps to itself what it loads later. */
type LoadedRoute = Route & { _loadedRoutes?: Routes };

/**
 * The address of the page that holds the open one, for people who didn't come from there: they followed a link, or loaded
 * the app anew. The first page of a tab has none.
 *
 * @param root The outermost route of where the app is.
 * @param siteHomeId The course that stands for the whole site.
 */
export function getParentPath(root: ActivatedRouteSnapshot, routes: Routes, siteHomeId?: number): string | undefined {
    const { path, params } = getOpenPage(root);
    const area = path[0]?.path;
    // What is above the pages for signing in depends on the accounts.
    if (!area || area === 'login') {
        return undefined;
    }

    const ownPath = `/${path.join('/')}`;
    const topLength = area === 'main' ? 2 : 0;

    for (let length = path.length - 1; length >= topLength; length--) {
        const parentPath = `/${path.slice(0, length).join('/')}`;

        // Activities and profiles have addresses beside that of the course.
        if (topLength && length === topLength && path[length].path !== 'course') {
            const courseId = Number(params['courseId']);
            if (courseId && courseId !== siteHomeId) {
                return `${parentPath}/course/${courseId}`;
            }
        }

        const page = findPage(routes, path.slice(0, length));
        if (page === '') {
            return parentPath;
        }
        // The first page of a group shows the same thing as the others, which have its id in their parameters.
        if (page && `${parentPath}/${page}` !== ownPath) {
            return `${parentPath}/${page}?${new URLSearchParams(root.queryParams)}`.replace(/\?$/, '');
        }
    }

    return undefined;
}

/** The outermost page but for the main menu. What is inside of it, such as a tab of a course, has no way back of its own. */
function getOpenPage(root: ActivatedRouteSnapshot): { path: UrlSegment[]; params: Params } {
    const path: UrlSegment[] = [];

    for (let route: ActivatedRouteSnapshot | null = root; route; route = route.firstChild) {
        path.push(...route.url);
        if (isPage(route.routeConfig) && path.join('/') !== 'main') {
            return { path, params: { ...route.queryParams, ...route.params } };
        }
    }

    return { path: [], params: {} };
}

/** An empty text for a page, the rest of the path where it leads on to one, and nothing where there is none. */
function findPage(routes: Routes, path: UrlSegment[]): string | undefined {
    for (const route of routes as LoadedRoute[]) {
        const group = new UrlSegmentGroup(path, {});
        const match = route.matcher
            ? route.matcher(path, group, route)
            : matchPath(route.path ?? '', path, group, route);
        if (!match) {
            continue;
        }

        const rest = path.slice(match.consumed.length);
        const inner = findPage(route.children ?? route._loadedRoutes ?? [], rest);
        if (inner !== undefined) {
            return inner;
        }
        if (!rest.length && typeof route.redirectTo === 'string' && !route.redirectTo.startsWith('/')) {
            return route.redirectTo;
        }
        // The form for something new is above no other, though its address is. The next route may take its name for an id.
        if (!rest.length && route.data?.['isForm']) {
            return undefined;
        }
        if (!rest.length && (isPage(route) || typeof route.redirectTo === 'function' || isUnloaded(route))) {
            return '';
        }
    }

    return undefined;
}

function isPage(route: Route | null): boolean {
    return !!route && !!(route.component ?? route.loadComponent);
}

function isUnloaded({ loadChildren, _loadedRoutes }: LoadedRoute): boolean {
    return !!loadChildren && !_loadedRoutes;
}
