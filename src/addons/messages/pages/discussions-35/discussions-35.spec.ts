import type { ComponentRef } from '@angular/core';
import { provideRouter } from '@angular/router';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { useAccounts } from '../../../../testing/unit/account';
import { renderPage } from '../../../../testing/unit/render';
import { MESSAGES_OFFLINE_SITE_SCHEMA } from '../../services/database/messages';
import { AddonMessagesDiscussions35Page } from './discussions-35';

describe('The people somebody has written with on a site without conversations', () => {
    const { app, server, signIn } = useAccounts([
        provideRouter([]),
        { provide: CORE_SITE_SCHEMAS, useValue: [MESSAGES_OFFLINE_SITE_SCHEMA], multi: true },
    ]);
    let page: ComponentRef<AddonMessagesDiscussions35Page>;

    afterEach(() => page.destroy());

    it('are drawn bit by bit, up to the last of a hundred', async () => {
        const people = Array.from({ length: 100 }, (_, index) => ({
            id: index + 10,
            fullname: `Person ${index}`,
            profileimageurl: '/u/f1',
        }));
        Object.assign(server.functions, {
            core_filters_get_available_in_context: () => ({ filters: [], warnings: [] }),
            core_message_get_contacts: () => ({ online: [], offline: people, strangers: [] }),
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
        page = renderPage(app, AddonMessagesDiscussions35Page);
        const element: HTMLElement = page.location.nativeElement;
        const countRows = (): number => element.querySelectorAll('.addon-messages-conversation').length;

        await vi.waitFor(() => expect(countRows()).toBeGreaterThan(20));
        expect(countRows()).toBeLessThan(100);

        await vi.waitFor(
            () => {
                element.querySelector('core-infinite-loading')?.scrollIntoView();
                expect(countRows()).toBe(100);
            },
            { timeout: 10_000 },
        );
    });
});
