import type { FileEntry, FileSystemEntry } from '@core/native/file-system';
import { CoreFile, CoreFileProvider } from '@core/services/file';
import { CoreSites } from '@core/services/sites';
import { ignoreErrors } from '@core/utils/promises';

const DRAFTS = 'drafts';

/** Where the files of a form are kept that should outlive the app. */
export function getDraftFolder(form: string): string {
    return `${CoreFile.getUnsentFolder(CoreSites.getCurrentSiteId())}/${DRAFTS}/${form}`;
}

/** The forms of an activity that have files from before the app ended. */
export async function getFormsWithFiles(component: string, cmId: number): Promise<string[]> {
    const folder = getDraftFolder(`${component}/${cmId}`);
    const list = (path: string): Promise<FileSystemEntry[]> => ignoreErrors(CoreFile.getDirectoryContents(path), []);
    const forms = (await list(folder)).map(({ name }) => name);
    const files = await Promise.all(forms.map(name => list(`${folder}/${name}`)));

    return forms.filter((_, index) => files[index].length);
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
