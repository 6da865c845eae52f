import { Injectable } from '@angular/core';
import { CoreCourseActivityPrefetchHandlerBase } from '@core/features/course/classes/activity-prefetch-handler';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';
import { QUIZ_COMPONENT } from '../../component';
import type { AddonModQuizProvider } from '../quiz';
import type { QuizSyncOutcome } from '../types';

/** A module whose answers were sent just before its download. */
interface SyncedModule extends CourseModuleRecord {
    /** The last attempt was handed in with that: there is nothing to go on with. */
    attemptFinished?: boolean;
}

const loadDownload = () => import('../quiz-download');

/** Makes attempts at quizzes possible without a connection. */
@Injectable({ providedIn: 'root' })
export class AddonModQuizPrefetchHandlerService extends CoreCourseActivityPrefetchHandlerBase {
    override name = 'AddonModQuiz';
    override modName = 'quiz';
    override component = QUIZ_COMPONENT;
    override updatesNames = /^configuration$|^.*files$|^grades$|^gradeitems$|^questions$|^attempts$/;

    async isDownloadable(module: CourseModuleRecord, courseId: number): Promise<boolean> {
        return (await loadDownload()).isDownloadable(module, courseId);
    }

    async needsOwnDownload(module: CourseModuleRecord, courseId: number): Promise<boolean> {
        return (await loadDownload()).needsOwnDownload(module, courseId);
    }

    /** Those of the description and of the feedback on the user's grades. */
    override async getFiles(module: CourseModuleRecord, courseId: number): Promise<RemoteFileInfo[]> {
        const siteId = CoreSites.getCurrentSiteId();

        return ignoreErrors((await loadDownload()).getFiles(module, courseId, siteId), []);
    }

    /**
     * @param single Whether the user waits for this very quiz, and so can be asked for what its rules want to know.
     * @param canStart Whether a new attempt may start when there is none to go on with.
     */
    override async prefetch(
        module: SyncedModule,
        courseId: number,
        single = false,
        _dirPath?: string,
        canStart = true,
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<void> {
        if (module.attemptFinished) {
            delete module.attemptFinished;

            return;
        }

        const { prefetchQuiz, setStatusAfterPrefetch } = await loadDownload();

        await this.prefetchPackage(
            module,
            courseId,
            () => prefetchQuiz(module, courseId, single, canStart, siteId),
            siteId,
        );
        await setStatusAfterPrefetch(module, courseId, siteId);
    }

    override download(
        module: CourseModuleRecord,
        courseId: number,
        dirPath?: string,
        single?: boolean,
        canStart?: boolean,
        siteId?: string,
    ): Promise<void> {
        return this.prefetch(module, courseId, single, dirPath, canStart, siteId);
    }

    /** Resolves with nothing when the answers couldn't be sent. */
    async sync(module: SyncedModule, courseId: number, siteId?: string): Promise<QuizSyncOutcome | undefined> {
        const [{ AddonModQuiz }, { AddonModQuizSync }] = await Promise.all([import('../quiz'), import('../quiz-sync')]);
        const quiz = await AddonModQuiz.getQuiz(courseId, module.id, { siteId });
        const outcome = await ignoreErrors(AddonModQuizSync.syncQuiz(quiz, false, siteId));
        module.attemptFinished = !!outcome?.attemptFinished;

        return outcome;
    }

    override async invalidateModule(module: CourseModuleRecord, courseId: number): Promise<void> {
        const { AddonModQuiz } = await import('../quiz');

        await Promise.all([
            AddonModQuiz.invalidateQuizData(courseId),
            AddonModQuiz.invalidateUserAttemptsForUser(module.instance ?? 0),
        ]);
    }

    protected override async loadService(): Promise<AddonModQuizProvider> {
        return (await import('../quiz')).AddonModQuiz;
    }
}

export const AddonModQuizPrefetchHandler = makeSingleton(AddonModQuizPrefetchHandlerService);
