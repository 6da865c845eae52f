/*
 * Checks how delegates register handlers, enable them for the current site and drop them when the
 * session ends. The tests play a session through `login` and `logout`, which change the shared
 * `site` and then trigger the event; the mocked `getCurrentSite` answers with that variable.
 * Handlers are enabled asynchronously, so a test waits for `handlersInitPromise` after a login, or
 * polls with `vi.waitFor` where a change comes later.
 */
import type { CoreSite } from '@core/classes/site/site';
import type { SiteInfo } from '@core/classes/site/types';
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { useApp } from '../../testing/unit/app';
import { CoreDelegate, type DelegateHandler } from './delegate';
import { CoreSortedDelegate, type SortedDelegateHandler } from './delegate-sorted';

interface TypeHandler extends DelegateHandler {
    type: string;
    getIcon?(size?: number): string;
}

class TypeDelegate extends CoreDelegate<TypeHandler> {
    /**
     * Handlers go by their `type` here, which is why the tests look for 'wiki' and not for 'Wiki'.
     */
    protected override readonly handlerNameProperty = 'type';
    protected override readonly featurePrefix = 'TypeDelegate_';
    protected override readonly defaultHandler: TypeHandler = {
        name: 'Default',
        type: 'default',
        isEnabled: () => true,
        // The text shows both who answered and which size arrived; a call without arguments gives
        // 'default 0'.
        getIcon: (size = 0) => `default ${size}`,
    };

    get enabled(): string[] {
        return Object.keys(this.enabledHandlers);
    }
}

/**
 * Has just the two methods that these tests need, hence the cast. `disabled` takes full feature
 * names, prefix included, such as 'TypeDelegate_Wiki'.
 */
const makeSite = (id: string, disabled: string[] = []): CoreSite =>
    ({ getId: () => id, isFeatureDisabled: (name: string) => disabled.includes(name) }) as unknown as CoreSite;

/**
 * Name and type differ in case, so an expectation tells which of them the delegate used.
 */
const makeHandler = (name: string, isEnabled: TypeHandler['isEnabled'] = () => true): TypeHandler => ({
    name,
    type: name.toLowerCase(),
    isEnabled,
});

describe('delegates', () => {
    let site: CoreSite | undefined;
    useApp();

    // The site has to be in place before the event, because listeners may ask for the current site
    // as soon as it fires.
    const login = (newSite: CoreSite): void => {
        site = newSite;
        CoreEvents.trigger(CoreEvents.LOGIN, {}, site.getId());
    };
    const logout = (): void => {
        // Taken before the site is cleared: the event must carry the id of the session that ends.
        const id = site?.getId();
        site = undefined;
        CoreEvents.trigger(CoreEvents.LOGOUT, {}, id);
    };

    beforeEach(() => {
        site = undefined;
        vi.spyOn(console, 'error').mockReturnValue();
        // Reads the variable at each call, so later logins and logouts show without a new mock.
        vi.spyOn(CoreSites.instance, 'getCurrentSite').mockImplementation(() => site);
    });
    afterEach(() => vi.restoreAllMocks());

    it('forget with the session what a plug-in of the site has brought', async () => {
        const delegate = new TypeDelegate('Types');
        delegate.registerHandler(makeHandler('Wiki'));
        login(makeSite('A'));
        await delegate.handlersInitPromise;

        // The type 'wiki' is taken by a handler of the app, so the site's one is refused, while
        // 'maze' is free.
        expect(delegate.registerSiteHandler(makeHandler('Wiki'))).toBe(false);
        expect(delegate.registerSiteHandler(makeHandler('Maze'))).toBe(true);
        await vi.waitFor(() => expect(delegate.enabled).toEqual(['wiki', 'maze']));

        logout();
        login(makeSite('B'));
        await vi.waitFor(() => expect(delegate.enabled).toEqual(['wiki']));
        expect(delegate.hasHandler('maze')).toBe(false);
        // The name is free again after the change of site. The result tells that the handler was
        // registered, not that it is enabled.
        expect(delegate.registerSiteHandler(makeHandler('Maze', () => false))).toBe(true);
    });

    it('enable the handlers that the current site has', async () => {
        const delegate = new TypeDelegate('Types');
        // Just 'wikiplus' can remain: the site turns off Wiki and Old, Old also says no by itself,
        // and the rejection of Broken counts as a no.
        for (const handler of [
            makeHandler('Wiki'),
            makeHandler('WikiPlus'),
            makeHandler('Old', () => false),
            makeHandler('Broken', () => Promise.reject(new Error('No'))),
        ]) {
            expect(delegate.registerHandler(handler)).toBe(true);
        }
        expect(delegate.registerHandler(makeHandler('Wiki'))).toBe(false);

        login(makeSite('A', ['TypeDelegate_Wiki', 'TypeDelegate_Old']));
        await delegate.handlersInitPromise;
        expect(delegate.enabled).toEqual(['wikiplus']);
        // With `true` as second argument the question is about enabled handlers; without it, being
        // registered is enough.
        expect([delegate.hasHandler('wiki'), delegate.hasHandler('wiki', true)]).toEqual([true, false]);
        // Plain objects inherit a `constructor`. The empty name shows that inherited members don't
        // pass for handlers.
        expect([delegate.getHandlerName('wiki'), delegate.getHandlerName('constructor')]).toEqual(['Wiki', '']);

        logout();
        expect(delegate.enabled).toEqual([]);
    });

    it('try a handler at once that comes while a site is open', async () => {
        const delegate = new TypeDelegate('Types');
        login(makeSite('A'));
        await delegate.handlersInitPromise;
        delegate.registerHandler(makeHandler('Plugin'));

        await vi.waitFor(() => expect(delegate.enabled).toEqual(['plugin']));
    });

    it('forget what they find out about a site that was left', async () => {
        const delegate = new TypeDelegate('Types');
        // Collects the `resolve` functions so that the test decides when each question is
        // answered: the first belongs to site A, the second to B.
        const answers: ((isEnabled: boolean) => void)[] = [];
        delegate.registerHandler(makeHandler('Slow', () => new Promise(resolve => answers.push(resolve))));

        login(makeSite('A'));
        // Makes sure that A's question has been asked before the session ends; otherwise there
        // would be no late answer to test.
        await vi.waitFor(() => expect(answers).toHaveLength(1));
        logout();
        login(makeSite('B'));
        await vi.waitFor(() => expect(answers).toHaveLength(2));
        answers[1](false);
        await delegate.handlersInitPromise;
        // A's yes arrives after B's no, and must not enable the handler for B.
        answers[0](true);
        // Polling can't prove that nothing happens, as it would succeed at once. This gives the
        // late answer time to do harm first.
        await new Promise(resolve => setTimeout(resolve, 10));

        expect(delegate.enabled).toEqual([]);
    });

    it('are waited for anew when somebody else signs in', async () => {
        const delegate = new TypeDelegate('Types');
        delegate.registerHandler(
            makeHandler('Wiki', () => new Promise(resolve => setTimeout(() => resolve(true), 20))),
        );

        for (const id of ['A', 'B']) {
            login(makeSite(id));
            await delegate.handlersInitPromise;
            expect(delegate.enabled).toEqual(['wiki']);
            logout();
        }
    });

    it('go on without a handler that takes long, which comes later', async () => {
        const delegate = new TypeDelegate('Types');
        let answer!: (isEnabled: boolean) => void;
        delegate.registerHandler(makeHandler('Slow', () => new Promise(resolve => (answer = resolve))));
        delegate.registerHandler(makeHandler('Wiki'));
        vi.spyOn(console, 'warn').mockReturnValue();
        // Replaced before the login, so that the timers it starts are under the test's control.
        vi.useFakeTimers();

        try {
            login(makeSite('A'));
            await vi.waitFor(() => {
                // Each attempt moves the clock on by two seconds, until the delegate stops waiting
                // for the slow handler.
                vi.advanceTimersByTime(2000);
                expect(delegate.enabled).toEqual(['wiki']);
            });
        } finally {
            // Stands in `finally` so that a failure doesn't leave later tests with a stopped
            // clock.
            vi.useRealTimers();
        }

        answer(true);
        // Slow answers last but comes first: the order is that of registration.
        await vi.waitFor(() => expect(delegate.enabled).toEqual(['slow', 'wiki']));
    });

    it('follow the information of the current site only', async () => {
        const delegate = new TypeDelegate('Types');
        const isEnabled = vi.fn(() => true);
        delegate.registerHandler(makeHandler('Wiki', isEnabled));
        login(makeSite('A'));
        await delegate.handlersInitPromise;
        // Counted from here, because what matters is the one call that the update adds, not how
        // many the login made.
        const calls = isEnabled.mock.calls.length;

        CoreEvents.trigger(CoreEvents.SITE_UPDATED, {} as SiteInfo, 'B');
        CoreEvents.trigger(CoreEvents.SITE_UPDATED, {} as SiteInfo, 'A');
        await vi.waitFor(() => expect(isEnabled).toHaveBeenCalledTimes(calls + 1));
    });

    it('call the enabled handler, or else the default one', async () => {
        const delegate = new TypeDelegate('Types');
        // `mockReturnThis` gives back the object that the method was called on, so the test can
        // tell that `this` is the handler.
        const wiki = { ...makeHandler('Wiki'), icon: 'book', getIcon: vi.fn().mockReturnThis() };
        delegate.registerHandler(wiki);
        delegate.registerHandler(makeHandler('Plain'));
        // Nobody has signed in yet, so no handler is enabled and the default one answers.
        expect(delegate.executeFunctionOnEnabled('wiki', 'getIcon')).toBe('default 0');

        login(makeSite('A'));
        await delegate.handlersInitPromise;
        expect(delegate.executeFunctionOnEnabled('wiki', 'getIcon', [5])).toBe(wiki);
        expect(wiki.getIcon).toHaveBeenCalledWith(5);
        // Plain is enabled but has no `getIcon`, so the default handler steps in with the same
        // arguments.
        expect(delegate.executeFunctionOnEnabled('plain', 'getIcon', [5])).toBe('default 5');
        // `name` exists on both handlers but is a text, not a function, so there is nothing to
        // call.
        expect(delegate.executeFunctionOnEnabled('plain', 'name')).toBeUndefined();
    });

    it('list the entries of their handlers by priority', async () => {
        const delegate = new CoreSortedDelegate<{ title: string }>('Tabs');
        const lists: string[][] = [];
        delegate.getHandlersObservable().subscribe(list => lists.push(list.map(({ title }) => title)));
        // Asked before any login, so this promise stays open until the first list is made.
        const early = delegate.getHandlersWhenLoaded();
        const data = { title: 'Messages' };

        // Registered in another order than expected in the list: 500 comes before 300, and the
        // missing priority counts as 0 and goes last.
        for (const [title, priority] of Object.entries({ Home: 300, Messages: 500, More: undefined })) {
            const handler: SortedDelegateHandler<{ title: string }> = {
                name: title,
                priority,
                isEnabled: () => true,
                getDisplayData: () => (title === data.title ? data : { title }),
            };
            delegate.registerHandler(handler);
        }
        expect(delegate.areHandlersLoaded()).toBe(false);

        login(makeSite('A'));
        // The same object, not an equal one: the delegate adds name and priority to the handler's
        // own record.
        expect((await early)[0]).toBe(data);
        expect(data).toEqual({ title: 'Messages', name: 'Messages', priority: 500 });
        // The empty list comes on subscribing, and the login adds a single list with all three
        // entries, already sorted.
        expect(lists).toEqual([[], ['Messages', 'Home', 'More']]);

        logout();
        expect([delegate.areHandlersLoaded(), delegate.getHandlers()]).toEqual([false, []]);
    });
});
