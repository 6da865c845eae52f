import type { AssignSubmissionPluginHandler } from '../services/submission-delegate';
import { AddonModAssignSubmissionCommentsHandler } from './comments/handler';
import { AddonModAssignSubmissionFileHandler } from './file/handler';
import { AddonModAssignSubmissionOnlineTextHandler } from './onlinetext/handler';

/** The plug-ins that the app brings along. They come with the delegate, not with the start of the app. */
export function getSubmissionPlugins(): AssignSubmissionPluginHandler[] {
    return [
        AddonModAssignSubmissionCommentsHandler.instance,
        AddonModAssignSubmissionFileHandler.instance,
        AddonModAssignSubmissionOnlineTextHandler.instance,
    ];
}
