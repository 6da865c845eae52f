import { CoreTimeUtils } from '@core/services/utils/time';
import type { RefusedPiece } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { sortMessages } from '../services/messages/format';
import type { ConversationMessage, LegacyMessage } from '../services/types';

/** A message on the screen. */
export type ShownMessage = ConversationMessage &
    Partial<LegacyMessage> & {
        /** Stays the same when the site gives the message its id. */
        key: string;
        isOwn: boolean;

        /** It is on its way. */
        isSending?: boolean;

        /** The site has refused it. It stands where the conversation was by then. */
        refused?: RefusedPiece;

        /** It has more than words: markup, or something that filters may replace. */
        isRich: boolean;

        /** It is the first one of its day. */
        showDate: boolean;

        /** Its author hasn't written the one before, too. */
        showUserData: boolean;

        /** Others are missing before it. */
        isAfterGap: boolean;
    };

/** Where messages are missing: after this one. */
export interface MessageGap {
    id?: number;
    timecreated: number;

    /** How many they are. */
    size: number;
}

const RICH_TEXT = /[<&$\\[{]/;

/** The messages of an open conversation, the oldest first. What is read again changes only what is different. */
export class AddonMessagesMessageList {
    items: ShownMessage[] = [];

    /** Between the messages around an old one and the newest. */
    gap?: MessageGap;

    private readonly currentUserId = CoreSites.getCurrentSiteUserId();
    private lastKey = 0;

    /** Those that the site has. */
    get onSite(): ShownMessage[] {
        return this.items.filter(({ id }) => id);
    }

    /** Those on the site from the gap on. */
    get afterGap(): ShownMessage[] {
        const { gap, onSite } = this;

        return gap ? onSite.filter(message => isLater(message, gap)) : onSite;
    }

    has(id?: number): boolean {
        return !!id && this.items.some(message => message.id === id);
    }

    /**
     * Takes in what was read.
     *
     * @param isNewest Whether it begins with the newest message, so that what is missing from it is gone.
     * @param completeFrom The time, in milliseconds, from which on nothing was left out.
     * @returns Messages of others that were not there.
     */
    merge(messages: ConversationMessage[], isNewest: boolean, completeFrom = Infinity): ShownMessage[] {
        const known = new Map(this.items.map(item => [getIdentity(item), item]));
        const read = new Set<string>();
        const added: ShownMessage[] = [];

        for (const message of messages) {
            const identity = getIdentity(message);
            const item = known.get(identity);

            read.add(identity);
            if (item) {
                // What waits can be deleted only by the record of the device. Older sites count by what was read meanwhile.
                Object.assign(item, message.pending ? message : 'read' in message && { read: message.read });
            } else {
                added.push(this.toItem(message));
                known.set(identity, added.at(-1)!);
            }
        }

        const isGone = (item: ShownMessage): boolean =>
            !item.refused && isNewest && !read.has(getIdentity(item)) && (!item.id || item.timecreated > completeFrom);
        const kept = this.items.filter(item => !isGone(item));

        if (added.length || kept.length < this.items.length) {
            this.items = [...kept, ...added];
            this.arrange();
        }

        return added.filter(({ isOwn }) => !isOwn);
    }

    /** Shows a message that is being sent. */
    add(text: string): ShownMessage {
        const item = this.toItem({
            text,
            useridfrom: this.currentUserId,
            timecreated: CoreTimeUtils.now(),
            pending: true,
        });

        item.isSending = true;
        this.items = [...this.items, item];
        this.arrange();

        return item;
    }

    /** The site has it now, or it waits. */
    settle(item: ShownMessage, record: Partial<ConversationMessage>): void {
        Object.assign(item, record, { isSending: false });
        item.isRich = RICH_TEXT.test(item.text);
        this.arrange();
    }

    remove(item: ShownMessage): void {
        this.items = this.items.filter(({ key }) => key !== item.key);
        this.arrange();
    }

    /** Shows all that the site has refused, and no other. */
    setRefused(works: RefusedPiece[]): void {
        const refused = works.map(work => ({
            ...this.toItem({ text: work.text, useridfrom: this.currentUserId, timecreated: work.time }),
            key: work.row,
            refused: work,
        }));

        this.items = [...this.items.filter(item => !item.refused), ...refused];
        this.arrange();
    }

    /** Forgets all that was read. */
    clear(): void {
        this.items = this.items.filter(({ refused }) => refused);
        this.gap = undefined;
    }

    setGap(gap?: MessageGap): void {
        this.gap = gap;
        this.arrange();
    }

    /** Forgets what comes before the gap. */
    removeBeforeGap(): void {
        const { gap } = this;

        if (gap) {
            this.items = this.items.filter(message => !message.id || isLater(message, gap));
            this.setGap();
        }
    }

    private toItem(message: ConversationMessage): ShownMessage {
        return {
            ...message,
            key: `${++this.lastKey}`,
            isOwn: message.useridfrom === this.currentUserId,
            isRich: RICH_TEXT.test(message.text),
            showDate: false,
            showUserData: false,
            isAfterGap: false,
        };
    }

    private arrange(): void {
        let previous: ShownMessage | undefined;
        let previousDay = '';
        let isBeforeGap = !!this.gap;

        for (const item of sortMessages(this.items)) {
            const day = new Date(item.timecreated).toDateString();

            item.showDate = day !== previousDay;
            item.showUserData = !item.isOwn && (item.showDate || previous?.useridfrom !== item.useridfrom);
            item.isAfterGap = isBeforeGap && isLater(item, this.gap!);
            isBeforeGap &&= !item.isAfterGap;
            [previous, previousDay] = [item, day];
        }
    }
}

type Place = Pick<ConversationMessage, 'id' | 'timecreated'>;

export const isLater = (message: Place, other: Place): boolean =>
    message.timecreated > other.timecreated ||
    (message.timecreated === other.timecreated && (message.id ?? 0) > (other.id ?? 0));

/** Texts of the site can differ from one read to the next. */
const getIdentity = ({ id, text, timecreated }: ConversationMessage): string =>
    id ? String(id) : `${timecreated}#${text}`;
