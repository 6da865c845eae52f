/*
 * Declares the online users block as pre-rendered, with no component class of its own.
 */
import { providePreRenderedBlock } from '@core/features/block/block-type';

export const AddonBlockOnlineUsersModule = providePreRenderedBlock({
    name: 'AddonBlockOnlineUsers',
    blockName: 'online_users',
    title: 'addon.block_onlineusers.pluginname',
    class: 'addon-block-online-users',
});
