import { CoreFile } from '@core/services/file';

/** Removes what the last run left behind. */
export default async function clearTmpFolder(): Promise<void> {
    await CoreFile.clearTmpFolder();
}
