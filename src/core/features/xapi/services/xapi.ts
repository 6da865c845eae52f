import { Injectable } from '@angular/core';
import type { CoreSite } from '@core/classes/site/site';
import type { ReadingStrategy } from '@core/classes/site/types';
import { CoreSites } from '@core/services/sites';
import { CorePath } from '@core/singletons/path';
import { makeSingleton } from '@core/singletons/singletons';
import { CoreXAPIOffline, XAPI_STATE_DELETED } from './xapi-offline';

/** The state in which somebody has left a content. */
export interface XAPIStateKey {
    component: string;

    /** The context of the activity. */
    itemId: number;
    stateId: string;
}

export interface XAPIStateOptions {
    /** What the stored answer belongs to. */
    appComponent?: string;
    appComponentId?: number;
    readingStrategy?: ReadingStrategy;
}

/** Tells the site what somebody has done in a content, and where they stopped. */
@Injectable({ providedIn: 'root' })
export class CoreXAPIProvider {
    canPostStatementsInSite(site: CoreSite): boolean {
        return site.wsAvailable('core_xapi_statement_post');
    }

    /** Names an activity in statements. */
    getActivityId(site: CoreSite, contextId: number): string {
        return CorePath.concatenatePaths(site.getURL(), `xapi/activity/${contextId}`);
    }

    /** The signed-in user, as statements name people. */
    getAgent(site: CoreSite): object {
        return {
            name: site.getInfo()?.username ?? '',
            objectType: 'Agent',
            account: { name: site.getUserId(), homePage: site.getURL() },
        };
    }

    /** @param statements A list in JSON. */
    async postStatementsOnline(component: string, statements: string, siteId: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.write('core_xapi_statement_post', { component, requestjson: statements });
    }

    async postStateOnline(key: XAPIStateKey, stateData: string, siteId: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.write(
            'core_xapi_post_state',
            { ...this.getParameters(site, key), stateData },
            { typeExpected: 'boolean' },
        );
    }

    async deleteStateOnline(key: XAPIStateKey, siteId: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.write('core_xapi_delete_state', this.getParameters(site, key), { typeExpected: 'boolean' });
    }

    /** What waits on the device is newer than what the site has. Resolves with nothing when there is no state. */
    async getState(key: XAPIStateKey, options: XAPIStateOptions, siteId: string): Promise<string | undefined> {
        const stored = await CoreXAPIOffline.getState(key.component, key.itemId, key.stateId, siteId);
        if (stored) {
            return stored.statedata === XAPI_STATE_DELETED ? undefined : stored.statedata;
        }

        return this.getStateFromServer(key, options, siteId);
    }

    async getStateFromServer(
        key: XAPIStateKey,
        { appComponent, appComponentId, readingStrategy }: XAPIStateOptions,
        siteId: string,
    ): Promise<string | undefined> {
        const site = await CoreSites.getSite(siteId);

        return (
            (await site.read<string | null>('core_xapi_get_state', this.getParameters(site, key), {
                typeExpected: 'jsonstring',
                cacheKey: getCacheKey(key),
                component: appComponent,
                componentId: appComponentId,
                ...CoreSites.getReadingStrategyPreSets(readingStrategy),
            })) ?? undefined
        );
    }

    /** Ids of the states that have changed on the site since a time in milliseconds. */
    async getStatesSince({ component, itemId }: XAPIStateKey, since: number, siteId: string): Promise<string[]> {
        const site = await CoreSites.getSite(siteId);

        return site.write<string[]>('core_xapi_get_states', {
            component,
            activityId: this.getActivityId(site, itemId),
            agent: JSON.stringify(this.getAgent(site)),
            since: String(Math.floor(since / 1000)),
        });
    }

    async invalidateState(key: XAPIStateKey, siteId: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.invalidateWsCacheForKey(getCacheKey(key));
    }

    private getParameters(site: CoreSite, { component, itemId, stateId }: XAPIStateKey): Record<string, string> {
        return {
            component,
            activityId: this.getActivityId(site, itemId),
            agent: JSON.stringify(this.getAgent(site)),
            stateId,
        };
    }
}

export const CoreXAPI = makeSingleton(CoreXAPIProvider);

const getCacheKey = ({ component, itemId, stateId }: XAPIStateKey): string =>
    `CoreXAPI:state:${component}:${itemId}:${stateId}`;
