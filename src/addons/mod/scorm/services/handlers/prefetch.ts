/*
 * Downloads a package as one archive, unpacks it into its own folder and fetches the data that the
 * player needs offline. Both download and prefetch lead to the same steps and differ in whether
 * the archive is queued and whether progress is reported. Before the archive is fetched the
 * package is checked for faults, and afterwards the archive is removed, as only the unpacked
 * folder is played. The hash of the archive is handed back as the mark of the version.
 */
import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivityPrefetchHandlerBase } from '@core/features/course/classes/activity-prefetch-handler';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreFile } from '@core/services/file';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreFilepool } from '@core/services/filepool';
import type { DownloadSizeInfo } from '@core/services/plugin-file-delegate';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import { SCORM_COMPONENT } from '../../component';
import type { AddonModScormProvider } from '../scorm';
import type { ScormRecord } from '../types';

/** How far the download of a package is. */
export interface ScormDownloadProgress {
    /** Language key of the step. */
    message: string;

    /** Bytes of `total`, which is missing where nobody knows it. */
    loaded?: number;
    total?: number;
}

type OnProgress = (progress: ScormDownloadProgress) => void;

/** Makes learning packages available without a connection. They are never played without being on the device. */
@Injectable({ providedIn: 'root' })
export class AddonModScormPrefetchHandlerService extends CoreCourseActivityPrefetchHandlerBase {
    override name = 'AddonModScorm';
    override modName = 'scorm';
    override component = SCORM_COMPONENT;

    /** Which of them means a new archive, only its hash tells. */
    override updatesNames = /^configuration$|^.*files$/;

    async isDownloadable(module: CourseModuleRecord, courseId: number): Promise<boolean> {
        const scorm = await this.getScorm(module, courseId);

        // A warning on the record is enough to say no; only without one is the package itself
        // checked.
        return !scorm.warningMessage && !(await this.findFault(scorm));
    }

    override async getDownloadSize(module: CourseModuleRecord, courseId: number): Promise<DownloadSizeInfo> {
        const { calculateScormSize } = await import('../scorm/package');
        const scorm = await this.getScorm(module, courseId);

        // A package that can't be played gets size -1 and total false instead of a size that would
        // promise a download.
        return (await this.findFault(scorm))
            ? { size: -1, total: false }
            : { size: await calculateScormSize(scorm), total: true };
    }

    override async getDownloadedSize(module: CourseModuleRecord, courseId: number): Promise<number> {
        const { getScormFolder } = await import('../scorm/package');

        return CoreFile.getDirectorySize(await getScormFolder(await this.getScorm(module, courseId)));
    }

    override async getFiles(module: CourseModuleRecord, courseId: number): Promise<RemoteFileInfo[]> {
        const scorm = await ignoreErrors(this.getScorm(module, courseId));
        // A record that can't be read, one with a warning and one with a fault all give an empty
        // list, not an error.
        if (!scorm || scorm.warningMessage || (await this.findFault(scorm))) {
            return [];
        }

        const { packageurl = '', reference = '', packagesize = 0 } = scorm;

        // The archive is the only file listed. Its time is a fixed 0, so a new version can't be
        // told from this entry; the hash from downloadScorm does that.
        return [{ fileurl: packageurl, filepath: '/', filename: reference, filesize: packagesize, timemodified: 0 }];
    }

    override download(
        module: CourseModuleRecord,
        courseId: number,
        _dirPath?: string,
        onProgress?: OnProgress,
    ): Promise<void> {
        return this.prefetchPackage(module, courseId, siteId =>
            this.downloadScorm(module, courseId, false, siteId, onProgress),
        );
    }

    override prefetch(module: CourseModuleRecord, courseId: number): Promise<void> {
        // Nobody watches a prefetch, so no progress callback is passed on.
        return this.prefetchPackage(module, courseId, siteId => this.downloadScorm(module, courseId, true, siteId));
    }

    async removeFiles(module: CourseModuleRecord): Promise<void> {
        const siteId = CoreSites.getCurrentSiteId();
        const { getScormFolder } = await import('../scorm/package');
        const folder = await getScormFolder({ coursemodule: module.id }, siteId);

        // A package that was never unpacked has no folder, and then only its files in the pool are
        // removed.
        if (await promiseWorks(CoreFile.getDir(folder))) {
            await CoreFile.removeDir(folder);
        }
        await CoreFilepool.removeFilesByComponent(siteId, this.component, module.id);
    }

    async sync(module: CourseModuleRecord, _courseId: number, siteId?: string): Promise<unknown> {
        const { AddonModScormSync } = await import('../scorm-sync');

        return AddonModScormSync.syncItem(module.instance ?? 0, siteId);
    }

    protected override async loadService(): Promise<AddonModScormProvider> {
        return (await import('../scorm')).AddonModScorm;
    }

    /** Resolves with what tells the archive from a newer one. */
    private async downloadScorm(
        module: CourseModuleRecord,
        courseId: number,
        isPrefetch: boolean,
        siteId: string,
        onProgress?: OnProgress,
    ): Promise<string> {
        // The network is preferred so that the hash returned below belongs to the package as the
        // site has it now, if the site can be reached.
        const scorm = await this.getScorm(module, courseId, siteId, ReadingStrategy.PREFER_NETWORK);
        const introFiles = this.getIntroFilesFromInstance(module, scorm);

        // The three run side by side, but only the archive decides whether the download fails.
        // Errors with the offline data or the intro files are passed over.
        await Promise.all([
            this.downloadMainFileIfNeeded(scorm, isPrefetch, siteId, onProgress),
            ignoreErrors(this.fetchWSData(scorm, siteId)),
            ignoreErrors(
                CoreFilepool.downloadOrPrefetchFiles(siteId, introFiles, isPrefetch, false, this.component, module.id),
            ),
        ]);

        return scorm.sha1hash ?? '';
    }

    private async downloadMainFileIfNeeded(
        scorm: ScormRecord,
        isPrefetch: boolean,
        siteId: string,
        onProgress?: OnProgress,
    ): Promise<void> {
        const { shouldDownloadMainFile } = await import('../scorm/package');
        // The fault is a language key. It is thrown before anything is fetched, so an unsupported
        // package costs no traffic.
        const fault = await this.findFault(scorm);

        if (fault) {
            throw new CoreError(Translate.instant(fault));
        }
        // An archive that needn't be fetched again is skipped, while the data beside it is still
        // renewed by the caller.
        if (await shouldDownloadMainFile(scorm, undefined, siteId)) {
            await this.downloadMainFile(scorm, isPrefetch, siteId, onProgress);
        }
    }

    private async downloadMainFile(
        { packageurl = '', packagesize, coursemodule, ...scorm }: ScormRecord,
        isPrefetch: boolean,
        siteId: string,
        onProgress?: OnProgress,
    ): Promise<void> {
        const { getScormFolder } = await import('../scorm/package');
        // The total comes from the record of the package, so each report has it, even if the event
        // brings only the loaded bytes.
        const report = ({ loaded = 0 }: { loaded?: number }): void =>
            onProgress?.({ message: 'core.downloading', loaded, total: packagesize });

        // Shows 0 bytes at once, before the first event of the download.
        report({});
        // A prefetch waits its turn in the queue, a download that the user asked for starts
        // directly. Both are awaited, as the archive must be there before it can be unpacked.
        await (isPrefetch
            ? CoreFilepool.addToQueueByUrl(
                  siteId,
                  packageurl,
                  this.component,
                  coursemodule,
                  undefined,
                  undefined,
                  report,
              )
            : CoreFilepool.downloadUrl(siteId, packageurl, true, this.component, coursemodule, undefined, report));

        const archive = await CoreFilepool.getFilePathByUrl(siteId, packageurl);
        try {
            // The course module was taken out of the record above and is put back here, because
            // the folder is found by it.
            await unpack(archive, await getScormFolder({ ...scorm, coursemodule }, siteId), ({ loaded, total }) =>
                onProgress?.({ message: 'addon.mod_scorm.unpacking', loaded, total }),
            );
        } finally {
            // Runs after a failed unpacking too, so no archive is left behind. Its own error is
            // ignored, as it would otherwise replace the one from unpack.
            await ignoreErrors(CoreFilepool.removeFileByUrl(siteId, packageurl));
        }
    }

    /** What the player needs without a connection. */
    private async fetchWSData({ id, coursemodule }: ScormRecord, siteId: string): Promise<void> {
        const service = await this.loadService();
        const options = { cmId: coursemodule, readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
        const fetchAttempts = async (): Promise<void> => {
            const count = await ignoreErrors(service.getAttemptCountOnline(id, options), 0);
            // All attempts before the last, and each may fail by itself. With a count of 3 this
            // asks for 1 and 2, and the last is asked for below; with 0 or 1 the list is empty.
            const earlier = Array.from({ length: Math.max(0, count - 1) }, (_, index) =>
                ignoreErrors(service.getScormUserDataOnline(id, index + 1, options)),
            );

            // Without an attempt the site still tells what there is to see.
            await Promise.all([...earlier, service.getScormUserDataOnline(id, count, options)]);
        };

        // A failure of any of the three rejects, but downloadScorm ignores it, so the package
        // still counts as downloaded.
        await Promise.all([fetchAttempts(), service.getScos(id, options), service.getAccessInformation(id, options)]);
    }

    private async getScorm(
        module: CourseModuleRecord,
        courseId: number,
        siteId?: string,
        readingStrategy?: ReadingStrategy,
    ): Promise<ScormRecord> {
        const service = await this.loadService();

        return service.getActivity(courseId, module.id, { siteId, readingStrategy });
    }

    private async findFault(scorm: ScormRecord): Promise<string | undefined> {
        // Resolves with the language key of the reason, or with undefined for a package that can
        // be played.
        return (await import('../scorm/package')).isScormUnsupported(scorm);
    }
}

export const AddonModScormPrefetchHandler = makeSingleton(AddonModScormPrefetchHandlerService);

/** What is there stays until the new files are whole. */
async function unpack(
    archive: string,
    folder: string,
    onProgress: (progress: { loaded?: number; total?: number }) => void,
): Promise<void> {
    const isThere = await promiseWorks(CoreFile.getDir(folder));
    // With a folder 'x' already there the files go to 'x-new' first; without one they go straight
    // to 'x'.
    const target = isThere ? `${folder}-new` : folder;

    try {
        await CoreFile.unzipFile(archive, target, onProgress);
    } catch (error) {
        // Half unpacked files are removed, or the next attempt would take the folder for one that
        // is whole. An older folder isn't touched, as the target is then another one.
        await ignoreErrors(CoreFile.removeDir(target));

        throw error;
    }
    // Reached only after everything was unpacked. The old folder has to go first, because the new
    // one takes its name.
    if (isThere) {
        await CoreFile.removeDir(folder);
        await CoreFile.moveDir(target, folder);
    }
}
