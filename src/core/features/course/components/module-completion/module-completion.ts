/*
 * Turns the completion data of an activity into what its template shows: an overall state and a
 * list of rules with flags. The inherited ngOnChanges calls calculateData when a completion
 * arrives, which looks up who has overridden the state, if anyone, and then sets completionStatus
 * and details together. The getters work from those fields and the inputs each time they are read,
 * so nothing else has to be kept in step.
 */
import { booleanAttribute, Component, Input } from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreUser } from '@core/features/user/services/user';
import { Translate } from '@core/singletons/translate';
import {
    type CompletionRule,
    CoreCourseCompletionMode,
    CoreCourseModuleCompletionStatus,
    CoreCourseModuleCompletionTracking,
} from '../../services/types';
import { CoreCourseModuleManualCompletionComponent } from '../module-manual-completion/module-manual-completion';
import { CoreCourseModuleCompletionBaseComponent } from './base';

/**
 * A rule with flags that go by its status. At most one of the three is true, and a status outside
 * the four known ones leaves them all false.
 */
export interface FormattedRule extends CompletionRule {
    statuscomplete?: boolean;
    statuscompletefail?: boolean;
    statusincomplete?: boolean;
    accessibleDescription?: string;
}

const { COMPLETION_COMPLETE, COMPLETION_COMPLETE_PASS, COMPLETION_COMPLETE_FAIL, COMPLETION_INCOMPLETE } =
    CoreCourseModuleCompletionStatus;

/** How far the user is with an activity: what there is to do, and a button to tick it off by hand. */
@Component({
    selector: 'core-course-module-completion',
    imports: [BASIC_PARTS, CoreCourseModuleManualCompletionComponent],
    templateUrl: './module-completion.html',
    styleUrl: './module-completion.scss',
})
export class CoreCourseModuleCompletionComponent extends CoreCourseModuleCompletionBaseComponent {
    @Input({ transform: booleanAttribute }) showCompletionConditions = false;
    @Input({ transform: booleanAttribute }) showManualCompletion = false;

    /** The basic mode shows no more than whether there is something to do. */
    @Input() mode = CoreCourseCompletionMode.FULL;

    completionStatus?: CoreCourseModuleCompletionStatus;
    details?: FormattedRule[];

    /** Whether to show no more than the state: in the basic mode, and where neither conditions nor a button tell it. */
    protected get isStateOnly(): boolean {
        const isManual = this.completion?.tracking === CoreCourseModuleCompletionTracking.COMPLETION_TRACKING_MANUAL;

        // In the full mode, with the conditions off and the manual button on, this is false for
        // manual tracking and true for automatic tracking, as no button would appear then.
        return (
            this.mode === CoreCourseCompletionMode.BASIC ||
            (!this.showCompletionConditions && !(this.showManualCompletion && isManual))
        );
    }

    /**
     * A failed outcome counts as done here, whereas formatRule keeps it apart from complete.
     */
    protected get isDone(): boolean {
        return (
            this.completionStatus === COMPLETION_COMPLETE ||
            this.completionStatus === COMPLETION_COMPLETE_PASS ||
            this.completionStatus === COMPLETION_COMPLETE_FAIL
        );
    }

    protected override async calculateData(): Promise<void> {
        const { completion } = this;
        if (!completion?.details) {
            return;
        }

        const isTracked =
            !!completion.istrackeduser &&
            completion.tracking !== CoreCourseModuleCompletionTracking.COMPLETION_TRACKING_NONE;
        const setBy = completion.overrideby
            ? await CoreUser.getUserFullNameWithDefault(completion.overrideby, completion.courseId)
            : undefined;

        // Looking up the name takes time, and the input may hold another record by then. Without
        // this check a slow answer would overwrite the state of the newer one.
        if (completion !== this.completion) {
            return;
        }

        this.completionStatus = isTracked ? completion.state : undefined;
        this.details = completion.details.map(rule => formatRule(rule, setBy));
    }
}

function formatRule(rule: CompletionRule, setby?: string): FormattedRule {
    const { status, description } = rule.rulevalue;
    const isComplete = status === COMPLETION_COMPLETE || status === COMPLETION_COMPLETE_PASS;

    // Writes into the rule itself, so details holds the very objects of completion.details. A
    // later run sets all four fields again, so an override that is gone takes its description with
    // it.
    return Object.assign(rule, {
        statuscomplete: isComplete,
        statuscompletefail: status === COMPLETION_COMPLETE_FAIL,
        statusincomplete: status === COMPLETION_INCOMPLETE,
        accessibleDescription:
            setby === undefined
                ? undefined
                : Translate.instant(`core.course.completion_setby:auto:${isComplete ? 'done' : 'todo'}`, {
                      $a: { condition: description, setby },
                  }),
    });
}
