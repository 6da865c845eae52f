import { Component, type ComponentRef, NgZone } from '@angular/core';
import { provideRouter } from '@angular/router';
import { Router } from '@core/singletons/angular';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { useAccounts } from '../../../../testing/unit/account';
import { renderPage } from '../../../../testing/unit/render';
import { MESSAGES_OFFLINE_SITE_SCHEMA } from '../../services/database/messages';
import { AddonMessages } from '../../services/messages';
import { AddonMessagesDiscussionPage } from './discussion';

@Component({ template: '' })
class AnyPage {}

describe('An open conversation', () => {
    const { app, signIn } = useAccounts([
        provideRouter([{ path: '**', component: AnyPage }]),
        { provide: CORE_SITE_SCHEMAS, useValue: [MESSAGES_OFFLINE_SITE_SCHEMA], multi: true },
    ]);
    let page: ComponentRef<AddonMessagesDiscussionPage>;

    afterEach(() => page.destroy());

    it('is looked at once for older messages, and not with each move while they are on their way', async () => {
        await signIn();
        const newest = Array.from({ length: 50 }, (_, id) => ({
            id: id + 100,
            text: 'Hello',
            useridfrom: 9,
            timecreated: id * 1_000,
            pending: false,
        }));
        const readOlder = vi.fn(() => new Promise<never>(() => undefined));
        vi.spyOn(AddonMessages.instance, 'isGroupMessagingEnabled').mockReturnValue(true);
        vi.spyOn(AddonMessages.instance, 'getConversation').mockResolvedValue({ id: 1, type: 2, members: [] } as never);
        vi.spyOn(AddonMessages.instance, 'getConversationMessages').mockImplementation(async (_, { limitFrom } = {}) =>
            limitFrom ? readOlder() : { id: 1, messages: newest, members: [], canLoadMore: true },
        );
        await Router.navigateByUrl('/room?conversationId=1');

        const zone = app.injector.get(NgZone);
        page = renderPage(app, AddonMessagesDiscussionPage);
        const element: HTMLElement = page.location.nativeElement;
        const view = await element.querySelector('ion-content')!.getScrollElement();
        await vi.waitFor(() => {
            view.scrollTop = 300;
            expect(readOlder).toHaveBeenCalled();
        });
        // What else has begun with the page is over.
        await new Promise(resolve => setTimeout(resolve, 500));

        const redraw = vi.fn();
        const subscription = zone.onMicrotaskEmpty.subscribe(redraw);
        for (const top of [250, 200, 150, 100]) {
            const moved = new Promise(resolve => view.addEventListener('scroll', resolve, { once: true }));
            view.scrollTop = top;
            await zone.runOutsideAngular(() => moved);
        }
        subscription.unsubscribe();

        expect(redraw).not.toHaveBeenCalled();
    });
});
