/*
 * Shows the questions of an assessment and the answers given so far. When the assessment or the
 * answers change, the fields of the form become aspects, with choices from getChoices and a
 * comment control each. Aspects, answers and field errors belong together by their index alone.
 */
import { Component, type OnChanges, type SimpleChanges } from '@angular/core';
import { FormControl, FormsModule } from '@angular/forms';
import { BASIC_PARTS, FORM_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreEditorRichTextEditorComponent } from '@core/features/editor/components/rich-text-editor/rich-text-editor';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { getWorkshopFieldName } from '@core/site-protocol/workshop';
import { AddonModWorkshopAssessmentStrategyBaseComponent } from '../classes/strategy-component';
import { WORKSHOP_COMPONENT } from '../component';
import { type AspectAnswer, type AspectChoice, getChoices } from './strategies';

/** One thing that is looked at. */
interface Aspect {
    number: number;
    description: string;
    choices: AspectChoice[];

    /** The choices as a menu shows them, which takes no markup. */
    menu: { value: string; name: string }[];
    comment: FormControl<string | null>;
}

/** The questions of the app's own ways to assess: things to look at, each with choices, a comment, or both. */
@Component({
    selector: 'addon-mod-workshop-assessment-form',
    imports: [
        BASIC_PARTS,
        CoreEditorRichTextEditorComponent,
        CoreFormatTextDirective,
        FORM_PARTS,
        FormsModule,
        LIST_PARTS,
    ],
    templateUrl: './form.html',
    styleUrl: './form.scss',
})
export class AddonModWorkshopAssessmentFormComponent
    extends AddonModWorkshopAssessmentStrategyBaseComponent
    implements OnChanges
{
    protected readonly component = WORKSHOP_COMPONENT;
    protected aspects: Aspect[] = [];

    /**
     * One answer for each field, in the same order, as getOriginalValues makes them. A shorter
     * list would break the lookups by index below.
     */
    protected get answers(): AspectAnswer[] {
        return this.selectedValues as AspectAnswer[];
    }

    ngOnChanges({ assessment, selectedValues }: SimpleChanges): void {
        if (assessment || selectedValues) {
            const { form } = this.assessment;

            // All aspects and their controls are made anew, so a control starts with the comment
            // that the answer has at that moment.
            this.aspects = form.fields.map((field, index) => ({
                number: field.number,
                description: field.description ?? '',
                choices: getChoices(this.strategy, form, field),
                menu: [],
                comment: new FormControl(this.answers[index].comment),
            }));
            // The menus are filled later, without waiting. Each call writes to its own aspect, so
            // one that ends after the next change touches only an aspect that is no longer shown.
            this.aspects.forEach(aspect => void this.fillMenu(aspect));
        }
    }

    /** What is still missing. */
    protected getError(index: number): string | undefined {
        const { choice, comment } = this.answers[index];
        // Names every field that could lack an answer, whatever the strategy. Names without an
        // error give undefined and are skipped. For comments alone, grade and chosenlevelid find
        // nothing and the message of peercomment is shown. Once a choice is made, its names are no
        // longer asked for, so an old message disappears.
        const missing = [...(choice ? [] : ['grade', 'chosenlevelid']), ...(comment ? [] : ['peercomment'])];

        return missing.map(name => this.fieldErrors[getWorkshopFieldName(name, index)]).find(Boolean);
    }

    private async fillMenu(aspect: Aspect): Promise<void> {
        // Promise.all keeps the order of the choices, whichever name is ready first.
        aspect.menu = await Promise.all(
            aspect.choices.map(async ({ label, value }) => ({ value, name: await getPlainName(label) })),
        );
    }

    /**
     * The label as markup, unlike the names in the menu. Empty as long as nothing is chosen.
     */
    protected getChosen({ choices }: Aspect, index: number): string {
        return choices.find(({ value }) => value === this.answers[index].choice)?.label ?? '';
    }
}
