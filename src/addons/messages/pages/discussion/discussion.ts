/*
 * Shows one conversation and keeps it current: stored messages come first, then those of the site,
 * then whatever a poll brings once the first load is over. The messages and their sending belong
 * to the discussion object, while the page adds loading, scrolling, the draft in the field and a
 * count of new messages out of view. Pages register themselves in a shared set, so that two of
 * them on the same conversation write in one draft. Scrolling drives the reading of older messages
 * and of a gap, one read at a time. Much of the work waits for the site, so steps after a wait
 * must allow for a page that has been destroyed.
 */
import {
    ChangeDetectorRef,
    Component,
    ElementRef,
    inject,
    type OnDestroy,
    type OnInit,
    ViewChild,
    AfterViewInit,
} from '@angular/core';
import { ActivatedRoute, type Params } from '@angular/router';
import { IonContent } from '@ionic/angular/ion-content';
import type { Subscription } from 'rxjs';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { CorePolling } from '@core/classes/polling';
import { ScrollKeeper } from '@core/classes/scroll-keeper';
import { CoreChoiceMenuComponent } from '@core/components/choice-menu/choice-menu';
import { CoreContextMenuComponent } from '@core/components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@core/components/context-menu/context-menu-item';
import { CoreLoadErrorComponent } from '@core/components/load-error/load-error';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreSendMessageFormComponent } from '@core/components/send-message-form/send-message-form';
import { CoreRefusedWorkComponent } from '@core/components/refused-work/refused-work';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import type { DraftField } from '@core/features/editor/classes/draft';
import { TextDraft } from '@core/features/editor/classes/text-draft';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreUtils } from '@core/services/utils/utils';
import { NgZone } from '@core/singletons/angular';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import { followParams } from '@core/utils/routes';
import { AddonMessagesDiscussion } from '../../classes/discussion';
import * as actions from '../../classes/discussion-actions';
import type { ShownMessage } from '../../classes/message-list';
import { onNewMessages } from '../../classes/open-discussion';
import { AddonMessages, AddonMessagesProvider } from '../../services/messages';
import { AddonMessagesSync, AddonMessagesSyncProvider } from '../../services/messages-sync';
import type { ConversationSummary } from '../../services/types';
import { AddonMessagesGroupPictureComponent } from '../../components/group-picture';

/** Older messages are read when this many screens of them are left. */
const SCREENS_AHEAD = 3;

/** In two tabs, the same conversation may be open twice. */
const openPages = new Set<AddonMessagesDiscussionPage>();

/** A conversation: what was said, and the line to say more. */
@Component({
    selector: 'page-addon-messages-discussion',
    imports: [
        AddonMessagesGroupPictureComponent,
        CoreContextMenuComponent,
        CoreContextMenuItemComponent,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreLoadErrorComponent,
        CoreLoadedComponent,
        CoreRefusedWorkComponent,
        CoreSendMessageFormComponent,
        CoreUserAvatarComponent,
        PAGE_PARTS,
    ],
    templateUrl: './discussion.html',
    styleUrl: './discussion.scss',
})
export class AddonMessagesDiscussionPage implements OnInit, OnDestroy, AfterViewInit {
    @ViewChild(IonContent) protected content!: IonContent;
    @ViewChild('rows') protected rows!: ElementRef<HTMLElement>;

    /**
     * Must stay above the loader and the draft, whose initialisers read it. Either id can be
     * absent from the route, and the conversation id may become known only later.
     */
    protected readonly discussion = new AddonMessagesDiscussion(
        CoreNavigator.getRouteNumberParam('conversationId'),
        CoreNavigator.getRouteNumberParam('userId'),
    );
    protected readonly muteEnabled = AddonMessages.isMuteConversationEnabled();
    /**
     * A route without the parameter shows the info.
     */
    protected readonly showInfo = !CoreNavigator.getRouteBooleanParam('hideInfo');
    protected readonly showKeyboard = CoreNavigator.getRouteBooleanParam('showKeyboard') ?? false;

    protected readonly loader = new CoreLoader({
        list: this.discussion,
        read: () => this.readConversation(),
        errorText: 'addon.messages.errorwhileretrievingmessages',
    });

    /** What the user has begun to write, on whatever way they have come here. */
    protected draft = this.findDraft();

    /**
     * Shared by loadPrevious and loadMissing, so that only one of them reads at a time. Scrolling
     * doesn't look for more while it is set.
     */
    protected isLoadingMore = false;
    /**
     * After a failure scrolling no longer reads the gap by itself, or each movement would ask
     * again. A direct call of loadMissing still tries, and success clears this.
     */
    protected hasGapFailed = false;

    /** Messages of others that have come below what the user reads. */
    protected newMessages = 0;

    /** Every message has a button that deletes it. */
    protected showDelete = false;
    protected isOnline = CoreNetwork.isOnline();

    /** The message that a search has led to. */
    protected foundMessageId?: number;

    private readonly changeDetector = inject(ChangeDetectorRef);
    private readonly route = inject(ActivatedRoute);
    private readonly listeners: ListenerHandle[] = [];
    private readonly subscriptions: Subscription[] = [];
    /**
     * Undefined until the scroll element has been found, which is why its users allow for its
     * absence.
     */
    private keeper?: ScrollKeeper;
    /**
     * Kept so that the stored messages are put in only once, however often the conversation is
     * read.
     */
    private beginning?: Promise<void>;
    private readonly polling = new CorePolling(() => this.fetchMessages(), AddonMessagesProvider.POLL_INTERVAL);
    private isDestroyed = false;

    async ngOnInit(): Promise<void> {
        // Comes before the first wait, so that a second page of the conversation can find this
        // draft at once.
        openPages.add(this);
        this.listen();
        void this.draft.load();
        await this.loader.begin();
        // The page may be left during the first load. A subscription added now would stay for
        // good, since ngOnDestroy has already gone through the list.
        if (this.isDestroyed) {
            return;
        }

        this.polling.begin();
        // Beside a search, the next message that was found may be of the same conversation.
        this.subscriptions.push(followParams(this.route).subscribe(params => void this.showFoundMessage(params)));
        await this.sendWaiting();
    }

    /**
     * The view queries are resolved here, but the scroll element comes through a promise. A keeper
     * made after the page is gone would never be destroyed.
     */
    async ngAfterViewInit(): Promise<void> {
        const view = await this.content.getScrollElement();

        if (!this.isDestroyed) {
            this.keeper = new ScrollKeeper(view, this.rows.nativeElement, () => this.scrollFunction(view));
        }
    }

    /**
     * The flag is set and the page leaves the set before the draft is saved. A message that is
     * refused later then goes, by way of returnToField, to a page that is still open or to a draft
     * loaded afresh, not to the field of this page.
     */
    ngOnDestroy(): void {
        this.isDestroyed = true;
        openPages.delete(this);
        this.discussion.isLeft = true;
        this.draft.save();
        this.keeper?.destroy();
        this.listeners.forEach(listener => listener.off());
        this.subscriptions.forEach(subscription => subscription.unsubscribe());
    }

    protected async sendMessage(text: string): Promise<void> {
        // Noted before sending, because sending can give the discussion its id. It decides at the
        // end whether a poll is enough or the whole conversation has to be read.
        const hadConversation = !!this.discussion.conversationId;

        // Escaping comes first, or the line breaks would be escaped too: "a < b", a new line and
        // "c" become "a &lt; b<br>c". The promise isn't awaited yet, so that the page can redraw
        // and scroll while the site is at work.
        const sending = this.discussion.send(CoreTextUtils.replaceNewLines(CoreTextUtils.escapeHTML(text), '<br>'));
        this.newMessages = 0;
        // The new row has to be in the document before the keeper scrolls to the end.
        this.changeDetector.detectChanges();
        this.keeper?.scrollToEnd();

        try {
            await sending;
        } catch (error) {
            // The field gets the text as it was typed, not the escaped form that was sent.
            await this.returnToField(text);
            void CoreDomUtils.showErrorModalDefault(error, 'addon.messages.messagenotsent', true);

            return;
        }

        // The message has been sent by now, so a reload that fails is not reported as an error of
        // sending.
        await (hadConversation ? this.polling.ask() : ignoreErrors(this.discussion.reload()));
    }

    protected async loadPrevious(): Promise<void> {
        if (this.isLoadingMore || !this.discussion.canLoadMore) {
            return;
        }

        this.isLoadingMore = true;
        await this.loader.loadMore();
        this.isLoadingMore = false;
    }

    /** Reads the next messages in the gap, on the side where the user is. */
    protected async loadMissing(): Promise<void> {
        const { discussion, gap, keeper } = this;
        if (this.isLoadingMore || !gap || !keeper) {
            return;
        }

        this.isLoadingMore = true;
        // The keeper tells on which side of the gap the user is, and the discussion reads from
        // that side. A failure is turned into the flag instead of an error.
        this.hasGapFailed = !(await promiseWorks(discussion.loadMissing(keeper.isPast(gap))));
        this.isLoadingMore = false;
    }

    /**
     * The first of the new rows is the oldest one not yet seen. When none is counted, it goes to
     * the end.
     */
    protected scrollToFirstUnreadMessage(): void {
        const row = this.getNewRows()[0];

        if (row) {
            this.keeper?.scrollTo(row);
        } else {
            this.keeper?.scrollToEnd();
        }
    }

    protected async copyMessage(message: ShownMessage): Promise<void> {
        // An empty smallmessage falls through to the text, as the operator passes over empty
        // strings too.
        await CoreUtils.copyToClipboard(toPlainText(message.smallmessage || message.text));
    }

    /** Puts a message that the site has refused back into the field. */
    protected async changeRefused(row: { text?: string; smallmessage?: string }): Promise<void> {
        // Here only a missing text falls through to smallmessage; an empty one stays empty.
        await this.returnToField(toPlainText(row.text ?? row.smallmessage ?? ''));
    }

    protected async deleteMessage(message: ShownMessage): Promise<void> {
        const { conversation, isSelf } = this.discussion;
        // A copy from before the question. The message may be sent while the dialog is open, and
        // comparing the copy with the message afterwards shows it.
        const { pending } = message;
        const canDeleteForAll = !!conversation?.candeletemessagesforallusers && !pending;
        const question =
            pending || canDeleteForAll || isSelf ? 'core.areyousure' : 'addon.messages.deletemessageconfirmation';

        const chosen = await CoreDomUtils.showConfirm<string[] | undefined>(
            Translate.instant(question),
            undefined,
            Translate.instant('core.delete'),
            undefined,
            canDeleteForAll
                ? {
                      inputs: [
                          {
                              name: 'deleteforall',
                              type: 'checkbox',
                              checked: false,
                              value: true,
                              label: Translate.instant('addon.messages.deleteforeveryone'),
                          },
                      ],
                  }
                : {},
        );

        // The site has got it meanwhile, and others may read it.
        if (pending && !message.pending) {
            // Asks again from the start, because for a message that has been sent the wording may
            // differ and deleting it for everyone may be on offer.
            return this.deleteMessage(message);
        }
        // A ticked box gives a list with one value, so the second argument is true. With the box
        // left empty, or no box at all, it is false.
        await this.discussion.deleteMessage(message, !!chosen?.length);
    }

    /** Copies or deletes a message that somebody holds, or clicks with the other button. */
    protected async openMessageMenu(event: Event, message: ShownMessage): Promise<void> {
        // Links and words have menus of their own.
        if ((event.target as Element).closest('a') || getSelection()?.toString()) {
            return;
        }

        // Comes after the check above, so that over a link or selected words the browser's own
        // menu still opens.
        event.preventDefault();
        await this.run(() =>
            CoreChoiceMenuComponent.open(event, [
                { icon: 'fas-copy', label: 'core.copytoclipboard', run: () => this.copyMessage(message) },
                { icon: 'fas-trash', label: 'core.delete', run: () => this.deleteMessage(message) },
            ]),
        );
    }

    /**
     * Like the three methods after it, this passes through run: an error is shown to the user and
     * the promise resolves all the same.
     */
    protected changeFavourite(): Promise<void> {
        return this.run(() => actions.changeFavourite(this.discussion));
    }

    protected changeMute(): Promise<void> {
        return this.run(() => actions.changeMute(this.discussion));
    }

    protected deleteConversation(): Promise<void> {
        return this.run(() => actions.deleteConversation(this.discussion));
    }

    protected changeContact(action: actions.ContactAction): Promise<void> {
        return this.run(() => actions.changeContact(this.discussion, action));
    }

    /**
     * With a single person it opens the profile. For a group it opens a side modal, which may
     * resolve with the id of a chosen user; without one nothing more happens.
     */
    protected async viewInfo(): Promise<void> {
        const { conversationId, isGroup, userId } = this.discussion;

        if (!isGroup) {
            await CoreNavigator.navigateToSitePath('/user/profile', { params: { userId } });

            return;
        }

        // Imported on demand, so that its code is loaded only when somebody opens the info of a
        // group.
        const { AddonMessagesConversationInfoComponent } =
            await import('../../components/conversation-info/conversation-info');
        const chosenId = await CoreDomUtils.openSideModal<number>({
            component: AddonMessagesConversationInfoComponent,
            componentProps: { conversationId },
        });

        if (!chosenId) {
            return;
        }
        // In the tablet layout an event with the user's id asks for the conversation to be opened.
        // Elsewhere the page navigates to it directly.
        if (CoreNavigator.isCurrentPathInTablet('**/messages/group-conversations/discussion/**')) {
            CoreEvents.trigger(
                AddonMessagesProvider.OPEN_CONVERSATION_EVENT,
                { userId: chosenId },
                this.discussion.siteId,
            );
        } else {
            await CoreNavigator.navigateToSitePath(`/messages/discussion/user/${chosenId}`);
        }
    }

    /** For items of menus, which show no errors. */
    protected async run(action: () => Promise<void>): Promise<void> {
        try {
            await action();
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
        }
    }

    /** The messages come as they are read. What is shown already can do without the site. */
    private async readConversation(): Promise<ShowContent> {
        // Later reads get the same promise, already settled, and go straight on to the site.
        await (this.beginning ??= this.showStored());
        try {
            await this.discussion.reload();
            await Promise.all([this.loadDraft(), this.discussion.loadRefused()]);
        } catch (error) {
            // Only an empty list lets the error through. With stored messages on the page, a
            // failed read counts as done.
            if (!this.discussion.items.length) {
                throw error;
            }
        }

        return () => this.markMessagesAsRead();
    }

    /**
     * The draft is looked up after the stored conversation, because its field depends on the user
     * and the kind of conversation found there.
     */
    private async showStored(): Promise<void> {
        await this.discussion.loadStored(CoreNavigator.getRouteObjectParam<ConversationSummary>('conversation'));
        await Promise.all([this.loadDraft(), this.discussion.loadRefused()]);
    }

    /** Puts a text into the field before what stands there. The user may have left the page, and be back in the conversation. */
    private async returnToField(text: string): Promise<void> {
        // A destroyed page has left the set, so findDraft gives the draft of another open page of
        // the conversation, or a new one.
        const draft = this.isDestroyed ? this.findDraft() : this.draft;

        // Loading comes before the change, or a stored text would be missing from the joined one
        // and be overwritten on saving.
        await draft.load();
        // A refused "one" with "two" in the field gives "one", a new line and "two". Empty parts
        // are dropped, so no stray line break appears.
        draft.change([text, draft.text].filter(Boolean).join('\n'));
        draft.save();
    }

    /** All pages of a conversation share it, or one would replace what was written on the other. */
    private findDraft(): TextDraft {
        const { draftField } = this;
        const { siteId } = this.discussion;
        // Ids are unique only within a site, so the site is compared as well. The page can't find
        // itself here: it isn't in the set while its fields are initialised or after it is
        // destroyed, and loadDraft asks only when its own draft doesn't match.
        const page = [...openPages].find(other => other.discussion.siteId === siteId && other.draft.isOf(draftField));

        return page?.draft ?? new TextDraft(draftField, siteId);
    }

    /**
     * A person's draft is filed under the user, however the page was opened. If the route gives
     * only conversation 7, the field is 'conversation' with 7; once user 12 is known and it is no
     * group, it becomes 'message' with 12. An unknown conversation counts as 0.
     */
    private get draftField(): DraftField {
        const { conversationId = 0, userId, isGroup } = this.discussion;

        return userId && !isGroup
            ? ['user', userId, 'message', undefined]
            : ['user', conversationId, 'conversation', undefined];
    }

    /** Whom a message is for can become known only with the site's answer. */
    private async loadDraft(): Promise<void> {
        const { draft: earlier, draftField } = this;

        if (earlier.isOf(draftField)) {
            return;
        }

        const draft = this.findDraft();
        await draft.load();
        // Looked at after the wait, so that what was typed during the loading comes along. It goes
        // below the stored text, and the earlier draft is emptied because its text has moved.
        if (earlier.text) {
            draft.change([draft.text, earlier.text].filter(Boolean).join('\n'));
            draft.save();
            earlier.replace('');
        }
        // Replaced only now, so that the field keeps its earlier draft until the new one is ready.
        this.draft = draft;
    }

    /** Goes to the message that a search has led to. */
    private async showFoundMessage(params: Params): Promise<void> {
        const id = CoreNavigator.getRouteNumberParam('message', { params });
        const seconds = CoreNavigator.getRouteNumberParam('time', { params }) ?? 0;
        // The route gives seconds and the discussion wants milliseconds: 1000 becomes 1000000, and
        // a missing time 0. If the message isn't found, or looking for it fails, the page stays
        // where it is.
        if (!id || !(await ignoreErrors(this.discussion.find(id, seconds * 1000)))) {
            return;
        }

        this.foundMessageId = id;
        // The found row has to be drawn with its mark before the query can look for it.
        this.changeDetector.detectChanges();
        const row = this.rows.nativeElement.querySelector('.addon-messages-found');
        if (row) {
            this.keeper?.scrollTo(row);
        }
    }

    private listen(): void {
        const { discussion } = this;
        const { siteId } = discussion;

        this.listeners.push(
            CoreEvents.on<string, { conversationId?: number; userId?: number }>(
                AddonMessagesSyncProvider.AUTO_SYNCED,
                ({ conversationId, userId }) => {
                    // Either id is enough, since this page may know just one of them.
                    if (isSame(conversationId, discussion.conversationId) || isSame(userId, discussion.userId)) {
                        void this.messagesSent();
                    }
                },
                siteId,
            ),
            CoreEvents.on(
                AddonMessagesProvider.MEMBER_INFO_CHANGED_EVENT,
                ({ userId }) => {
                    // Members cover groups and otherMember covers a single person. News of anybody
                    // else needs no reading.
                    if (discussion.members.has(userId) || userId === discussion.otherMember?.id) {
                        void this.loader.load({ isQuiet: true });
                    }
                },
                siteId,
            ),
            CoreEvents.on('refused_work_changed', () => void discussion.loadRefused(), siteId),
        );
        // The change may be reported outside Angular's zone; entering it makes the view follow
        // isOnline.
        this.subscriptions.push(
            CoreNetwork.onChange().subscribe(() => NgZone.run(() => (this.isOnline = CoreNetwork.isOnline()))),
            onNewMessages(siteId, () => void this.polling.ask()),
        );
    }

    /**
     * Without a conversation id there may be a new conversation that the sent message has begun,
     * so everything is read again instead of just the new messages.
     */
    private async messagesSent(): Promise<void> {
        await (this.discussion.conversationId ? this.polling.ask() : this.loader.load({ isQuiet: true }));
    }

    /** Resolves with whether others have written. */
    private async fetchMessages(): Promise<boolean> {
        // A failure here is ignored, so that the messages are still fetched.
        if (this.discussion.isUnsettled) {
            await ignoreErrors(this.discussion.loadConversation());
        }
        const added = await this.discussion.fetchMessages();

        // Messages already on their way are left out, as they need no second try.
        if (this.discussion.items.some(({ pending, isSending }) => pending && !isSending)) {
            // The site answers again: what waits needn't wait for the next regular try.
            void this.sendWaiting();
        }
        // At the end of the list new rows come into view by themselves and aren't counted. Before
        // the keeper exists, they are counted.
        if (!this.keeper?.isAtEnd) {
            this.newMessages += added.length;
        }
        this.markMessagesAsRead();
        // Such as that a message was on its way before it was deleted.
        this.discussion.syncIds.forEach(id => void ignoreErrors(AddonMessagesSync.tellWarnings(id)));

        return added.length > 0;
    }

    /**
     * Nothing is marked unless the poll counts the page as seen. Otherwise the messages stay
     * unread until a later call.
     */
    private markMessagesAsRead(): void {
        if (this.polling.isSeen) {
            void ignoreErrors(this.discussion.markMessagesAsRead());
        }
    }

    private async sendWaiting(): Promise<void> {
        const { siteId, syncIds } = this.discussion;

        // One after the other. The network is looked at again for each id, so going offline skips
        // the rest, while an error with one doesn't hold up the next.
        for (const syncId of syncIds) {
            if (this.isOnline && (await AddonMessagesSync.hasWork(syncId, siteId))) {
                await ignoreErrors(AddonMessagesSync.syncItem(syncId, siteId));
            }
        }
    }

    /**
     * Called by the keeper. It enters the zone only when something has to be read or the count
     * changes.
     */
    private scrollFunction(view: HTMLElement): void {
        // Each way into the zone looks at all messages again.
        if (!this.isLoadingMore) {
            this.loadNear(view);
        }
        if (!this.newMessages) {
            return;
        }

        const end = view.getBoundingClientRect().bottom;
        // A new row counts as unseen while its lower edge is below that of the view. With 5
        // counted and 3 of them still below, the count becomes 3.
        const below = this.keeper?.isAtEnd
            ? 0
            : this.getNewRows().filter(row => row.getBoundingClientRect().bottom > end).length;
        // The count only goes down here, so scrolling up again doesn't make seen messages new.
        if (below < this.newMessages) {
            NgZone.run(() => (this.newMessages = below));
        }
    }

    private loadNear(view: HTMLElement): void {
        // In a view 800 pixels high, older messages are read once fewer than 2400 pixels are left
        // above. After a failure scrolling doesn't try again by itself.
        if (
            view.scrollTop < view.clientHeight * SCREENS_AHEAD &&
            this.discussion.canLoadMore &&
            !this.loader.hasMoreFailed
        ) {
            NgZone.run(() => void this.loadPrevious());
        }
        const { gap } = this;
        // If loadPrevious has just begun, isLoadingMore is already set and loadMissing returns at
        // once.
        if (gap && !this.hasGapFailed && isNear(gap, view)) {
            NgZone.run(() => void this.loadMissing());
        }
    }

    /** Stands for messages between old and new ones. A query of the view would go through all rows whenever some come. */
    private get gap(): Element | null {
        // The list is asked first, so that the document is searched only when there is a gap. The
        // result is also null while its row isn't drawn yet.
        return this.discussion.list.gap ? this.rows.nativeElement.querySelector(':scope > .addon-messages-gap') : null;
    }

    private getNewRows(): Element[] {
        // The check for zero is needed because slice(-0) would return every row. With a count of
        // 2, the last two received rows come back, the older one first.
        return this.newMessages
            ? [...this.rows.nativeElement.querySelectorAll('.addon-messages-received')].slice(-this.newMessages)
            : [];
    }
}

/**
 * The distance runs from the top of the view, so the lower bound has one screen more. At 800
 * pixels a row is near between -2400 and 3200, which is three screens beyond either edge.
 */
function isNear(row: Element, view: HTMLElement): boolean {
    const distance = row.getBoundingClientRect().top - view.getBoundingClientRect().top;

    return distance > -view.clientHeight * SCREENS_AHEAD && distance < view.clientHeight * (SCREENS_AHEAD + 1);
}

/**
 * A missing id or 0 matches nothing, so two unknown ids don't count as the same.
 */
const isSame = (id?: number, other?: number): boolean => !!id && id === other;

/**
 * Entities are decoded last, or a written "<" could be taken for a tag and removed. "<p>a &lt;
 * b</p><p>c</p>" becomes "a < b", a new line and "c"; the last closing tag adds no line, as no tag
 * follows it.
 */
const toPlainText = (html: string): string =>
    CoreTextUtils.decodeHTMLEntities(html.replace(/<br\s*\/?>|<\/p>\s*(?=<)/gi, '\n').replace(/<[^>]*>/g, ''));
