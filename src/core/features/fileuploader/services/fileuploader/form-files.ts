import type { FileEntry } from '@core/native/file-system';
import { CoreFile, CoreFileProvider } from '@core/services/file';
import { CoreSites } from '@core/services/sites';

const DRAFTS = 'drafts';

/** Where the files of a form are kept that should outlive the app. */
export function getDraftFolder(form: string): string {
    return `${CoreFile.getUnsentFolder(CoreSites.getCurrentSiteId())}/${DRAFTS}/${form}`;
}

/** Whether a file was made for a form, and goes with it. */
export function belongsToForm(file: FileEntry): boolean {
    const path = CoreFile.removeBasePath(file.toURL());

    return (
        path.startsWith(`${CoreFileProvider.TMPFOLDER}/`) ||
        // Of any account: its form may end after somebody else has signed in.
        (path.startsWith(CoreFile.getUnsentFolder('')) && path.split('/')[2] === DRAFTS)
    );
}
