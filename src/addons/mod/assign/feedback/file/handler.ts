/*
 * Tells for feedback of the type file which component shows it and which files belong to it. The
 * editpdf handler extends this class, so a change to either method reaches that type, too.
 */
import { Injectable, type Type } from '@angular/core';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { makeSingleton } from '@core/singletons/singletons';
import { AddonModAssignDefaultFeedbackHandler } from '../../services/handlers/default-feedback';
import { getAssignPluginFiles } from '../../services/plugin-parts';
import type { AssignPluginRecord, AssignRecord, AssignSubmissionRecord } from '../../services/types';

/** Files that a teacher gives with the grade. */
@Injectable({ providedIn: 'root' })
export class AddonModAssignFeedbackFileHandlerService extends AddonModAssignDefaultFeedbackHandler {
    override name = 'AddonModAssignFeedbackFile';
    override type = 'file';

    async getComponent(): Promise<Type<unknown>> {
        // The dynamic import leaves the component's code out until somebody asks for it.
        return (await import('./file')).AddonModAssignFeedbackFileComponent;
    }

    override getPluginFiles(
        _assign?: AssignRecord,
        _submission?: AssignSubmissionRecord,
        plugin?: AssignPluginRecord,
    ): RemoteFileInfo[] {
        // All parameters are optional, and without a plug-in there is nothing to list.
        return plugin ? getAssignPluginFiles(plugin) : [];
    }
}

export const AddonModAssignFeedbackFileHandler = makeSingleton(AddonModAssignFeedbackFileHandlerService);
