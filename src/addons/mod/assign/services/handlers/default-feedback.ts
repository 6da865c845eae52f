import type { RemoteFileInfo } from '@core/services/file-helper';
import type { AssignFeedbackPluginHandler } from '../feedback-delegate';
import { getAssignPluginName } from '../plugin-parts';
import type { AssignPluginRecord } from '../types';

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

    hasDataChanged(): boolean | Promise<boolean> {
        return false;
    }

    hasDraftData(): boolean | Promise<boolean> {
        return false;
    }

    getDraft(): Record<string, unknown> | undefined {
        return undefined;
    }

    saveDraft(): void | Promise<void> {
        // Nothing is kept.
    }

    discardDraft(): void | Promise<void> {
        // Nothing is kept.
    }

    prepareFeedbackData(): void | Promise<void> {
        // Nothing is sent.
    }

    async prefetch(): Promise<void> {
        // Nothing is needed.
    }
}
