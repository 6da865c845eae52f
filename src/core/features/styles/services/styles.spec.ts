/*
 * Checks, with real style elements in the document, which colour a link has as accounts come, go
 * and change. One handler turns the entries of `themes` into style sheets, and a promise as an
 * entry holds the answer back until the test releases it. The other handler fails each time, so
 * the tests also show that a broken sheet doesn't stop the rest. Service, accounts and `themes`
 * are shared, and what one test sets there carries over to the next.
 */
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { CorePromisedValue } from '@core/utils/promised-value';
import { useAccounts } from '../../../../testing/unit/account';
import { CoreStyles, type StyleHandler } from './styles';

const accounts = useAccounts();

/** The colour of links that a site's theme asks for; a late one is answered by the test. */
const themes = new Map<string, string | Promise<string>>();
const getTheme = vi.fn(async (siteId: string) => themes.get(siteId) ?? '');

const handler: StyleHandler = {
    name: 'colours',
    isEnabled: async (siteId, config) => !!config || themes.has(siteId),
    // The service trims the blanks around the rule. For a site that somebody is signing in to,
    // `sitename` carries the colour: `offer('blue')` gives `a { color: blue }`.
    getStyle: async (siteId, config) => `  a { color: ${config ? config.sitename : await getTheme(siteId)} }  `,
};
const brokenHandler: StyleHandler = {
    name: 'broken',
    isEnabled: async () => true,
    getStyle: async () => Promise.reject(new Error('No sheet')),
};

/**
 * The link must be in the document to be styled, and its colour is read before the removal because
 * a computed style is live. It comes as `rgb(...)`, so tests compare it with the constants below
 * and not with names.
 */
const getLinkColor = (): string => {
    const link = document.body.appendChild(document.createElement('a'));
    const { color } = getComputedStyle(link);
    link.remove();

    return color;
};
/**
 * The service marks elements that are switched off with a `media` attribute. Those without one
 * apply, even while they are still empty.
 */
const getEnabledIds = (): string[] => [...document.querySelectorAll('style[id]:not([media])')].map(({ id }) => id);
const changeSite = (siteId: string): void => CoreEvents.trigger(CoreEvents.SITE_UPDATED, undefined, siteId);
const offer = (color: string): void =>
    CoreEvents.trigger(CoreEvents.LOGIN_SITE_CHECKED, { config: { sitename: color } });

const RED = 'rgb(255, 0, 0)';
const GREEN = 'rgb(0, 128, 0)';
const BLUE = 'rgb(0, 0, 255)';

let ana: string;
let bo: string;
let plainColor: string;

beforeAll(async () => {
    // The broken handler is reported each time.
    vi.spyOn(console, 'error').mockReturnValue();
    plainColor = getLinkColor();
    ana = (await accounts.signIn('ana')).getId();
    await CoreSites.logout();
    bo = (await accounts.signIn('bo')).getId();
    await CoreSites.logout();
    // Must come before `initialize`, which loads both sites: the service's `LOGIN` listener
    // doesn't ask the handlers again for a site it has loaded.
    themes.set(ana, 'red').set(bo, 'green');

    CoreStyles.registerStyleHandler(brokenHandler);
    CoreStyles.registerStyleHandler(handler);
    await CoreStyles.initialize();
});

afterEach(() => CoreSites.logout());

it('shows the look of the account that is signed in, and no other', async () => {
    expect(getLinkColor()).toBe(plainColor);

    await CoreSites.loadSite(ana);
    await vi.waitFor(() => expect(getLinkColor()).toBe(RED));

    await CoreSites.logout();
    expect(getLinkColor()).toBe(plainColor);

    await CoreSites.loadSite(bo);
    await vi.waitFor(() => expect(getLinkColor()).toBe(GREEN));
    expect(getEnabledIds().every(id => id.endsWith(bo))).toBe(true);
});

it('has the look that the device knows until the site sends its present one', async () => {
    const late = new CorePromisedValue<string>();
    const siteId = 'known';
    handler.getStoredStyle = async id => (id === siteId ? 'a { color: red }' : undefined);
    themes.set(
        siteId,
        late.then(color => color),
    );
    // No account has this id, so the events are sent by hand: the first creates the elements and
    // starts loading, the second switches them on.
    CoreEvents.trigger(CoreEvents.SITE_ADDED, {}, siteId);
    CoreEvents.trigger(CoreEvents.LOGIN, {}, siteId);
    await vi.waitFor(() => expect(getLinkColor()).toBe(RED));

    late.resolve('green');
    await vi.waitFor(() => expect(getLinkColor()).toBe(GREEN));
    CoreEvents.trigger(CoreEvents.SITE_DELETED, undefined, siteId);
});

it('takes over a new look when the site has changed', async () => {
    await CoreSites.loadSite(ana);
    themes.set(ana, 'blue');
    changeSite(ana);
    await vi.waitFor(() => expect(getLinkColor()).toBe(BLUE));

    themes.set(bo, 'red');
    getTheme.mockClear();
    changeSite(bo);
    expect(getTheme).not.toHaveBeenCalled();
});

it('keeps the look of the sign-in page until that of the new account has come', async () => {
    const late = new CorePromisedValue<string>();
    // The event makes the service forget the account, so the next sign-in loads it like a new one.
    CoreEvents.trigger(CoreEvents.SITE_DELETED, undefined, ana);
    themes.set(
        ana,
        late.then(color => color),
    );
    offer('blue');
    await vi.waitFor(() => expect(getLinkColor()).toBe(BLUE));

    getTheme.mockClear();
    await CoreSites.loadSite(ana);
    await vi.waitFor(() => expect(getTheme).toHaveBeenCalledWith(ana));
    expect(getLinkColor()).toBe(BLUE);

    late.resolve('green');
    await vi.waitFor(() => expect(getLinkColor()).toBe(GREEN));
    // The temporary elements go a moment after the green text is written, once the first load has
    // settled, hence a second wait.
    await vi.waitFor(() => expect(getEnabledIds().every(id => id.endsWith(ana))).toBe(true));
});

it('stays plain when the user leaves while the look is still on its way', async () => {
    await CoreSites.loadSite(ana);
    await vi.waitFor(() => expect(getEnabledIds()).not.toEqual([]));

    const late = new CorePromisedValue<string>();
    themes.set(
        ana,
        late.then(color => color),
    );
    changeSite(ana);
    await CoreSites.logout();
    late.resolve('green');
    await vi.waitFor(() => expect(document.getElementById(`colours-${ana}`)?.textContent).toContain('green'));

    expect(getLinkColor()).toBe(plainColor);
});

it('stays dressed when the user signs in while the look is still on its way', async () => {
    const late = new CorePromisedValue<string>();
    const siteId = 'slow';
    themes.set(
        siteId,
        late.then(color => color),
    );
    CoreEvents.trigger(CoreEvents.SITE_ADDED, {}, siteId);
    CoreEvents.trigger(CoreEvents.LOGIN, {}, siteId);
    // Loading began with the elements off, and `LOGIN` has switched them on since. The text has to
    // follow the present state, not the one at the start.
    late.resolve('green');

    await vi.waitFor(() => expect(getLinkColor()).toBe(GREEN));
    CoreEvents.trigger(CoreEvents.SITE_DELETED, undefined, siteId);
    expect(getLinkColor()).toBe(plainColor);
    expect(document.getElementById(`colours-${siteId}`)).toBeNull();
});

it('shows the look of the site that somebody signs in to', async () => {
    offer('red');
    // Replaces the record of the first offer before its text comes, so red is refused and never
    // written.
    offer('blue');
    await vi.waitFor(() => expect(getLinkColor()).toBe(BLUE));

    CoreEvents.trigger(CoreEvents.LOGIN_SITE_UNCHECKED, { loginSuccessful: true });
    expect(getLinkColor()).toBe(BLUE);

    await CoreSites.loadSite(bo);
    await vi.waitFor(() => expect(getEnabledIds().every(id => id.endsWith(bo))).toBe(true));

    await CoreSites.logout();
    offer('red');
    await vi.waitFor(() => expect(getLinkColor()).toBe(RED));
    offer('blue');
    // Removes the temporary elements at once. The blue that is still on its way then finds no
    // record to write to.
    CoreEvents.trigger(CoreEvents.LOGIN_SITE_UNCHECKED, { loginSuccessful: false });
    expect(getLinkColor()).toBe(plainColor);
});
