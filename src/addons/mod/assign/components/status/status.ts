/*
 * Shows the state of a submission and of its grading as up to two badges, with a note when
 * something still waits on the device. Angular calls `ngOnChanges` when inputs change, and it
 * derives the colours and the text key that the template draws from. A badge is left out when its
 * status or key is empty.
 */
import { Component, Input, type OnChanges } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import {
    AddonModAssignGradingStates,
    AddonModAssignSubmissionStatusValues,
    ASSIGN_WORKFLOW_STATES,
} from '@core/site-protocol/assign';
import { AddonModAssign } from '../../services/assign';

/** How far a submission and its grading are, in a few words. */
@Component({
    selector: 'addon-mod-assign-status',
    imports: [BASIC_PARTS, LIST_PARTS],
    template: `
        @if (status) {
            <ion-badge [class]="'core-assign-' + color">{{
                'addon.mod_assign.submissionstatus_' + status | translate
            }}</ion-badge>
        }
        @if (gradingKey) {
            <ion-badge [class]="'core-assign-' + gradingColor">{{ gradingKey | translate }}</ion-badge>
        }
        @if (isWaiting) {
            <span>
                <ion-icon name="fas-clock" aria-hidden="true" />
                {{ 'core.notsentyet' | translate }}
            </span>
        }
    `,
    styles: `
        :host {
            display: flex;
            flex-wrap: wrap;
            gap: var(--core-space-half) var(--core-space-1);
            align-items: center;
            margin-top: var(--core-space-half);
        }

        ion-badge {
            --background: var(--core-surface-sunken);
            --color: var(--core-text);

            white-space: normal;
        }

        .core-assign-success {
            --background: var(--core-success-soft);
            --color: var(--core-success);
        }

        .core-assign-info {
            --background: var(--core-info-soft);
            --color: var(--core-info);
        }

        .core-assign-danger {
            --background: var(--core-danger-soft);
            --color: var(--core-danger);
        }

        span {
            font-size: var(--core-text-sm);
            color: var(--core-text-soft);
        }
    `,
})
export class AddonModAssignStatusComponent implements OnChanges {
    /**
     * Becomes part of a translation key in the template, so it has to be a status that has a text.
     */
    @Input() status?: string;
    @Input() gradingStatus?: string;

    /** Tells a submission that was changed after its grading from others. */
    @Input() needsGrading = false;

    /** Something of it is only on the device. */
    @Input() isWaiting = false;

    /**
     * The end of a class name such as `core-assign-success`. A colour without a style of its own
     * gets the neutral look of the badge.
     */
    protected color = '';
    protected gradingColor = '';
    protected gradingKey?: string;

    ngOnChanges(): void {
        const { GRADED, GRADED_FOLLOWUP_SUBMIT, NOT_GRADED } = AddonModAssignGradingStates;
        const { status = '', needsGrading } = this;
        // A copy, because the input must stay as it was given: the next change of another input
        // starts from it again.
        let grading = this.gradingStatus;

        // A graded submission that needs grading again is shown as a follow-up. One that isn't
        // graded, or is in the first workflow state, shows its grading only once it is submitted:
        // a draft gets just the badge for the draft.
        if (needsGrading && grading === GRADED) {
            grading = GRADED_FOLLOWUP_SUBMIT;
        } else if (
            (grading === NOT_GRADED || grading === ASSIGN_WORKFLOW_STATES[0]) &&
            status !== AddonModAssignSubmissionStatusValues.SUBMITTED
        ) {
            // Nobody has asked for a grade.
            grading = undefined;
        }

        // Uses the status as given, while the two lines below use the adjusted grading, so that
        // its colour and text match.
        this.color = AddonModAssign.getSubmissionStatusColor(status);
        this.gradingColor = AddonModAssign.getSubmissionGradingStatusColor(grading);
        this.gradingKey = AddonModAssign.getSubmissionGradingStatusTranslationId(grading);
    }
}
