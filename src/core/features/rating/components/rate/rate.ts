/*
 * Offers the ratings of a scale, sends the chosen one and keeps the shown value in step with the
 * site and the device. Changed inputs lead to `read`, which prefers a rating that waits on the
 * device to the one in `ratingInfo`. `rate` sets the choice at once and takes it back on failure.
 * Events about accepted and synced ratings start `read` again, and `isSending` keeps such a read
 * from replacing a choice that is still on its way.
 */
import { Component, EventEmitter, Input, type OnChanges, type OnDestroy, Output } from '@angular/core';
import { CoreComboboxComponent } from '@core/components/combobox/combobox';
import { BASIC_PARTS, FORM_PARTS } from '@core/components/parts';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { UNSET_RATING } from '@core/site-protocol/rating';
import { CoreEvents, type CoreEventsData, type ListenerHandle } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import { CoreRating } from '../../services/rating';
import { CoreRatingOffline } from '../../services/rating-offline';
import { CoreRatingSync } from '../../services/rating-sync';
import type { RatedItemEntry, RatingInfo } from '../../services/types';

type SyncedData = CoreEventsData['core_rating_synced'];
type AcceptedData = CoreEventsData['core_rating_accepted'];

/** Lets the user rate a post or an entry, if the site allows it. */
@Component({
    selector: 'core-rating-rate',
    imports: [BASIC_PARTS, CoreComboboxComponent, FORM_PARTS],
    templateUrl: './rate.html',
    styleUrl: './rate.scss',
})
export class CoreRatingRateComponent implements OnChanges, OnDestroy {
    @Input({ required: true }) ratingInfo!: RatingInfo;
    @Input({ required: true }) contextLevel!: string;
    @Input({ required: true }) instanceId!: number;
    @Input({ required: true }) itemId!: number;

    /** What the thing is a part of, such as the discussion of a post. */
    @Input() itemSetId = 0;
    @Input({ required: true }) courseId!: number;

    /** One of `RATING_AGGREGATES`. */
    @Input({ required: true }) aggregateMethod!: number;
    @Input({ required: true }) scaleId!: number;

    /** Who has written what is rated. */
    @Input({ required: true }) userId!: number;

    @Output() readonly onLoading = new EventEmitter<boolean>();

    /** The site has accepted a rating. */
    @Output() readonly onUpdate = new EventEmitter<void>();

    protected readonly unset = UNSET_RATING;
    protected rating = UNSET_RATING;
    /** What can be chosen. */
    protected choices: { value: number; name: string }[] = [];
    /**
     * The rating is only on the device so far. While this is false, `readAfterSync` ignores syncs.
     */
    protected isWaiting = false;
    /**
     * Blocks a second `rate` and makes `read` drop its result until the first call has ended.
     */
    protected isSending = false;

    private readonly listeners: ListenerHandle[];

    constructor() {
        const siteId = CoreSites.getCurrentSiteId();

        // Subscribed once for the component's life. The handlers compare with the inputs at the
        // time of the event, so new inputs need no new listeners.
        this.listeners = [
            CoreEvents.on('core_rating_accepted', data => this.showAccepted(data), siteId),
            CoreEvents.on('core_rating_synced', data => this.readAfterSync(data), siteId),
        ];
    }

    /**
     * Undefined when the item isn't listed, the user can't rate it or ratings are disabled. It is
     * the entry itself and no copy, so what `showAccepted` writes lands in the parent's
     * `ratingInfo`.
     */
    protected get item(): RatedItemEntry | undefined {
        const item = this.ratingInfo.ratings?.find(({ itemid }) => itemid === this.itemId);

        return item?.canrate && !CoreRating.isRatingDisabledInSite() ? item : undefined;
    }

    async ngOnChanges(): Promise<void> {
        await this.read();
    }

    ngOnDestroy(): void {
        this.listeners.forEach(listener => listener.off());
    }

    protected async rate(rating: number): Promise<void> {
        // Choosing the value that is already set sends nothing.
        if (rating === this.rating || this.isSending) {
            return;
        }

        const { contextLevel, instanceId, itemId } = this;
        const { component, ratingarea } = this.ratingInfo;
        // Kept for the catch block, since the new value is set before the site has answered.
        const before = this.rating;

        this.rating = rating;
        this.isSending = true;
        try {
            const result = await CoreRating.addRating(
                component,
                ratingarea,
                contextLevel,
                instanceId,
                itemId,
                this.itemSetId,
                this.courseId,
                this.scaleId,
                rating,
                this.userId,
                this.aggregateMethod,
            );

            // No result means that the rating waits on the device instead of being accepted.
            this.isWaiting = !result;
            await CoreDomUtils.showSaved(!!result);
        } catch (error) {
            this.rating = before;
            await CoreDomUtils.showErrorModal(error);
        } finally {
            this.isSending = false;
        }
    }

    private async read(): Promise<void> {
        const { contextLevel, instanceId, itemId, scaleId } = this;
        const { component, ratingarea, scales } = this.ratingInfo;
        // A scale that isn't found gives no choices, not an error.
        const { items = [] } = scales?.find(({ id }) => id === scaleId) ?? {};

        this.onLoading.emit(true);
        try {
            // A failed look-up on the device counts as nothing waiting, while a name that fails
            // rejects the whole read.
            const [waiting, choices] = await Promise.all([
                ignoreErrors(CoreRatingOffline.getRating(contextLevel, instanceId, component, ratingarea, itemId)),
                Promise.all(items.map(async ({ value, name }) => ({ value, name: await getPlainName(name) }))),
            ]);

            // The inputs may have changed during the wait: a read begun for item 5 is dropped if
            // item 6 is set by now.
            if (itemId === this.itemId && !this.isSending) {
                this.choices = choices;
                this.isWaiting = !!waiting;
                // `??` keeps a rating of 0: with 0 waiting and 3 from the site, 0 is shown. The
                // unset value is used when neither side has a rating.
                this.rating = waiting?.rating ?? this.item?.rating ?? UNSET_RATING;
            }
        } finally {
            // Sent also when the result was dropped or an error came, so that a parent isn't left
            // in its loading state.
            this.onLoading.emit(false);
        }
    }

    /** The rating may have been given on an earlier page about the same item, which was left while it was being sent. */
    private showAccepted({ component, ratingarea, instanceid, itemid, rating }: AcceptedData): void {
        const { ratingInfo, instanceId, itemId, item } = this;

        if (
            !item ||
            component !== ratingInfo.component ||
            ratingarea !== ratingInfo.ratingarea ||
            instanceid !== instanceId ||
            itemid !== itemId
        ) {
            return;
        }

        // Has to come before `read`, which falls back on this value. An unset rating is null in
        // the entry, and `read` turns it into `UNSET_RATING` again.
        item.rating = rating === UNSET_RATING ? null : rating;
        // Not awaited, so the parent hears of the update before the reading has ended.
        void this.read();
        this.onUpdate.emit();
    }

    private async readAfterSync(data: SyncedData): Promise<void> {
        const { component, ratingArea, instanceId, itemSetId, siteId, syncId } = data;
        const { ratingInfo } = this;

        // The event is matched by item set, not by item; `isWaiting` narrows it to components
        // whose own rating was on the device.
        if (
            !this.isWaiting ||
            component !== ratingInfo.component ||
            ratingArea !== ratingInfo.ratingarea ||
            instanceId !== this.instanceId ||
            itemSetId !== this.itemSetId
        ) {
            return;
        }

        // Runs beside the read, so that telling the warnings neither delays it nor makes it fail.
        void ignoreErrors(CoreRatingSync.tellWarnings(syncId, siteId));
        // Awaited, unlike in `showAccepted`: the parent is told once the device has been asked
        // again whether a rating still waits.
        await this.read();
        this.onUpdate.emit();
    }
}
