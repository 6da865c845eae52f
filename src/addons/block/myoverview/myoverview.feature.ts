/*
 * Registers the handler of the course overview block with the block delegate as the app starts;
 * the handler brings its component later.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreBlockDelegate } from '@core/features/block/services/block-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonBlockMyOverviewHandler } from './services/block-handler';

export const AddonBlockMyOverviewModule = makeEnvironmentProviders([
    onAppStart(() => CoreBlockDelegate.registerHandler(AddonBlockMyOverviewHandler.instance)),
]);
