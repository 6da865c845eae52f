/*
 * Drives the chat room's page through its life: coming in, asking for messages, sending and
 * leaving. The chat service, the error dialog and the way back are replaced by mocks, so each test
 * decides when an answer arrives and whether it fails. Several tests hold an answer open with a
 * CorePromisedValue and settle it later, to catch the page between two steps. Visits are told
 * apart by the name that login returns, 'visit' or 'second visit'.
 */
import { Component, type ComponentRef, NgZone } from '@angular/core';
import { provideRouter } from '@angular/router';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreWSError } from '@core/classes/errors/wserror';
import { CoreApp } from '@core/services/app';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import type { ChatMessageRecord } from '@core/site-protocol/chat';
import { CorePromisedValue } from '@core/utils/promised-value';
import { useAccounts } from '../../../../../testing/unit/account';
import { render } from '../../../../../testing/unit/render';
import { AddonModChat, AddonModChatProvider } from '../../services/chat';
import { AddonModChatChatPage } from './chat';

/**
 * The tests navigate to '/room', and the router needs some component to show for it.
 */
@Component({ template: '' })
class AnyPage {}

describe('a chat room', () => {
    const { app, signIn } = useAccounts([provideRouter([{ path: '**', component: AnyPage }])]);
    const login = vi.fn();
    const read = vi.fn();
    const send = vi.fn();
    const showError = vi.fn();
    const back = vi.fn();
    let ref: ComponentRef<AddonModChatChatPage>;

    // The id also moves the time, so message 2 is one second later than message 1.
    const say = (id: number, message: string): ChatMessageRecord => ({
        id,
        userid: 9,
        message,
        issystem: false,
        timestamp: 1_772_366_400 + id,
    });
    const enter = async (choice: object | string = {}): Promise<HTMLElement> => {
        // The navigation comes first, because the page takes its course, module and choice from
        // the current route.
        await CoreNavigator.navigate('/room', { params: { courseId: 3, cmId: 5, choice } });
        ref = app.injector.get(NgZone).run(() => render(app, AddonModChatChatPage));

        return ref.location.nativeElement;
    };
    const find = <T extends HTMLElement>(room: HTMLElement, selector: string): T => room.querySelector(selector)!;
    const write = (room: HTMLElement, text: string): void => {
        const field = find<HTMLTextAreaElement>(room, 'textarea');
        field.value = text;
        // Setting the value from code raises no event, and the form would not notice the new text.
        field.dispatchEvent(new Event('input'));
    };

    beforeAll(async () => {
        await signIn();
        // With 20 milliseconds between questions, the short waits below span several rounds. The
        // value stays in place for all the tests.
        Object.assign(AddonModChatProvider, { POLL_INTERVAL: 20 });
    });

    beforeEach(() => {
        vi.restoreAllMocks();
        // The reset also drops one-time answers that an earlier test queued but didn't use up.
        // After it, each mock needs its usual answer again.
        login.mockReset().mockResolvedValue('visit');
        read.mockReset().mockResolvedValue({ messages: [] });
        send.mockReset().mockResolvedValue(1);
        showError.mockReset().mockResolvedValue(null);
        back.mockReset().mockResolvedValue(undefined);
        vi.spyOn(AddonModChat.instance, 'getActivity').mockResolvedValue({ id: 7, name: 'Tea' } as never);
        vi.spyOn(AddonModChat.instance, 'getMessagesUserData').mockImplementation(async messages => messages);
        vi.spyOn(AddonModChat.instance, 'loginUser').mockImplementation(login);
        vi.spyOn(AddonModChat.instance, 'getLatestMessages').mockImplementation(read);
        vi.spyOn(AddonModChat.instance, 'sendMessage').mockImplementation(send);
        vi.spyOn(CoreDomUtils.instance, 'showErrorModalDefault').mockImplementation(showError);
        vi.spyOn(CoreApp.instance, 'closeKeyboard').mockReturnValue();
        vi.spyOn(CoreNavigator.instance, 'back').mockImplementation(back);
    });

    afterEach(() => ref.destroy());

    test.each(['fulfilled', 'failed'])('is left for good when the way in is %s afterwards', async outcome => {
        // Stays open until the page is gone, so that the answer to the login comes too late.
        const entering = new CorePromisedValue<string>();
        login.mockReturnValue(entering);
        await enter();
        await vi.waitFor(() => expect(login).toHaveBeenCalled());

        ref.instance.ionViewWillLeave();
        ref.destroy();
        if (outcome === 'failed') {
            entering.reject(new Error('Too late'));
        } else {
            entering.resolve('visit');
        }
        // Room for five rounds of 20 milliseconds. A page that went on after being left would have
        // asked more than once by then.
        await new Promise(resolve => setTimeout(resolve, 100));

        expect(read.mock.calls.length).toBeLessThanOrEqual(1);
        expect(showError).not.toHaveBeenCalled();
        expect(back).not.toHaveBeenCalled();
    });

    // Here the choice is a string, as it would be in a link, whereas the other tests pass an
    // object and aren't asked.
    test.each([true, false])('isn’t entered by a link alone, but when the user agrees: %s', async agrees => {
        const ask = vi.spyOn(CoreDomUtils.instance, 'showConfirm');
        ask.mockImplementation(() => (agrees ? Promise.resolve({} as never) : Promise.reject(new CoreCanceledError())));
        await enter('written');
        // Waits for whichever end the answer should lead to: the login after a yes, the way back
        // after a no.
        await vi.waitFor(() => expect(agrees ? login : back).toHaveBeenCalled());

        expect(ask).toHaveBeenCalledOnce();
        expect(login).toHaveBeenCalledTimes(agrees ? 1 : 0);
    });

    test('that can’t be entered is left once, however soon that shows', async () => {
        login.mockRejectedValue(new Error('No connection'));
        await enter();
        await vi.waitFor(() => expect(back).toHaveBeenCalled());
        // The page may finish appearing only after the login has failed. That must not start a
        // second login, nor show the error or go back twice.
        ref.instance.ionViewDidEnter();
        await new Promise(resolve => setTimeout(resolve, 50));

        expect(login).toHaveBeenCalledOnce();
        expect(back).toHaveBeenCalledOnce();
        expect(showError).toHaveBeenCalledOnce();
    });

    test('asks from the last answer on, waits for the first one, and comes in again when it was forgotten', async () => {
        const first = new CorePromisedValue<object>();
        // The first question stays unanswered for now, while later ones get their answer at once.
        read.mockReturnValueOnce(first);
        const room = await enter();
        ref.instance.ionViewDidEnter();
        await new Promise(resolve => setTimeout(resolve, 60));
        // Three intervals have passed and there is still a single question, asked from time 0. A
        // new one must wait for the answer to the last.
        expect(read.mock.calls).toEqual([['visit', 0]]);

        // Queued before the first answer is released, so it is the second question that fails.
        read.mockRejectedValueOnce(new CoreWSError({ errorcode: 'notlogged', message: 'Not logged in' }));
        login.mockResolvedValue('second visit');
        first.resolve({ messages: [say(1, 'Milk?')], chatnewlasttime: 50 });
        await vi.waitFor(() => expect(read.mock.calls.length).toBeGreaterThan(4));

        // The second question goes on from 50, the time in the first answer. After the failure the
        // page logs in again and continues from 50 under the new visit, not from 0. The usual
        // answer carries no new time, so 50 stays.
        expect(read.mock.calls.slice(1, 5)).toEqual([
            ['visit', 50],
            ['second visit', 50],
            ['second visit', 50],
            ['second visit', 50],
        ]);
        // The message came once and must not be shown again after the second login.
        expect(room.querySelectorAll('.core-chat-message')).toHaveLength(1);
        expect(showError).not.toHaveBeenCalled();
    });

    test('keeps no message in its field that has arrived although the answer got lost', async () => {
        const room = await enter();
        // The text for an empty room shows that the first answer has been dealt with. What is
        // queued next is then left for a later question.
        await vi.waitFor(() => expect(find(room, 'core-loading')?.innerText).toContain('Nobody'));
        // The message comes back from the user's own id and wrapped in a paragraph, yet it has to
        // be recognised as the plain text that was sent.
        const own = { ...say(1, '<p>Milk?</p>'), userid: CoreSites.getCurrentSiteUserId() };
        read.mockResolvedValueOnce({ messages: [own], chatnewlasttime: 50 });
        send.mockRejectedValue(new Error('No answer'));

        // The brackets reach a method that isn't public. Its promise ends only after the page has
        // dealt with the failed sending.
        await ref.instance['sendMessage']('Milk?');
        expect(find<HTMLTextAreaElement>(room, 'textarea').value).toBe('');
        expect(showError).not.toHaveBeenCalled();
    });

    test('comes in again to say something when another device has taken the place', async () => {
        const room = await enter();
        await vi.waitFor(() => expect(find(room, 'core-loading')?.innerText).toContain('Nobody'));
        login.mockResolvedValue('second visit');
        // Only the first attempt fails, so the second one can succeed under the new visit.
        send.mockRejectedValueOnce(new CoreWSError({ errorcode: 'notlogged', message: 'Not logged in' }));

        await ref.instance['sendMessage']('Milk?');
        // The same text goes out twice, first with the old visit and then with the new one, and
        // the user sees no error.
        expect(send.mock.calls).toEqual([
            ['visit', 'Milk?', 0],
            ['second visit', 'Milk?', 0],
        ]);
        expect(showError).not.toHaveBeenCalled();
    });

    test('gives back what could not be sent, each time, before what was written since', async () => {
        const room = await enter();
        const field = find<HTMLTextAreaElement>(room, 'textarea');
        const sendButton = find<HTMLIonButtonElement>(room, 'core-send-message-form ion-button');
        await vi.waitFor(() => expect(find(room, 'core-loading')?.innerText).toContain('Nobody'));

        // The first round writes nothing while the message is on its way, the second writes a new
        // line. Running it twice also shows that a second failure is handled like the first.
        for (const later of ['', 'And cake?']) {
            const sending = new CorePromisedValue<number>();
            send.mockReturnValue(sending);
            write(room, 'Milk\nor <br>?');
            await vi.waitFor(() => expect(sendButton.disabled).toBe(false));
            find<HTMLFormElement>(room, 'form').requestSubmit();
            // The line break is sent as a tag, while the tag that the user typed is escaped and
            // stays text.
            await vi.waitFor(() => expect(send).toHaveBeenCalledWith('visit', 'Milk<br>or &lt;br&gt;?', 0));

            // The field is emptied while the sending is still open, so the user can write on.
            await vi.waitFor(() => expect(field.value).toBe(''));
            write(room, later);
            sending.reject(new Error('No'));
            // The unsent text returns as it was typed, not in its escaped form. In the second
            // round the field holds it first, then "And cake?" on a line of its own.
            await vi.waitFor(() => expect(field.value).toBe(['Milk\nor <br>?', later].filter(Boolean).join('\n')));
            // Forgets the calls of this round. Otherwise the check for the sent text would pass in
            // the next round before anything was sent.
            send.mockClear();
        }
    });
});
