import { Injectable } from '@angular/core';
import { CoreWSError } from '@core/classes/errors/wserror';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreTimeUtils } from '@core/services/utils/time';
import { makeSingleton } from '@core/singletons/singletons';
import { sortAndStringify } from '@core/utils/objects';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { ACTIVITY_LOG_TABLE, type ActivityLogRecord } from './database/log';

type LogData = Record<string, unknown>;

/** Tells the site what the user looks at, now or after the next connection. */
@Injectable({ providedIn: 'root' })
export class CoreCourseLogHelperProvider {
    /** Site synchronisations under way, by site: two at once would send every report twice. */
    private readonly siteSyncs = new Map<string, Promise<void>>();

    /**
     * Rejects only when the site refuses the report.
     *
     * @param ws The site's function that takes the report.
     * @param componentId The activity's own id.
     */
    async log(ws: string, data: LogData, component: string, componentId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        const store = (): Promise<void> => this.storeOffline(ws, data, component, componentId, site.getId());
        if (!CoreNetwork.isOnline()) {
            return store();
        }

        try {
            await this.logOnline(ws, data, site.getId());
        } catch (error) {
            if (isRefusedBySite(error)) {
                throw error;
            }

            await store();
        }
    }

    async logOnline(ws: string, data: LogData, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        const answer = await site.write<{ status?: boolean; warnings?: { warningcode: string; message: string }[] }>(
            ws,
            { ...data },
        );
        if (!answer.status) {
            throw new CoreWSError(answer.warnings?.[0] ?? { warningcode: 'errorlog', message: 'Error logging data.' });
        }

        // The site has it, whatever happens here.
        await ignoreErrors(this.deleteWSLogs(ws, data, site.getId()));
    }

    async storeOffline(
        ws: string,
        data: LogData,
        component: string,
        componentId: number,
        siteId?: string,
    ): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        const row: ActivityLogRecord = {
            component,
            componentid: componentId,
            ws,
            data: sortAndStringify(data),
            time: CoreTimeUtils.timestamp(),
        };
        await site.getDb().insertRecord(ACTIVITY_LOG_TABLE, row);
    }

    async getLogs(component: string, componentId: number, siteId?: string): Promise<ActivityLogRecord[]> {
        const site = await CoreSites.getSite(siteId);

        return site.getDb().getRecords(ACTIVITY_LOG_TABLE, { component, componentid: componentId });
    }

    async getAllLogs(siteId?: string): Promise<ActivityLogRecord[]> {
        const site = await CoreSites.getSite(siteId);

        return site.getDb().getRecords(ACTIVITY_LOG_TABLE);
    }

    async deleteLogs(component: string, componentId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.getDb().deleteRecords(ACTIVITY_LOG_TABLE, { component, componentid: componentId });
    }

    /** Deletes the reports with these parameters, whatever their activity. */
    async deleteWSLogs(ws: string, data: LogData, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.getDb().deleteRecords(ACTIVITY_LOG_TABLE, { ws, data: sortAndStringify(data) });
    }

    /** Deletes the activity's reports to this function, whatever their parameters. */
    async deleteWSLogsByComponent(component: string, componentId: number, ws: string, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.getDb().deleteRecords(ACTIVITY_LOG_TABLE, { component, componentid: componentId, ws });
    }

    /** Sends all stored reports. */
    async syncSite(siteId?: string): Promise<void> {
        const id = (await CoreSites.getSite(siteId)).getId();
        const known = this.siteSyncs.get(id);
        if (known) {
            return known;
        }

        const sync = this.getAllLogs(id)
            .then(logs => this.syncLogs(getUniqueLogs(logs), id))
            .finally(() => this.siteSyncs.delete(id));
        this.siteSyncs.set(id, sync);

        return sync;
    }

    /** Sends the stored reports of one activity. */
    async syncActivity(component: string, componentId: number, siteId?: string): Promise<void> {
        const id = (await CoreSites.getSite(siteId)).getId();
        await this.syncLogs(getUniqueLogs(await this.getLogs(component, componentId, id)), id);
    }

    /** Rejects with the first failure, once all were tried. Reports that the site refuses are gone then. */
    protected async syncLogs(logs: ActivityLogRecord[], siteId: string): Promise<void> {
        await allPromises(
            logs.map(async ({ ws, data: json }) => {
                const data = CoreTextUtils.parseJSON<LogData>(json || '{}', {});

                try {
                    await this.logOnline(ws, data, siteId);
                } catch (error) {
                    if (isRefusedBySite(error)) {
                        await ignoreErrors(this.deleteWSLogs(ws, data, siteId));
                    }

                    throw error;
                }
            }),
        );
    }
}

/** The site can't be told when something was looked at, so once is enough. */
function getUniqueLogs(logs: ActivityLogRecord[]): ActivityLogRecord[] {
    const getKey = ({ component, componentid, ws, data }: ActivityLogRecord): string =>
        JSON.stringify([component, componentid, ws, data]);

    return [...new Map(logs.map(log => [getKey(log), log])).values()];
}

export const CoreCourseLogHelper = makeSingleton(CoreCourseLogHelperProvider);
