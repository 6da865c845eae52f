/*
 * Provides a block that is only a title leading to the "private" page.
 */
import { provideTitleBlock } from '@core/features/block/block-type';
import { arePrivateFilesEnabled } from '@addons/privatefiles/enabled';

export const AddonBlockPrivateFilesModule = provideTitleBlock({
    name: 'AddonBlockPrivateFiles',
    blockName: 'private_files',
    title: 'addon.block_privatefiles.pluginname',
    class: 'addon-block-private-files',
    // A function, so the check runs when asked, not while this constant is built.
    isEnabled: () => arePrivateFilesEnabled(),
    getLink: () => ({ link: 'private' }),
});
