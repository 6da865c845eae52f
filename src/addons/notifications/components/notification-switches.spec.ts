/*
 * Renders the switches in a small host page and checks what they send to the site and how switches
 * and cached preferences end up. `beforeEach` puts fakes in place: reads answer from `onSite`,
 * writes go to `update`, and the host's `store` edits `cached`. Tests press a toggle by its label
 * and then wait, because a change reads the site's value before it writes. `show` sets `page`,
 * which `afterEach` destroys.
 */
import { Component, type ComponentRef, NgZone } from '@angular/core';
import { CoreUser } from '@core/features/user/services/user';
import { CoreDomUtils } from '@core/services/utils/dom';
import { useApp } from '../../../testing/unit/app';
import { render } from '../../../testing/unit/render';
import type { NotificationKind, NotificationsComponent } from '../services/types';
import { AddonNotificationsSwitchesComponent } from './notification-switches';

/**
 * The component appends an underscore and a field or state name, which gives for example
 * `message_provider_mod_forum_posts_enabled`.
 */
const KEY = 'message_provider_mod_forum_posts';

/** Two ways of delivery, of which the first is on, as newer sites and older ones keep it. */
const getKind = (isOlder: boolean): NotificationKind => ({
    displayname: 'Posts',
    preferencekey: KEY,
    processors: ['popup', 'email'].map((name, index) => ({
        name,
        displayname: name,
        ...(isOlder
            ? {
                  loggedin: { name: 'online', displayname: 'Online', checked: !index },
                  loggedoff: { name: 'away', displayname: 'Offline', checked: false },
              }
            : { enabled: !index }),
    })),
});

/** What the site has by now of a preference that was changed elsewhere. */
let onSite: Record<string, string>;

/** What the device has of the preferences. */
let cached: NotificationsComponent[];

@Component({
    imports: [AddonNotificationsSwitchesComponent],
    template: '<addon-notifications-switches [kinds]="kinds" [isSimple]="isSimple" [none]="none" [store]="store" />',
})
class PageComponent {
    kinds: NotificationKind[] = [];
    isSimple = false;
    none = 'none';
    /**
     * Runs the edit at once on `cached`, so a changed `cached` proves that the component called
     * `store`.
     */
    store = async (edit: (components: NotificationsComponent[]) => void): Promise<void> => edit(cached);
}

describe('Switches for notifications', () => {
    const app = useApp();
    let page: ComponentRef<PageComponent>;
    const update = vi.fn();

    // The toggles are collected once, right after rendering, so `press` and `isOn` keep working on
    // the same elements throughout a test.
    const show = (members: Partial<PageComponent>) => {
        const { location } = (page = app.injector.get(NgZone).run(() => render(app, PageComponent, members)));
        const toggles = [...(location.nativeElement as HTMLElement).querySelectorAll('ion-toggle')];

        return {
            press(text: string) {
                const toggle = toggles.find(({ textContent }) => textContent?.trim() === text)!;

                // Dispatching the event doesn't move the toggle, so its position is flipped by
                // hand first, as a user's tap would do.
                toggle.checked = !toggle.checked;
                toggle.dispatchEvent(new CustomEvent('ionChange'));
            },
            isOn: () => toggles.map(({ checked }) => checked),
        };
    };

    beforeEach(() => {
        onSite = {};
        cached = [];
        // `update` is shared by all tests, so the calls and the behaviour left by the one before
        // are dropped here.
        update.mockReset().mockResolvedValue(undefined);
        // A name missing from `onSite` gives null, on which the component falls back to the states
        // of its own switches.
        vi.spyOn(CoreUser.instance, 'getUserPreferenceOnline').mockImplementation(async name => onSite[name] ?? null);
        vi.spyOn(CoreUser.instance, 'updateUserPreference').mockImplementation(update);
        vi.spyOn(CoreDomUtils.instance, 'showErrorModal').mockResolvedValue(null);
    });
    afterEach(() => {
        page.destroy();
        vi.restoreAllMocks();
    });

    // With nothing on the site, popup counts as on from `getKind`. Pressing email therefore sends
    // `popup,email`, and pressing popup leaves no name, so `none` is sent. In the simple case one
    // switch writes both states, and popup goes into `_away` too, because being on in one state
    // counts as on.
    it.each([
        { inputs: { kinds: [getKind(false)] }, press: 'email', sent: [[`${KEY}_enabled`, 'popup,email']] },
        { inputs: { kinds: [getKind(false)] }, press: 'popup', sent: [[`${KEY}_enabled`, 'none']] },
        { inputs: { kinds: [getKind(true)], none: '' }, press: 'popup, Online', sent: [[`${KEY}_online`, '']] },
        {
            inputs: { kinds: [getKind(true)], isSimple: true },
            press: 'email',
            sent: [
                [`${KEY}_online`, 'popup,email'],
                [`${KEY}_away`, 'popup,email'],
            ],
        },
    ])('send $sent', async ({ inputs, press, sent }) => {
        show(inputs).press(press);
        await vi.waitFor(() => expect(update.mock.calls).toEqual(sent));
    });

    it('leave what was changed elsewhere since, and by the switch before', async () => {
        onSite[`${KEY}_enabled`] = 'none';
        // The slow write makes the order matter. If the second change read the site before the
        // first was written, it would still find `none` and lose email.
        update.mockImplementation(async (name: string, value: string) => {
            await new Promise(resolve => setTimeout(resolve, 20));
            onSite[name] = value;
        });
        const kind = getKind(false);
        kind.processors.push({ name: 'sms', displayname: 'sms', enabled: false });
        const switches = show({ kinds: [kind] });

        // The first change finds `none`, which drops popup, and writes `email`. The second finds
        // `email`, keeps it and adds sms, hence `email,sms`.
        switches.press('email');
        switches.press('sms');

        await vi.waitFor(() => expect(update).toHaveBeenCalledTimes(2));
        // The second call is counted when it starts, but its value lands 20 ms later, so this
        // needs its own wait.
        await vi.waitFor(() => expect(onSite).toEqual({ [`${KEY}_enabled`]: 'email,sms' }));
    });

    it('go back at once when the site refuses the change', async () => {
        update.mockRejectedValue(new Error('No'));
        const switches = show({ kinds: [getKind(false)] });

        switches.press('popup');
        await vi.waitFor(() => expect(update).toHaveBeenCalled());

        // The switch goes back only after the rejection has reached the component, a little later
        // than the call itself.
        await vi.waitFor(() => expect(switches.isOn()).toEqual([true, false]));
    });

    it.each([
        { isOlder: false, press: 'email', changed: { enabled: true } },
        {
            isOlder: true,
            press: 'email, Offline',
            changed: { loggedin: { checked: false }, loggedoff: { checked: true } },
        },
    ])(
        'change $press in the cached preferences, also when the screen closes first',
        async ({ isOlder, press, changed }) => {
            let answer = (): void => undefined;
            // The promise is built right here, so `answer` already resolves it by the time a
            // switch is pressed.
            update.mockReturnValue(new Promise<void>(resolve => (answer = resolve)));
            cached = [
                {
                    displayname: 'Forum',
                    notifications: [getKind(isOlder), { ...getKind(isOlder), preferencekey: 'other' }],
                },
            ];
            // `cached` is edited in place, so comparing needs a deep copy. The page gets separate
            // objects from `getKind`, which keeps the switch's own change out of `cached`.
            const before = structuredClone(cached);
            show({ kinds: [getKind(isOlder)] }).press(press);
            await vi.waitFor(() => expect(update).toHaveBeenCalled());
            page.destroy();
            expect(cached).toEqual(before);

            answer();
            await vi.waitFor(() => expect(cached).not.toEqual(before));
            const [kind, other] = cached[0].notifications;
            // Popup has to stay as it was, while email needs to match only the fields named in
            // `changed`.
            expect(kind.processors).toMatchObject([before[0].notifications[0].processors[0], changed]);
            expect(other).toEqual(before[0].notifications[1]);
        },
    );
});
