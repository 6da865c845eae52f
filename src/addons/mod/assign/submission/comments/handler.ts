/*
 * Connects comments to the submission plug-ins: it supplies the component that shows them and
 * fetches them ahead of time. Both the component and the comments service are imported when they
 * are first needed, which keeps them out of the code that loads with this handler.
 */
import { Injectable, type Type } from '@angular/core';
import { ASSIGN_COMMENTS_AREA } from '@core/site-protocol/assign';
import { ASSIGNMENT_COMMENTS_COMPONENT } from '@core/site-protocol/comments';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';
import type { AssignPluginRecord, AssignRecord, AssignSubmissionRecord } from '../../services/types';
import { AddonModAssignOwnSubmissionHandler } from '../own-handler';

/** Comments on a submission. They are sent by themselves, so they leave the submission as it is. */
@Injectable({ providedIn: 'root' })
export class AddonModAssignSubmissionCommentsHandlerService extends AddonModAssignOwnSubmissionHandler {
    override readonly name = 'AddonModAssignSubmissionComments';
    override readonly type = 'comments';

    /**
     * Gives no component for editing, since the form has nothing to enter here.
     */
    override async getComponent(_plugin: AssignPluginRecord, edit: boolean): Promise<Type<unknown> | undefined> {
        return edit ? undefined : (await import('./comments')).AddonModAssignSubmissionCommentsComponent;
    }

    /**
     * Comments alone don't make a submission count as filled in, however many there are.
     */
    isEmpty(): boolean {
        return true;
    }

    async prefetch(
        { cmid }: AssignRecord,
        { id }: AssignSubmissionRecord,
        _plugin: AssignPluginRecord,
        siteId?: string,
    ): Promise<void> {
        const { CoreComments } = await import('@core/features/comments/services/comments');

        // An id of 0 means that there is no submission to have comments. A failed request is
        // swallowed, so that it doesn't make the prefetch of the rest fail.
        if (id && !CoreComments.areCommentsDisabledInSite()) {
            // The submission is worth having without them.
            await ignoreErrors(
                CoreComments.getComments(
                    'module',
                    cmid,
                    ASSIGNMENT_COMMENTS_COMPONENT,
                    id,
                    ASSIGN_COMMENTS_AREA,
                    0,
                    siteId,
                ),
            );
        }
    }
}

export const AddonModAssignSubmissionCommentsHandler = makeSingleton(AddonModAssignSubmissionCommentsHandlerService);
