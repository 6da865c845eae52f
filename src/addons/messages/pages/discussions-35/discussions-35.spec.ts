/*
 * Renders two pages that list people against a fake server, and checks that a hundred rows are
 * drawn in steps and are complete in the end. One test body serves both pages, which differ only
 * in the component and the selector of a row.
 */
import type { ComponentRef, Type } from '@angular/core';
import { provideRouter } from '@angular/router';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { useAccounts } from '../../../../testing/unit/account';
import { renderPage } from '../../../../testing/unit/render';
import { MESSAGES_OFFLINE_SITE_SCHEMA } from '../../services/database/messages';
import { AddonMessagesContacts35Page } from '../contacts-35/contacts-35';
import { AddonMessagesDiscussions35Page } from './discussions-35';

describe('People on a site without conversations', () => {
    const { app, server, signIn } = useAccounts([
        provideRouter([]),
        { provide: CORE_SITE_SCHEMAS, useValue: [MESSAGES_OFFLINE_SITE_SCHEMA], multi: true },
    ]);
    let page: ComponentRef<object>;

    afterEach(() => page.destroy());

    it.each<[string, Type<object>, string]>([
        ['that somebody has written with', AddonMessagesDiscussions35Page, '.addon-messages-conversation'],
        ['that are contacts', AddonMessagesContacts35Page, 'addon-messages-user-list ion-item'],
    ])('%s are drawn bit by bit, up to the last of a hundred', async (_, component, row) => {
        // The ids run from 10 to 109, so none of them is user 2, to whom the messages are
        // addressed.
        const people = Array.from({ length: 100 }, (_, index) => ({
            id: index + 10,
            fullname: `Person ${index}`,
            profileimageurl: '/u/f1',
        }));
        // Only the first fifty people have written, so the other fifty can reach the page of
        // discussions only through the contacts, which hold all hundred. A call that names a
        // sender gets no messages.
        Object.assign(server.functions, {
            core_filters_get_available_in_context: () => ({ filters: [], warnings: [] }),
            core_message_get_contacts: () => ({
                online: people.slice(0, 30),
                offline: people.slice(30),
                strangers: [],
            }),
            // As many as the app asks for: then others may have written before.
            core_message_get_messages: ({ useridfrom }: { useridfrom: unknown }) => ({
                messages: Number(useridfrom)
                    ? []
                    : people.slice(0, 50).map(({ id, fullname }) => ({
                          id,
                          useridfrom: id,
                          useridto: 2,
                          userfromfullname: fullname,
                          text: 'Hello',
                          timecreated: 1_000 - id,
                      })),
            }),
        });
        await signIn();
        page = renderPage(app, component);
        const element: HTMLElement = page.location.nativeElement;
        const countRows = (): number => element.querySelectorAll(row).length;

        await vi.waitFor(() => expect(countRows()).toBeGreaterThan(20));
        // Part of the list must still be undrawn here, or the test would pass for a page that
        // draws everything at once.
        expect(countRows()).toBeLessThan(100);

        await vi.waitFor(
            () => {
                // Scrolls again on each try, since one look at the end needn't bring all the
                // remaining rows. The element may be gone once everything is drawn.
                element.querySelector('core-infinite-loading')?.scrollIntoView();
                expect(countRows()).toBe(100);
            },
            { timeout: 10_000 },
        );
    });
});
