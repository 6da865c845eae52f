/*
 * Defines how the four kinds of offline work in workshops are listed, sent and checked against the
 * site. `createOutbox` holds what they share: it surrounds `send` with clearing the cache and
 * reading anew, and builds the check for newer versions from the functions that each kind
 * supplies. `readOnSite` provides the state that `isSeen`, `isSame`, `isWrittenBy` and `compare`
 * judge. Where files are uploaded, the upload comes first and `compareAgain` follows it, so that
 * the final write is based on a fresh check. The helpers at the end are shared by several kinds.
 */
import type { Comparison, Outbox, OutboxItem } from '@core/classes/outbox/outbox';
import { hasSameFiles, hasSameWords, hasSentFiles } from '@core/classes/outbox/same-text';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreFileUploader, type OfflineFilesSummary } from '@core/features/fileuploader/services/fileuploader';
import type { FileItem } from '@core/services/file-helper';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { defaultTextFormat } from '@core/site-protocol/text-format';
import { Translate } from '@core/singletons/translate';
import { ignoreRefusal, isRefusedBySite } from '@core/utils/site-refusals';
import { WORKSHOP_COMPONENT } from '../component';
import {
    ASSESSMENTS_TABLE,
    EVALUATE_ASSESSMENTS_TABLE,
    EVALUATE_SUBMISSIONS_TABLE,
    SUBMISSIONS_TO_SEND,
    type WorkshopAssessmentEvaluationRow,
    type WorkshopAssessmentRow,
    type WorkshopSubmissionEvaluationRow,
    type WorkshopSubmissionRow,
} from './database/workshop';
import { describeAssessment, describeEvaluation, describeSubmission, describeWeight, getLabel } from './descriptions';
import { parseFields } from './form-fields';
import type { WorkshopAssessment, WorkshopAssessmentForm, WorkshopRecord, WorkshopSubmission } from './types';
import {
    getAssessmentEvaluation,
    getEvaluatedVersion,
    getEvaluationVersion,
    getSubmissionEvaluation,
    getSubmissionVersion,
    getVersion,
    hasSeenEvaluation,
    isRewritten,
    isSameVersion,
} from './versions';
import { AddonModWorkshop } from './workshop';
import { AddonModWorkshopHelper, getTitle } from './workshop-helper';
import { AddonModWorkshopOffline, getAssessmentFolder, getSubmissionFolder, readAssessment } from './workshop-offline';

/**
 * The least that the shared code needs of a row. The version begins with a time in seconds,
 * followed by a space if there is more; `getTime` depends on that.
 */
interface WorkshopRow {
    workshopid: number;
    courseid: number;
    version: string;
}

/** What is special about one kind of work in workshops. */
interface WorkshopWork<Row extends WorkshopRow, OnSite> extends Omit<Outbox<Row>, 'isOnSite' | 'versions'> {
    /** Asks the site what it has now. */
    readOnSite(row: Row, siteId: string): Promise<OnSite>;

    /**
     * Whether the device can't tell by itself what the site makes of it. Until it has read that, the row stays: the next one
     * would begin with an older text, and be taken for a conflict.
     */
    isReadBack?(row: Row): boolean;

    /** Asks for what screens show of it, so that the device has it when the connection ends. */
    readAgain(row: Row, siteId: string): Promise<unknown>[];
    /**
     * Compares the content, not the version: the same work may be there under a later time.
     */
    isSame(row: Row, onSite: OnSite, siteId: string): boolean | Promise<boolean>;

    /** Whether the site has what this device has sent earlier. Its files may be gone. */
    isWrittenBy(sent: Row, onSite: OnSite, row: Row): boolean;
    /**
     * Must give the same string for the same state, since it is compared with the stored one and
     * identifies the newer version.
     */
    getVersion(onSite: OnSite): string;

    /** Whether the row's author has seen what the site has now. Defaults to comparing the versions. */
    isSeen?(row: Row, onSite: OnSite): boolean;
    /**
     * Gets the state that the check for newer versions has read, so both speak of the same one.
     */
    compare(row: Row, onSite: OnSite, siteId: string): Comparison | Promise<Comparison>;

    /** Language key of what tells the user that somebody was faster. */
    newerText: string;
}

/**
 * Takes out the functions that only this wrapper uses. What remains in `outbox` is already in the
 * form that the outbox expects, and `outbox.send` is still the kind's own.
 */
function createOutbox<Row extends WorkshopRow, OnSite>({
    compare,
    getVersion: getVersionOf,
    isReadBack,
    isSame,
    isSeen = (row, onSite) => isSameVersion(getVersionOf(onSite), row.version),
    isWrittenBy,
    newerText,
    readAgain,
    readOnSite,
    ...outbox
}: WorkshopWork<Row, OnSite>): Outbox<Row> {
    // The spread must come first, or the kind's own `send` would replace the wrapped one.
    return {
        ...outbox,

        async send(row, siteId, compareAgain) {
            // After a refusal, too: the workshop may be in another phase.
            const result = await outbox
                .send(row, siteId, compareAgain)
                .finally(() => AddonModWorkshop.invalidateContentById(row.workshopid, row.courseid, siteId));
            // Runs in the background, and its failures are dropped, because the work itself has
            // arrived. When sending fails, this isn't reached.
            void Promise.allSettled(readAgain(row, siteId));
            if (isReadBack?.(row)) {
                // This one is awaited. A lost connection rejects here and so keeps the row, while
                // a refusal is passed over, as asking again wouldn't help.
                await ignoreRefusal(readOnSite(row, siteId));
            }

            return result;
        },

        isOnSite: async (row, siteId) => isSame(row, await readOnSite(row, siteId), siteId),

        versions: {
            column: 'version',
            isReadBack: true,

            async read(row, siteId) {
                const onSite = await readOnSite(row, siteId);
                // Nothing is returned when there is no news for the author of the row.
                if (isSeen(row, onSite)) {
                    return undefined;
                }

                return {
                    id: getVersionOf(onSite),
                    reason: Translate.instant(newerText),
                    // `sent` is what went out earlier, `row` is what waits now. If the former
                    // explains the state of the site, nobody else was faster.
                    isWrittenBy: sent => isWrittenBy(sent, onSite, row),
                    async compare() {
                        // The page of the work must show the new version, not the cached one.
                        await AddonModWorkshop.invalidateContentById(row.workshopid, row.courseid, siteId);

                        return compare(row, onSite, siteId);
                    },
                };
            },
        },
    };
}

/**
 * The user's own submission, of which there is at most one here per workshop. That the site has
 * none is a normal state, before an 'add' and after a deletion, so each function has to cope with
 * `undefined`.
 */
export const SUBMISSIONS = createOutbox<WorkshopSubmissionRow, WorkshopSubmission | undefined>({
    ...SUBMISSIONS_TO_SEND,
    readAgain: readOwnAgain,
    newerText: 'addon.mod_workshop.warningsubmissionmodified',
    getVersion: getSubmissionVersion,

    // The title was typed as plain text and is escaped, while the content is markup already. A
    // deletion has an empty title and therefore no text.
    getItem: row => ({
        ...getItem(row, getSubmissionBlockId(row.workshopid)),
        label: row.action === 'delete' ? Translate.instant('addon.mod_workshop.deletesubmission') : undefined,
        text: row.title && `<h3>${CoreTextUtils.escapeHTML(row.title)}</h3>${row.content}`,
        page: row.action === 'delete' ? String(row.submissionid) : `${row.submissionid}/edit`,
        // Who takes a deletion back wants them again.
        folder: row.action === 'delete' ? undefined : getSubmissionFolder(row.workshopid),
    }),

    // Files go first, then the text that refers to them by `draftId`, and last the copy on the
    // device is brought up to date.
    async send(row, siteId, compareAgain) {
        const { action, content, submissionid, title, workshopid } = row;
        if (action === 'delete') {
            // The site comes first, so that a refusal leaves the device as it was. The rows for
            // other actions have to go as well: `SUBMISSIONS_TO_SEND` holds them back only as long
            // as the row for the deletion exists, and they would be sent after it.
            await AddonModWorkshop.deleteSubmissionOnline(submissionid, siteId);
            await AddonModWorkshop.keepSubmission(workshopid, submissionid, undefined, siteId);
            await AddonModWorkshopOffline.deleteAllSubmissionActions(workshopid, siteId);

            return undefined;
        }

        const files = row.attachmentsid ? (JSON.parse(row.attachmentsid) as OfflineFilesSummary) : undefined;
        // Stays undefined in two cases: the workshop takes no files, or the device has lost some.
        // Only in the second is `files` set, which is how the warning at the end is chosen.
        const draftId =
            files &&
            (await sendFiles(row, files, await AddonModWorkshopOffline.getSubmissionFiles(row, siteId), siteId));
        if (draftId) {
            // They have been uploaded meanwhile.
            await compareAgain();
        }

        // Used for an 'update' and also for an 'add' that turns out to be one.
        const update = (id: number): Promise<void> =>
            AddonModWorkshop.updateSubmissionOnline(id, title, content, draftId, siteId);
        // 0 for an 'add' until the site has given an id, or an existing submission has been found.
        let id = submissionid;

        if (action === 'update') {
            await update(id);
        } else {
            try {
                id = await AddonModWorkshop.addSubmissionOnline(workshopid, title, content, draftId, siteId);
            } catch (error) {
                // What was saved before may have reached the site while this was being written.
                const onSite = isRefusedBySite(error) && (await readOwnSubmission(row, siteId));
                // Only a refusal with a submission in place leads on. After a lost connection the
                // site isn't asked, and the error is passed on, so the row can be tried again.
                if (!onSite) {
                    throw error;
                }
                // This submission wasn't known when sending began, so it is checked before it is
                // overwritten.
                await compareAgain();
                ({ id } = onSite);
                await update(id);
            }
        }

        // Without new files the device knows the result and can change its copy at once. With
        // some, the site has yet to say how it lists them, and `isReadBack` has them read instead.
        if (!files?.offline) {
            // The list follows the row: with a.pdf and b.pdf in the copy and only b.pdf in the
            // row, b.pdf remains, with the details that the site gave. If nothing was uploaded,
            // the list isn't touched, as the site still has its old files.
            const change = ({
                attachmentfiles = [],
                contentfiles,
            }: WorkshopSubmission): Partial<WorkshopSubmission> => ({
                title: CoreTextUtils.escapeHTML(title),
                content: CoreTextUtils.replacePluginfileUrls(content, contentfiles),
                ...(files &&
                    draftId !== undefined && {
                        attachmentfiles: files.online.map(
                            file => attachmentfiles.find(({ filename }) => filename === file.filename) ?? file,
                        ),
                    }),
            });
            // `id` is that of the submission on the site by now, even where the row has 0.
            await AddonModWorkshop.keepSubmission(workshopid, id, change, siteId, action === 'add');
        }

        // The text has been sent in spite of the lost files, so this is a warning and not an
        // error.
        return files && !draftId ? { warnings: [await getFilesWarning(row, siteId)] } : undefined;
    },

    // An offline count of 2 needs reading back; a row without a list, or with files that the site
    // already has, doesn't.
    isReadBack: ({ attachmentsid }) =>
        !!attachmentsid && (JSON.parse(attachmentsid) as OfflineFilesSummary).offline > 0,
    readOnSite: readOwnSubmission,

    // A deletion has nothing of its own to set against the site's version, so `own` is left out.
    async compare(row, submission, siteId) {
        const onSite = submission
            ? describeSubmission(submission)
            : Translate.instant('addon.mod_workshop.nothinghandedin');
        if (row.action === 'delete') {
            return { onSite };
        }

        // The text of the row refers to files that the site stores with the submission, which is
        // why the site's `contentfiles` are used for it.
        const own = describeSubmission({
            title: CoreTextUtils.escapeHTML(row.title),
            content: row.content,
            contentfiles: submission?.contentfiles,
            // Without a list of its own, the row leaves the site's files alone.
            attachmentfiles:
                row.attachmentsid === null
                    ? submission?.attachmentfiles
                    : await AddonModWorkshopOffline.getSubmissionFiles(row, siteId),
        });

        return { onSite, own };
    },

    // What is gone can't be deleted again.
    isSeen: (row, onSite) =>
        (!onSite && row.action === 'delete') || isSameVersion(getSubmissionVersion(onSite), row.version),

    // A deletion matches only when nothing is there, and a text only when something is. The first
    // condition settles all the mixed cases.
    async isSame(row, onSite, siteId) {
        if (!onSite || row.action === 'delete') {
            return !onSite && row.action === 'delete';
        }

        // A row without a list of files makes no statement about them, so the texts decide.
        // Otherwise the stored files are read, but only if the texts agree.
        return (
            hasSameTexts(row, onSite) &&
            (row.attachmentsid === null ||
                (await hasSameFiles(
                    await AddonModWorkshopOffline.getSubmissionFiles(row, siteId),
                    onSite.attachmentfiles,
                )))
        );
    },

    // A deletion can't have produced a submission. The files are judged by the summary kept in the
    // row, because they may no longer be in the folder.
    isWrittenBy: (sent, onSite) =>
        !!onSite &&
        sent.action !== 'delete' &&
        hasSameTexts(sent, onSite) &&
        (sent.attachmentsid === null ||
            hasSentFiles(
                onSite.attachmentfiles ?? [],
                JSON.parse(sent.attachmentsid) as OfflineFilesSummary,
                getTime(sent),
            )),
});

/**
 * The assessments that the user gives to others. The answers are part of the form and not of the
 * assessment, so the state on the site consists of both.
 */
export const ASSESSMENTS = createOutbox<WorkshopAssessmentRow, WorkshopAssessment & { form: WorkshopAssessmentForm }>({
    table: ASSESSMENTS_TABLE,
    // Assessing also changes the lists and the plan, so these are read along with the work, once
    // for reading and once for editing.
    readAgain: (row, siteId) => [
        ...readOwnAgain(row, siteId),
        ...[true, false].map(edit =>
            AddonModWorkshopHelper.getAssessmentWithForm(
                row.workshopid,
                row.assessmentid,
                edit,
                getNetworkOptions(siteId),
            ),
        ),
    ],
    newerText: 'addon.mod_workshop.warningassessmentmodified',
    getVersion,

    // The comments are picked out of the form by field name: "peercomment__idx_0" splits so that
    // the fourth piece is "0", and becomes the comment of question 1. Questions without a comment
    // add nothing.
    getItem(row) {
        const { feedback, fields } = readAssessment(row);
        const comments = parseFields(toSiteFields(fields)).map(({ peercomment = '' }) => peercomment);

        return {
            ...getItem(row, getAssessmentBlockId(row.assessmentid)),
            // A function, because the title has to be looked up first.
            label: siteId => getLabel('addon.mod_workshop.saveassessment', row, siteId),
            text: [...comments, feedback].join(''),
            page: String(row.submissionid),
            folder: getAssessmentFolder(row.workshopid, row.assessmentid),
        };
    },

    // Three steps that build on each other: the files, the answers that refer to them, and the
    // weight if the user has set one.
    async send(row, siteId, compareAgain) {
        const { feedback, fields, files, weight } = readAssessment(row);
        const stored = await AddonModWorkshopOffline.getAssessmentFiles(row, files, siteId);
        const draftId = files && (await sendFiles(row, files, stored, siteId));
        // The upload takes time in which somebody may have changed the assessment. Without one,
        // nothing has delayed the sending.
        if (draftId) {
            await compareAgain();
        }

        await AddonModWorkshop.updateAssessmentOnline(
            row.assessmentid,
            {
                ...fields,
                feedbackauthor: feedback,
                feedbackauthorformat: defaultTextFormat,
                feedbackauthorattachmentsid: draftId ?? 0,
            },
            siteId,
        );
        // 0 is a weight too, so only `undefined` skips this. The call takes feedback and grade
        // along with the weight, and they are read just before it, so that it doesn't replace them
        // with something older.
        if (weight !== undefined) {
            // What a teacher has said of the assessment stays as it is.
            const { feedbacktext, gradinggradeover } = await readEvaluation(row, siteId);
            await AddonModWorkshop.evaluateAssessmentOnline(
                row.assessmentid,
                feedbacktext,
                weight,
                gradinggradeover,
                siteId,
            );
        }

        // As with submissions, the answers have arrived even if the files have not.
        return files && !draftId ? { warnings: [await getFilesWarning(row, siteId)] } : undefined;
    },

    // The site gives each answer an id, by which it can be changed.
    isReadBack: () => true,

    // Reads what the editing form starts from, and puts the form beside the fields of the
    // assessment.
    async readOnSite({ assessmentid, workshopid }, siteId) {
        const options = { ...getNetworkOptions(siteId), asWritten: true };
        const [assessment, form] = await Promise.all([
            AddonModWorkshop.getAssessment(workshopid, assessmentid, options),
            AddonModWorkshop.getAssessmentForm(workshopid, assessmentid, options),
        ]);

        return { ...assessment, form };
    },

    // The weight appears on both sides or on neither. A row without one doesn't change it, so
    // there is nothing to compare.
    async compare(row, { feedbackattachmentfiles, feedbackauthor, form, weight: weightOnSite }, siteId) {
        const { feedback, fields, files, weight } = readAssessment(row);
        const workshop = await getWorkshop(row, siteId);
        // Only the answers are exchanged. Both sides keep the same questions, and the strategy can
        // describe them alike.
        const ownForm = { ...form, current: parseFields(toSiteFields(fields)) };
        const ownFiles = await AddonModWorkshopOffline.getAssessmentFiles(row, files, siteId);

        const [onSite, own] = await Promise.all([
            describeAssessment(workshop, form, feedbackauthor, feedbackattachmentfiles),
            describeAssessment(workshop, ownForm, feedback, ownFiles),
        ]);

        return weight === undefined
            ? { onSite, own }
            : { onSite: onSite + describeWeight(weightOnSite), own: own + describeWeight(weight) };
    },

    // A row without `files` says nothing about attachments, so they aren't compared then.
    async isSame(row, onSite, siteId) {
        const { files } = readAssessment(row);

        return (
            hasSameAnswers(row, onSite) &&
            (!files ||
                (await hasSameFiles(
                    await AddonModWorkshopOffline.getAssessmentFiles(row, files, siteId),
                    onSite.feedbackattachmentfiles,
                )))
        );
    },

    // Works without the folder of the row, since its files may have been removed after sending.
    isWrittenBy(sent, onSite) {
        const { files } = readAssessment(sent);

        return (
            hasSameAnswers(sent, onSite) &&
            (!files || hasSentFiles(onSite.feedbackattachmentfiles ?? [], files, getTime(sent)))
        );
    },
});

/**
 * What a teacher says of a submission. Two things can be news here: another evaluation, or a
 * submission that its author has changed since the teacher read it.
 */
export const SUBMISSION_EVALUATIONS = createOutbox<WorkshopSubmissionEvaluationRow, WorkshopSubmission>({
    table: EVALUATE_SUBMISSIONS_TABLE,
    newerText: 'addon.mod_workshop.warningsubmissionmodified',
    // Made from the evaluation and the submission together, so a change to either can give a new
    // version.
    getVersion: onSite => getEvaluatedVersion(getSubmissionEvaluation(onSite), onSite),
    // Both must hold: a known evaluation isn't enough if the work under it is new.
    isSeen: (row, onSite) => !isRewritten(row, onSite) && hasSeenEvaluation(row, getSubmissionEvaluation(onSite)),
    isSame: (row, onSite) => getEvaluationVersion(row) === getEvaluationVersion(getSubmissionEvaluation(onSite)),
    // Even if the evaluation is this device's own, a rewritten submission is news, and the teacher
    // has to see it before more is sent.
    isWrittenBy: (sent, onSite, row) =>
        !isRewritten(row, onSite) &&
        getEvaluationVersion(sent) === getEvaluationVersion(getSubmissionEvaluation(onSite)),

    getItem: row => ({
        ...getItem(row, getSubmissionEvaluationBlockId(row.submissionid)),
        label: siteId => getLabel('addon.mod_workshop.evaluatesubmission', row, siteId),
        text: describeEvaluation(row),
        page: String(row.submissionid),
    }),

    // The submission is shown only if it has been rewritten; otherwise the teacher knows it.
    compare: (row, onSite) =>
        compareEvaluations(
            row,
            getSubmissionEvaluation(onSite),
            isRewritten(row, onSite) ? describeSubmission(onSite) : '',
        ),

    // The row stores the grade as text and `published` as a number, while the copy on the device
    // needs other types: "" becomes null, "0" becomes 0, and "85.5" becomes 85.5.
    async send({ feedbacktext, gradeover, published, submissionid, workshopid }, siteId) {
        const changes = {
            feedbackauthor: feedbacktext,
            published: !!published,
            gradeover: gradeover ? Number(gradeover) : null,
        };

        await AddonModWorkshop.evaluateSubmissionOnline(submissionid, feedbacktext, !!published, gradeover, siteId);
        // Comes after the call to the site, so that a refused evaluation never shows up in the
        // copy.
        await AddonModWorkshop.keepSubmission(workshopid, submissionid, () => changes, siteId);
    },

    readOnSite: ({ submissionid, workshopid }, siteId) =>
        AddonModWorkshop.getSubmission(workshopid, submissionid, {
            ...getNetworkOptions(siteId),
            asWritten: true,
        }),

    // The two ways of reading are separate requests, and the screens use both.
    readAgain: ({ submissionid, workshopid }, siteId) =>
        [true, false].map(asWritten =>
            AddonModWorkshop.getSubmission(workshopid, submissionid, { ...getNetworkOptions(siteId), asWritten }),
        ),
});

/**
 * What a teacher says of an assessment. Its state comes from `readEvaluation` and holds the
 * evaluation along with the time of the assessment.
 */
export const ASSESSMENT_EVALUATIONS = createOutbox<
    WorkshopAssessmentEvaluationRow,
    Awaited<ReturnType<typeof readEvaluation>>
>({
    table: EVALUATE_ASSESSMENTS_TABLE,
    newerText: 'addon.mod_workshop.warningassessmentmodified',
    // The same object serves as the evaluation and as the evaluated work, since it has the fields
    // of both.
    getVersion: onSite => getEvaluatedVersion(onSite, onSite),
    isSeen: (row, onSite) => !isRewritten(row, onSite) && hasSeenEvaluation(row, onSite),
    isSame: (row, onSite) => getEvaluationVersion(row) === getEvaluationVersion(onSite),
    // The same rule as for submissions: a match doesn't count when the work itself has changed.
    isWrittenBy: (sent, onSite, row) =>
        !isRewritten(row, onSite) && getEvaluationVersion(sent) === getEvaluationVersion(onSite),

    getItem: row => ({
        ...getItem(row, getAssessmentEvaluationBlockId(row.assessmentid)),
        // The last argument makes the label name the reviewer, whose work this is about, and not
        // the author of the submission.
        label: siteId => getLabel('addon.mod_workshop.evaluateassessment', row, siteId, row.assessmentid),
        text: describeEvaluation(row),
        page: `${row.submissionid}/assessment/${row.assessmentid}`,
    }),

    async compare(row, onSite, siteId) {
        // Without a rewritten assessment, what has been read so far is enough, and two requests
        // are saved.
        if (!isRewritten(row, onSite)) {
            return compareEvaluations(row, onSite);
        }

        // The assessment is fetched in its form for reading, because `onSite` has only the
        // evaluation and the time.
        const [workshop, { feedbackattachmentfiles, feedbackauthor, form }] = await Promise.all([
            getWorkshop(row, siteId),
            AddonModWorkshopHelper.getAssessmentWithForm(
                row.workshopid,
                row.assessmentid,
                false,
                getNetworkOptions(siteId),
            ),
        ]);

        return compareEvaluations(
            row,
            onSite,
            await describeAssessment(workshop, form, feedbackauthor, feedbackattachmentfiles),
        );
    },

    send: ({ assessmentid, feedbacktext, gradinggradeover, weight }, siteId) =>
        AddonModWorkshop.evaluateAssessmentOnline(assessmentid, feedbacktext, weight, gradinggradeover, siteId),

    // Unlike with submissions, sending doesn't change the copy on the device, so the new state has
    // to be read.
    isReadBack: () => true,

    readOnSite: readEvaluation,

    // The copies for reading and for editing both contain the evaluation.
    readAgain: ({ assessmentid, workshopid }, siteId) =>
        [true, false].map(asWritten =>
            AddonModWorkshop.getAssessment(workshopid, assessmentid, { ...getNetworkOptions(siteId), asWritten }),
        ),
});

// Under these names a form holds back what it changes, and nothing else.

export const getSubmissionBlockId = (workshopId: number): string => `submission#${workshopId}`;
/**
 * The words before the number keep the ids of different things apart: assessment 7 gives
 * "assessment#7" and its evaluation "assessment_evaluation#7", and a form open on one doesn't hold
 * back the other.
 */
export const getAssessmentBlockId = (assessmentId: number): string => `assessment#${assessmentId}`;
export const getSubmissionEvaluationBlockId = (submissionId: number): string => `submission_evaluation#${submissionId}`;
export const getAssessmentEvaluationBlockId = (assessmentId: number): string => `assessment_evaluation#${assessmentId}`;

/**
 * The part that is equal for all kinds. The callers spread it and add label, text and page.
 */
function getItem(row: WorkshopRow, blockId: string): OutboxItem {
    return {
        syncId: row.workshopid,
        blockId,
        instanceId: row.workshopid,
        // Looked up only when it is asked for, as most of the list can be built without reading
        // the workshop.
        name: async siteId => getPlainName((await getWorkshop(row, siteId)).name),
        courseId: row.courseid,
        event: { workshopId: row.workshopid },
    };
}

/** Reads what the site has of the evaluation of an assessment. */
async function readEvaluation(
    row: WorkshopRow & Pick<WorkshopAssessmentRow, 'assessmentid'>,
    siteId: string,
): Promise<ReturnType<typeof getAssessmentEvaluation> & Pick<WorkshopAssessment, 'timemodified'>> {
    // Read as written, because the feedback may be sent back to the site with a new weight, and
    // would otherwise go back changed.
    const [site, workshop, { timemodified, ...assessment }] = await Promise.all([
        CoreSites.getSite(siteId),
        getWorkshop(row, siteId),
        AddonModWorkshop.getAssessment(row.workshopid, row.assessmentid, {
            ...getNetworkOptions(siteId),
            asWritten: true,
        }),
    ]);

    // With a time of 0, the assessment isn't later than any `worktime`, so it doesn't count as
    // rewritten.
    return {
        ...getAssessmentEvaluation({ timemodified, ...assessment }, workshop),
        // What the user has written themselves is no news to them.
        timemodified: assessment.reviewerid === site.getUserId() ? 0 : timemodified,
    };
}

/** @param rewrittenWork HTML of the evaluated work, if its author has changed it since. */
function compareEvaluations(
    row: WorkshopAssessmentEvaluationRow | WorkshopSubmissionEvaluationRow,
    onSite: Parameters<typeof describeEvaluation>[0],
    rewrittenWork = '',
): Comparison {
    // If the evaluation on the site has been seen, only the work is new: the user's own evaluation
    // can stay, and the work alone is shown. Otherwise both evaluations are set against each
    // other, after the work if it has changed.
    return hasSeenEvaluation(row, onSite)
        ? { onSite: rewrittenWork, isKept: true }
        : { onSite: rewrittenWork + describeEvaluation(onSite), own: describeEvaluation(row) };
}

/**
 * The name, the strategy and the settings for grades are all that is needed of it, so a cached
 * copy will do.
 */
function getWorkshop({ courseid, workshopid }: WorkshopRow, siteId: string): Promise<WorkshopRecord> {
    return AddonModWorkshop.getWorkshopById(courseid, workshopid, {
        readingStrategy: ReadingStrategy.PREFER_CACHE,
        siteId,
    });
}

/**
 * For checks that look for changes by others, which a cached answer would hide.
 */
const getNetworkOptions = (siteId: string) => ({ readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId });

/** When the version was last changed that the row's author has seen. */
const getTime = ({ version }: WorkshopRow): number => Number(version.split(' ')[0]);

/**
 * Blanks around the title don't count, and the contents are compared by their words, because the
 * site may store the markup in another form than it was sent.
 */
const hasSameTexts = ({ content, title }: WorkshopSubmissionRow, onSite: WorkshopSubmission): boolean =>
    getTitle(onSite).trim() === title.trim() && hasSameWords(onSite.content, content);

function hasSameAnswers(
    row: WorkshopAssessmentRow,
    onSite: Pick<WorkshopAssessment, 'feedbackauthor' | 'weight'> & { form: WorkshopAssessmentForm },
): boolean {
    // A weight that the row doesn't have takes the site's value, and so can't make a difference.
    const { feedback, fields, weight = onSite.weight } = readAssessment(row);

    // Numbers are compared as numbers, since the site may write 85 as "85.00000". A level or grade
    // that is missing equals 0. Only the questions in the row are looked at, but each of them must
    // exist on the site.
    return (
        weight === onSite.weight &&
        hasSameWords(onSite.feedbackauthor, feedback) &&
        parseFields(toSiteFields(fields)).every(({ chosenlevelid, grade, number, peercomment = '' }) => {
            // Numbers of questions start at 1 and the list at 0, so question 3 is at place 2.
            const current = onSite.form.current[number - 1];

            return (
                !!current &&
                Number(current.chosenlevelid ?? 0) === Number(chosenlevelid ?? 0) &&
                Number(current.grade ?? 0) === Number(grade ?? 0) &&
                hasSameWords(current.peercomment ?? '', peercomment)
            );
        })
    );
}

/**
 * Brings the stored answers into the form in which the site lists them, so that `parseFields` can
 * read both.
 */
const toSiteFields = (fields: Record<string, string | number>) =>
    Object.entries(fields).map(([name, value]) => ({ name, value: String(value) }));

/** Nothing when the device has lost some of them, as when its storage was cleared: the site would lose what it has. */
async function sendFiles(
    { workshopid }: WorkshopRow,
    { offline, online }: OfflineFilesSummary,
    files: FileItem[],
    siteId: string,
): Promise<number | undefined> {
    // With two files online and one offline, three are expected, and finding two stops the upload.
    // An empty list where none is expected goes on, so that removing the last file reaches the
    // site.
    return files.length < online.length + offline
        ? undefined
        : CoreFileUploader.uploadOrReuploadFiles(files, WORKSHOP_COMPONENT, workshopid, siteId);
}

/**
 * The name is made plain and then escaped, as the warning is shown as markup.
 */
async function getFilesWarning(row: WorkshopRow, siteId: string): Promise<string> {
    const { name } = await getWorkshop(row, siteId);

    return Translate.instant('addon.mod_workshop.fileslost', {
        $a: CoreTextUtils.escapeHTML(await getPlainName(name)),
    });
}

/**
 * Serves the check for newer versions, and also `send` after a refused 'add'. It asks for the text
 * as written, since that is what the row is compared with.
 */
function readOwnSubmission(
    { workshopid }: WorkshopSubmissionRow,
    siteId: string,
): Promise<WorkshopSubmission | undefined> {
    return AddonModWorkshopHelper.getUserSubmission(workshopid, { ...getNetworkOptions(siteId), asWritten: true });
}

/**
 * Starts all of the requests at once and returns them without waiting. The caller has to take care
 * of failures, as `createOutbox` does with `allSettled`.
 */
function readOwnAgain({ workshopid }: WorkshopRow, siteId: string): Promise<unknown>[] {
    const options = getNetworkOptions(siteId);

    return [
        AddonModWorkshop.getWorkshopAccessInformation(workshopid, options),
        AddonModWorkshop.getUserPlanPhases(workshopid, options),
        AddonModWorkshop.getSubmissions(workshopid, options),
        AddonModWorkshop.getSubmissions(workshopid, { ...options, asWritten: true }),
        AddonModWorkshopHelper.getReviews(workshopid, options),
    ];
}
