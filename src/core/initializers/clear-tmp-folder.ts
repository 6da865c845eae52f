import { CoreFile } from '@core/services/file';
import { ApplicationInit } from '@core/singletons/angular';

/**
 * Removes what the last run left behind. The first page doesn't wait for it; whoever uses the folder does. A second window
 * never starts, and the folder holds what the first one works with.
 */
export default function clearTmpFolder(): void {
    ApplicationInit.whenDone(() => CoreFile.clearTmpFolder());
}
