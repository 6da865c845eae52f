import { BehaviorSubject, type Subscription } from 'rxjs';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreError } from '@core/classes/errors/error';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { Translate } from '@core/singletons/translate';
import { getErrorMessageFromError } from '@core/utils/error-texts';
import { allPromises } from '@core/utils/promises';
import type { CoreCourseModulePrefetchDelegateService } from '../module-prefetch-delegate';
import type { CourseModuleRecord } from '../types';

/** How many of the modules are done. Modules that fail or can't be downloaded never count. */
export interface PrefetchProgress {
    count: number;
    total: number;
}

export type OnDownloadProgress = (progress: PrefetchProgress) => void;

interface PrefetchRun {
    progress: BehaviorSubject<PrefetchProgress>;
    promise: Promise<void>;
    subscriptions: Subscription[];
}

/** Downloads of many modules at once, such as those of a section. */
export class ModuleDownloadRuns {
    /** By site and by the id that the caller chose. */
    private readonly runs: Record<string, Map<string, PrefetchRun>> = {};

    constructor(private readonly delegate: CoreCourseModulePrefetchDelegateService) {}

    /** Joins the run of this id that is under way, if there is one. */
    prefetch(
        id: string,
        modules: CourseModuleRecord[],
        courseId: number,
        onProgress?: OnDownloadProgress,
    ): Promise<void> {
        const known = this.getRun(id);
        if (known) {
            this.listen(known, onProgress);

            return known.promise;
        }

        const runs = (this.runs[CoreSites.getCurrentSiteId()] ??= new Map());
        const progress = new BehaviorSubject<PrefetchProgress>({ count: 0, total: modules.length });
        const run: PrefetchRun = { progress, promise: Promise.resolve(), subscriptions: [] };
        this.listen(run, onProgress);

        // Before the first module starts: its start may ask for this run.
        runs.set(id, run);
        run.promise = this.prefetchAll(modules, courseId, progress).finally(() => {
            run.subscriptions.forEach(subscription => subscription.unsubscribe());
            runs.delete(id);
        });

        return run.promise;
    }

    isRunning(id: string): boolean {
        return !!this.getRun(id);
    }

    /** Tells the listener how far the run is, and every step from now on. */
    setOnProgress(id: string, onProgress: OnDownloadProgress): void {
        const run = this.getRun(id);
        if (run) {
            this.listen(run, onProgress);
        }
    }

    private getRun(id: string): PrefetchRun | undefined {
        return this.runs[CoreSites.getCurrentSiteId()]?.get(id);
    }

    private listen(run: PrefetchRun, onProgress?: OnDownloadProgress): void {
        if (onProgress) {
            run.subscriptions.push(run.progress.subscribe(onProgress));
        }
    }

    private async prefetchAll(
        modules: CourseModuleRecord[],
        courseId: number,
        progress: BehaviorSubject<PrefetchProgress>,
    ): Promise<void> {
        const siteId = CoreSites.getCurrentSiteId();
        const missing = new Set(modules.map(({ id }) => id));

        await allPromises(
            modules.map(async module => {
                const handler = this.delegate.getPrefetchHandlerFor(module.modname);
                if (!handler || !(await this.delegate.isModuleDownloadable(module, courseId))) {
                    return;
                }
                if (siteId !== CoreSites.getCurrentSiteId()) {
                    // Handlers download for the account in use, and its site has other modules with the same ids.
                    throw new CoreCanceledError();
                }

                await handler.prefetch(module, courseId).catch(error => failWithName(module, error));

                if (missing.delete(module.id)) {
                    progress.next({ count: progress.value.count + 1, total: modules.length });
                }
            }),
        );
    }
}

/** One activity can keep a whole course from being downloaded: people have to know which one it is. */
async function failWithName({ name }: CourseModuleRecord, error: unknown): Promise<never> {
    const reason = getErrorMessageFromError(error);
    if (error instanceof CoreCanceledError || !reason || !name) {
        throw error;
    }

    throw new CoreError(
        Translate.instant('core.course.errordownloadingactivity', {
            name: CoreTextUtils.escapeHTML(await getPlainName(name)),
            reason,
        }),
    );
}
