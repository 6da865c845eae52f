/*
 * Keeps the comment count of one item up to date and leads to the page with the comments. The five
 * inputs that make up the address decide which count is read, and a change to one of them starts
 * loadCount. Events of the current site either adjust the count in place or have it read again. As
 * inputs can change during a request, loadCount only accepts an answer for the address that still
 * holds.
 */
import { NgTemplateOutlet } from '@angular/common';
import {
    booleanAttribute,
    Component,
    EventEmitter,
    Input,
    type OnChanges,
    type OnDestroy,
    type OnInit,
    Output,
    type SimpleChanges,
} from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import { CoreComments } from '../../services/comments';

/** Says how many comments something has, and opens them. */
@Component({
    selector: 'core-comments',
    imports: [BASIC_PARTS, LIST_PARTS, NgTemplateOutlet],
    templateUrl: './comments.html',
})
export class CoreCommentsCommentsComponent implements OnInit, OnChanges, OnDestroy {
    @Input({ required: true }) contextLevel!: string;
    @Input({ required: true }) instanceId!: number;

    /** The plug-in of the site that the comments belong to. */
    @Input({ required: true }) component!: string;
    @Input({ required: true }) itemId!: number;
    @Input() area = '';

    /** What is commented on: the title of the comments. */
    @Input() title?: string;
    @Input() courseId?: number;

    /** Shows a row of a list in place of a button. */
    @Input({ transform: booleanAttribute }) showItem = false;

    @Output() readonly onLoading = new EventEmitter<boolean>();

    protected count?: string;
    /**
     * Read once, when the component is made. If true, loadCount returns before it asks for a count
     * or emits onLoading.
     */
    protected readonly isDisabled = CoreComments.areCommentsDisabledInSite();

    private listeners: ListenerHandle[] = [];

    ngOnInit(): void {
        const siteId = CoreSites.getCurrentSiteId();

        // A changed count must match the exact item. A refresh is checked by context and instance
        // only, so it reaches the counts of all items there. The sync event calls the component
        // componentName, which is renamed to fit isOwnItem.
        this.listeners = [
            CoreEvents.on(
                'core_comments_count_changed',
                data => {
                    if (this.isOwn(data) && this.isOwnItem(data)) {
                        this.changeCount(data.countChange);
                    }
                },
                siteId,
            ),
            CoreEvents.on(
                'core_comments_refresh_comments',
                data => this.isOwn(data) && void ignoreErrors(this.doRefresh()),
                siteId,
            ),
            CoreEvents.on(
                'core_comments_autom_synced',
                ({ componentName, ...data }) =>
                    this.isOwn(data) && this.isOwnItem({ component: componentName, ...data }) && void this.loadCount(),
                siteId,
            ),
        ];
    }

    /**
     * Angular calls this before ngOnInit, so the first count is requested here. A new title or
     * courseId doesn't affect the count and causes no request.
     */
    ngOnChanges(changes: SimpleChanges): void {
        if (['contextLevel', 'instanceId', 'component', 'itemId', 'area'].some(name => changes[name])) {
            void this.loadCount();
        }
    }

    ngOnDestroy(): void {
        this.listeners.forEach(listener => listener.off());
    }

    /** Reads the count from the site again. */
    async doRefresh(): Promise<void> {
        // Must come before loadCount, which could otherwise get the stored count. If it fails, the
        // count is still read.
        await ignoreErrors(CoreComments.invalidateCommentsData(...this.address));
        await this.loadCount();
    }

    protected async openComments(): Promise<void> {
        const { contextLevel, instanceId, component, itemId, area, title, courseId } = this;

        await CoreNavigator.navigateToSitePath(`comments/${contextLevel}/${instanceId}/${component}/${itemId}`, {
            params: { area, title, courseId },
        });
    }

    /**
     * The order is that of the parameters of the CoreComments methods it is spread into.
     */
    private get address() {
        return [this.contextLevel, this.instanceId, this.component, this.itemId, this.area] as const;
    }

    private async loadCount(): Promise<void> {
        if (this.isDisabled) {
            return;
        }

        // The getter builds a new array each time, so addresses are compared as text.
        const address = String(this.address);

        this.onLoading.emit(true);
        const count = await CoreComments.getCommentsCount(...this.address);
        // If the item changed during the wait, the answer is dropped without emitting false: the
        // request for the new item is still running and will do so.
        if (address === String(this.address)) {
            this.count = count;
            this.onLoading.emit(false);
        }
    }

    /** A count such as "14+" or an unknown one stays. */
    private changeCount(change: number): void {
        // "14+" and undefined become NaN, which fails the comparison below. From "3", a change of
        // -1 gives "2".
        const count = Number(this.count);

        if (count >= 0) {
            this.count = String(count + change);
        }
    }

    private isOwn({ contextLevel, instanceId }: { contextLevel: string; instanceId: number }): boolean {
        return contextLevel === this.contextLevel && instanceId === this.instanceId;
    }

    private isOwnItem({ component, itemId, area }: { component: string; itemId: number; area: string }): boolean {
        return component === this.component && itemId === this.itemId && area === this.area;
    }
}
