/*
 * Checks that the two requests of the message search stand on their own: when one is refused, the
 * results of the other appear together with the reason for the refusal.
 */
import { type ComponentRef, NgZone } from '@angular/core';
import { provideRouter } from '@angular/router';
import { useAccounts } from '../../../../testing/unit/account';
import { render } from '../../../../testing/unit/render';
import { AddonMessagesSearchPage } from './search';

/**
 * Given as the answer of one request in each case. Its message is the second text that has to
 * appear.
 */
const REFUSAL = { exception: 'e', errorcode: 'x', message: 'Not today' };

describe('The search in messages', () => {
    const { app, server, signIn } = useAccounts([provideRouter([])]);
    let page: ComponentRef<AddonMessagesSearchPage>;

    // Destroying the page also takes its event listener off, so it can't react during the next
    // case.
    afterEach(() => page.destroy());

    // The cases mirror each other: first the messages are refused, then the people. Priya is found
    // as blocked, so the label is looked for instead of her name.
    it.each([
        {
            user: 'ana',
            people: { noncontacts: [{ id: 4, fullname: 'Priya', isblocked: true }] },
            messages: REFUSAL,
            seen: 'Blocked',
        },
        { user: 'bo', people: REFUSAL, messages: { contacts: [{ userid: 5, fullname: 'Tomás' }] }, seen: 'Tomás' },
    ] as const)(
        'shows “$seen” also when its other half fails, which is said',
        async ({ user, people, messages, seen }) => {
            Object.assign(server.functions, {
                core_message_message_search_users: () => people,
                core_message_data_for_messagearea_search_messages: () => messages,
            });
            await signIn(user);
            // A test runs outside Angular's zone; work started inside it lets change detection
            // draw the results.
            page = app.injector.get(NgZone).run(() => render(app, AddonMessagesSearchPage));
            // Brackets reach the protected method, which TypeScript would refuse with a dot.
            await app.injector.get(NgZone).run(() => page.instance['search']('a'));

            const element = page.location.nativeElement as HTMLElement;
            // Retried until it holds, as drawing may come after the search has settled.
            await vi.waitFor(() => expect(element.innerText).toContain(seen));
            await vi.waitFor(() => expect(element.innerText).toContain('Not today'));
        },
    );
});
