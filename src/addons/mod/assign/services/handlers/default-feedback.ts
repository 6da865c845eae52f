import type { RemoteFileInfo } from '@core/services/file-helper';
import type { AssignFeedbackDraft, AssignFeedbackPluginHandler } from '../feedback-delegate';
import { getAssignPluginName } from '../plugin-parts';
import type {
    AssignInputData,
    AssignPluginData,
    AssignPluginRecord,
    AssignRecord,
    AssignSubmissionRecord,
} from '../types';

/**
 * Stands in for the plug-ins that the app doesn't know: what they have is shown, and can't be edited. Plug-ins of a site
 * replace single functions of it.
 */
export class AddonModAssignDefaultFeedbackHandler implements AssignFeedbackPluginHandler {
    name = 'AddonModAssignDefaultFeedbackHandler';
    type = 'default';

    async isEnabled(): Promise<boolean> {
        return true;
    }

    getPluginName(plugin: AssignPluginRecord): string {
        return getAssignPluginName('feedback', plugin);
    }

    getPluginFiles(): RemoteFileInfo[] | Promise<RemoteFileInfo[]> {
        return [];
    }

    hasDataChanged(
        _assign: AssignRecord,
        _submission: AssignSubmissionRecord,
        _plugin: AssignPluginRecord,
        _inputData: AssignInputData,
        _userId: number,
    ): boolean | Promise<boolean> {
        return false;
    }

    hasDraftData(_assignId: number, _userId: number): boolean | Promise<boolean> {
        return false;
    }

    getDraft(_assignId: number, _userId: number): AssignFeedbackDraft | undefined {
        return undefined;
    }

    saveDraft(_assignId: number, _userId: number, _draft: AssignFeedbackDraft): void | Promise<void> {
        // Nothing is kept.
    }

    discardDraft(_assignId: number, _userId: number): void | Promise<void> {
        // Nothing is kept.
    }

    prepareFeedbackData(
        _assignId: number,
        _userId: number,
        _plugin: AssignPluginRecord,
        _pluginData: AssignPluginData,
    ): void | Promise<void> {
        // Nothing is sent.
    }

    async prefetch(): Promise<void> {
        // Nothing is needed.
    }
}
