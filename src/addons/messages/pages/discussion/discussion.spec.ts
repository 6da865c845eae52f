/*
 * Drives the conversation page in a real DOM, with a signed-in account and the actual database
 * tables for drafts, while the calls to the site are replaced by spies. The tests cover scrolling
 * towards older messages, the return of a message that was refused, and a draft shared by two open
 * pages. The conversation is chosen through the address, so the navigation has to come before the
 * page is rendered.
 */
import { Component, type ComponentRef, NgZone } from '@angular/core';
import { provideRouter } from '@angular/router';
import { SITE_SCHEMA } from '@core/features/editor/services/database/editor';
import { CoreEditorOffline } from '@core/features/editor/services/editor-offline';
import { Router } from '@core/singletons/angular';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { useAccounts } from '../../../../testing/unit/account';
import { renderPage } from '../../../../testing/unit/render';
import { MESSAGES_OFFLINE_SITE_SCHEMA } from '../../services/database/messages';
import { AddonMessages } from '../../services/messages';
import { AddonMessagesDiscussionPage } from './discussion';

/**
 * Gives the router something to show for any address; the page under test is rendered separately.
 */
@Component({ template: '' })
class AnyPage {}

describe('An open conversation', () => {
    const { app, signIn } = useAccounts([
        provideRouter([{ path: '**', component: AnyPage }]),
        { provide: CORE_SITE_SCHEMAS, useValue: [SITE_SCHEMA, MESSAGES_OFFLINE_SITE_SCHEMA], multi: true },
    ]);
    // The page opened last. Each call of `open` replaces it, and `afterEach` destroys only this
    // one.
    let page: ComponentRef<AddonMessagesDiscussionPage>;

    const open = async (): Promise<HTMLTextAreaElement> => {
        page = renderPage(app, AddonMessagesDiscussionPage);
        const element: HTMLElement = page.location.nativeElement;

        // The text field appears only some time after rendering, so it is polled for.
        return vi.waitFor(() => {
            expect(element.querySelector('textarea')).not.toBeNull();

            return element.querySelector('textarea')!;
        });
    };
    const write = (field: HTMLTextAreaElement, text: string): void => {
        field.value = text;
        // Setting `value` from code fires no event, so the page would not notice the text without
        // this one.
        field.dispatchEvent(new Event('input'));
    };

    // Has to run before `open`, as the page finds its conversation through the id in the address.
    const chooseEmptyConversation = async (id: number): Promise<void> => {
        const conversation = { id, type: 2, members: [], messages: [], canLoadMore: false };
        vi.spyOn(AddonMessages.instance, 'isGroupMessagingEnabled').mockReturnValue(true);
        vi.spyOn(AddonMessages.instance, 'getConversation').mockResolvedValue(conversation);
        vi.spyOn(AddonMessages.instance, 'getConversationMessages').mockResolvedValue(conversation);
        await Router.navigateByUrl(`/room?conversationId=${id}`);
    };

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
        // Stays pending for good, so the older messages are on their way for the whole test.
        const readOlder = vi.fn(() => new Promise<never>(() => undefined));
        vi.spyOn(AddonMessages.instance, 'isGroupMessagingEnabled').mockReturnValue(true);
        vi.spyOn(AddonMessages.instance, 'getConversation').mockResolvedValue({ id: 1, type: 2, members: [] } as never);
        // Without an offset the 50 newest come back, with `canLoadMore` set; any other offset is a
        // request for older ones.
        vi.spyOn(AddonMessages.instance, 'getConversationMessages').mockImplementation(async (_, { limitFrom } = {}) =>
            limitFrom ? readOlder() : { id: 1, messages: newest, members: [], canLoadMore: true },
        );
        await Router.navigateByUrl('/room?conversationId=1');

        const zone = app.injector.get(NgZone);
        page = renderPage(app, AddonMessagesDiscussionPage);
        const element: HTMLElement = page.location.nativeElement;
        const view = await element.querySelector('ion-content')!.getScrollElement();
        await vi.waitFor(() => {
            // Set again with every attempt, since the content may not yet be high enough to scroll
            // when the first one is made.
            view.scrollTop = 300;
            expect(readOlder).toHaveBeenCalled();
        });
        // What else has begun with the page is over.
        await new Promise(resolve => setTimeout(resolve, 500));

        // Angular redraws when its zone runs out of microtasks, so counting that event shows
        // whether a scroll has stirred the zone.
        const redraw = vi.fn();
        const subscription = zone.onMicrotaskEmpty.subscribe(redraw);
        for (const top of [250, 200, 150, 100]) {
            // The listener is added before the move, so that the event cannot be missed.
            const moved = new Promise(resolve => view.addEventListener('scroll', resolve, { once: true }));
            view.scrollTop = top;
            // Awaited outside the zone, or the waiting of the test itself would count as a redraw.
            await zone.runOutsideAngular(() => moved);
        }
        subscription.unsubscribe();

        expect(redraw).not.toHaveBeenCalled();
    });

    it.each([
        { id: 2, isBack: true },
        { id: 3, isBack: false },
    ])(
        'gives a message back that the site refuses after its writer has left, and is back: $isBack',
        async ({ id, isBack }) => {
            await signIn();
            // Filled at once, as a promise runs its executor synchronously, and kept so that the
            // test can choose the moment of the refusal.
            let refuse!: (error: Error) => void;
            const send = vi
                .spyOn(AddonMessages.instance, 'sendMessageToConversation')
                .mockReturnValue(new Promise((_, reject) => (refuse = reject)));
            await chooseEmptyConversation(id);
            const expectDraft = (text: string): Promise<void> =>
                vi.waitFor(async () => {
                    // The id of the conversation is part of the draft's key, and each case uses
                    // its own.
                    const draft = await CoreEditorOffline.getDraft('user', id, 'conversation', undefined);
                    expect(draft?.drafttext).toBe(text);
                });

            const firstField = await open();
            write(firstField, 'First');
            firstField.form!.requestSubmit();
            // The page may go only once sending has begun; the refusal then arrives after its
            // writer has left.
            await vi.waitFor(() => expect(send).toHaveBeenCalled());
            page.destroy();

            const field = await open();
            write(field, 'Second');
            // The second text must be stored before the refusal comes, or there would be no draft
            // yet to join the first one to.
            await expectDraft('Second');
            if (!isBack) {
                page.destroy();
            }
            refuse(new Error('No'));
            await expectDraft('First\nSecond');
            // The refused text goes before the newer one, on a line of its own. A page that is
            // open shows both; the field of a destroyed one keeps "Second", and only the stored
            // draft has changed.
            expect(field.value).toBe(isBack ? 'First\nSecond' : 'Second');
        },
    );

    it('shows the same unsent words in two tabs', async () => {
        await signIn();
        await chooseEmptyConversation(4);
        const field = await open();
        // Kept aside because the next `open` overwrites `page`.
        const firstPage = page;
        write(field, 'First');
        const otherField = await open();
        await vi.waitFor(() => expect(otherField.value).toBe('First'));

        write(otherField, 'First, and more');
        // The words travel the other way, too: what is typed on the second page reaches the field
        // of the first without reopening it.
        await vi.waitFor(() => expect(field.value).toBe('First, and more'));
        // Destroyed by hand, since `afterEach` knows only the second page.
        firstPage.destroy();
    });
});
