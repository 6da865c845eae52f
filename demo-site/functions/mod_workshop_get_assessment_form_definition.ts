/*
 * Describes the form for an assessment: its fields, the values filled in so far and the range of
 * grades of each aspect. Fields come from the workshop alone, values from the assessment too.
 */
import { defineFunction } from '../kit/function';
import { file, int, list, oneOf, text, warnings } from '../kit/types';
import { getAssessmentFor, getFormFields, getFormValues } from '../kit/workshop';

/**
 * Shape shared by options, fields and current.
 */
const field = { name: text(), value: text() };

export default defineFunction({
    parameters: { assessmentid: int(), mode: oneOf('assessment', 'preview').default('assessment') },
    answer: {
        dimenssionscount: int(),
        descriptionfiles: list(file),
        options: list(field),
        fields: list(field),
        current: list(field),
        dimensionsinfo: list({
            id: int(),
            min: int(),
            max: int(),
            weight: text().optional(),
            scale: text().optional(),
        }),
        warnings: warnings(),
    },
    run({ assessmentid }, call) {
        const { assessment, workshop } = getAssessmentFor(call, assessmentid);

        // Ids count from 1, while indexes count from 0. An aspect with a scale of three words
        // ranges from 1 to 3, its positions in the scale; one without ranges from 0 to max, or to
        // 10 if it has none.
        return {
            dimenssionscount: workshop.aspects.length,
            descriptionfiles: [],
            options: [],
            fields: getFormFields(call, workshop),
            current: getFormValues(call, workshop, assessment),
            dimensionsinfo: workshop.aspects.map(({ max = 10, scale }, index) => ({
                id: index + 1,
                min: Number(!!scale),
                max: scale?.length ?? max,
                weight: '1',
                ...(scale && { scale: scale.join(',') }),
            })),
            warnings: [],
        };
    },
});
