import { CoreXAPIOffline, XAPI_STATE_DELETED } from '@core/features/xapi/services/xapi-offline';
import type { H5PTrackingMessage } from '@core/features/h5p/classes/played-content';
import type { ProgramResult } from '@core/services/framed-pages';
import { CoreOutboxJob } from '@core/services/outbox-job';
import { CoreSites } from '@core/services/sites';
import { H5P_MESSAGE_ACTIONS, H5P_MESSAGE_CONTEXT, H5P_STATE_ID, H5P_TRACK_COMPONENT } from '@core/site-protocol/h5p';
import { CoreEvents } from '@core/singletons/events';
import { waitBriefly } from '@core/utils/wait-briefly';
import { AddonModH5PActivitySync } from './h5pactivity-sync';

declare module '@core/singletons/events' {
    interface CoreEventsData {
        /** A result or a state was stored on the device and couldn't be sent right away. */
        addon_mod_h5pactivity_tracking_waits: { instanceId: number };
    }
}

/** The activity that is played. */
export interface AboutTracking {
    instanceId: number;
    courseId: number;
    contextId: number;
    name: string;

    /** Whether the site wants to know where the user has stopped. */
    isStateKept: boolean;
}

/** One after the other: an old state may not take the place of a newer one. */
let keeping: Promise<unknown> = Promise.resolve();

/**
 * Puts on the device what a player tells of its user, and has it sent. What belongs to another activity is passed over: the
 * scripts of a content can say anything.
 */
export function keepTracking(result: ProgramResult<Partial<H5PTrackingMessage>, AboutTracking>): Promise<void> {
    const isKept = keeping.then(() => keep(result));
    keeping = isKept.catch(() => undefined);

    return isKept;
}

async function keep({
    id,
    siteId,
    about,
    data,
}: ProgramResult<Partial<H5PTrackingMessage>, AboutTracking>): Promise<void> {
    const site = await CoreSites.getSite(siteId);
    // The site's own player may name it with another protocol, or with "www".
    const isOwn = (iri: unknown): boolean =>
        typeof iri === 'string' &&
        site.containsUrl(iri) &&
        Number(/xapi\/activity\/(\d+)/.exec(iri)?.[1]) === about.contextId;
    const { action, statements, stateData } = data;

    if (data.context !== H5P_MESSAGE_CONTEXT) {
        return;
    }

    const row = {
        component: H5P_TRACK_COMPONENT,
        courseid: about.courseId,
        instanceid: about.instanceId,
        extra: about.name,
    };
    const state = { ...row, itemid: about.contextId, stateid: H5P_STATE_ID };

    // The first one is about the whole content, and the others about its parts.
    const isAboutOwn = Array.isArray(statements) && isOwn(statements[0]?.object?.id);

    if (action === H5P_MESSAGE_ACTIONS.POST_STATEMENTS && isAboutOwn) {
        const ownStatements = statements.filter(statement => isOwn(statement?.object?.id));
        const values = { ...row, contextid: about.contextId, statements: JSON.stringify(ownStatements) };
        await CoreXAPIOffline.saveStatements(id, values, siteId);
    } else if (!about.isStateKept) {
        return;
    } else if (action === H5P_MESSAGE_ACTIONS.POST_STATE && isOwn(data.activityId) && typeof stateData === 'string') {
        await CoreXAPIOffline.saveState(id, { ...state, statedata: stateData }, siteId);
    } else if (action === H5P_MESSAGE_ACTIONS.DELETE_STATE && isOwn(data.activityId)) {
        await CoreXAPIOffline.saveState(id, { ...state, statedata: XAPI_STATE_DELETED }, siteId);
    } else {
        return;
    }

    void waitBriefly(send(about.instanceId, siteId), site).then(isSent => {
        if (!isSent) {
            CoreEvents.trigger('addon_mod_h5pactivity_tracking_waits', { instanceId: about.instanceId }, siteId);
        }
    });
}

/** Resolves with false when sending fails. It is then retried later. */
async function send(instanceId: number, siteId: string): Promise<boolean> {
    try {
        await AddonModH5PActivitySync.syncItem(instanceId, siteId);
        // One that was under way may have passed it.
        if (await AddonModH5PActivitySync.hasWork(instanceId, siteId)) {
            await AddonModH5PActivitySync.syncItem(instanceId, siteId);
        }

        return true;
    } catch {
        CoreOutboxJob.sendSoon();

        return false;
    }
}
