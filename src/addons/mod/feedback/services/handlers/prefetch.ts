import { Injectable } from '@angular/core';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivityPrefetchHandlerBase } from '@core/features/course/classes/activity-prefetch-handler';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreFilepool } from '@core/services/filepool';
import { CoreGroups } from '@core/services/groups';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { FEEDBACK_COMPONENT } from '../../component';
import type { AddonModFeedbackProvider, FeedbackGroupOptions } from '../feedback';
import type { FeedbackAccessInfo, FeedbackRecord } from '../types';

/** Makes feedback forms available without a connection, and for teachers what has come out. */
@Injectable({ providedIn: 'root' })
export class AddonModFeedbackPrefetchHandlerService extends CoreCourseActivityPrefetchHandlerBase {
    override name = 'AddonModFeedback';
    override modName = 'feedback';
    override component = FEEDBACK_COMPONENT;
    override updatesNames = /^configuration$|^.*files$|^attemptsfinished|^attemptsunfinished$/;

    override async getFiles(module: CourseModuleRecord, courseId: number): Promise<RemoteFileInfo[]> {
        const service = await this.loadService();
        const feedback = await service.getFeedback(courseId, module.id);
        const answer = await ignoreErrors(service.getItems(feedback.id));

        return [
            ...(feedback.pageaftersubmitfiles ?? []),
            ...this.getIntroFilesFromInstance(module, feedback),
            ...(answer?.items ?? []).flatMap(({ itemfiles }) => itemfiles),
        ];
    }

    async isDownloadable(module: CourseModuleRecord, courseId: number): Promise<boolean> {
        const service = await this.loadService();
        const { id, timeopen, timeclose } = await service.getFeedback(courseId, module.id);
        const now = (await CoreSites.getSite()).clock.now() / 1000;

        if ((timeopen && timeopen > now) || (timeclose && timeclose < now)) {
            return false;
        }

        return (await service.getFeedbackAccessInformation(id, { cmId: module.id })).isopen;
    }

    override prefetch(module: CourseModuleRecord, courseId: number): Promise<void> {
        return this.prefetchPackage(module, courseId, siteId => this.prefetchFeedback(module, courseId, siteId));
    }

    async sync(module: CourseModuleRecord, _courseId: number, siteId?: string): Promise<unknown> {
        const { AddonModFeedbackSync } = await import('../feedback-sync');

        return AddonModFeedbackSync.syncFeedback(module.instance ?? 0, siteId);
    }

    protected async prefetchFeedback(module: CourseModuleRecord, courseId: number, siteId: string): Promise<void> {
        const service = await this.loadService();
        const options = { readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
        const modOptions = { ...options, cmId: module.id };
        const feedback = await service.getFeedback(courseId, module.id, options);
        const access = await service.getFeedbackAccessInformation(feedback.id, modOptions);

        await allPromises([
            (access.canedititems || access.canviewreports) &&
                this.prefetchAllGroupsAnalysis(feedback, access, modOptions),
            this.prefetchItems(module, feedback, siteId),
            access.cancomplete && access.cansubmit && !access.isempty && this.prefetchAnswers(feedback, modOptions),
        ]);
    }

    protected async prefetchAllGroupsAnalysis(
        feedback: FeedbackRecord,
        { isanonymous }: FeedbackAccessInfo,
        options: FeedbackGroupOptions,
    ): Promise<void> {
        const service = await this.loadService();
        const { groups } = await CoreGroups.getActivityGroupInfo(
            feedback.coursemodule,
            false,
            undefined,
            options.siteId,
            true,
        );
        const groupIds = groups.length ? groups.map(({ id }) => id) : [0];

        await allPromises(
            [...new Set([0, ...groupIds])].map(groupId => service.getAnalysis(feedback.id, { ...options, groupId })),
        );
        await allPromises(
            groupIds.flatMap(groupId => [
                service.getAllResponsesAnalysis(feedback.id, { ...options, groupId }),
                !isanonymous && service.getAllNonRespondents(feedback.id, { ...options, groupId }),
            ]),
        );
    }

    protected override async loadService(): Promise<AddonModFeedbackProvider> {
        return (await import('../feedback')).AddonModFeedback;
    }

    private async prefetchItems(module: CourseModuleRecord, feedback: FeedbackRecord, siteId: string): Promise<void> {
        const service = await this.loadService();
        const { items } = await service.getItems(feedback.id, {
            readingStrategy: ReadingStrategy.ONLY_NETWORK,
            siteId,
        });
        const files = [
            ...(feedback.pageaftersubmitfiles ?? []),
            ...this.getIntroFilesFromInstance(module, feedback),
            ...items.flatMap(({ itemfiles }) => itemfiles),
        ];

        await CoreFilepool.addFilesToQueue(siteId, files, this.component, module.id);
    }

    /** Only reads: teachers see who has begun, and a download is no answer. */
    private async prefetchAnswers({ id }: FeedbackRecord, options: FeedbackGroupOptions): Promise<void> {
        const service = await this.loadService();

        await allPromises([service.getCurrentValues(id, options), service.getResumePage(id, options)]);
    }
}

export const AddonModFeedbackPrefetchHandler = makeSingleton(AddonModFeedbackPrefetchHandlerService);
