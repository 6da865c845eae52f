import { Directive, Input } from '@angular/core';
import type { WorkshopFieldErrors } from '../services/strategy-delegate';
import type { WorkshopAssessment, WorkshopAssessmentForm } from '../services/types';

/** Base of what shows the questions of an assessment. The answers are changed in `selectedValues` itself. */
@Directive()
export class AddonModWorkshopAssessmentStrategyBaseComponent {
    @Input() workshopId!: number;
    @Input() assessment!: WorkshopAssessment & { form: WorkshopAssessmentForm };
    @Input() edit = false;
    @Input() selectedValues!: object[];

    /** What is wrong, by the names of the fields. */
    @Input() fieldErrors: WorkshopFieldErrors = {};
    @Input() strategy!: string;
    @Input() moduleId!: number;
    @Input() courseId?: number;
}
