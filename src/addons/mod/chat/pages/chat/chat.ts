/*
 * Runs the live page of a chat room. enter() reads the activity, asks for consent where none was
 * given yet, logs in and makes the first fetch; then polling repeats lookForMessages(). Sending
 * and polling both go through inRoom(), which logs in again after a refusal and so replaces the
 * shared sessionId. What comes back is appended to messages, and lastTime marks where the next
 * request goes on. isShown follows the view's lifecycle: once the page is left, failed polls stay
 * quiet and inRoom() no longer logs in again.
 */
import { type AfterViewInit, Component, ElementRef, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import type { Subscription } from 'rxjs';
import { CorePolling } from '@core/classes/polling';
import { ScrollKeeper } from '@core/classes/scroll-keeper';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreSendMessageFormComponent } from '@core/components/send-message-form/send-message-form';
import { CoreContentDirective } from '@core/directives/content';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import type { CanLeave } from '@core/guards/can-leave';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreApp } from '@core/services/app';
import { CoreNavigator } from '@core/services/navigator';
import { getUserChoice } from '@core/services/navigator/choice';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { CoreTimeUtils } from '@core/services/utils/time';
import { NgZone, Router } from '@core/singletons/angular';
import { CoreEvents } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { AddonModChatMessagesComponent } from '../../components/messages/messages';
import { AddonModChatUsersModalComponent, type ChatUsersPanelResult } from '../../components/users-modal/users-modal';
import { AddonModChat, AddonModChatProvider } from '../../services/chat';
import { type FormattedChatMessage, formatMessage } from '../../services/format-message';

/** How often the user comes in again for one deed. Another device of theirs may do the same. */
const TRIES = 3;

/** Milliseconds after which the user wonders where a message is. */
const SLOW_ANSWER = 1000;

/** A chat room: what people say there from the moment in which the user comes in. */
@Component({
    selector: 'page-addon-mod-chat-chat',
    imports: [
        AddonModChatMessagesComponent,
        CoreContentDirective,
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreLoadingComponent,
        CoreSendMessageFormComponent,
        PAGE_PARTS,
    ],
    templateUrl: './chat.html',
    styleUrl: './chat.scss',
})
export class AddonModChatChatPage implements AfterViewInit, OnInit, OnDestroy, CanLeave {
    protected courseId = 0;
    protected cmId = 0;
    protected title = '';
    /**
     * Entries are only appended. hasArrived() counts on that when it uses an earlier length as the
     * index of the first new entry.
     */
    protected messages: FormattedChatMessage[] = [];

    protected loaded = false;
    protected sending = false;

    /** What was sent has left the field, and isn't in the room yet. */
    protected isSlow = false;
    protected isOnline = CoreNetwork.isOnline();
    protected readonly polling = new CorePolling(() => this.lookForMessages(), AddonModChatProvider.POLL_INTERVAL);

    @ViewChild(IonContent) protected content!: IonContent;
    @ViewChild(AddonModChatMessagesComponent, { read: ElementRef }) protected rows!: ElementRef<HTMLElement>;

    /** Holds what is being written. */
    @ViewChild(CoreSendMessageFormComponent) protected form!: CoreSendMessageFormComponent;

    private chatId = 0;
    /**
     * Empty until a login succeeds, which ionViewDidEnter() takes as the sign of an entry that
     * didn't get through. inRoom() may replace it, so a request has to read it at the moment it is
     * made.
     */
    private sessionId = '';

    /** From where on to ask, in seconds. The site's time. */
    private lastTime = 0;
    private enteredAt = 0;
    private isShown = true;
    /**
     * When false, enter() asks for confirmation before it logs in, and sets this so that a later
     * attempt doesn't ask again.
     */
    private isChosen = !!getUserChoice();
    private keeper?: ScrollKeeper;
    private readonly currentUserId = CoreSites.getCurrentSiteUserId();
    /**
     * Also serves as the sign that the page is gone, see ngAfterViewInit(). NgZone.run lets
     * Angular notice the change even if the event comes from outside its zone.
     */
    private readonly onlineObserver: Subscription = CoreNetwork.onChange().subscribe(() =>
        NgZone.run(() => (this.isOnline = CoreNetwork.isOnline())),
    );

    async ngOnInit(): Promise<void> {
        await this.enter();
    }

    async ngAfterViewInit(): Promise<void> {
        const view = await this.content.getScrollElement();

        // The page can be destroyed while the scroll element is awaited. ngOnDestroy() has then
        // already run, and a keeper made now would never be destroyed.
        if (!this.onlineObserver.closed) {
            this.keeper = new ScrollKeeper(view, this.rows.nativeElement);
        }
    }

    ngOnDestroy(): void {
        this.isShown = false;
        this.keeper?.destroy();
        this.onlineObserver.unsubscribe();
    }

    ionViewDidEnter(): void {
        // Has to be read before isShown is set below. On the first entry isShown still has its
        // initial true, so the enter() begun by ngOnInit() isn't started a second time.
        const isBack = !this.isShown;

        this.isShown = true;
        if (isBack && this.loaded && !this.sessionId) {
            // The user was elsewhere while it failed.
            void this.enter();
        }
    }

    ionViewWillLeave(): void {
        this.isShown = false;
        CoreEvents.trigger(CoreEvents.ACTIVITY_DATA_SENT, { module: 'chat' });
    }

    async canLeave(): Promise<boolean> {
        const target = Router.currentNavigation()?.extractedUrl.toString() ?? '';
        const tab = CoreNavigator.getMainMenuTabFromPath(target);
        // Each tab of the main menu keeps its pages.
        const isKept = !!tab && tab !== CoreNavigator.getCurrentMainMenuTab();

        // The messages live only in this page, so losing it loses them. A list that holds nothing
        // but special entries, such as people coming and going, needs no question.
        if (!isKept && this.messages.some(({ special }) => !special)) {
            await CoreDomUtils.showConfirm(Translate.instant('addon.mod_chat.confirmloss'));
        }

        return true;
    }

    /** @param beep Id of whom to call. */
    protected async sendMessage(text: string, beep = 0): Promise<void> {
        // An empty text passes only together with a beep, which is how showChatUsers() calls
        // somebody.
        if (!this.isOnline || (!beep && !text.trim())) {
            return;
        }

        // Escaping comes first; the other way round, the line breaks put in here would be escaped
        // as well and show up as text.
        const html = CoreTextUtils.replaceNewLines(CoreTextUtils.escapeHTML(text), '<br>');
        // Taken before the request, so that an older message with the same words can't pass for
        // this one in hasArrived().
        const known = this.messages.length;

        const slow = setTimeout(() => (this.isSlow = true), SLOW_ANSWER);

        this.sending = true;
        try {
            await this.inRoom(() => AddonModChat.sendMessage(this.sessionId, html, beep));
            // Whoever has read what was said before wants to see it.
            this.keeper?.scrollToEnd();
            void this.polling.ask();
        } catch (error) {
            // A refusal is an answer from the site, so the text goes straight back to the field.
            // Other errors leave open whether the message was taken, and giving it back then could
            // make the user send it twice.
            if (!isRefusedBySite(error) && (await this.hasArrived(html, beep, known))) {
                this.keeper?.scrollToEnd();

                return;
            }

            // The user may have gone on to the next one.
            this.form.message = [text, this.form.message].filter(Boolean).join('\n');
            CoreApp.closeKeyboard();
            void CoreDomUtils.showErrorModalDefault(error, 'addon.mod_chat.errorwhilesendingmessage', true);
        } finally {
            // Runs after the early return above, too. A timer left running would set isSlow when
            // nothing is being sent any more.
            clearTimeout(slow);
            this.sending = this.isSlow = false;
        }
    }

    protected async showChatUsers(): Promise<void> {
        const result = await CoreDomUtils.openSideModal<ChatUsersPanelResult>({
            component: AddonModChatUsersModalComponent,
            componentProps: { sessionId: this.sessionId, cmId: this.cmId },
        });

        // Keeps the draft: with "hello" in the field and talkTo "Ann", it becomes "To Ann: hello".
        if (result?.talkTo) {
            this.form.message = `To ${result.talkTo}: ${this.form.message}`;
        }
        if (result?.beepTo) {
            void this.sendMessage('', result.beepTo);
        }
    }

    protected async reconnect(): Promise<void> {
        const modal = await CoreDomUtils.showModalLoading();

        // Reset before asking, because lookForMessages() shows an error only while this is false.
        // A new failure is thus told to the user again.
        this.polling.hasFailed = false;
        await this.polling.ask();
        await modal.dismiss();
    }

    private async enter(): Promise<void> {
        this.loaded = false;
        try {
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId');
            this.cmId = CoreNavigator.getRequiredRouteNumberParam('cmId');
            const chat = await AddonModChat.getActivity(this.courseId, this.cmId);

            this.title = chat.name;
            this.chatId = chat.id;
            // The user left while the activity was loading. Nobody is logged in then, sessionId
            // stays empty, and ionViewDidEnter() starts over on return.
            if (!this.isShown) {
                return;
            }

            if (!this.isChosen) {
                // The others see who comes in.
                await CoreDomUtils.showConfirm(
                    Translate.instant('core.areyousure'),
                    await getPlainName(this.title),
                    Translate.instant('addon.mod_chat.enterchat'),
                );
                this.isChosen = true;
            }

            // Noted before the login, so that the fallback in inRoom() doesn't skip what is said
            // while the login is under way.
            this.enteredAt = CoreTimeUtils.timestamp();
            this.sessionId = await AddonModChat.loginUser(chat.id);
            await this.fetchMessages();
            this.polling.begin();
            this.logView();
        } catch (error) {
            if (this.isShown) {
                void CoreDomUtils.showErrorModalDefault(error, 'addon.mod_chat.errorwhileconnecting', true);
                void CoreNavigator.back();
            }
        } finally {
            // Set after failures and the early return as well; ionViewDidEnter() waits for it so
            // as not to run two entries at once.
            this.loaded = true;
        }
    }

    /** The site may have taken a message although its answer got lost. */
    private async hasArrived(html: string, beep: number, known: number): Promise<boolean> {
        // Asks for news first, so that a message the site did take can show up in the list.
        await this.polling.ask();

        // For a beep the called id decides, compared as a string since messages carry it that way;
        // otherwise the words do.
        return this.messages
            .slice(known)
            .some(({ isOwn, message, beep: called }) =>
                beep ? isOwn && called === String(beep) : isOwn && getWords(message) === getWords(html),
            );
    }

    /** The site forgets who has been silent for long, and who has come in with another device: then the user comes in again. */
    private async inRoom<T>(deed: () => Promise<T>): Promise<T> {
        // With TRIES at 3 the deed runs up to four times, with a login between each two. An error
        // of the login itself isn't retried but goes to the caller.
        for (let tries = TRIES; ; tries--) {
            try {
                return await deed();
            } catch (error) {
                // Who has left doesn't come in again.
                if (!tries || !this.isShown || !isRefusedBySite(error)) {
                    throw error;
                }

                this.sessionId = await AddonModChat.loginUser(this.chatId);
                // Applies only while no answer has given a time yet: an enteredAt of 1000 yields
                // 999, so asking starts just before the user came in. A time already known stays,
                // and the new visit goes on from there.
                this.lastTime ||= this.enteredAt - 1;
            }
        }
    }

    /** Resolves with whether somebody has said something. */
    private async lookForMessages(): Promise<boolean> {
        try {
            return await this.inRoom(() => this.fetchMessages());
        } catch (error) {
            // Quiet while sending, since sendMessage() reports its own error, and after an earlier
            // failure, so that a lost connection doesn't bring up a message at each poll.
            if (this.isShown && !this.sending && !this.polling.hasFailed) {
                void CoreDomUtils.showErrorModalDefault(error, 'addon.mod_chat.errorwhileretrievingmessages', true);
            }

            throw error;
        }
    }

    private async fetchMessages(): Promise<boolean> {
        const { messages, chatnewlasttime } = await AddonModChat.getLatestMessages(this.sessionId, this.lastTime);

        // An answer without a time, or with 0, keeps the old one, so the next request doesn't
        // start from the beginning.
        this.lastTime = chatnewlasttime || this.lastTime;
        // Names are awaited for the whole batch before the first push. Each message is then
        // formatted against the last one in the list, so the order of pushing decides where dates
        // and authors appear.
        for (const message of await AddonModChat.getMessagesUserData(messages, this.courseId)) {
            this.messages.push(formatMessage(this.currentUserId, message, this.messages.at(-1)));
        }

        return messages.length > 0;
    }

    /**
     * Called after the first fetch has succeeded, when title and chatId are set. Logins repeated
     * by inRoom() don't log another view.
     */
    private logView(): void {
        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM_LIST,
            ws: 'mod_chat_get_chat_latest_messages',
            name: this.title,
            data: { chatid: this.chatId, category: 'chat' },
            url: `/mod/chat/gui_ajax/index.php?id=${this.chatId}`,
        });
    }
}

/** The site may have added markup. */
function getWords(html: string): string {
    // Drops whitespace as well as tags, so "a  b" and "a b" both compare as "ab".
    return CoreTextUtils.cleanTags(html, { singleLine: true }).replace(/\s+/g, '');
}
