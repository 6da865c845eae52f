import { makeEnvironmentProviders } from '@angular/core';
import { CoreBlockDelegateService } from './services/block-delegate';
import { CoreBlockHelperProvider } from './services/block-helper';

export const CORE_BLOCK_SERVICES = [CoreBlockDelegateService, CoreBlockHelperProvider];

/** Nothing of its own: each type of block is an add-on that registers its handler. */
export const CoreBlockModule = makeEnvironmentProviders([]);
