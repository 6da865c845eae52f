import { Injectable, type Type } from '@angular/core';
import type { DelegateHandler } from '@core/classes/delegate';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { makeSingleton } from '@core/singletons/singletons';
import { AddonModAssignPluginDelegate } from '../classes/plugin-delegate';
import { getFeedbackPlugins } from '../feedback/plugins';
import { AddonModAssignDefaultFeedbackHandler } from './handlers/default-feedback';
import type {
    AssignInputData,
    AssignPluginData,
    AssignPluginRecord,
    AssignRecord,
    AssignSubmissionRecord,
} from './types';

/** What a teacher has entered and not yet sent. */
export type AssignFeedbackDraft = Record<string, unknown>;

/**
 * One kind of feedback, such as comments. It keeps what a teacher enters for a student as a draft, until that is sent with
 * the grade. Only `type` and `name` are a must: the others have neutral answers, see `AddonModAssignDefaultFeedbackHandler`.
 */
export interface AssignFeedbackPluginHandler extends DelegateHandler {
    /** As records of plug-ins name it, such as "editpdf". */
    type: string;

    /** What shows the plug-in, or lets the teacher edit it. Without it, its text and files are shown. */
    getComponent?(plugin: AssignPluginRecord): Type<unknown> | undefined | Promise<Type<unknown> | undefined>;

    /** For the user. Nothing is shown of a plug-in without a name. */
    getPluginName?(plugin: AssignPluginRecord): string;

    /** What comes to the device with the assignment. */
    getPluginFiles?(
        assign: AssignRecord,
        submission: AssignSubmissionRecord,
        plugin: AssignPluginRecord,
        siteId?: string,
    ): RemoteFileInfo[] | Promise<RemoteFileInfo[]>;

    /** @param inputData What `prepareFeedbackData` of all plug-ins has given. */
    hasDataChanged?(
        assign: AssignRecord,
        submission: AssignSubmissionRecord,
        plugin: AssignPluginRecord,
        inputData: AssignInputData,
        userId: number,
    ): boolean | Promise<boolean>;

    /** Adds the draft, as the site takes it. */
    prepareFeedbackData?(
        assignId: number,
        userId: number,
        plugin: AssignPluginRecord,
        pluginData: AssignPluginData,
        siteId?: string,
    ): void | Promise<void>;

    getDraft?(assignId: number, userId: number, siteId?: string): AssignFeedbackDraft | undefined;
    saveDraft?(assignId: number, userId: number, draft: AssignFeedbackDraft, siteId?: string): void | Promise<void>;
    hasDraftData?(assignId: number, userId: number, siteId?: string): boolean | Promise<boolean>;
    discardDraft?(assignId: number, userId: number, siteId?: string): void | Promise<void>;

    /** Fetches what the plug-in needs beside its files. */
    prefetch?(
        assign: AssignRecord,
        submission: AssignSubmissionRecord,
        plugin: AssignPluginRecord,
        siteId?: string,
    ): Promise<void>;
}

type Arguments<Name extends keyof AssignFeedbackPluginHandler> =
    NonNullable<AssignFeedbackPluginHandler[Name]> extends (...args: infer Args) => unknown ? Args : never;

/** Knows what feedback there can be. Its functions ask the plug-in's handler, which documents them. */
@Injectable({ providedIn: 'root' })
export class AddonModAssignFeedbackDelegateService extends AddonModAssignPluginDelegate<AssignFeedbackPluginHandler> {
    protected override readonly featurePrefix = 'AddonModAssignFeedbackDelegate_';
    protected override readonly defaultHandler = new AddonModAssignDefaultFeedbackHandler();

    constructor() {
        super('AddonModAssignFeedbackDelegateService');
        getFeedbackPlugins().forEach(handler => this.registerHandler(handler));
    }

    async getComponentForPlugin(plugin: AssignPluginRecord): Promise<Type<unknown> | undefined> {
        return this.tellLater(plugin, 'getComponent', [plugin]);
    }

    async getPluginFiles(...args: Arguments<'getPluginFiles'>): Promise<RemoteFileInfo[]> {
        return (await this.ask<RemoteFileInfo[]>(args[2], 'getPluginFiles', args)) ?? [];
    }

    async hasPluginDataChanged(...args: Arguments<'hasDataChanged'>): Promise<boolean> {
        return !!(await this.ask(args[2], 'hasDataChanged', args));
    }

    async preparePluginFeedbackData(...args: Arguments<'prepareFeedbackData'>): Promise<void> {
        await this.ask(args[2], 'prepareFeedbackData', args);
    }

    /** What the teacher has entered for the student and not yet sent. */
    async getPluginFeedbackDraft(
        assignId: number,
        userId: number,
        plugin: AssignPluginRecord,
        siteId?: string,
    ): Promise<AssignFeedbackDraft | undefined> {
        return this.tellLater(plugin, 'getDraft', [assignId, userId, siteId]);
    }

    async savePluginFeedbackDraft(
        assignId: number,
        userId: number,
        plugin: AssignPluginRecord,
        draft: AssignFeedbackDraft,
        siteId?: string,
    ): Promise<void> {
        await this.ask(plugin, 'saveDraft', [assignId, userId, draft, siteId]);
    }

    async discardPluginFeedbackData(
        assignId: number,
        userId: number,
        plugin: AssignPluginRecord,
        siteId?: string,
    ): Promise<void> {
        await this.ask(plugin, 'discardDraft', [assignId, userId, siteId]);
    }

    async prefetch(...args: Arguments<'prefetch'>): Promise<void> {
        await this.ask(args[2], 'prefetch', args);
    }
}

export const AddonModAssignFeedbackDelegate = makeSingleton(AddonModAssignFeedbackDelegateService);
