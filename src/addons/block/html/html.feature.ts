/*
 * Registers the HTML block as pre-rendered content.
 */
import { providePreRenderedBlock } from '@core/features/block/block-type';

export const AddonBlockHtmlModule = providePreRenderedBlock({
    name: 'AddonBlockHtml',
    blockName: 'html',
    // Without a title it stays empty.
    title: block => block.contents?.title ?? '',
    class: 'addon-block-html',
});
