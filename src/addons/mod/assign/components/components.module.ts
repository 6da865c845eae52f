import { AddonModAssignFeedbackPluginComponent } from './feedback-plugin/feedback-plugin';
import { AddonModAssignIndexComponent } from './index/index';
import { AddonModAssignSubmissionPluginComponent } from './submission-plugin/submission-plugin';
import { AddonModAssignSubmissionComponent } from './submission/submission';

/** For the templates of site plug-ins. */
export const AddonModAssignComponentsModule = [
    AddonModAssignFeedbackPluginComponent,
    AddonModAssignIndexComponent,
    AddonModAssignSubmissionComponent,
    AddonModAssignSubmissionPluginComponent,
];
