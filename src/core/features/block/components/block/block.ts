/*
 * Asks CoreBlockDelegate how the block input is to be shown and hands the component it names, with
 * its inputs, to a core-dynamic-component. A new block object makes ngOnChanges either call
 * updateBlock or, if the block is hidden, clear the component. When the delegate has nothing to
 * show, a subscription waits for the next change of handlers and then asks again. Answers come
 * asynchronously, so updateBlock compares the block it began with to the current one before it
 * writes to the shared fields.
 */
import {
    Component,
    Input,
    type OnChanges,
    type OnDestroy,
    type SimpleChanges,
    type Type,
    ViewChild,
} from '@angular/core';
import { type Subscription, take } from 'rxjs';
import { CoreDynamicComponent } from '@core/components/dynamic-component/dynamic-component';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import type { CourseBlock } from '@core/features/course/services/types';
import { CoreLogger } from '@core/singletons/logger';
import { CoreBlockDelegate } from '../../services/block-delegate';

/** Shows one block, whatever its type. Those that the app doesn't know take no room. */
@Component({
    selector: 'core-block',
    imports: [CoreDynamicComponent, CoreLoadingComponent],
    template: `
        @if (loaded && componentClass) {
            <core-dynamic-component [component]="componentClass" [data]="data" />
        } @else if (isLoading) {
            <core-loading />
        }
    `,
    styleUrl: './block.scss',
    host: {
        '[class]': 'class',
        '[class.core-block-shown]': '(loaded && !!componentClass) || isLoading',
        '[attr.role]': "componentClass ? 'region' : null",
        '[attr.aria-labelledby]': 'labelledBy || null',
    },
})
export class CoreBlockComponent implements OnChanges, OnDestroy {
    @Input() block!: CourseBlock;
    @Input() contextLevel = '';
    @Input() instanceId = 0;

    /** Further inputs of the block's component. */
    @Input() extraData?: Record<string, unknown>;

    /** Id of the element that names the block. */
    @Input() labelledBy?: string;

    @ViewChild(CoreDynamicComponent) dynamicComponent?: CoreDynamicComponent;

    data: Record<string, unknown> = {};
    loaded = false;
    class = '';
    componentClass?: Type<object>;

    private readonly logger = CoreLogger.getInstance('CoreBlockComponent');
    /** The screen of a type that the app knows is on its way. */
    protected isLoading = false;

    private waiting?: Subscription;
    private isDestroyed = false;

    async ngOnChanges(changes: SimpleChanges): Promise<void> {
        if (changes['extraData']) {
            // Changes the present object in place, so keys that a new extraData lacks keep their
            // last value until updateBlock builds a new object.
            Object.assign(this.data, this.extraData);
        }
        if (!changes['block']) {
            return;
        }

        if (this.block.visible) {
            await this.updateBlock();
        } else {
            // A handler update must not bring a hidden block back, so the wait ends too. An answer
            // still under way is dropped by the check in updateBlock.
            this.waiting?.unsubscribe();
            this.componentClass = undefined;
            this.isLoading = false;
        }
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        this.waiting?.unsubscribe();
    }

    async updateBlock(): Promise<void> {
        const { block, contextLevel, instanceId } = this;

        // Only a type with a handler gets the loading sign. The others stay without room unless an
        // answer brings a component.
        this.isLoading = CoreBlockDelegate.isBlockSupported(block.name);
        try {
            const display = await CoreBlockDelegate.getBlockDisplayData(block, contextLevel, instanceId);

            // The page has another one by now, or none.
            if (this.isDestroyed || this.block !== block || !block.visible) {
                return;
            }

            if (!display) {
                // A plug-in of the site may bring the type later.
                this.waiting?.unsubscribe();
                this.waiting = CoreBlockDelegate.blocksUpdateObservable
                    .pipe(take(1))
                    .subscribe(() => void this.updateBlock());

                // Leaves loaded as it was, but the finally block still runs and ends the loading
                // state.
                return;
            }

            this.class = display.class ?? '';
            this.componentClass = display.component;
            // Later entries win: if extraData and componentData both hold a title, the component
            // gets the one from componentData.
            this.data = {
                title: display.title,
                block,
                contextLevel,
                instanceId,
                link: display.link,
                linkParams: display.linkParams,
                navOptions: display.navOptions,
                ...this.extraData,
                ...display.componentData,
            };
        } catch (error) {
            this.logger.error(`The block ${block.name} can't be shown`, error);
        } finally {
            // If another block came in meanwhile, isLoading belongs to that block's own run and
            // keeps its value. For the same block it becomes false.
            this.isLoading &&= this.block !== block;
        }

        this.loaded = true;
    }

    /** Forgets what is stored of the block's data. */
    async invalidate(): Promise<void> {
        await this.dynamicComponent?.callComponentMethod('invalidateContent');
    }
}
