import { CoreError } from '@core/classes/errors/error';
import { CoreFile } from '@core/services/file';
import { Translate } from '@core/singletons/translate';
import { promiseWorks } from '@core/utils/promises';
import type { CoreH5PFileStorage } from './file-storage';
import type { CoreH5PFramework } from './framework';
import type { H5PPackageData, H5PPackageLibrary } from './types';

/** Puts a package on the device: its libraries, which others share, and its content. */
export class CoreH5PStorage {
    constructor(
        private readonly framework: CoreH5PFramework,
        private readonly files: CoreH5PFileStorage,
    ) {}

    /** Resolves with the content's id. It has no page yet. */
    async savePackage(
        { libraries, mainJsonData, contentJsonData }: H5PPackageData,
        packagePath: string,
        folderName: string,
        fileUrl: string,
        siteId: string,
    ): Promise<number> {
        await this.saveLibraries(libraries, siteId);

        const main = mainJsonData.preloadedDependencies?.find(
            ({ machineName }) => machineName === mainJsonData.mainLibrary,
        );
        const library = main && (await this.framework.getLibraryByData(main, siteId));
        if (!library) {
            throw new CoreError(Translate.instant('core.h5p.missinglibrary', { $a: mainJsonData.mainLibrary ?? '' }));
        }

        await this.files.saveContent(`${packagePath}/content`, folderName, siteId);

        return this.framework.saveContentData(
            {
                jsoncontent: JSON.stringify(contentJsonData),
                mainlibraryid: library.id,
                foldername: folderName,
                fileurl: fileUrl,
                metadata: JSON.stringify(mainJsonData),
            },
            siteId,
        );
    }

    /** Only a newer patch takes the place of a library: otherwise two packages would undo each other for ever. */
    private async saveLibraries(libraries: H5PPackageLibrary[], siteId: string): Promise<void> {
        const saved: H5PPackageLibrary[] = [];

        for (const library of libraries) {
            const stored = await this.framework.getLibraryByData(library, siteId);
            const isThere =
                !!stored &&
                stored.patchversion >= library.patchVersion &&
                (await promiseWorks(CoreFile.getDir(this.files.getLibraryFolderPath(library, siteId))));
            if (isThere) {
                continue;
            }

            if (stored) {
                // The app may end at any moment. Without its page a content is saved anew when it is opened.
                await this.framework.markAsIncomplete(stored, siteId);
                const folders = await this.framework.getFoldersWithLibrary(stored, siteId);
                await Promise.all(folders.map(folder => this.files.deleteContentIndex(folder, siteId)));
            }
            await this.files.saveLibrary(library, siteId);
            await this.framework.saveLibraryData(library, siteId);
            saved.push(library);
        }

        for (const library of saved) {
            await this.framework.saveLibraryDependencies(library, siteId);
        }
    }
}
