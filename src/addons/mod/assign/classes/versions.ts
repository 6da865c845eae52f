import { describeFiles } from '@core/components/newer-version/newer-version';
import { CoreFileSession } from '@core/services/file-session';
import { CoreTextUtils } from '@core/services/utils/text';
import { ASSIGN_COMPONENT } from '../component';
import type { AssignFeedbackOfAttempt } from '../services/arrived';
import { getAssignPluginFiles } from '../services/plugin-parts';
import type {
    AssignGradeFields,
    AssignInputData,
    AssignPluginData,
    AssignPluginRecord,
    AssignSubmissionRecord,
} from '../services/types';
import type { GradeInTeam } from '../services/grades-list';
import type { AssignGradeForm } from './grade-form';

// What people compare when somebody else was faster, as HTML.

export function describeSubmission({ plugins = [] }: Pick<AssignSubmissionRecord, 'plugins'>): string {
    return plugins.map(plugin => getText(plugin) || describeFiles(getAssignPluginFiles(plugin))).join('');
}

/** What somebody has written into the editors and fields of the plug-ins. */
export function getTexts(plugindata: AssignPluginData): string {
    return Object.values(plugindata)
        .map(value =>
            typeof value === 'string'
                ? `<p>${CoreTextUtils.escapeHTML(value)}</p>`
                : ((value as { text?: string } | null)?.text ?? ''),
        )
        .join('');
}

/** What stands in the form. */
export function describeOwnSubmission({
    onlinetext_editor_text: text,
    files_filemanager: form,
}: AssignInputData): string {
    const files = CoreFileSession.getFiles(ASSIGN_COMPONENT, String(form));

    return String(text ?? '') + describeFiles(files);
}

/** What was written to the student. */
export const describeFeedback = ({ plugins = [] }: Partial<AssignFeedbackOfAttempt>): string =>
    plugins.map(getText).join('');

/** What a teacher can change for a student, but for the comment. @param withScale Whether the two versions differ in it. */
export function describeFields(form: AssignGradeForm, fields: Partial<AssignGradeFields>, withScale: boolean): string {
    return [...(withScale ? [form.describeScale()] : []), ...form.describeFields(fields)].map(describeGrade).join('');
}

/** The grade of a draft, or the one that the form began with. @param text From `AssignGradeForm.serialize`. */
export function describeGradeDraft(form: AssignGradeForm, text: string): string {
    return form.describeSerialized(text).map(describeGrade).join('');
}

/** What others in the team have got. Nothing if they haven't. */
export function describeOthers(form: AssignGradeForm, others: GradeInTeam[] = []): string | undefined {
    const describe = ({ fullname, grade }: GradeInTeam): string =>
        [fullname, form.describe(grade.grade)].filter(Boolean).join(': ');

    return others.map(other => describeGrade(describe(other))).join('') || undefined;
}

function describeGrade(grade: string): string {
    return grade && `<p><strong>${CoreTextUtils.escapeHTML(grade)}</strong></p>`;
}

function getText({ editorfields = [], fileareas }: AssignPluginRecord): string {
    return CoreTextUtils.replacePluginfileUrls(editorfields.map(({ text }) => text).join(''), fileareas?.at(0)?.files);
}
