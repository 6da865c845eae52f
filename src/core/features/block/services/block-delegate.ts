import { Injectable, type Type } from '@angular/core';
import type { Params } from '@angular/router';
import { type Observable, Subject } from 'rxjs';
import { CoreDelegate, type DelegateHandler } from '@core/classes/delegate';
import type { CourseBlock } from '@core/features/course/services/types';
import type { NavigationOptions } from '@core/services/navigator';
import { CoreTextUtils } from '@core/services/utils/text';
import { makeSingleton } from '@core/singletons/singletons';

/** How the app shows a block. */
export interface BlockDisplayData {
    /** A language key or a text. */
    title: string;
    class?: string;

    /** Usually made from `CoreBlockBaseComponent`, whose inputs it gets. */
    component: Type<object>;

    /** Site path that a block opens which is no more than a title. */
    link?: string;
    linkParams?: Params;
    navOptions?: NavigationOptions;

    /** Further inputs of the component. */
    componentData?: Record<string, unknown>;
}

/** Teaches the app one type of block. Extend `CoreBlockBaseHandler`. */
export interface BlockTypeHandler extends DelegateHandler {
    /** The type, as the site calls it. */
    blockName: string;

    /** Nothing hides the block. */
    getDisplayData?(
        block: CourseBlock,
        contextLevel: string,
        instanceId: number,
    ): undefined | BlockDisplayData | Promise<undefined | BlockDisplayData>;
}

/** Knows the types of blocks that the app can show. */
@Injectable({ providedIn: 'root' })
export class CoreBlockDelegateService extends CoreDelegate<BlockTypeHandler> {
    protected override readonly handlerNameProperty = 'blockName';
    protected override readonly featurePrefix = 'CoreBlockDelegate_';

    private readonly blocksUpdate = new Subject<void>();

    /** Emits when types may have come or gone, for instance with the plug-ins of a site. */
    readonly blocksUpdateObservable: Observable<void> = this.blocksUpdate.asObservable();

    constructor() {
        super('CoreBlockDelegate');
    }

    /** Gives nothing for types that the app doesn't know. */
    async getBlockDisplayData(
        block: CourseBlock,
        contextLevel: string,
        instanceId: number,
    ): Promise<BlockDisplayData | undefined> {
        if (block.configs?.length) {
            block.configsRecord ??= Object.fromEntries(
                block.configs.map(config => [config.name, { ...config, value: readValue(config.value) }]),
            );
        }

        return this.executeFunctionOnEnabled(block.name, 'getDisplayData', [block, contextLevel, instanceId]);
    }

    isBlockSupported(name: string): boolean {
        return this.hasHandler(name, true);
    }

    /** Whether people would see one of them. */
    hasSupportedBlock(blocks: Partial<CourseBlock>[]): boolean {
        return blocks.some(
            block => (block.visible ?? true) && !isEmptyText(block) && this.isBlockSupported(block.name ?? ''),
        );
    }

    protected override onHandlersUpdated(): void {
        this.blocksUpdate.next();
    }
}

export const CoreBlockDelegate = makeSingleton(CoreBlockDelegateService);

/** Teachers leave blocks behind that they have emptied. */
export function isEmptyText({ name, contents }: Partial<CourseBlock>): boolean {
    return name === 'html' && !contents?.content?.trim();
}

/** Sites send values in JSON. Components read texts. */
function readValue(value: string): string {
    const parsed = CoreTextUtils.parseJSON<unknown>(value, value);

    return typeof parsed === 'string' || typeof parsed === 'number' ? String(parsed) : value;
}
