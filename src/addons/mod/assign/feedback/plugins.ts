import type { AssignFeedbackPluginHandler } from '../services/feedback-delegate';
import { AddonModAssignFeedbackCommentsHandler } from './comments/handler';
import { AddonModAssignFeedbackEditPdfHandler } from './editpdf/handler';
import { AddonModAssignFeedbackFileHandler } from './file/handler';

/** The plug-ins that the app brings along. They come with the delegate, not with the start of the app. */
export function getFeedbackPlugins(): AssignFeedbackPluginHandler[] {
    return [
        AddonModAssignFeedbackCommentsHandler.instance,
        AddonModAssignFeedbackEditPdfHandler.instance,
        AddonModAssignFeedbackFileHandler.instance,
    ];
}
