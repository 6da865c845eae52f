import type { Type } from '@angular/core';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { getAssignPluginName } from '../plugin-parts';
import type { AssignSubmissionPluginHandler } from '../submission-delegate';
import type { AssignPluginRecord, AssignRecord } from '../types';

/**
 * Stands in for the plug-ins that the app doesn't know: what they have is shown, and can't be edited. Plug-ins of a site
 * replace single functions of it, so it has all of them.
 */
export class AddonModAssignDefaultSubmissionHandler implements Required<AssignSubmissionPluginHandler> {
    name = 'AddonModAssignDefaultSubmissionHandler';
    type = 'default';

    isEnabled(): boolean | Promise<boolean> {
        return true;
    }

    getComponent(): Type<unknown> | undefined | Promise<Type<unknown> | undefined> {
        return undefined;
    }

    getPluginName(plugin: AssignPluginRecord): string {
        return getAssignPluginName('submission', plugin);
    }

    isSupportedForEdit(): boolean | Promise<boolean> {
        return false;
    }

    canEditOffline(): boolean | Promise<boolean> {
        return false;
    }

    isEmpty(_assign: AssignRecord, { editorfields = [], fileareas = [] }: AssignPluginRecord): boolean {
        return !editorfields.some(({ text }) => text) && !fileareas.some(({ files }) => files?.length);
    }

    getSizeForCopy(): number | Promise<number> {
        return 0;
    }

    getSizeForEdit(): number | Promise<number> {
        return 0;
    }

    hasDataChanged(): boolean | Promise<boolean> {
        return false;
    }

    clearTmpData(): void {
        // Nothing is kept.
    }

    copySubmissionData(): void | Promise<void> {
        // Nothing is sent.
    }

    prepareSubmissionData(): void | Promise<void> {
        // Nothing is sent.
    }

    prepareSyncData(): void | Promise<void> {
        // Nothing is sent.
    }

    deleteOfflineData(): void | Promise<void> {
        // Nothing is kept.
    }

    getPluginFiles(): RemoteFileInfo[] | Promise<RemoteFileInfo[]> {
        return [];
    }

    async prefetch(): Promise<void> {
        // Nothing is needed.
    }
}
