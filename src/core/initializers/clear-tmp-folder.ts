import { CoreFile } from '@core/services/file';

/** Removes what the last run left behind. The first page doesn't wait for it; whoever uses the folder does. */
export default function clearTmpFolder(): void {
    void CoreFile.clearTmpFolder();
}
