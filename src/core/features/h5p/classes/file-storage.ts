import { CoreFile } from '@core/services/file';
import { CoreMimetypeUtils } from '@core/services/utils/mimetype';
import { ignoreErrors } from '@core/utils/promises';
import { libraryToFolderName } from './library-names';
import type { H5PLibraryReference, H5PPackageLibrary } from './types';

/** Where a content's page names the folders of libraries. */
export const LIBRARIES_FOLDER = 'libraries';
export const CONTENTS_FOLDER = 'contents';

/** The unpacked libraries and contents of each account. */
export class CoreH5PFileStorage {
    /** Below it is all that a content can use. */
    getExternalH5PFolderPath(siteId: string): string {
        return `${CoreFile.getSiteFolder(siteId)}/h5p`;
    }

    getLibraryFolderPath(library: H5PLibraryReference, siteId: string): string {
        return `${this.getExternalH5PFolderPath(siteId)}/${LIBRARIES_FOLDER}/${libraryToFolderName(library)}`;
    }

    getContentFolderPath(folderName: string, siteId: string): string {
        return `${this.getExternalH5PFolderPath(siteId)}/${CONTENTS_FOLDER}/${folderName}`;
    }

    /** The page that plays the content. */
    getContentIndexPath(folderName: string, siteId: string): string {
        return `${this.getContentFolderPath(folderName, siteId)}/index.html`;
    }

    /** A package is known by the name of its file in the pool. */
    getContentFolderName(filePath: string): string {
        return CoreMimetypeUtils.removeExtension(CoreFile.getFileAndDirectoryFromPath(filePath).name);
    }

    async saveLibrary(library: H5PPackageLibrary, siteId: string): Promise<void> {
        // The texts of the editor, in fifty languages. Nobody edits here.
        await ignoreErrors(CoreFile.removeDir(`${library.uploadDirectory}/language`));
        await replaceDir(library.uploadDirectory, this.getLibraryFolderPath(library, siteId));
    }

    /** Resolves with nothing when it isn't there. */
    readLibraryFile(library: H5PLibraryReference, path: string, siteId: string): Promise<string | undefined> {
        return ignoreErrors(CoreFile.readFile(`${this.getLibraryFolderPath(library, siteId)}/${path}`)) as Promise<
            string | undefined
        >;
    }

    async saveContent(from: string, folderName: string, siteId: string): Promise<void> {
        await replaceDir(from, this.getContentFolderPath(folderName, siteId));
    }

    async deleteContentIndex(folderName: string, siteId: string): Promise<void> {
        await ignoreErrors(CoreFile.removeFile(this.getContentIndexPath(folderName, siteId)));
    }

    async deleteContentFolder(folderName: string, siteId: string): Promise<void> {
        await ignoreErrors(CoreFile.removeDir(this.getContentFolderPath(folderName, siteId)));
    }
}

async function replaceDir(from: string, to: string): Promise<void> {
    await ignoreErrors(CoreFile.removeDir(to));
    await CoreFile.moveDir(from, to);
}
