import { Directive, Input } from '@angular/core';
import type { AssignPluginRecord, AssignRecord, AssignSubmissionRecord } from '../services/types';

/** Base of what shows a plug-in's part of the feedback, or lets the teacher edit it. */
@Directive()
export class AddonModAssignFeedbackPluginBaseComponent {
    @Input({ required: true }) assign!: AssignRecord;
    @Input() submission?: AssignSubmissionRecord;
    @Input({ required: true }) plugin!: AssignPluginRecord;

    /** Whom it is for, as the graders' list names them. */
    @Input({ required: true }) userId!: number;

    /** The plug-in's settings in this assignment. */
    @Input() configs: Record<string, string> = {};
    @Input() canEdit = false;
    @Input() edit = false;

    /** Forgets what was read for the part, before it is read again. */
    async invalidate(): Promise<void> {
        // Mostly all comes with the submission.
    }
}
