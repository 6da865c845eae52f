import { type EnvironmentProviders, makeEnvironmentProviders, type Type } from '@angular/core';
import type { CourseBlock } from '@core/features/course/services/types';
import { onAppStart } from '@core/utils/feature';
import { type BlockDisplayData, CoreBlockDelegate } from './services/block-delegate';

interface BlockType extends Omit<BlockDisplayData, 'component' | 'title'> {
    /** The name by which a site switches the block off. */
    name: string;

    /** The type, as the site calls it. */
    blockName: string;

    /** A language key, or what gives the title of one block. */
    title: string | ((block: CourseBlock) => string);

    /** Names the block for style sheets. */
    class: string;

    loadComponent: () => Promise<Type<object>>;

    /** For a block that leads into a feature: whether the current site has that feature. */
    isEnabled?: () => boolean;

    /** Where a block leads that is no more than a title. */
    getLink?: (
        contextLevel: string,
        instanceId: number,
    ) => Pick<BlockDisplayData, 'link' | 'linkParams' | 'navOptions'>;
}

/** Teaches the app a type of block. */
export function provideBlockType(type: BlockType): EnvironmentProviders {
    const { name, blockName, title, loadComponent, isEnabled = () => true, getLink } = type;

    return makeEnvironmentProviders([
        onAppStart(() =>
            CoreBlockDelegate.registerHandler({
                name,
                blockName,
                isEnabled: async () => isEnabled(),
                getDisplayData: async (block, contextLevel, instanceId) => ({
                    title: typeof title === 'string' ? title : title(block),
                    class: type.class,
                    component: await loadComponent(),
                    ...getLink?.(contextLevel, instanceId),
                }),
            }),
        ),
    ]);
}

/** A type of block that the site draws. */
export function providePreRenderedBlock(type: Omit<BlockType, 'loadComponent'>): EnvironmentProviders {
    return provideBlockType({
        ...type,
        loadComponent: async () =>
            (await import('./components/pre-rendered/pre-rendered')).CoreBlockPreRenderedComponent,
    });
}

/** A type of block that is a title and leads to a page. */
export function provideTitleBlock(
    type: Omit<BlockType, 'loadComponent'> & Required<Pick<BlockType, 'getLink'>>,
): EnvironmentProviders {
    return provideBlockType({
        ...type,
        loadComponent: async () => (await import('./components/only-title/only-title')).CoreBlockOnlyTitleComponent,
    });
}
