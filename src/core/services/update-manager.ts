import { Injectable } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { CoreLogger } from '@core/singletons/logger';
import { makeSingleton } from '@core/singletons/singletons';
import { CorePromisedValue } from '@core/utils/promised-value';
import { CoreConfig } from './config';
import { CoreSites } from './sites';

const VERSION_SETTING = 'versionApplied';

/** Brings what older versions of the app have stored up to date. */
@Injectable({ providedIn: 'root' })
export class CoreUpdateManagerProvider {
    /** Resolves when everything stored can be read. */
    readonly donePromise = new CorePromisedValue<void>();

    private readonly logger = CoreLogger.getInstance('CoreUpdateManagerProvider');

    async initialize(): Promise<void> {
        try {
            const { versioncode } = CoreConstants.CONFIG;

            if ((await CoreConfig.get<number>(VERSION_SETTING, 0)) < versioncode) {
                await CoreSites.migrateCurrentSiteLegacyTable();
                await CoreConfig.set(VERSION_SETTING, versioncode);
            }
        } catch (error) {
            // The next start tries again; this one must not end here.
            this.logger.error('Error applying update', error);
        } finally {
            this.donePromise.resolve();
        }
    }
}

export const CoreUpdateManager = makeSingleton(CoreUpdateManagerProvider);
