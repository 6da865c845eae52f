/*
 * Keeps a list of keys on the window that shows an outside driver whether work is pending.
 * Requests, downloads, page changes, visible loading indicators and direct callers add keys
 * through `block` and take them away through `unblock`. The first key brings a delay key along,
 * which stays until the others are gone, some ticks have passed and no indicator is visible.
 * `init` sets up the observer and the wrappers, and creates the list if the page has none.
 */
import { Injectable } from '@angular/core';
import { FileTransfer } from '@core/native/file-transfer';
import { NgZone } from '@core/singletons/angular';
import { makeSingleton } from '@core/singletons/singletons';
import { nextTick, nextTicks } from '@core/utils/timing';
import { log } from './log';

/** Where the driver looks: the site's own pages tell there, too, what they are busy with. */
interface DriverGlobals {
    Q?: { util?: { pending_js?: string[] } };
}

const DELAY_KEY = 'DELAY';
const MUTATION_KEY = 'dom-mutation';
const BLOCKED_KEY = 'blocked';

/** Most animations take no longer. */
const QUIET_TIME = 500;
const POLL_INTERVAL = 100;
const SETTLING_TICKS = 10;
const BLOCKERS = 'div.core-loading-container, ion-loading';

/** Tells a test driver whether the app is busy: as long as the list has a key, it is. */
@Injectable({ providedIn: 'root' })
export class TestingBehatBlockingService {
    protected initialized = false;
    protected keyIndex = 0;
    protected waitingBlocked = false;
    protected recentMutation = false;
    protected lastMutation = 0;

    /**
     * While the global list doesn't exist, reading gives a new empty array each time and writing
     * does nothing.
     */
    protected get pendingList(): string[] {
        return (window as DriverGlobals).Q?.util?.pending_js ?? [];
    }

    protected set pendingList(list: string[]) {
        const { util } = (window as DriverGlobals).Q ?? {};
        if (util?.pending_js) {
            util.pending_js = list;
        }
    }

    init(): void {
        // A second run would wrap the wrappers again and count each request twice.
        if (this.initialized) {
            return;
        }

        const globals = window as DriverGlobals;

        this.initialized = true;
        this.watchPage();
        wrapRequests(this);
        wrapDownloads(this);
        // Keeps what is already there, so keys that the page has put into the list survive.
        globals.Q ??= {};
        globals.Q.util ??= {};
        globals.Q.util.pending_js ??= [];
        log('Initialized!');
    }

    /** Gives the key that `unblock` takes. */
    block(key = ''): string {
        // This is the global array itself, not a copy, so the pushes below are visible to the
        // driver at once.
        const { pendingList } = this;
        const usedKey = key || `generated-${this.keyIndex++}`;

        // On an empty list, `block('a')` gives `DELAY,a`. After `unblock('a')` one key is left,
        // which is the sign to begin settling.
        if (!pendingList.length) {
            pendingList.push(DELAY_KEY);
        }
        pendingList.push(usedKey);
        log(`PENDING+: ${pendingList.join()}`);

        return usedKey;
    }

    async unblock(key: string): Promise<void> {
        // Takes away all entries with this key, so two blocks under the same key end with the
        // first unblock.
        this.pendingList = this.pendingList.filter(other => other !== key);
        log(`PENDING-: ${this.pendingList.join()}`);

        // With more keys left, a later call does the settling; with none, there is nothing to end.
        if (this.pendingList.length !== 1) {
            return;
        }
        // Ticks take long in a page that nobody sees.
        if (!document.hidden) {
            await nextTicks(SETTLING_TICKS);
        }

        // May add the key for visible indicators, and the delay key then stays too.
        await this.checkUIBlocked();
        // Looks again, because new work may have begun during the waits above.
        if (this.pendingList.length === 1) {
            this.pendingList = [];
            log('PENDING-: ');
        }
    }

    /** Counts as busy until the page has had time to react. */
    async delay(): Promise<void> {
        // The key itself is gone at once. What keeps the list busy is the delay key that came with
        // it, which goes through the settling in `unblock`. Nothing is awaited, so callers go on
        // immediately.
        void this.unblock(this.block('forced-delay'));
    }

    async checkUIBlocked(): Promise<void> {
        await nextTick();

        // Elements that aren't laid out have no client rects, and indicators in inert slides don't
        // count.
        const isBlocked = [...document.querySelectorAll<HTMLElement>(BLOCKERS)].some(
            element => element.getClientRects().length && !element.closest('.core-slide[inert]'),
        );

        // The flag pairs one block with one unblock, however often this check runs meanwhile.
        if (isBlocked && !this.waitingBlocked) {
            this.block(BLOCKED_KEY);
            this.waitingBlocked = true;
        } else if (!isBlocked && this.waitingBlocked) {
            // `unblock` runs synchronously up to its first wait, so the flag is already down when
            // the nested check reads it.
            void this.unblock(BLOCKED_KEY);
            this.waitingBlocked = false;
        }
    }

    private watchPage(): void {
        // A burst of changes shares one key: the first adds it and starts the timer, later ones
        // only move the time of the last change.
        const observer = new MutationObserver(() => {
            this.lastMutation = Date.now();
            if (!this.recentMutation) {
                this.recentMutation = true;
                this.block(MUTATION_KEY);
                setTimeout(() => this.pollRecentMutation(), QUIET_TIME);
            }

            void this.checkUIBlocked();
        });

        observer.observe(document, { attributes: true, childList: true, subtree: true });
    }

    private pollRecentMutation(): void {
        // With changes at 0 and 450 ms, the look at 500 ms finds only 50 ms of quiet. It then
        // polls every 100 ms and lets go at about 1000 ms.
        if (Date.now() - this.lastMutation > QUIET_TIME) {
            this.recentMutation = false;
            void this.unblock(MUTATION_KEY);
        } else {
            setTimeout(() => this.pollRecentMutation(), POLL_INTERVAL);
        }
    }
}

export const TestingBehatBlocking = makeSingleton(TestingBehatBlockingService);

/** Every request of the page counts as something to wait for. */
function wrapRequests(blocking: TestingBehatBlockingService): void {
    const open = XMLHttpRequest.prototype.open as (this: XMLHttpRequest, ...args: unknown[]) => void;
    let requestIndex = 0;

    XMLHttpRequest.prototype.open = function (this: XMLHttpRequest, ...args: unknown[]): void {
        NgZone.run(() => {
            const key = `httprequest-${requestIndex++}`;

            try {
                blocking.block(key);
                this.addEventListener('loadend', () => void blocking.unblock(key));
                open.apply(this, args);
            } catch (error) {
                // `loadend` follows success, failure and abort, but it won't come when `open`
                // itself throws, so the key is released here.
                void blocking.unblock(key);

                throw error;
            }
        });
    };
}

/** They come as streams, and no request tells their end. */
function wrapDownloads(blocking: TestingBehatBlockingService): void {
    const transfers = FileTransfer.instance;
    // Bound before the method is replaced; otherwise the wrapper would end up calling itself.
    const create = transfers.create.bind(transfers);

    transfers.create = () => {
        const transfer = create();
        const download = transfer.download.bind(transfer);

        // Writes onto the same transfer object, so its other members keep working. The `finally`
        // releases the key for failed downloads as well.
        return Object.assign(transfer, {
            async download(...args: Parameters<typeof download>) {
                const key = blocking.block();

                try {
                    return await download(...args);
                } finally {
                    void blocking.unblock(key);
                }
            },
        });
    };
}
