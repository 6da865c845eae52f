import { Injectable } from '@angular/core';
import { CoreOutdatedWorkError, type Outbox, type OutboxItem } from '@core/classes/outbox/outbox';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivitySyncBaseProvider } from '@core/features/course/classes/activity-sync';
import type { XAPIStatement } from '@core/features/h5p/classes/played-content';
import { CoreXAPI } from '@core/features/xapi/services/xapi';
import {
    XAPI_STATE_DELETED,
    type XAPIStatementsRow,
    type XAPIStateRow,
} from '@core/features/xapi/services/xapi-offline';
import { XAPI_STATEMENTS, XAPI_STATES } from '@core/features/xapi/waiting-rows';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { ignoreRefusal } from '@core/utils/site-refusals';
import { AddonModH5PActivity } from './h5pactivity';
import type { H5PActivityAttempt } from './types';

/** Seconds by which the clocks of the site and of the app may differ. */
const CLOCK_TOLERANCE = 2;

/** Milliseconds from which on a state has waited. Before that, a change on the site may be this device's previous state. */
const WAITING_TIME = 60_000;

/** The results of attempts that are over. */
const STATEMENTS: Outbox<XAPIStatementsRow> = {
    ...XAPI_STATEMENTS,
    isOrdered: true,
    getItem: ({ instanceid, courseid, extra, statements }) => ({
        syncId: instanceid,
        instanceId: instanceid,
        courseId: courseid,
        name: extra,
        text: describeScore(statements),
        event: { instanceId: instanceid },
    }),

    async send({ component, statements, instanceid }, siteId) {
        await CoreXAPI.postStatementsOnline(component, statements, siteId);
        await ignoreErrors(AddonModH5PActivity.invalidateAttempts(instanceid, siteId));

        const attempts = await ignoreErrors(readAttempts(instanceid, siteId), []);

        return { newId: Math.max(0, ...attempts.map(({ id }) => id)) || undefined };
    },

    /** Two attempts can have the same score. The site's ids and times tell them apart. */
    async isOnSite({ instanceid, statements }, siteId, lastId, since) {
        const { raw, max } = getScore(statements);
        const attempts = await readAttempts(instanceid, siteId);

        return attempts
            .filter(
                attempt =>
                    attempt.id > lastId &&
                    attempt.timecreated > since - CLOCK_TOLERANCE &&
                    attempt.rawscore === raw &&
                    attempt.maxscore === max,
            )
            .map(({ id }) => id)
            .sort((one, other) => one - other)[0];
    },
};

/** Where people have stopped. Nobody misses such a state when the site doesn't want it. */
const STATES: Outbox<XAPIStateRow> = {
    ...XAPI_STATES,
    isTrivial: true,
    // Without a course: nothing on its page changes.
    getItem: ({ instanceid }) => ({ syncId: instanceid, instanceId: instanceid, event: { instanceId: instanceid } }),

    async send({ component, itemid, stateid, statedata, timemodified }, siteId) {
        const key = { component, itemId: itemid, stateId: stateid };
        const { clock } = await CoreSites.getSite(siteId);
        if (clock.now() - timemodified > WAITING_TIME) {
            // The user may have gone on elsewhere meanwhile. Then the older state is forgotten without a word.
            const changed = await ignoreRefusal(CoreXAPI.getStatesSince(key, timemodified, siteId));
            if (changed?.includes(stateid)) {
                throw new CoreOutdatedWorkError(stateid);
            }
        }

        await (statedata === XAPI_STATE_DELETED
            ? CoreXAPI.deleteStateOnline(key, siteId)
            : CoreXAPI.postStateOnline(key, statedata, siteId));
        await ignoreErrors(CoreXAPI.invalidateState(key, siteId));
    },
};

/** Sends what people have done in H5P activities: first the results, in their order, then where they have stopped. */
@Injectable({ providedIn: 'root' })
export class AddonModH5PActivitySyncProvider extends CoreCourseActivitySyncBaseProvider {
    static readonly AUTO_SYNCED = 'addon_mod_h5pactivity_autom_synced';

    override readonly syncedEvent = AddonModH5PActivitySyncProvider.AUTO_SYNCED;
    protected override readonly outboxes = [STATEMENTS, STATES];
    protected override readonly componentTranslatableString = 'h5pactivity';

    constructor() {
        super('AddonModH5PActivitySyncProvider');
    }

    protected override async afterSync(item: OutboxItem, siteId: string): Promise<void> {
        await super.afterSync(item, siteId);
        if (item.courseId) {
            // Whoever has played on the device finds the new attempt there, too.
            void ignoreErrors(this.updateDownload(Number(item.syncId), siteId));
        }
    }
}

export const AddonModH5PActivitySync = makeSingleton(AddonModH5PActivitySyncProvider);

async function readAttempts(instanceId: number, siteId: string): Promise<H5PActivityAttempt[]> {
    const options = { readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };

    return (await AddonModH5PActivity.getUserAttempts(instanceId, undefined, options)).attempts;
}

function getScore(statements: string): { raw: number; max: number } {
    const [{ result }] = JSON.parse(statements) as XAPIStatement[];

    return { raw: result?.score?.raw ?? 0, max: result?.score?.max ?? 0 };
}

function describeScore(statements: string): string {
    const { raw, max } = getScore(statements);

    return Translate.instant('addon.mod_h5pactivity.score_out_of', { $a: { rawscore: raw, maxscore: max } });
}
