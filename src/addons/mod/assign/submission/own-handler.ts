/*
 * Holds what the app's own submission handlers have in common, so that a subclass adds its name,
 * type and component and its own way with data. Names and files are taken from the plug-in record
 * by shared helper functions.
 */
import type { Type } from '@angular/core';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { getAssignPluginFiles, getAssignPluginName } from '../services/plugin-parts';
import type { AssignSubmissionPluginHandler } from '../services/submission-delegate';
import type { AssignPluginRecord, AssignRecord, AssignSubmissionRecord } from '../services/types';

/** Base of the plug-ins that the app brings along: each can be edited in it, also without a connection. */
export abstract class AddonModAssignOwnSubmissionHandler implements AssignSubmissionPluginHandler {
    abstract readonly name: string;
    abstract readonly type: string;

    /**
     * The type allows for no component at all, so callers must be ready for undefined.
     */
    abstract getComponent(plugin: AssignPluginRecord, edit: boolean): Promise<Type<unknown> | undefined>;

    isEnabled(): boolean {
        return true;
    }

    getPluginName(plugin: AssignPluginRecord): string {
        return getAssignPluginName('submission', plugin);
    }

    isSupportedForEdit(): boolean {
        return true;
    }

    canEditOffline(): boolean {
        return true;
    }

    getPluginFiles(
        _assign: AssignRecord,
        _submission: AssignSubmissionRecord,
        plugin: AssignPluginRecord,
    ): RemoteFileInfo[] {
        // Uses the same list as the subclasses do. Files that still wait on the device are not in
        // it.
        return this.getFiles(plugin);
    }

    /** Those that the site has. */
    protected getFiles(plugin: AssignPluginRecord): RemoteFileInfo[] {
        return getAssignPluginFiles(plugin);
    }
}
