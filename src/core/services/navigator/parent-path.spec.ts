/*
 * Runs `getParentPath()` against a small table of routes and compares the address it gives for the
 * page above the open one. Each case first navigates with Angular's router, which loads the lazy
 * groups on the way, and then hands over the root snapshot and the router's configuration. The
 * groups nest: those of a course go into the shared pages, and these into both tabs, so that one
 * definition is tried under each. A flag switches the course between its two layouts.
 */
import { Component } from '@angular/core';
import { provideRouter, type Routes } from '@angular/router';
import { Router } from '@core/singletons/angular';
import { conditionalRoutes } from '@core/utils/routes';
import { useApp } from '../../../testing/unit/app';
import { getParentPath } from './parent-path';

@Component({ selector: 'test-page', template: '' })
class PageComponent {}

const SITE_HOME_ID = 1;
/**
 * A route counts as a page once it has a component, whichever that is, so one serves for all.
 */
const loadComponent = async (): Promise<typeof PageComponent> => PageComponent;

let isTablet = false;

/**
 * A person is either inside the course's page or a page beside it. The conditions are functions
 * because this array is built once, while the flag changes later.
 */
const course: Routes = [
    {
        path: '',
        loadComponent,
        children: [
            { path: 'contents', loadComponent },
            {
                path: 'people',
                loadComponent,
                children: conditionalRoutes([{ path: ':id', loadComponent }], () => isTablet),
            },
        ],
    },
    ...conditionalRoutes([{ path: 'people/:id', loadComponent }], () => !isTablet),
];
/**
 * Order matters: "edit" must come before ":entry", which would take it for an id. From
 * "data/5/12/edit/2", the form is passed over thanks to `isForm`, and the search ends at
 * "data/5/12".
 */
const inTabs: Routes = [
    { path: 'course/:courseId', loadChildren: () => course },
    { path: 'quiz/:courseId/:cmId', loadComponent },
    { path: 'quiz/:courseId/:cmId/attempts/:attempt', loadComponent },
    { path: 'data/:courseId/:cmId', loadComponent },
    { path: 'data/:courseId/:cmId/edit', loadComponent, data: { isForm: true } },
    { path: 'data/:courseId/:cmId/edit/:entry', loadComponent },
    { path: 'data/:courseId/:cmId/:entry', loadComponent },
    {
        path: 'user',
        loadChildren: () => [
            { path: '', redirectTo: 'profile', pathMatch: 'full' },
            { path: 'profile', loadComponent },
            { path: 'about', loadComponent },
        ],
    },
];
/**
 * The catch-all at the end matches any path, but its redirect starts with a slash, so it never
 * counts as a parent. The function at the top does, which makes "/" the parent of "/settings".
 */
const routes: Routes = [
    { path: '', pathMatch: 'full', redirectTo: () => '/main' },
    { path: 'login/accounts', loadComponent },
    {
        path: 'settings',
        loadChildren: () => [
            { path: '', loadComponent },
            { path: 'device/developer', loadComponent },
            { path: 'device', loadComponent },
        ],
    },
    {
        path: 'main',
        loadChildren: () => [
            {
                path: '',
                component: PageComponent,
                children: [
                    { path: 'home', loadChildren: () => [{ path: '', loadComponent }, ...inTabs] },
                    {
                        path: 'calendar',
                        loadChildren: () => [
                            { path: '', redirectTo: 'index', pathMatch: 'full' },
                            { path: 'index', loadComponent },
                            { path: 'event/:id', loadComponent },
                            ...inTabs,
                        ],
                    },
                ],
            },
        ],
    },
    { matcher: consumed => ({ consumed }), redirectTo: '/' },
];

describe('The way up from a page', () => {
    useApp([provideRouter(routes)]);

    const getParent = async (path: string): Promise<string | undefined> => {
        // Must finish first: the search looks into lazy groups through what the router has loaded.
        await Router.navigateByUrl(path);

        return getParentPath(Router.routerState.snapshot.root, Router.config, SITE_HOME_ID);
    };

    // Course 1 is the site home, so its quiz leads to the tab itself.
    it.each([
        // Activities and people lead to their course, though its address isn't part of theirs.
        ['/main/home/quiz/5/12/attempts/2', '/main/home/quiz/5/12'],
        ['/main/home/data/5/12/edit/2', '/main/home/data/5/12'],
        ['/main/home/data/5/12/edit', '/main/home/data/5/12'],
        ['/main/home/quiz/5/12', '/main/home/course/5'],
        ['/main/home/quiz/1/12', '/main/home'],
        ['/main/home/course/5', '/main/home'],
        ['/main/home/course/5/contents', '/main/home'],
        ['/main/calendar/course/5/people/3', '/main/calendar/course/5/people'],
        ['/main/home/user/profile?userId=3&courseId=5', '/main/home/course/5'],
        ['/main/home/user/profile?userId=3', '/main/home'],
        // The profile is whose details were open.
        ['/main/home/user/about?userId=3&courseId=5', '/main/home/user/profile?userId=3&courseId=5'],
        ['/main/calendar/event/7', '/main/calendar/index'],
        ['/settings/device/developer', '/settings/device'],
        ['/settings/device', '/settings'],
        ['/settings', '/'],
    ])('leads from %s to %s', async (path, parent) => {
        expect(await getParent(path)).toBe(parent);
    });

    // Here the course is the outermost page, so the search starts from "/main/home/course/5" and
    // drops "people/3".
    it('leads from a person beside the list of a tablet past the course that holds the list', async () => {
        isTablet = true;
        expect(await getParent('/main/home/course/5/people/3')).toBe('/main/home');
        isTablet = false;
    });

    it.each(['/main/home', '/main/calendar/index', '/login/accounts'])('ends at %s', async path => {
        expect(await getParent(path)).toBeUndefined();
    });
});
