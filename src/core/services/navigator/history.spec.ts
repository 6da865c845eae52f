/*
 * Runs the history service and the nav controller with the real router on a simulated browser
 * history, and checks which pages the steps back then reach. `follow` navigates through the router
 * and the nav controller, while `press` moves in the history from outside them, and both share the
 * one app that `useApp` sets up. Before each test the app starts afresh with "/start" opened on
 * top of "/", which is why the expected pages run out there. Moves in the history come late, so
 * the helpers pause before an address is compared.
 */
import { Location, LocationStrategy, PlatformLocation } from '@angular/common';
import { MockPlatformLocation } from '@angular/common/testing';
import { inject, Injectable } from '@angular/core';
import { provideRouter, withRouterConfig } from '@angular/router';
import { NavController as NavControllerService } from '@ionic/angular/nav-controller';
import { Router } from '@core/singletons/angular';
import { NavController } from '@core/singletons/ionic';
import { wait } from '@core/utils/timing';
import { useApp } from '../../../testing/unit/app';
import { CoreHistory, CoreHistoryService } from './history';
import { CoreNavController } from './nav-controller';

/** Goes to another entry a moment later, as browsers do, and forgets what lies ahead of a new one. */
@Injectable()
class BrowserHistory extends MockPlatformLocation {
    override pushState(state: unknown, title: string, url: string): void {
        // Both fields are private to the mock, hence the brackets. At index 1 of four entries the
        // length becomes 2, so the new entry lands at index 2 with nothing ahead of it.
        this['urlChanges'].length = this['urlChangeIndex'] + 1;
        super.pushState(state, title, url);
    }

    override historyGo(steps = 0): void {
        // A step past either end does nothing, so no event follows and the address stays.
        if (this['urlChanges'][this['urlChangeIndex'] + steps]) {
            setTimeout(() => super.historyGo(steps), 5);
        }
    }
}

/** That of browsers without the Navigation API. */
@Injectable()
class OlderHistory extends CoreHistoryService {
    protected override navigation = undefined;
}

describe('The history of the browser', () => {
    let canLeave = true;
    // One wildcard route takes every address, so only the history matters. The guard reads
    // `canLeave` whenever it runs, so a test can switch refusals on midway. `useExisting` makes
    // the router's location work on the same instance that `CoreHistory` reaches; a second one
    // would keep its own state.
    const app = useApp([
        provideRouter(
            [{ path: '**', children: [], canActivate: [() => canLeave] }],
            withRouterConfig({ canceledNavigationResolution: 'computed' }),
        ),
        { provide: PlatformLocation, useClass: BrowserHistory },
        { provide: CoreHistoryService, useClass: OlderHistory },
        { provide: LocationStrategy, useExisting: CoreHistoryService },
        { provide: Location, useFactory: () => new Location(inject(LocationStrategy)) },
        { provide: NavControllerService, useClass: CoreNavController },
    ]);

    const getPlace = () => CoreHistory.getState()!.place!;

    /** What the browser's own buttons do. */
    async function press(steps: number): Promise<string> {
        app.injector.get(PlatformLocation).historyGo!(steps);
        // Longer than the 5 ms delay, so that the router can also answer the move, or undo it.
        await wait(50);

        return Router.url;
    }

    /** Follows a way such as "/course /quiz </course": "<" leads back, "=" takes the place of the page before. */
    async function follow(way: string): Promise<void> {
        for (const step of way.split(' ')) {
            // "=/page/2" gives "=" and "/page/2"; a plain "/course" gives an empty kind, which
            // makes `replaceUrl` false.
            const [, kind, url] = /^([<=]?)(.+)/.exec(step)!;

            await (kind === '<' ? NavController.navigateBack(url) : Router.navigateByUrl(url, { replaceUrl: !!kind }));
        }
        await wait(50);
    }

    beforeEach(async () => {
        await app.restart();
        canLeave = true;
        Router.initialNavigation();
        await wait(10);
        await follow('/start');
    });

    // Each row has a name, the way to follow, and the pages that single steps back reach after the
    // one where the way ended. In the first row three activities were opened from "/course", yet
    // one step from there reaches "/start".
    it.each([
        ['activity after activity', '/course /quiz </course /forum </course /page </course', ['/start', '/']],
        ['past several pages', '/list /entry /form </list', ['/start']],
        ['a page that was opened by its address', '/course/quiz </course </start', ['/']],
        ['first parts', '/course =/course/contents /quiz </course =/course/contents', ['/start']],
        ['first parts of a page that nobody came from', '/quiz </course =/course/contents', ['/start']],
        ['records in the address', '/quiz?record=7 /attempt </quiz', ['/start']],
        [
            'a page that is opened once more',
            '/list?a=core-param-1 /chat?a=core-param-2 /chat?a=core-param-3',
            ['/list?a=core-param-1'],
        ],
        ['the nearest of several', '/user?id=1 /a /user?id=2 /b </user?id=2', ['/a', '/user?id=1']],
        ['pages that were replaced', '/course /page/1 =/page/2 </course', ['/start']],
        ['signing in', '/login/site /login/credentials /main/home', ['/start']],
        ['signing in again', '/main/a /main/b /login/reconnect /main =/main/b', ['/main/a', '/start']],
        ['signing out', '/main/a /main/b /main/c /login/sites', ['/start']],
        ['signing out instead of signing in again', '/main/a /login/reconnect?siteId=1 /login/sites', ['/start']],
        ['settings of somebody who signs in', '/login/site /settings </login/site', ['/start']],
    ])('leads one step back: %s', async (_, way, expected) => {
        await follow(way);
        const { url } = Router;

        // The browser's way forward doesn't open again what was left.
        await press(1);
        await expect.poll(() => Router.url).toBe(url);
        // With a page on top, the first step back has to land on `url` itself, and the second
        // shows that it has no double entry.
        await follow('/next');

        for (const page of [url, ...expected]) {
            await press(-1);
            await expect.poll(() => Router.url).toBe(page);
        }
    });

    it('goes on from a page right after going back to it', async () => {
        await follow('/course /form');
        await NavController.navigateBack('/course');
        // There is no pause after going back, so a late move in the history could still cut in
        // here. "/next/part" then replaces "/next", which leaves a single step to "/course".
        await Router.navigateByUrl('/next');
        await Router.navigateByUrl('/next/part', { replaceUrl: true });
        await wait(50);

        for (const page of ['/course', '/start']) {
            await press(-1);
            await expect.poll(() => Router.url).toBe(page);
        }
    });

    it('keeps the entry of a page that refuses to be left', async () => {
        await follow('/course /list /entry </list /form');
        canLeave = false;
        await press(-1);
        await expect.poll(() => Router.url).toBe('/form');
        await expect(press(-3)).resolves.toBe('/form');
        await expect(NavController.navigateBack('/list')).resolves.toBe(false);
        canLeave = true;

        // Both refused presses must have been undone exactly: if the place in the history were off
        // by one, the first step wouldn't reach "/list".
        for (const page of ['/list', '/course', '/start']) {
            await press(-1);
            await expect.poll(() => Router.url).toBe(page);
        }
    });

    it('leaves the app only from its first page, which may have to stay', async () => {
        await press(-1);
        let isCovered = true;
        // While this returns true, a step back from the first page is used up: the address stays
        // "/" and the position is 1 again.
        CoreHistory.closeOverlay = () => isCovered;
        CoreHistory.addStop();
        CoreHistory.addStop();
        await press(-1);
        await expect.poll(() => Router.url).toBe('/');
        expect(getPlace().position).toBe(1);

        isCovered = false;
        // One call is enough after two of `addStop`, since the second added no further entry: the
        // position goes from 1 to 0.
        CoreHistory.removeStop();
        await wait(50);
        expect(getPlace().position).toBe(0);
    });
});
