/*
 * Turns a plug-in's declaration into what the block feature draws. Depending on the declared type,
 * a block is either a title that links to a page of the plug-in or content shown in place. Both
 * ways pass the same arguments, so the plug-in's method learns where the block is.
 */
import type { BlockDisplayData, BlockTypeHandler } from '@core/features/block/services/block-delegate';
import { CoreBlockOnlyTitleComponent } from '@core/features/block/components/only-title/only-title';
import type { CourseBlock } from '@core/features/course/services/types';
import { CoreSitePluginsBlockComponent } from '../../components/block/block';
import { removeFirst } from './kind-name';
import { CoreSitePluginsEntryHandler } from './entry-handler';

export class CoreSitePluginsBlockHandler extends CoreSitePluginsEntryHandler implements BlockTypeHandler {
    readonly blockName = removeFirst(this.plugin, this.handlerSchema, 'block_');

    getDisplayData(block: CourseBlock, contextLevel: string, instanceId: number): BlockDisplayData | undefined {
        const { plugin, handlerSchema, initResult, title } = this;
        // The class built from the block's name applies only when the declaration leaves it
        // undefined.
        const { class: className = `block_${this.blockName}`, type } = handlerSchema.displaydata ?? {};
        // Without a method there is no content to ask for, so no display data is given, not even a
        // title.
        if (!handlerSchema.method) {
            return undefined;
        }

        const args = { contextlevel: contextLevel, instanceid: instanceId, blockid: block.instanceid };
        // Here the content waits until the user follows the link; any other type, or none, shows
        // it in the block itself.
        if (type === 'title') {
            return {
                title,
                class: className,
                component: CoreBlockOnlyTitleComponent,
                link: this.getPage(args),
                linkParams: this.getPageParams(args),
            };
        }

        return {
            title,
            class: className,
            component: CoreSitePluginsBlockComponent,
            componentData: {
                component: plugin.component,
                method: handlerSchema.method,
                args,
                initResult,
            },
        };
    }
}
