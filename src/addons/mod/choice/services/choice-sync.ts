import { Injectable } from '@angular/core';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivitySyncBaseProvider } from '@core/features/course/classes/activity-sync';
import type { ActivitySyncResult } from '@core/features/course/classes/main-activity-component';
import { CoreSites } from '@core/services/sites';
import { CoreSync } from '@core/services/sync';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { AddonModChoice } from './choice';
import { AddonModChoiceOffline, type ChoiceOfflineAnswer } from './choice-offline';
import { mergeOfflineAnswer } from './merge-answer';

export interface ChoiceSyncedEventData {
    choiceId: number;
    userId: number;
    warnings: string[];
}

/** Sends the answers that were given without a connection. */
@Injectable({ providedIn: 'root' })
export class AddonModChoiceSyncProvider extends CoreCourseActivitySyncBaseProvider<ActivitySyncResult> {
    static readonly AUTO_SYNCED = 'addon_mod_choice_autom_synced';

    protected override componentTranslatableString = 'choice';

    constructor() {
        super('AddonModChoiceSyncProvider');
    }

    getSyncId(choiceId: number, userId: number): string {
        return `${choiceId}#${userId}`;
    }

    /** Without a site id, for all accounts that are signed in. */
    syncAllChoices(siteId?: string, force?: boolean): Promise<void> {
        return this.syncOnSites('all choices', id => this.syncAllChoicesFunc(!!force, id), siteId);
    }

    /** Nothing when the choice was synchronised a short time ago. */
    async syncChoiceIfNeeded(
        choiceId: number,
        userId: number,
        siteId?: string,
    ): Promise<ActivitySyncResult | undefined> {
        return (await this.isSyncNeeded(this.getSyncId(choiceId, userId), siteId))
            ? this.syncChoice(choiceId, userId, siteId)
            : undefined;
    }

    async syncChoice(choiceId: number, userId?: number, siteId?: string): Promise<ActivitySyncResult> {
        const site = await CoreSites.getSite(siteId);
        const usedUserId = userId || site.getUserId() || 0;
        const syncId = this.getSyncId(choiceId, usedUserId);
        const ongoing = this.getOngoingSync(syncId, site.getId());

        if (ongoing) {
            return ongoing;
        }

        this.logger.debug(`Try to sync choice '${choiceId}' for user '${usedUserId}'`);

        return this.addOngoingSync(syncId, this.performSync(choiceId, usedUserId, site.getId()), site.getId());
    }

    protected async syncAllChoicesFunc(force: boolean, siteId: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        const answers = await AddonModChoiceOffline.getResponses(siteId);

        await Promise.all(
            answers
                // The site would take another user's answer for this one's.
                .filter(({ userid }) => userid === site.getUserId())
                .map(async ({ choiceid: choiceId, userid: userId }) => {
                    const result = force
                        ? await this.syncChoice(choiceId, userId, siteId)
                        : await this.syncChoiceIfNeeded(choiceId, userId, siteId);

                    if (result?.updated) {
                        // The choice's own screen shows them when it is opened next.
                        await this.setSyncWarnings(this.getSyncId(choiceId, userId), result.warnings, siteId);
                        CoreEvents.trigger(
                            AddonModChoiceSyncProvider.AUTO_SYNCED,
                            { choiceId, userId, warnings: result.warnings } satisfies ChoiceSyncedEventData,
                            siteId,
                        );
                    }
                }),
        );
    }

    private async performSync(choiceId: number, userId: number, siteId: string): Promise<ActivitySyncResult> {
        const syncId = this.getSyncId(choiceId, userId);
        const result: ActivitySyncResult = { warnings: [], updated: false };
        const site = await CoreSites.getSite(siteId);

        // Somebody is answering just now.
        if (CoreSync.isBlocked(this.component, syncId, siteId) || site.getUserId() !== userId) {
            return result;
        }

        const answer = await ignoreErrors(AddonModChoiceOffline.getResponse(choiceId, siteId));
        if (!answer) {
            return result;
        }

        try {
            await (answer.deleting
                ? AddonModChoice.deleteResponsesOnline(choiceId, answer.responses, siteId)
                : AddonModChoice.submitResponseOnline(choiceId, answer.responses, siteId));
        } catch (error) {
            // A site that only says no has answered, too.
            if (!isRefusedBySite(error) && !isPlainRefusal(error)) {
                throw error;
            }
            if (!(await this.isOnSite(answer, siteId))) {
                this.addOfflineDataDeletedWarning(result.warnings, answer.name, error);
            }
        }

        await AddonModChoiceOffline.deleteResponse(choiceId, siteId, answer.timecreated);
        await Promise.all([this.setSyncTime(syncId, siteId), this.updateCompletion(answer.courseid, siteId)]);
        result.updated = true;

        return result;
    }

    /** A site refuses what it has already: an answer whose receipt got lost, or the removal of one that it never had. */
    private async isOnSite(answer: ChoiceOfflineAnswer, siteId: string): Promise<boolean> {
        try {
            const options = await AddonModChoice.getOptions(answer.choiceid, {
                readingStrategy: ReadingStrategy.ONLY_NETWORK,
                siteId,
            });

            return mergeOfflineAnswer(options, answer).every(
                ({ id, checked }) => checked === options.some(option => option.id === id && option.checked),
            );
        } catch (error) {
            if (isRefusedBySite(error)) {
                return false;
            }

            throw error;
        }
    }
}

export const AddonModChoiceSync = makeSingleton(AddonModChoiceSyncProvider);

function isPlainRefusal(error: unknown): boolean {
    return error instanceof Error && error.message === 'Cannot delete responses.';
}
