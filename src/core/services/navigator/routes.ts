import type { Type } from '@angular/core';
import type { ActivatedRoute, ActivatedRouteSnapshot, Data } from '@angular/router';
import { basicLeftCompare } from '@core/utils/compare';

export interface RouteFilter {
    /** Where the search begins: at the root unless given. */
    route?: ActivatedRoute | null;
    pageComponent?: Type<unknown>;
    /** Members that the route's data must have. */
    routeData?: Data;
}

/** The active routes from the outermost to the innermost. */
export function getActiveRoutes(root: ActivatedRoute): ActivatedRoute[] {
    const routes = [];

    for (let route: ActivatedRoute | null = root; route; route = route.firstChild) {
        routes.push(route);
    }

    return routes;
}

export function findRoute(root: ActivatedRoute, { pageComponent, routeData }: RouteFilter): ActivatedRoute | null {
    const routes = getActiveRoutes(root);

    if (!pageComponent && !routeData) {
        return routes[routes.length - 1];
    }

    return (
        routes.find(
            route =>
                (pageComponent && route.component === pageComponent) ||
                (routeData && basicLeftCompare(routeData, route.snapshot.data, 3)),
        ) ?? null
    );
}

/** The path that leads to a route, without a slash at its end. */
export function getFullPath(snapshot: ActivatedRouteSnapshot | null): string {
    if (!snapshot) {
        return '';
    }

    const parentPath = getFullPath(snapshot.parent);
    const path = snapshot.url.map(segment => segment.path).join('/');

    return path ? `${parentPath}/${path}` : parentPath;
}

/** The value that the route nearest to the given one has. On one route the query wins over the path. */
export function findParam(name: string, start: ActivatedRoute | null | undefined): unknown {
    let route = start;
    while (route && !route.snapshot) {
        route = route.parent;
    }

    // Pages get a copy of their route, whose parents only the snapshot knows.
    return findSnapshotParam(name, route?.snapshot);
}

/** Like `findParam`, for guards. */
export function findSnapshotParam(name: string, start: ActivatedRouteSnapshot | undefined): unknown {
    for (let snapshot = start; snapshot; snapshot = snapshot.parent ?? undefined) {
        const value = snapshot.queryParams[name] ?? snapshot.params[name];

        if (value !== undefined && value !== null) {
            return value;
        }
    }

    return undefined;
}
