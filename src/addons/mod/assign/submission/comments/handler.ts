import { Injectable, type Type } from '@angular/core';
import { makeSingleton } from '@core/singletons/singletons';
import { getAssignPluginName } from '../../services/plugin-name';
import type { AssignSubmissionPluginHandler } from '../../services/submission-delegate';
import type { AssignPluginRecord } from '../../services/types';

/** Comments on a submission. They are sent by themselves, so they leave the submission as it is. */
@Injectable({ providedIn: 'root' })
export class AddonModAssignSubmissionCommentsHandlerService implements AssignSubmissionPluginHandler {
    readonly name = 'AddonModAssignSubmissionComments';
    readonly type = 'comments';

    isEnabled(): boolean {
        return true;
    }

    async getComponent(_plugin: AssignPluginRecord, edit: boolean): Promise<Type<unknown> | undefined> {
        return edit ? undefined : (await import('./comments')).AddonModAssignSubmissionCommentsComponent;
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

    isEmpty(): boolean {
        return true;
    }
}

export const AddonModAssignSubmissionCommentsHandler = makeSingleton(AddonModAssignSubmissionCommentsHandlerService);
