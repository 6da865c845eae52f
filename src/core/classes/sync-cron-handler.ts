import type { CronHandler } from '@core/services/cron';
import { CoreSites } from '@core/services/sites';

/** A job that sends what the user did without a connection. Its code is loaded when there is an account that may have such work. */
export abstract class CoreSyncCronHandlerBase implements CronHandler {
    abstract readonly name: string;

    /** @param siteId All accounts without it. */
    protected abstract sync(siteId?: string, force?: boolean): Promise<unknown>;

    async execute(siteId?: string, force?: boolean): Promise<void> {
        if (siteId || (await CoreSites.hasSites())) {
            await this.sync(siteId, force);
        }
    }

    getInterval(): number {
        return 300_000;
    }
}
