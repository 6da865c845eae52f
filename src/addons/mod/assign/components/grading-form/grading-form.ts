import { Component, Input } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { BASIC_PARTS, FORM_PARTS } from '@core/components/parts';
import { ASSIGN_WORKFLOW_STATES } from '@core/site-protocol/assign';
import type { AssignGradeForm } from '../../classes/grade-form';
import type { AssignRecord } from '../../services/types';

/** The fields for a grade and what belongs to it. Changes the form in place. */
@Component({
    selector: 'addon-mod-assign-grading-form',
    imports: [BASIC_PARTS, FORM_PARTS, FormsModule],
    templateUrl: './grading-form.html',
    styles: `
        :host {
            display: grid;
            gap: var(--core-space-2);
        }
    `,
})
export class AddonModAssignGradingFormComponent {
    @Input({ required: true }) form!: AssignGradeForm;
    @Input({ required: true }) assign!: AssignRecord;

    /** Whether the student can be given another attempt. */
    @Input() canAddAttempt = false;

    protected readonly workflowStates = ASSIGN_WORKFLOW_STATES;
}
