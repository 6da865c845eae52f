import { Injectable, type Type } from '@angular/core';
import type { DelegateHandler } from '@core/classes/delegate';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { makeSingleton } from '@core/singletons/singletons';
import { AddonModAssignPluginDelegate } from '../classes/plugin-delegate';
import { getSubmissionPlugins } from '../submission/plugins';
import { AddonModAssignDefaultSubmissionHandler } from './handlers/default-submission';
import type {
    AssignInputData,
    AssignOfflineSubmissionRow,
    AssignPluginData,
    AssignPluginRecord,
    AssignRecord,
    AssignSubmissionRecord,
} from './types';

/**
 * One kind of thing that can be handed in, such as files. Only `type` and `name` are a must: the others have neutral answers,
 * see `AddonModAssignDefaultSubmissionHandler`.
 */
export interface AssignSubmissionPluginHandler extends DelegateHandler {
    /** As records of plug-ins name it, such as "onlinetext". */
    type: string;

    /** What shows the plug-in, or lets the user edit it. Without it, its text and files are shown. */
    getComponent?(
        plugin: AssignPluginRecord,
        edit: boolean,
    ): Type<unknown> | undefined | Promise<Type<unknown> | undefined>;

    /** For the user. Nothing is shown of a plug-in without a name. */
    getPluginName?(plugin: AssignPluginRecord): string;
    isSupportedForEdit?(): boolean | Promise<boolean>;

    /** Whether what was edited can be stored, and sent later with `prepareSyncData`. */
    canEditOffline?(
        assign: AssignRecord,
        submission: AssignSubmissionRecord,
        plugin: AssignPluginRecord,
    ): boolean | Promise<boolean>;
    isEmpty?(assign: AssignRecord, plugin: AssignPluginRecord): boolean;

    /** Bytes that a copy of the last attempt sends. */
    getSizeForCopy?(assign: AssignRecord, plugin: AssignPluginRecord): number | Promise<number>;

    /** Bytes that saving the form sends. */
    getSizeForEdit?(
        assign: AssignRecord,
        submission: AssignSubmissionRecord,
        plugin: AssignPluginRecord,
        inputData: AssignInputData,
    ): number | Promise<number>;
    hasDataChanged?(
        assign: AssignRecord,
        submission: AssignSubmissionRecord,
        plugin: AssignPluginRecord,
        inputData: AssignInputData,
    ): boolean | Promise<boolean>;

    /** Removes what was kept for a form that is left. */
    clearTmpData?(
        assign: AssignRecord,
        submission: AssignSubmissionRecord,
        plugin: AssignPluginRecord,
        inputData: AssignInputData,
    ): void;

    /** Adds what makes a new attempt begin with the content of the last. */
    copySubmissionData?(
        assign: AssignRecord,
        plugin: AssignPluginRecord,
        pluginData: AssignPluginData,
        userId?: number,
        siteId?: string,
    ): void | Promise<void>;

    /**
     * Adds what was entered. What it throws keeps the form from being saved.
     *
     * @param offline Whether it is for the device. Otherwise it is for the site, and files are sent ahead.
     */
    prepareSubmissionData?(
        assign: AssignRecord,
        submission: AssignSubmissionRecord,
        plugin: AssignPluginRecord,
        inputData: AssignInputData,
        pluginData: AssignPluginData,
        offline?: boolean,
        userId?: number,
        siteId?: string,
    ): void | Promise<void>;

    /** Adds what was stored, as the site takes it. */
    prepareSyncData?(
        assign: AssignRecord,
        submission: AssignSubmissionRecord,
        plugin: AssignPluginRecord,
        offlineData: AssignOfflineSubmissionRow,
        pluginData: AssignPluginData,
        siteId?: string,
    ): void | Promise<void>;

    /** Removes what the plug-in itself has stored for a submission that waits no longer. */
    deleteOfflineData?(
        assign: AssignRecord,
        submission: AssignSubmissionRecord,
        plugin: AssignPluginRecord,
        offlineData: AssignOfflineSubmissionRow,
        siteId?: string,
    ): void | Promise<void>;

    /** What comes to the device with the assignment. */
    getPluginFiles?(
        assign: AssignRecord,
        submission: AssignSubmissionRecord,
        plugin: AssignPluginRecord,
        siteId?: string,
    ): RemoteFileInfo[] | Promise<RemoteFileInfo[]>;

    /** Fetches what the plug-in needs beside its files. */
    prefetch?(
        assign: AssignRecord,
        submission: AssignSubmissionRecord,
        plugin: AssignPluginRecord,
        siteId?: string,
    ): Promise<void>;
}

type Arguments<Name extends keyof AssignSubmissionPluginHandler> =
    NonNullable<AssignSubmissionPluginHandler[Name]> extends (...args: infer Args) => unknown ? Args : never;

/** Knows what can be handed in. Its functions ask the plug-in's handler, which documents them. */
@Injectable({ providedIn: 'root' })
export class AddonModAssignSubmissionDelegateService extends AddonModAssignPluginDelegate<AssignSubmissionPluginHandler> {
    protected override readonly featurePrefix = 'AddonModAssignSubmissionDelegate_';
    protected override readonly defaultHandler = new AddonModAssignDefaultSubmissionHandler();

    constructor() {
        super('AddonModAssignSubmissionDelegateService');
        getSubmissionPlugins().forEach(handler => this.registerHandler(handler));
    }

    async getComponentForPlugin(plugin: AssignPluginRecord, edit = false): Promise<Type<unknown> | undefined> {
        return this.tellLater(plugin, 'getComponent', [plugin, edit]);
    }

    async isPluginSupportedForEdit(pluginType: string): Promise<boolean> {
        const answer = await this.tellLater({ type: pluginType }, 'isSupportedForEdit', []);

        return this.isPluginSupported(pluginType) && !!answer;
    }

    async canPluginEditOffline(...args: Arguments<'canEditOffline'>): Promise<boolean> {
        return !!(await this.tellLater(args[2], 'canEditOffline', args));
    }

    isPluginEmpty(...args: Arguments<'isEmpty'>): boolean {
        return !!this.tell(args[1], 'isEmpty', args);
    }

    async getPluginSizeForCopy(...args: Arguments<'getSizeForCopy'>): Promise<number> {
        return (await this.ask<number>(args[1], 'getSizeForCopy', args)) ?? 0;
    }

    async getPluginSizeForEdit(...args: Arguments<'getSizeForEdit'>): Promise<number> {
        return (await this.ask<number>(args[2], 'getSizeForEdit', args)) ?? 0;
    }

    async hasPluginDataChanged(...args: Arguments<'hasDataChanged'>): Promise<boolean> {
        return !!(await this.ask(args[2], 'hasDataChanged', args));
    }

    clearTmpData(...args: Arguments<'clearTmpData'>): void {
        this.tell(args[2], 'clearTmpData', args);
    }

    async copyPluginSubmissionData(...args: Arguments<'copySubmissionData'>): Promise<void> {
        await this.ask(args[1], 'copySubmissionData', args);
    }

    async preparePluginSubmissionData(...args: Arguments<'prepareSubmissionData'>): Promise<void> {
        await this.ask(args[2], 'prepareSubmissionData', args);
    }

    /** Also for accounts that are not in use, whatever their sites have switched off: it is the user's work. */
    async preparePluginSyncData(...args: Arguments<'prepareSyncData'>): Promise<void> {
        await this.getHandler(args[2].type)?.prepareSyncData?.(...args);
    }

    async deletePluginOfflineData(...args: Arguments<'deleteOfflineData'>): Promise<void> {
        await this.getHandler(args[2].type)?.deleteOfflineData?.(...args);
    }

    async getPluginFiles(...args: Arguments<'getPluginFiles'>): Promise<RemoteFileInfo[]> {
        return (await this.ask<RemoteFileInfo[]>(args[2], 'getPluginFiles', args)) ?? [];
    }

    async prefetch(...args: Arguments<'prefetch'>): Promise<void> {
        await this.ask(args[2], 'prefetch', args);
    }
}

export const AddonModAssignSubmissionDelegate = makeSingleton(AddonModAssignSubmissionDelegateService);
