/*
 * Downloads a choice with its intro files, options, results and the profiles of those who
 * answered, and sends waiting answers when asked to sync. The choice service and the sync service
 * are imported only when a method needs them; the import at the top is a type and loads nothing.
 */
import { Injectable } from '@angular/core';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivityPrefetchHandlerBase } from '@core/features/course/classes/activity-prefetch-handler';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreFilepool } from '@core/services/filepool';
import { makeSingleton } from '@core/singletons/singletons';
import { CHOICE_COMPONENT } from '../../component';
import type { AddonModChoiceProvider } from '../choice';

/** Makes choices available without a connection. */
@Injectable({ providedIn: 'root' })
export class AddonModChoicePrefetchHandlerService extends CoreCourseActivityPrefetchHandlerBase {
    override name = 'AddonModChoice';
    override modName = 'choice';
    override component = CHOICE_COMPONENT;
    /**
     * Matches the names of updates that concern a choice: `introfiles` fits through its ending,
     * while `answers` and `configuration` must match in full.
     */
    override updatesNames = /^configuration$|^.*files$|^answers$/;

    override prefetch(module: CourseModuleRecord, courseId: number): Promise<void> {
        return this.prefetchPackage(module, courseId, async siteId => {
            const { AddonModChoice } = await import('../choice');
            const { CoreUser } = await import('@core/features/user/services/user');
            // Forces each read to the network, so that a download doesn't settle for what the
            // cache already has.
            const options = { cmId: module.id, readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
            // Has to come first: the reads below need the choice's own id, which differs from the
            // module's, and the files come from its record.
            const choice = await AddonModChoice.getChoice(courseId, module.id, options);
            const files = this.getIntroFilesFromInstance(module, choice);
            const [results] = await Promise.all([
                AddonModChoice.getResults(choice.id, options),
                AddonModChoice.getOptions(choice.id, options),
                CoreFilepool.addFilesToQueue(siteId, files, this.component, module.id),
            ]);

            // Someone who chose several options appears once for each, so ids can repeat.
            const userIds = results.flatMap(({ userresponses }) => userresponses.map(({ userid }) => userid));
            await CoreUser.prefetchProfiles(userIds, courseId, siteId);
        });
    }

    protected override async loadService(): Promise<AddonModChoiceProvider> {
        return (await import('../choice')).AddonModChoice;
    }

    async sync(module: CourseModuleRecord, _courseId: number, siteId?: string): Promise<unknown> {
        const { AddonModChoiceSync } = await import('../choice-sync');

        // A module without an instance is synced as id 0.
        return AddonModChoiceSync.syncChoice(module.instance ?? 0, undefined, siteId);
    }
}

export const AddonModChoicePrefetchHandler = makeSingleton(AddonModChoicePrefetchHandlerService);
