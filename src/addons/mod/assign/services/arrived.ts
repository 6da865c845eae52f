import { isSameText } from '@core/classes/outbox/same-text';
import type { OfflineFilesSummary } from '@core/features/fileuploader/services/fileuploader';
import type {
    AssignOfflineGradeRow,
    AssignOfflineSubmissionRow,
    AssignPluginRecord,
    AssignSubmissionRecord,
    AssignSubmissionStatusRecord,
} from './types';

/** Whether the site has the texts and files of a submission that was sent. What other plug-ins have isn't compared. */
export function isSameSubmission(sent: AssignOfflineSubmissionRow, onSite?: AssignSubmissionRecord): boolean {
    const { onlinetext_editor: text, files_filemanager: files } = sent.plugindata as {
        onlinetext_editor?: { text: string };
        files_filemanager?: OfflineFilesSummary;
    };
    const find = (type: string): AssignPluginRecord | undefined =>
        onSite?.plugins?.find(plugin => plugin.type === type);

    return !!onSite && (!text || hasText(find('onlinetext'), text.text)) && (!files || hasFiles(find('file'), files));
}

/** Whether the site has a grade that a teacher has given, with the comment. */
export function isSameGrade(
    sent: AssignOfflineGradeRow,
    { feedback, lastattempt, previousattempts }: AssignSubmissionStatusRecord,
    teacherId?: number,
): boolean {
    const comment = sent.plugindata['assignfeedbackcomments_editor'] as { text: string } | undefined;
    // The teacher may have given another attempt with the grade.
    const earlier = previousattempts?.find(({ attemptnumber }) => attemptnumber === sent.attemptnumber);
    const current = lastattempt?.submission ?? lastattempt?.teamsubmission;
    const { grade, plugins } =
        earlier && current?.attemptnumber !== sent.attemptnumber
            ? { grade: earlier.grade, plugins: earlier.feedbackplugins }
            : { grade: feedback?.grade, plugins: feedback?.plugins };

    return (
        grade?.grader === teacherId &&
        grade?.timemodified !== undefined &&
        grade.timemodified > sent.onlinegradeddate &&
        Number(grade.grade) === sent.grade &&
        (!comment ||
            hasText(
                plugins?.find(({ type }) => type === 'comments'),
                comment.text,
            ))
    );
}

function hasText(plugin: AssignPluginRecord | undefined, text: string): boolean {
    const html = plugin?.editorfields?.map(field => field.text).join('') ?? '';

    return isSameText({ html, time: 0 }, { html: text, time: 0 });
}

/** The device keeps only the number of its own files. */
function hasFiles(plugin: AssignPluginRecord | undefined, { online, offline }: OfflineFilesSummary): boolean {
    const names = plugin?.fileareas?.flatMap(({ files = [] }) => files.map(({ filename }) => filename)) ?? [];

    return names.length === online.length + offline && online.every(({ filename }) => names.includes(filename));
}
