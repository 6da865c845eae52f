import { Directive, Input } from '@angular/core';
import type { FormGroup } from '@angular/forms';
import type { QuizAttempt, QuizRecord } from '../services/types';

/**
 * Base of what a quiz's rules show before an attempt. What the user leaves in the controls that a part adds to `form` goes to
 * the site, by the names of the controls.
 */
@Directive()
export class AddonModQuizPreflightPart {
    /** The site's name of the rule. */
    @Input() rule!: string;
    @Input() quiz!: QuizRecord;

    /** Absent when a new one is about to start. */
    @Input() attempt?: QuizAttempt;

    /** Whether the quiz is being downloaded. */
    @Input() prefetch?: boolean;
    @Input() siteId?: string;
    @Input() form?: FormGroup;
}
