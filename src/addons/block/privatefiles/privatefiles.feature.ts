import { provideTitleBlock } from '@core/features/block/block-type';

export const AddonBlockPrivateFilesModule = provideTitleBlock({
    name: 'AddonBlockPrivateFiles',
    blockName: 'private_files',
    title: 'addon.block_privatefiles.pluginname',
    class: 'addon-block-private-files',
    getLink: () => ({ link: 'private' }),
});
