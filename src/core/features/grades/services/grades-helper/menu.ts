/*
 * Builds the options of a grade menu: the steps of a scale for a negative grading type, points for
 * a positive one.
 */
import { CoreCourse } from '@core/features/course/services/course';
import { CoreUtils } from '@core/services/utils/utils';
import type { GradeMenuOption } from '../types';

export async function makeGradesMenu(
    gradingType: number,
    moduleId: number | undefined,
    defaultLabel: string,
    defaultValue: string | number,
    scale: string | undefined,
): Promise<GradeMenuOption[]> {
    if (gradingType < 0) {
        // The module's grade info is fetched only when the caller gave no scale.
        const items = scale || (moduleId && (await CoreCourse.getModuleBasicGradeInfo(moduleId))?.scale);

        return items ? CoreUtils.makeMenuFromList(items, defaultLabel, undefined, defaultValue) : [];
    }
    // Put as a negation so that NaN ends here along with zero.
    if (!(gradingType > 0)) {
        return [];
    }

    const options: GradeMenuOption[] = defaultLabel ? [{ label: defaultLabel, value: defaultValue }] : [];

    // For 2 this gives "2 / 2", "1 / 2" and "0 / 2".
    for (let value = gradingType; value >= 0; value--) {
        options.push({ label: `${value} / ${gradingType}`, value });
    }

    return options;
}
