import { Directive, Input } from '@angular/core';
import type { AssignPluginRecord, AssignRecord, AssignSubmissionRecord } from '../services/types';

/** Base of what shows a plug-in's part of a submission, or lets the user edit it: then it stands in a form. */
@Directive()
export class AddonModAssignSubmissionPluginBaseComponent {
    @Input({ required: true }) assign!: AssignRecord;
    @Input({ required: true }) submission!: AssignSubmissionRecord;
    @Input({ required: true }) plugin!: AssignPluginRecord;

    /** The plug-in's settings in this assignment. */
    @Input() configs: Record<string, string> = {};
    @Input() edit = false;

    /** Whether what is entered can wait on the device. */
    @Input() allowOffline = false;

    /** Resolves when the part has what it shows. Without it, it has that at once. */
    ready?(): Promise<void>;

    /** Forgets what was read for the part, before it is read again. */
    async invalidate(): Promise<void> {
        // Mostly all comes with the submission.
    }
}
