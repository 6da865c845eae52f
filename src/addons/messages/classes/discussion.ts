import type { PagedList } from '@core/classes/loader/loader';
import { CoreUser } from '@core/features/user/services/user';
import { CoreRefusedWork } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { CONVERSATION_TYPES } from '@core/site-protocol/messages';
import { CoreEvents } from '@core/singletons/events';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { wait } from '@core/utils/timing';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { AddonMessages, AddonMessagesProvider } from '../services/messages';
import { AddonMessagesOffline } from '../services/messages-offline';
import { AddonMessagesSync } from '../services/messages-sync';
import type { ConversationMember, ConversationMessage, ConversationSummary, LegacyMessage } from '../services/types';
import { sortMessages } from '../services/messages/format';
import { countNewer } from './count-newer';
import { AddonMessagesMessageList, isLater, type ShownMessage } from './message-list';
import { isSamePlace } from './open-discussion';

/** Messages that are drawn at a time while older ones come. */
const ROWS_PER_FRAME = 25;
const FRAME = 50;

/** Rows above an old message that somebody has looked for, and by how many its place may be wrong. */
const ROWS_BEFORE = 15;
const PLACE_PRECISION = 20;

/** Milliseconds after which the newest page is read again as a whole: it shows what others have deleted. */
const PAGE_LIFETIME = 300_000;

interface ReadPage {
    messages: ConversationMessage[];
    canLoadMore: boolean;

    /** Milliseconds. From then on nothing is missing. */
    completeFrom: number;
}

/** What the user can do below the messages. */
export type DiscussionFooter = 'message' | 'blocked' | 'requestReceived' | 'requestSent' | 'requiresContact' | 'unable';

/** An open conversation: who takes part, and its messages as far as they are loaded. */
export class AddonMessagesDiscussion implements PagedList<object> {
    readonly siteId = CoreSites.getCurrentSiteId();
    readonly currentUserId = CoreSites.getCurrentSiteUserId();

    /** With what the site is asked for the conversation. Only the same finds the stored answer. */
    readonly conversationOptions = { includePrivacyInfo: true, siteId: this.siteId };

    /** Without it there are messages between two people only. */
    readonly groupMessagingEnabled = AddonMessages.isGroupMessagingEnabled();
    readonly list = new AddonMessagesMessageList();
    readonly members = new Map<number, ConversationMember>();

    /** Missing until the two have written to each other. */
    conversation?: ConversationSummary;

    /** In a conversation of two, on sites that have conversations. */
    otherMember?: ConversationMember;

    /** HTML. */
    name = '';

    /** Older messages are on the site. */
    canLoadMore = false;

    /** Nobody looks at it any more. */
    isLeft = false;

    /** Id of the first message that the user had not read when they came. */
    unreadMessageFrom?: number;

    private fetching?: Promise<ShownMessage[]>;
    private readingOld: Promise<unknown> = Promise.resolve();

    /** The newest message that was read, up to which nothing is missing, and when the whole page was read. */
    private lastRead?: ConversationMessage;
    private pageReadAt = 0;

    /** Why nobody knows whether the two have written to each other. */
    private lookupError?: unknown;

    private changesUnderWay = 0;
    private changesDone = 0;
    private hasUnread = false;
    private lastMessage = '';

    constructor(
        public conversationId?: number,
        public userId?: number,
    ) {}

    get items(): ShownMessage[] {
        return this.list.items;
    }

    get completed(): boolean {
        return !this.canLoadMore;
    }

    get isGroup(): boolean {
        return this.conversation?.type === CONVERSATION_TYPES.GROUP;
    }

    get isSelf(): boolean {
        return this.userId === this.currentUserId || this.conversation?.type === CONVERSATION_TYPES.SELF;
    }

    get requestContactSent(): boolean {
        return this.hasRequest(this.currentUserId, this.otherMember?.id);
    }

    get requestContactReceived(): boolean {
        return this.hasRequest(this.otherMember?.id, this.currentUserId);
    }

    get footerType(): DiscussionFooter {
        const { otherMember } = this;

        if (!otherMember) {
            return 'message';
        }
        if (otherMember.isblocked) {
            return 'blocked';
        }
        if (this.requestContactReceived) {
            return 'requestReceived';
        }
        if (otherMember.canmessage) {
            return 'message';
        }
        if (this.requestContactSent) {
            return 'requestSent';
        }

        return otherMember.requirescontact ? 'requiresContact' : 'unable';
    }

    /** Something keeps the two from writing to each other, or they have never done it. The other one can change that. */
    get isUnsettled(): boolean {
        return this.groupMessagingEnabled && (this.footerType !== 'message' || !this.conversationId);
    }

    /** Under which messages wait: since the two have a conversation, and before. */
    get syncIds(): string[] {
        const { conversationId, userId } = this;

        return [
            ...(conversationId ? [AddonMessagesSync.getSyncId(conversationId)] : []),
            ...(userId ? [AddonMessagesSync.getSyncId(undefined, userId)] : []),
        ];
    }

    /** Shows what the device has, as long as the site says nothing. */
    async loadStored(listed?: ConversationSummary): Promise<void> {
        const conversation = listed ?? (await this.findInStoredLists());

        if (conversation) {
            this.setConversation(conversation);
        }
        if (!this.conversationId) {
            return;
        }

        const options = { ...this.conversationOptions, onlyCache: true };
        const stored = await ignoreErrors(
            Promise.all([
                conversation ?? AddonMessages.getConversation(this.conversationId, options),
                AddonMessages.getConversationMessages(this.conversationId, options),
            ]),
        );
        if (stored && !this.list.onSite.length) {
            const [storedConversation, page] = stored;

            this.setConversation(storedConversation);
            this.keepMembers(page.members);
            await this.showInSteps(page.messages);
            this.canLoadMore = page.canLoadMore;
        }
    }

    /** Reads from the site who takes part, and the newest messages. */
    async reload(): Promise<void> {
        if (!this.groupMessagingEnabled) {
            await Promise.all([this.loadLegacyMember(this.userId!), this.fetchMessages()]);
            this.findUnread();

            return;
        }

        const isKnown = !!this.conversationId;
        // The messages can do without the names.
        await allPromises([this.loadConversation(), isKnown && this.fetchMessages()]);
        if (!isKnown) {
            // Which conversation it is may be known only now, also from the device.
            if (this.conversation) {
                await this.loadStored(this.conversation);
            }
            await this.fetchMessages();
        }
        this.findUnread();
        if (this.lookupError) {
            throw this.lookupError;
        }
    }

    /**
     * Looks for new messages, but not while one is being sent or deleted.
     *
     * @returns New messages of others.
     */
    async fetchMessages(): Promise<ShownMessage[]> {
        if (this.changesUnderWay) {
            return [];
        }

        this.fetching ??= this.readNewest().finally(() => (this.fetching = undefined));

        return this.fetching;
    }

    async loadRefused(): Promise<void> {
        const { component } = AddonMessagesSync.instance;
        const works = await Promise.all(
            this.syncIds.map(syncid => CoreRefusedWork.getAll(this.siteId, { component, syncid })),
        );

        this.list.setRefused(works.flat());
    }

    /** Reads older messages. */
    load(): Promise<void> {
        return this.inTurn(() => this.loadOlder());
    }

    /**
     * Loads a message with those around it, however old it is.
     *
     * @param time When it was written, in milliseconds.
     * @returns Whether it is there.
     */
    find(messageId: number, time?: number): Promise<boolean> {
        return this.inTurn(async () => {
            if (!this.list.has(messageId)) {
                await (this.conversationId && time ? this.loadAround(time) : this.loadUntil(messageId));
            }

            return this.list.has(messageId);
        });
    }

    /** Reads some of the messages that are missing in the gap. @param isFromEnd The newest of them. */
    loadMissing(isFromEnd: boolean): Promise<void> {
        return this.inTurn(async () => {
            const { gap, afterGap } = this.list;
            if (!gap) {
                return;
            }

            const { messages, canLoadMore } = isFromEnd
                ? await this.readBefore(afterGap)
                : await this.readSince(gap.timecreated);
            const missing = sortMessages(messages.filter(({ id }) => !this.list.has(id)));
            // The messages on either side may have been deleted since.
            const [next] = afterGap;
            const isClosed =
                !canLoadMore ||
                messages.some(message => (isFromEnd ? !isLater(message, gap) : next && !isLater(next, message)));
            const { id, timecreated } = (!isFromEnd && !isClosed && missing.at(-1)) || gap;

            this.list.setGap(isClosed ? undefined : { id, timecreated, size: gap.size - missing.length });
            await this.showInSteps(messages);
        });
    }

    /** Rejects when the site refuses the message. @param text HTML. */
    async send(text: string): Promise<void> {
        const { conversationId, userId } = this;
        const item = this.list.add(text);
        const conversation = this.conversation ?? { id: conversationId!, type: CONVERSATION_TYPES.INDIVIDUAL };
        const sending = this.change(() =>
            conversationId
                ? AddonMessages.sendMessageToConversation(conversation, text, this.siteId)
                : AddonMessages.sendMessage(userId!, text, this.siteId),
        );

        this.notifyNewMessage();
        try {
            const { sent, message } = await sending;
            const id = message.id ?? message.msgid ?? 0;

            this.list.settle(
                item,
                sent && id > 0
                    ? { id, text: message.text ?? text, timecreated: message.timecreated! * 1000, pending: false }
                    : { timecreated: message.timecreated },
            );
        } catch (error) {
            this.list.remove(item);

            throw error;
        } finally {
            this.notifyNewMessage();
        }
    }

    async deleteMessage(message: ShownMessage, isForAll: boolean): Promise<void> {
        const { items } = this.list;

        this.list.remove(message);
        this.notifyNewMessage();
        try {
            await this.change(async () => AddonMessages.deleteMessage(await this.findStored(message), isForAll));
            this.lastRead = undefined;
        } catch (error) {
            this.list.merge(items, false);
            this.notifyNewMessage();

            throw error;
        }
        void ignoreErrors(this.fetchMessages());
    }

    /** As the device keeps it, if it is on its way. */
    private async findStored(message: ShownMessage): Promise<ConversationMessage> {
        if (!message.isSending) {
            return message;
        }

        const { conversationId, currentUserId, siteId } = this;
        const waiting = [
            ...(await this.readWaitingForUser()),
            ...(conversationId
                ? await AddonMessagesOffline.getConversationMessages(conversationId, currentUserId, siteId)
                : []),
        ];

        return waiting.findLast(({ text }) => text === message.text) ?? message;
    }

    /** Sends or deletes messages. What the site was asked before isn't shown: it lacks the ones, and has the others still. */
    async change<Result>(act: () => Promise<Result>): Promise<Result> {
        this.changesUnderWay++;
        try {
            return await act();
        } finally {
            this.changesUnderWay--;
            this.changesDone++;
        }
    }

    /** Tells the site that the user has seen what is there. */
    async markMessagesAsRead(): Promise<void> {
        if (!this.hasUnread) {
            return;
        }

        this.hasUnread = false;
        try {
            if (this.conversationId) {
                await AddonMessages.markAllConversationMessagesRead(this.conversationId);
            } else {
                await AddonMessages.markAllMessagesRead(this.userId!);
                this.list.onSite.filter(({ isOwn }) => !isOwn).forEach(message => (message.read = true));
            }
        } catch (error) {
            this.hasUnread = true;

            throw error;
        }

        if (this.conversation) {
            this.conversation.unreadcount = 0;
        }
        CoreEvents.trigger(
            AddonMessagesProvider.READ_CHANGED_EVENT,
            { conversationId: this.conversationId, userId: this.userId },
            this.siteId,
        );
    }

    /** Without a connection, nothing else tells which conversation the user has with somebody. */
    private async findInStoredLists(): Promise<ConversationSummary | undefined> {
        const { conversationId, userId, siteId } = this;
        const { INDIVIDUAL, GROUP } = CONVERSATION_TYPES;
        const lists = [
            { favourites: true },
            { favourites: false, type: INDIVIDUAL },
            { favourites: false, type: GROUP },
        ];
        const stored = await ignoreErrors(AddonMessages.getStoredConversations(lists, siteId));

        return stored?.pages
            .flatMap(({ conversations }) => conversations)
            .find(conversation => isSamePlace(conversation, { conversationId, userId }));
    }

    /** Who takes part, and what they may do. */
    async loadConversation(): Promise<void> {
        const conversation = await this.readConversation();

        if (conversation) {
            this.setConversation(conversation);
        }
        if (this.userId && !this.isGroup && !this.isSelf) {
            this.otherMember = await this.readOtherMember(this.userId);
            if (this.footerType !== 'message') {
                await AddonMessages.invalidateMemberInfo(this.userId, this.siteId);
                this.otherMember = await this.readOtherMember(this.userId);
            }
            this.name ||= CoreTextUtils.escapeHTML(this.otherMember?.fullname);
        }
    }

    /** Older sites have no record of what the user has to do with somebody, but lists of contacts and blocked people. */
    private async loadLegacyMember(userId: number): Promise<void> {
        const { siteId } = this;
        const [user, isblocked, iscontact] = await Promise.all([
            ignoreErrors(CoreUser.getProfile(userId, undefined, true, siteId)),
            ignoreErrors(AddonMessages.isBlocked(userId, siteId)),
            ignoreErrors(AddonMessages.isContact(userId, siteId)),
        ]);

        this.name = CoreTextUtils.escapeHTML(user?.fullname);
        if (user && !this.isSelf) {
            this.otherMember = { ...user, isblocked, iscontact, canmessage: true };
        }
    }

    private async readConversation(): Promise<ConversationSummary | undefined> {
        const { conversationId, userId, siteId } = this;

        if (conversationId) {
            await AddonMessages.invalidateConversation(conversationId, siteId);

            return AddonMessages.getConversation(conversationId, this.conversationOptions);
        }
        if (userId === this.currentUserId) {
            return AddonMessages.getSelfConversation({ siteId });
        }

        this.lookupError = undefined;
        try {
            await AddonMessages.invalidateConversationBetweenUsers(userId!, siteId);

            return await AddonMessages.getConversationBetweenUsers(userId!, this.conversationOptions);
        } catch (error) {
            // They have none yet, or nobody knows: what is written to the person finds its way as well.
            this.lookupError = isRefusedBySite(error) ? undefined : error;

            return undefined;
        }
    }

    private async readOtherMember(userId: number): Promise<ConversationMember | undefined> {
        try {
            return await AddonMessages.getMemberInfo(userId, this.siteId);
        } catch (error) {
            if (isRefusedBySite(error)) {
                throw error;
            }

            // Nothing speaks against writing until the site does.
            const user = await ignoreErrors(CoreUser.getProfile(userId, undefined, true, this.siteId));
            this.name ||= CoreTextUtils.escapeHTML(user?.fullname);

            return this.conversation?.otherUser;
        }
    }

    /** One after the other: each goes on from what is there. */
    private inTurn<Result>(read: () => Promise<Result>): Promise<Result> {
        const result = this.readingOld.then(read);
        this.readingOld = ignoreErrors(result);

        return result;
    }

    /** @param limit Counts on older sites. */
    private async loadOlder(limit?: number): Promise<void> {
        const { messages, canLoadMore } = this.conversationId
            ? await this.readBefore(this.list.onSite, this.list.gap?.size)
            : await this.readLegacyPage(true, limit);

        await this.showInSteps(messages);
        this.canLoadMore = canLoadMore;
    }

    /** Loads older messages until one of them is there, each time more. */
    private async loadUntil(messageId: number): Promise<void> {
        let isNew = true;

        for (let factor = 1; isNew && this.canLoadMore && !this.isLeft && !this.list.has(messageId); factor *= 2) {
            const { length } = this.list.onSite;
            await this.loadOlder(factor * AddonMessagesProvider.LIMIT_MESSAGES);
            isNew = this.list.onSite.length > length;
        }
    }

    /** The thousands that may be in between come only when somebody goes there. */
    private async loadAround(time: number): Promise<void> {
        const { list } = this;
        const getTime = async (offset: number): Promise<number> =>
            (await this.readPage(offset, 1)).messages[0]?.timecreated ?? 0;
        const offset = Math.max((await countNewer(time, getTime, PLACE_PRECISION)) - ROWS_BEFORE, 0);
        const { messages, canLoadMore } = await this.readPage(offset);

        list.removeBeforeGap();
        const size = offset - list.onSite.length;
        const last = sortMessages(messages.filter(({ id }) => id)).at(-1);
        if (last && size > 0 && !messages.some(({ id }) => list.has(id))) {
            list.setGap({ id: last.id, timecreated: last.timecreated, size });
        }
        list.merge(messages, false);
        this.canLoadMore = canLoadMore;
    }

    /** Shows the newest first. All at once would hold up who opens the conversation, or scrolls. */
    private async showInSteps(messages: ConversationMessage[]): Promise<void> {
        const sorted = sortMessages(messages);

        for (let end = sorted.length; end > 0; end -= ROWS_PER_FRAME) {
            this.list.merge(sorted.slice(Math.max(end - ROWS_PER_FRAME, 0), end), false);
            // A hidden page has no frames.
            await Promise.race([new Promise(requestAnimationFrame), wait(FRAME)]);
        }
    }

    private setConversation(conversation: ConversationSummary): void {
        this.conversation = conversation;
        this.conversationId = conversation.id;
        this.userId = conversation.userid ?? this.userId;
        this.name = conversation.name ?? '';
        this.keepMembers(conversation.members);
    }

    private keepMembers(members: ConversationMember[] = []): void {
        members.forEach(member => this.members.set(member.id, member));
    }

    private hasRequest(from?: number, to?: number): boolean {
        const { iscontact, contactrequests = [] } = this.otherMember ?? {};

        return (
            !iscontact &&
            contactrequests.some(({ userid, requesteduserid }) => userid === from && requesteduserid === to)
        );
    }

    private async readNewest(): Promise<ShownMessage[]> {
        const { changesDone, conversationId, userId, siteId, list } = this;

        if (!conversationId && this.groupMessagingEnabled) {
            list.merge(await this.readWaitingForUser(), true);

            return [];
        }

        // What is being sent would be there twice.
        await AddonMessagesSync.waitForSyncConversation(conversationId, userId, siteId);
        const newer = await this.readNewer();
        const page = newer ?? (conversationId ? await this.readPage(0) : await this.readLegacyPage(false));
        if (this.changesUnderWay) {
            return [];
        }
        if (changesDone !== this.changesDone) {
            return this.readNewest();
        }

        const isFirst = !list.onSite.length;
        // What the user has sent may be there without those before it, so only the oldest ones of the page tell.
        const isJoined =
            list.afterGap.every(({ timecreated }) => timecreated >= page.completeFrom) ||
            page.messages.some(({ id, timecreated }) => timecreated <= page.completeFrom && list.has(id));
        // So many have come that others are between the old and the new ones.
        const hasGap = !isFirst && page.canLoadMore && !isJoined;
        if (hasGap) {
            list.clear();
        }
        if (isFirst || hasGap || !page.canLoadMore) {
            this.canLoadMore = page.canLoadMore;
        }

        const added = list.merge(page.messages, true, page.completeFrom);
        this.lastRead = sortMessages(page.messages.filter(({ id }) => id)).at(-1);
        if (!newer) {
            this.pageReadAt = performance.now();
        }
        this.hasUnread ||= added.length > 0;
        this.notifyNewMessage();

        return added;
    }

    /** What has come since the last look, if that can be told. */
    private async readNewer(): Promise<ReadPage | undefined> {
        const { conversationId, lastRead, canLoadMore } = this;
        if (!conversationId || !lastRead || performance.now() > this.pageReadAt + PAGE_LIFETIME) {
            return undefined;
        }

        const page = await AddonMessages.getNewerMessages(conversationId, lastRead, this.siteId);
        this.keepMembers(page?.members);

        return (
            page && {
                messages: [...page.messages, ...(await this.readWaitingForUser())],
                canLoadMore,
                completeFrom: lastRead.timecreated,
            }
        );
    }

    private async readPage(offset: number, limit?: number): Promise<ReadPage> {
        const { messages, members, canLoadMore } = await AddonMessages.getConversationMessages(this.conversationId!, {
            limitFrom: offset,
            limitTo: limit,
            excludePending: offset > 0,
            ignoreCache: true,
            siteId: this.siteId,
        });
        this.keepMembers(members);

        return {
            messages: offset ? messages : [...messages, ...(await this.readWaitingForUser())],
            canLoadMore,
            completeFrom: canLoadMore ? Math.min(...messages.map(({ timecreated }) => timecreated)) : -Infinity,
        };
    }

    /**
     * The page before the first of some messages. The site counts from the newest, and some may have come or gone meanwhile.
     *
     * @param missing How many there are besides these, from the first one on.
     */
    private async readBefore(shown: ShownMessage[], missing = 0): Promise<ReadPage> {
        const ids = new Set(shown.map(({ id }) => id));
        let offset = Math.max(shown.length + missing - 1, 0);

        for (;;) {
            const page = await this.readPage(offset);
            if (!offset || page.messages.some(({ id }) => ids.has(id))) {
                return page;
            }

            // Half of a page reaches what is shown, and still goes past it.
            offset = Math.max(offset - AddonMessagesProvider.LIMIT_MESSAGES / 2, 0);
        }
    }

    private async readSince(time: number): Promise<Pick<ReadPage, 'canLoadMore' | 'messages'>> {
        const page = await AddonMessages.getConversationMessages(this.conversationId!, {
            timeFrom: time / 1000,
            newestFirst: false,
            excludePending: true,
            siteId: this.siteId,
        });
        this.keepMembers(page.members);

        return page;
    }

    /** Older sites count the messages of each direction apart, and the unread ones apart from the others. */
    private async readLegacyPage(isOlder: boolean, limit?: number): Promise<ReadPage> {
        const count = (isReceived: boolean, isRead: boolean): number =>
            isOlder
                ? this.list.onSite.filter(({ isOwn, read }) => isOwn !== isReceived && !!read === isRead).length
                : 0;

        await AddonMessages.invalidateDiscussionCache(this.userId!, this.siteId);
        const { messages, canLoadMore } = await AddonMessages.getDiscussion(
            this.userId!,
            isOlder,
            count(true, false),
            count(true, true),
            count(false, false),
            count(false, true),
            this.siteId,
            limit,
        );
        this.hasUnread ||= messages.some(message => this.isUnread(message));

        return { messages, canLoadMore, completeFrom: canLoadMore ? Infinity : -Infinity };
    }

    private isUnread({ useridfrom, read }: LegacyMessage): boolean {
        return useridfrom !== this.currentUserId && read === false;
    }

    /** Written before the two had a conversation. */
    private async readWaitingForUser(): Promise<ConversationMessage[]> {
        return this.userId && !this.isGroup ? AddonMessagesOffline.getMessages(this.userId, this.siteId) : [];
    }

    private findUnread(): void {
        const unread = this.conversation?.unreadcount ?? 0;
        const received = this.list.onSite.filter(({ isOwn }) => !isOwn);

        this.hasUnread ||= unread > 0;
        this.unreadMessageFrom ??= unread
            ? received.at(-unread)?.id
            : received.find((message, index) => index && this.isUnread(message) && !this.isUnread(received[index - 1]))
                  ?.id;
    }

    /** Has the lists show the last message. */
    private notifyNewMessage(): void {
        const last = this.list.items.findLast(({ refused }) => !refused);
        const lastMessage = last ? `${last.timecreated}#${last.text}#${!!last.pending}` : '';

        if (lastMessage === this.lastMessage) {
            return;
        }

        this.lastMessage = lastMessage;
        CoreEvents.trigger(
            AddonMessagesProvider.NEW_MESSAGE_EVENT,
            {
                conversationId: this.conversationId,
                userId: this.userId,
                message: last?.text ?? '',
                timecreated: last?.timecreated ?? 0,
                isfavourite: !!this.conversation?.isfavourite,
                type: this.conversation?.type,
                isOwn: !!last?.isOwn,
                isPending: !!last?.pending,
            },
            this.siteId,
        );
    }
}
