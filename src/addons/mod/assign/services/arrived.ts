import { hasSameWords, hasSentFiles } from '@core/classes/outbox/same-text';
import type { OfflineFilesSummary } from '@core/features/fileuploader/services/fileuploader';
import type { RemoteFileInfo } from '@core/services/file-helper';
import type {
    AssignFeedbackRecord,
    AssignOfflineGradeRow,
    AssignOfflineSubmissionRow,
    AssignPluginRecord,
    AssignSubmissionRecord,
    AssignSubmissionStatusRecord,
} from './types';

interface SentFiles extends OfflineFilesSummary {
    /** The device's files. Earlier versions of the app have stored only their number. */
    added?: Pick<RemoteFileInfo, 'filename' | 'filesize'>[];
}

/** The feedback for one attempt. Without any, its date is 0. */
export type AssignFeedbackOfAttempt = Partial<Pick<AssignFeedbackRecord, 'grade' | 'plugins'>> & { gradeddate: number };

/**
 * Whether the site has the texts and files of a submission that was sent. What other plug-ins have can't be compared: then the
 * site must have changed it at all.
 */
export function isSameSubmission(sent: AssignOfflineSubmissionRow, onSite?: AssignSubmissionRecord): boolean {
    const {
        onlinetext_editor: text,
        files_filemanager: files,
        ...others
    } = sent.plugindata as {
        onlinetext_editor?: { text: string };
        files_filemanager?: SentFiles;
    };
    const find = (type: string): AssignPluginRecord | undefined =>
        onSite?.plugins?.find(plugin => plugin.type === type);

    return (
        !!onSite &&
        (!text || hasText(find('onlinetext'), text.text)) &&
        (!files ||
            (hasSentFiles(getFiles(find('file')), files, sent.onlinetimemodified) &&
                hasAddedFiles(getFiles(find('file')), files))) &&
        (!Object.keys(others).length || onSite.timemodified > sent.onlinetimemodified)
    );
}

/** Whether the site has a grade that a teacher has given, with the comment. */
export function isSameGrade(
    sent: AssignOfflineGradeRow,
    status: AssignSubmissionStatusRecord,
    teacherId?: number,
): boolean {
    const comment = sent.plugindata['assignfeedbackcomments_editor'] as { text: string } | undefined;
    const { grade, plugins, gradeddate } = getFeedbackOfAttempt(status, sent.attemptnumber);

    return (
        grade?.grader === teacherId &&
        gradeddate > sent.onlinegradeddate &&
        // What the teacher hasn't changed can have been changed by others.
        (sent.grade === sent.began?.fields.grade || Number(grade?.grade) === sent.grade) &&
        (!comment ||
            // Until the student may see the feedback, a site may not tell it.
            !plugins ||
            hasText(
                plugins?.find(({ type }) => type === 'comments'),
                comment.text,
            ))
    );
}

/** The student may have got another attempt since, with this grade or from somebody else. */
export function getFeedbackOfAttempt(
    { feedback, lastattempt, previousattempts }: AssignSubmissionStatusRecord,
    attempt: number,
): AssignFeedbackOfAttempt {
    const current = lastattempt?.submission ?? lastattempt?.teamsubmission;
    const earlier = previousattempts?.find(({ attemptnumber }) => attemptnumber === attempt);

    return earlier && current?.attemptnumber !== attempt
        ? { grade: earlier.grade, plugins: earlier.feedbackplugins, gradeddate: earlier.grade?.timemodified ?? 0 }
        : { ...feedback, gradeddate: feedback?.gradeddate ?? 0 };
}

function hasText(plugin: AssignPluginRecord | undefined, text: string): boolean {
    const html = plugin?.editorfields?.map(field => field.text).join('') ?? '';

    return hasSameWords(html, text);
}

const getFiles = (plugin?: AssignPluginRecord): RemoteFileInfo[] =>
    plugin?.fileareas?.flatMap(({ files = [] }) => files) ?? [];

/** Somebody else may have added as many. Sites can change the name of a file, or the size of a picture, but hardly both. */
function hasAddedFiles(onSite: RemoteFileInfo[], { added = [], online }: SentFiles): boolean {
    const others = onSite.filter(({ filename }) => !online.some(file => file.filename === filename));

    return added.every(({ filename, filesize }) =>
        others.some(file => file.filename === filename || (file.filesize ?? filesize) === filesize),
    );
}
