import { Injectable } from '@angular/core';
import { CoreWSError } from '@core/classes/errors/wserror';
import type { Outbox } from '@core/classes/outbox/outbox';
import { CoreOutboxSyncProvider } from '@core/classes/outbox/outbox-sync';
import { SecureStore } from '@core/native/secure-store';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreTimeUtils } from '@core/services/utils/time';
import { makeSingleton } from '@core/singletons/singletons';
import { sortAndStringify } from '@core/utils/objects';
import { ACTIVITY_LOG_TABLE, type ActivityLogRecord } from './database/log';

type LogData = Record<string, unknown>;

/** Stands in the data of reports whose secrets are in the secure store. No function of the site has such a parameter. */
const HAS_SECRETS = '(secrets)';

const getSyncId = (component: string, componentId: number): string => `${component}#${componentId}`;

/** Nobody has to hear that a report was refused. */
export const ACTIVITY_REPORTS: Outbox<ActivityLogRecord> = {
    table: ACTIVITY_LOG_TABLE,
    isTrivial: true,
    getItem: ({ component, componentid }) => ({ syncId: getSyncId(component, componentid) }),
    send: async (report, siteId) => {
        const { [HAS_SECRETS]: hasSecrets, ...data } = CoreTextUtils.parseJSON<LogData>(report.data || '{}', {});
        const secrets = hasSecrets ? await SecureStore.get(getSecretsKey(report, siteId)) : undefined;

        await CoreCourseLogHelper.logOnline(
            report.ws,
            { ...data, ...(secrets && CoreTextUtils.parseJSON<LogData>(secrets, {})) },
            siteId,
        );
    },
    removeFiles: async (report, siteId) => {
        if (report.data.includes(HAS_SECRETS)) {
            await SecureStore.delete(getSecretsKey(report, siteId));
        }
    },
};

/** Equal reports share them. */
const getSecretsKey = ({ ws, data }: Pick<ActivityLogRecord, 'ws' | 'data'>, siteId: string): string =>
    `${siteId}:log:${ws}:${data}`;

/** Tells the site what the user looks at, now or after the next connection. */
@Injectable({ providedIn: 'root' })
export class CoreCourseLogHelperProvider extends CoreOutboxSyncProvider {
    protected override readonly outboxes = [ACTIVITY_REPORTS];

    constructor() {
        super('CoreCourseLogHelperProvider');
    }

    /**
     * Rejects only when the site refuses the report.
     *
     * @param ws The site's function that takes the report.
     * @param componentId The activity's own id.
     * @param secrets Further parameters that nobody else may read, such as a password.
     */
    async log(
        ws: string,
        data: LogData,
        component: string,
        componentId: number,
        siteId?: string,
        secrets?: LogData,
    ): Promise<void> {
        const report = await this.storeOffline(ws, data, component, componentId, siteId, secrets);

        await this.deliver(ACTIVITY_REPORTS, report, siteId);
    }

    async logOnline(ws: string, data: LogData, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        const answer = await site.write<{ status?: boolean; warnings?: { warningcode: string; message: string }[] }>(
            ws,
            { ...data },
            { isSecondary: true, typeExpected: 'record' },
        );
        if (!answer.status) {
            throw new CoreWSError(answer.warnings?.[0] ?? { warningcode: 'errorlog', message: 'Error logging data.' });
        }
    }

    /** The site can't be told when something was looked at, so an equal report takes the place of an older one. */
    async storeOffline(
        ws: string,
        data: LogData,
        component: string,
        componentId: number,
        siteId?: string,
        secrets?: LogData,
    ): Promise<Omit<ActivityLogRecord, 'time'>> {
        const site = await CoreSites.getSite(siteId);
        const storedData = secrets ? { ...data, [HAS_SECRETS]: true } : data;
        const report = { component, componentid: componentId, ws, data: sortAndStringify(storedData) };
        const values = Object.values(report);

        if (secrets) {
            await SecureStore.set(getSecretsKey(report, site.getId()), JSON.stringify(secrets));
        }
        await site.getDb().executeBatch([
            [
                `DELETE FROM ${ACTIVITY_LOG_TABLE} WHERE component = ? AND componentid = ? AND ws = ? AND data = ?`,
                values,
            ],
            // Two different reports of one second are two.
            [
                `INSERT INTO ${ACTIVITY_LOG_TABLE} (component, componentid, ws, data, time)
                SELECT ?, ?, ?, ?, MAX(?, COALESCE(MAX(time), 0) + 1) FROM ${ACTIVITY_LOG_TABLE}`,
                [...values, CoreTimeUtils.timestamp()],
            ],
        ]);

        return report;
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

    /** Sends the stored reports of one activity. */
    async syncActivity(component: string, componentId: number, siteId?: string): Promise<void> {
        await this.syncItem(getSyncId(component, componentId), siteId);
    }
}

export const CoreCourseLogHelper = makeSingleton(CoreCourseLogHelperProvider);
