import { Injectable } from '@angular/core';
import type { CoreSite } from '@core/classes/site/site';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreSites } from '@core/services/sites';
import { CorePath } from '@core/singletons/path';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';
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
    /** As the site and this device knew them last, by account and key. */
    private readonly lastStates = new Map<string, string | undefined>();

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
        await this.keepState(key, stateData, site);
    }

    async deleteStateOnline(key: XAPIStateKey, siteId: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.write('core_xapi_delete_state', this.getParameters(site, key), { typeExpected: 'boolean' });
        await this.keepState(key, undefined, site);
    }

    /** Whether somebody has gone on elsewhere since the state was read or sent here. What waits on the device is newer. */
    async isStateOutdated(key: XAPIStateKey, siteId: string): Promise<boolean> {
        const name = siteId + getCacheKey(key);
        const last = this.lastStates.get(name);
        const now = await this.getStateFromServer(key, { readingStrategy: ReadingStrategy.ONLY_NETWORK }, siteId);
        const waiting = await CoreXAPIOffline.getState(key.component, key.itemId, key.stateId, siteId);

        return !waiting && now !== last;
    }

    /** What waits on the device is newer than what the site has. Resolves with nothing when there is no state. */
    async getState(key: XAPIStateKey, options: XAPIStateOptions, siteId: string): Promise<string | undefined> {
        const stored = await CoreXAPIOffline.getState(key.component, key.itemId, key.stateId, siteId);
        if (stored) {
            return stored.statedata === XAPI_STATE_DELETED ? undefined : stored.statedata;
        }

        const state = await this.getStateFromServer(key, options, siteId);
        this.lastStates.set(siteId + getCacheKey(key), state);

        return state;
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

    /** What the site has just taken is what people go on with, also when the connection ends before it is read again. */
    private async keepState(key: XAPIStateKey, stateData: string | undefined, site: CoreSite): Promise<void> {
        const cacheKey = getCacheKey(key);

        this.lastStates.set(site.getId() + cacheKey, stateData);
        await ignoreErrors(site.replaceWsCacheForKey(cacheKey, stateData ?? null));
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
