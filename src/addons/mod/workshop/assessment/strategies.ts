/*
 * Brings the app's own four ways to assess a workshop submission. One handler class serves them
 * all, and a table tells which field of the site holds the choice. Answers go from the site's form
 * through getOriginalValues to the form component, and from there through prepareAssessmentData
 * back into the site's field names. getChoices is shared with the component, so that the values
 * offered are the ones that describe looks up.
 */
import type { Type } from '@angular/core';
import { defaultTextFormat } from '@core/site-protocol/text-format';
import { getWorkshopFieldName, type WORKSHOP_STRATEGIES } from '@core/site-protocol/workshop';
import { Translate } from '@core/singletons/translate';
import type { WorkshopAssessmentStrategyHandler, WorkshopFieldErrors } from '../services/strategy-delegate';
import type { WorkshopAssessmentForm, WorkshopFormField } from '../services/types';

type OwnStrategy = (typeof WORKSHOP_STRATEGIES)[number];

/** What a reviewer says of one thing. */
export interface AspectAnswer {
    /** Of one of the choices. Empty for none. */
    choice: string;

    /** Markup. */
    comment: string;
}

export interface AspectChoice {
    /**
     * What an answer stores as its choice. It is compared as text, so both sides must write it
     * alike: '80', not '80.00000'.
     */
    value: string;

    /** Markup. */
    label: string;
}

/** The site's name of the field with the choice. Without one, there is only a comment. */
const CHOICE_FIELDS = {
    accumulative: 'grade',
    comments: undefined,
    numerrors: 'grade',
    rubric: 'chosenlevelid',
} as const satisfies Record<OwnStrategy, keyof WorkshopFormField | undefined>;

/** What there is to choose from, the highest grade first where it is a grade. */
export function getChoices(
    strategy: string,
    { dimensionsinfo }: WorkshopAssessmentForm,
    field: WorkshopFormField,
): AspectChoice[] {
    switch (strategy as OwnStrategy) {
        case 'accumulative': {
            // Fields are numbered from 1, the list from 0. Without an entry both limits are 0,
            // which leaves the single choice 0 / 0.
            const { max = 0, min = 0, scale } = dimensionsinfo[field.number - 1] ?? {};

            // A scale is a text with commas, and its values count from 1 in the order given:
            // 'Poor, Good' gives 1 for Poor and 2 for Good. Without one, every whole grade is
            // listed downwards: from 0 to 10 there are 11 choices, 10 / 10 first and 0 / 10 last.
            return scale
                ? scale.split(',').map((label, index) => ({ value: String(index + 1), label: label.trim() }))
                : Array.from({ length: max - min + 1 }, (_, index) => ({
                      value: String(max - index),
                      label: `${max - index} / ${max}`,
                  }));
        }
        case 'numerrors':
            return [
                { value: '1', label: field.grade1 ?? '' },
                { value: '0', label: field.grade0 ?? '' },
            ];
        case 'rubric':
            return (field.fields ?? []).map(({ definition = '', levelid = '' }) => ({
                value: levelid,
                label: definition,
            }));
        // Comments alone have nothing to choose, nor has a strategy that is not known here.
        default:
            return [];
    }
}

/** A way to assess that the app brings along. They differ in what there is to choose. */
class OwnStrategyHandler implements WorkshopAssessmentStrategyHandler {
    private readonly choiceField: (typeof CHOICE_FIELDS)[OwnStrategy];

    constructor(
        readonly name: string,
        readonly strategyName: OwnStrategy,
    ) {
        this.choiceField = CHOICE_FIELDS[strategyName];
    }

    isEnabled(): boolean {
        return true;
    }

    async getComponent(): Promise<Type<unknown>> {
        return (await import('./form')).AddonModWorkshopAssessmentFormComponent;
    }

    /**
     * Makes exactly one answer for each field, also where the site has none yet, as the form and
     * prepareAssessmentData look answers up by index.
     */
    getOriginalValues({ current, fields }: WorkshopAssessmentForm): AspectAnswer[] {
        return fields.map((_, index) => {
            // Stays undefined for comments alone. A grade of '80.00000' then becomes '80' and
            // matches its choice. '0.00000' is a text that is not empty, so it becomes '0' and is
            // not taken for a missing answer.
            const choice = this.choiceField && current[index]?.[this.choiceField];

            return {
                // Sites write grades with five decimals.
                choice: choice ? String(Number(choice)) : '',
                comment: current[index]?.peercomment ?? '',
            };
        });
    }

    /**
     * Goes through all fields before it fails, so that every missing answer is reported at once.
     */
    async prepareAssessmentData(
        answers: AspectAnswer[],
        { current, fields }: WorkshopAssessmentForm,
    ): Promise<Record<string, string | number>> {
        const { choiceField } = this;
        const errors: WorkshopFieldErrors = {};
        const data: Record<string, string | number> = {};

        fields.forEach(({ dimensionid = '' }, index) => {
            const { choice, comment } = answers[index];
            const name = (field: string): string => getWorkshopFieldName(field, index);

            // Where there is a choice, only the choice is required and the comment may stay empty.
            // The grade '0' counts as given, since only an empty text is missing.
            if (choiceField && !choice) {
                errors[name(choiceField)] = Translate.instant('addon.mod_workshop.choicerequired');
            } else if (!choiceField && !comment) {
                errors[name('peercomment')] = Translate.instant('addon.mod_workshop.commentrequired');
            }

            data[name('dimensionid')] = dimensionid;
            // The id of the grade that the site already has for this field, or 0 when there is
            // none yet.
            data[name('gradeid')] = current[index]?.gradeid ?? 0;
            if (choiceField) {
                data[name(choiceField)] = choice;
            }
            // A rubric has levels but no comments, so it sends neither the text nor its format.
            if (this.strategyName !== 'rubric') {
                data[name('peercomment')] = comment;
                data[name('peercommentformat')] = defaultTextFormat;
            }
        });

        // What is thrown is the plain record of messages by field name. The component builds the
        // same names with getWorkshopFieldName to find them.
        if (Object.keys(errors).length) {
            // The form shows them beside the fields.
            throw errors;
        }

        return data;
    }

    describe(answers: AspectAnswer[], form: WorkshopAssessmentForm): string {
        return form.fields
            .map((field, index) => {
                const { choice, comment } = answers[index];
                // Searches the same choices that the form offers. Without a match the paragraph
                // stays empty, as it does for comments alone.
                const chosen = getChoices(this.strategyName, form, field).find(({ value }) => value === choice);

                return `${field.description ?? ''}<p>${chosen?.label ?? ''}</p>${comment}`;
            })
            .join('<hr>');
    }
}

/** They come with the delegate, not with the start of the app. */
export function getOwnStrategies(): WorkshopAssessmentStrategyHandler[] {
    // The second argument decides how a handler behaves: it picks the choice field and the case in
    // getChoices.
    return [
        new OwnStrategyHandler('AddonModWorkshopAssessmentStrategyAccumulative', 'accumulative'),
        new OwnStrategyHandler('AddonModWorkshopAssessmentStrategyComments', 'comments'),
        new OwnStrategyHandler('AddonModWorkshopAssessmentStrategyNumErrors', 'numerrors'),
        new OwnStrategyHandler('AddonModWorkshopAssessmentStrategyRubric', 'rubric'),
    ];
}
