/*
 * Checks the route matchers, the gathering of routes from features and the guard that decides
 * about leaving a page. Matchers are called directly with segments built by `match`, without a
 * router navigating, and their result is flattened into one object that a table row can state. The
 * guard is likewise created and called by hand, with plain objects in place of pages and router
 * states.
 */
import { Injector } from '@angular/core';
import { type Route, type Routes, UrlSegment, UrlSegmentGroup } from '@angular/router';
import { useApp } from '../../testing/unit/app';
import { CanLeaveGuard } from '../guards/can-leave';
import {
    buildConditionalUrlMatcher,
    buildRegExpUrlMatcher,
    conditionalRoutes,
    MAIN_MENU_ROUTES,
    provideModuleRoutes,
    resolveModuleRoutes,
} from './routes';

useApp();

/** What the matcher takes of a path, and the parameters that it finds. */
function match(matcher: ReturnType<typeof buildRegExpUrlMatcher>, path: string, route: Route = {}): unknown {
    // Empty parts are left out, so an empty path gives no segments at all instead of one empty
    // segment.
    const segments = path.split('/').flatMap(part => (part ? [new UrlSegment(part, {})] : []));
    // The group has no child groups, so for a full match only the number of segments counts.
    const result = matcher(segments, new UrlSegmentGroup(segments, {}), route);

    // A null result passes through unchanged. A match of `index/:id` on `index/5` becomes `{
    // consumed: 'index/5', id: '5' }`.
    return (
        result && {
            consumed: result.consumed.map(segment => segment.path).join('/'),
            ...Object.fromEntries(
                Object.entries(result.posParams ?? {}).map(([name, segment]) => [name, segment.path]),
            ),
        }
    );
}

describe('route matchers', () => {
    // With `index/5/edit` the two parts of the path take the first two of three segments and leave
    // `edit` to child routes; a full match refuses, as 2 is less than 3. An empty path takes
    // nothing and fits any address, unless it must match fully while segments are left.
    it.each([
        { path: 'index/:id', url: 'index/5', result: { consumed: 'index/5', id: '5' } },
        { path: 'index/:id', url: 'index', result: null },
        { path: 'index/:id', url: 'other/5', result: null },
        { path: 'index/:id', url: 'index/5/edit', result: { consumed: 'index/5', id: '5' } },
        { path: 'index/:id', url: 'index/5/edit', pathMatch: 'full' as const, result: null },
        { path: '', url: 'index', result: { consumed: '' } },
        { path: '', url: 'index', pathMatch: 'full' as const, result: null },
        { path: '', url: '', pathMatch: 'full' as const, result: { consumed: '' } },
    ])('match "$path" on "$url" like the router ($pathMatch)', ({ path, url, pathMatch, result }) => {
        expect(
            match(
                buildConditionalUrlMatcher(path, () => true),
                url,
                { pathMatch },
            ),
        ).toEqual(result);
        // The same row has to give null once the condition is false, even where the path fits.
        expect(
            match(
                buildConditionalUrlMatcher(path, () => false),
                url,
                { pathMatch },
            ),
        ).toBeNull();
    });

    // In `course/5x` the expression finds `course/5`, but the segments joined so far read `course`
    // and then `course/5x`, neither of which equals it. In `my/course/5` the match doesn't begin
    // at the start.
    it.each([
        { url: 'course/5/edit', result: { consumed: 'course/5' } },
        { url: 'course/5x', result: null },
        { url: 'my/course/5', result: null },
        { url: '', result: null },
    ])('match whole segments of "$url" by an expression', ({ url, result }) => {
        expect(match(buildRegExpUrlMatcher(/course\/\d/), url)).toEqual(result);
    });

    it('follow a condition that changes', () => {
        let isTablet = true;
        const [route] = conditionalRoutes([{ path: '', title: 'List' }], () => isTablet);
        // The route keeps its other members but loses `path`, whose place the matcher takes.
        expect([route.title, 'path' in route]).toEqual(['List', false]);
        expect(match(route.matcher as never, 'a')).toEqual({ consumed: '' });
        // The condition is asked at every match and not when the routes are built, so the same
        // route stops matching.
        isTablet = false;
        expect(match(route.matcher as never, 'a')).toBeNull();
        // An empty path is allowed, as above; only a route with neither member is refused, and
        // that happens while the routes are being built.
        expect(() => conditionalRoutes([{}], () => true)).toThrow('Route defined without matcher nor path');
    });
});

it('gathers the routes that features add', () => {
    const [a, b, c]: Routes = [{ path: 'a' }, { path: 'b' }, { path: 'c' }];
    // A plain list counts as siblings, and a configuration without members adds nothing. The order
    // of the providers is kept, hence `a` before `c`.
    const providers = [
        provideModuleRoutes(MAIN_MENU_ROUTES, [a]),
        provideModuleRoutes(MAIN_MENU_ROUTES, { children: [b], siblings: [c] }),
        provideModuleRoutes(MAIN_MENU_ROUTES, {}),
    ];

    expect(resolveModuleRoutes(Injector.create({ providers }), MAIN_MENU_ROUTES)).toEqual({
        children: [b],
        siblings: [a, c],
    });
    // Nothing is provided here, so the defaults apply and both lists are empty instead of an error
    // being thrown.
    expect(resolveModuleRoutes(Injector.NULL, MAIN_MENU_ROUTES)).toEqual({ children: [], siblings: [] });
});

// Rows without a `url` go to `/main/home`, which is in the same tab as the page being left, and
// there a draft doesn't change the refusal. With the same page object, the last three rows differ
// only in where the user goes, and expect the draft to let them leave. A rejected `canLeave`
// counts as a refusal.
it.each([
    { name: 'without a say', page: {}, leaves: true },
    { name: 'that agrees', page: { canLeave: async () => true }, leaves: true },
    { name: 'that refuses', page: { canLeave: async () => false }, leaves: false },
    { name: 'whose user cancels', page: { canLeave: () => Promise.reject(new Error()) }, leaves: false },
    { name: 'that is gone', page: null, leaves: true },
    { name: 'with a draft', page: { canLeave: async () => false, keepsDraft: true }, leaves: false },
    {
        name: 'with a draft, to sign in again',
        page: { canLeave: async () => false, keepsDraft: true },
        url: '/login/reconnect?siteId=a',
        leaves: true,
    },
    {
        name: 'with a draft, to complete a profile',
        page: { canLeave: async () => false, keepsDraft: true },
        url: '/user/completeprofile?siteId=a',
        leaves: true,
    },
    {
        name: 'with a draft, for another tab of the menu',
        page: { canLeave: async () => false, keepsDraft: true },
        url: '/main/messages?section=1',
        leaves: true,
    },
])('lets the user leave a page $name: $leaves', async ({ page, url = '/main/home', leaves }) => {
    // The address being left lies in the home tab, which is what makes `/main/messages` another
    // tab.
    const state = { url: '/main/home/edit' };

    expect(await new CanLeaveGuard().canDeactivate(page, undefined, state, { url })).toBe(leaves);
});
