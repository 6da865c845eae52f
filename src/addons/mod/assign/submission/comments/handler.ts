import { Injectable, type Type } from '@angular/core';
import { makeSingleton } from '@core/singletons/singletons';
import type { AssignPluginRecord } from '../../services/types';
import { AddonModAssignOwnSubmissionHandler } from '../own-handler';

/** Comments on a submission. They are sent by themselves, so they leave the submission as it is. */
@Injectable({ providedIn: 'root' })
export class AddonModAssignSubmissionCommentsHandlerService extends AddonModAssignOwnSubmissionHandler {
    override readonly name = 'AddonModAssignSubmissionComments';
    override readonly type = 'comments';

    override async getComponent(_plugin: AssignPluginRecord, edit: boolean): Promise<Type<unknown> | undefined> {
        return edit ? undefined : (await import('./comments')).AddonModAssignSubmissionCommentsComponent;
    }

    isEmpty(): boolean {
        return true;
    }
}

export const AddonModAssignSubmissionCommentsHandler = makeSingleton(AddonModAssignSubmissionCommentsHandlerService);
