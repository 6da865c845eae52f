/*
 * Gives the template a question together with the reactive form for its fields. The form comes
 * from the parent, which therefore has the values at hand; the component neither judges nor sends
 * them. Its only logic turns markup into plain text for names.
 */
import { Component, Input } from '@angular/core';
import { type FormGroup, ReactiveFormsModule } from '@angular/forms';
import { BASIC_PARTS, FORM_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreEditorRichTextEditorComponent } from '@core/features/editor/components/rich-text-editor/rich-text-editor';
import { CoreTextUtils } from '@core/services/utils/text';
import { LESSON_COMPONENT } from '../../component';
import type { LessonQuestion } from '../../services/lesson-helper';
import type { LessonRecord } from '../../services/types';

/** The fields of a question. */
@Component({
    selector: 'addon-mod-lesson-question',
    imports: [
        BASIC_PARTS,
        CoreEditorRichTextEditorComponent,
        CoreFormatTextDirective,
        FORM_PARTS,
        LIST_PARTS,
        ReactiveFormsModule,
    ],
    templateUrl: './question.html',
    styleUrl: './question.scss',
})
export class AddonModLessonQuestionComponent {
    @Input({ required: true }) question!: LessonQuestion;
    @Input({ required: true }) form!: FormGroup;
    @Input({ required: true }) lesson!: LessonRecord;

    /** Id of the element with the question's text. */
    @Input({ required: true }) labelId!: string;

    protected readonly component = LESSON_COMPONENT;

    /** Fields that are named by a text have no markup in it. */
    protected getPlain(html: string): string {
        // Tags are removed before entities are decoded. The other way round, an escaped less-than
        // sign could start a tag and take text with it. The result may contain angle brackets, so
        // it has to be bound as text, not as HTML.
        return CoreTextUtils.decodeHTMLEntities(CoreTextUtils.cleanTags(html, { singleLine: true }));
    }
}
