/*
 * Describes, purely at the type level, the calls of the activity services: which names there are,
 * what each takes and what comes back. Nothing here runs, and the imports are type imports, so
 * they vanish on compilation and load no activity code. Each entry pairs a service name with an
 * object of method signatures, and the offline and sync entries sit beside the activity they
 * belong to. The signatures share their record types, so what one call resolves to can be handed
 * to another, such as prepared plug-in data to a save. Each method written out here returns a
 * promise, even a plain lookup, so its result has to be awaited.
 */
import type { KnownSync } from './bases';
import type {
    AssignAttemptRecord,
    AssignFeedbackRecord,
    AssignGradeRecord,
    AssignInputData,
    AssignOfflineGradeRow,
    AssignOfflineSubmissionRow,
    AssignParticipantRecord,
    AssignParticipantSubmission,
    AssignPluginData,
    AssignPluginRecord,
    AssignRecord,
    AssignStatusOptions,
    AssignSubmissionRecord,
    AssignSubmissionStatusRecord,
    AssignSubmissions,
} from '@addons/mod/assign/services/types';
import type { MeetingInfoOptions, MeetingInfoRecord } from '@addons/mod/bigbluebuttonbn/services/bigbluebuttonbn';
import type { RecordingsTable } from '@addons/mod/bigbluebuttonbn/services/recordings';
import type { BookRecord } from '@addons/mod/book/services/book';
import type { BookChapterEntry, BookContentsMap, BookTocItem } from '@addons/mod/book/services/book-contents';
import type {
    ChatAuthor,
    ChatLatestMessages,
    ChatRecord,
    ChatSessionRecord,
    ChatUserRecord,
} from '@addons/mod/chat/services/chat';
import type { ChoiceOptionRecord, ChoiceRecord, ChoiceResultRecord } from '@addons/mod/choice/services/choice';
import type { ChoiceResponseRow } from '@addons/mod/choice/services/choice-offline';
import type { ForumOfflineDiscussionRow, ForumOfflineReplyRow } from '@addons/mod/forum/services/database/offline';
import type { DiscussionsOptions, PostOptions } from '@addons/mod/forum/services/forum';
import type { OfflinePostOptions } from '@addons/mod/forum/services/forum-offline';
import type {
    ForumDiscussionRecord,
    ForumDiscussionsPage,
    ForumPostRecord,
    ForumPosts,
    ForumRecord,
    ForumSortOrder,
} from '@addons/mod/forum/services/types';
import type { ImscpTocItem } from '@addons/mod/imscp/services/package-contents';
import type { LtiLaunchData, LtiLaunchParameter } from '@addons/mod/lti/services/lti';
import type { OfflineQuizAttemptRow } from '@addons/mod/quiz/services/database/offline';
import type { SlotAnswers } from '@addons/mod/quiz/services/quiz-offline';
import type { GradeFormat } from '@addons/mod/quiz/services/quiz/grades';
import type { QuizUserOptions, UserAttemptsOptions } from '@addons/mod/quiz/services/quiz/reads';
import type {
    AttemptAccessInfo,
    QuizAccessInfo,
    QuizAttempt,
    QuizAttemptData,
    QuizAttemptReview,
    QuizBestGrade,
    QuizFeedback,
    QuizPreflightData,
    QuizRecord,
    QuizReviewOptions,
} from '@addons/mod/quiz/services/types';
import type { SurveyFormQuestion } from '@addons/mod/survey/services/questions';
import type { SurveyAnswer, SurveyRecord } from '@addons/mod/survey/services/survey';
import type { SurveyAnswersRow } from '@addons/mod/survey/services/survey-offline';
import type { UrlRecord } from '@addons/mod/url/services/url';
import type { CoreSite } from '@core/classes/site/site';
import type { WSPreSets } from '@core/classes/site/types';
import type { ActivityInstance } from '@core/features/course/classes/activity-service';
import type { ActivityDownloadHandler } from '@core/features/course/services/module-prefetch/handler';
import type { ActivityWsOptions, CourseModuleRecord, ModuleContentFile } from '@core/features/course/services/types';
import type { OfflineFilesSummary } from '@core/features/fileuploader/services/fileuploader';
import type { GradeItemDisplay } from '@core/features/grades/services/types';
import type { AttemptQuestion, QuestionAnswersMap } from '@core/features/question/services/types';
import type { FileEntry } from '@core/native/file-system';
import type { FileItem, RemoteFileInfo } from '@core/services/file-helper';
import type { ChatMessageRecord } from '@core/site-protocol/chat';

/** A post that waits on the device. */
type ParsedPost<Row> = Omit<Row, 'options'> & { options: OfflinePostOptions };

/**
 * The keys are plain property names, so KnownActivities['AddonModQuiz'] gives the signatures of
 * that entry. They are written as methods, and TypeScript compares method parameters in both
 * directions: a service that takes a narrower parameter than the one stated here can still pass a
 * check against this type. A change of a signature in a service therefore needs a look here too,
 * not just a compile.
 */
export interface KnownActivities {
    AddonModAssign: {
        /**
         * The module id comes first and the course id second, the reverse of the getters. For
         * module 42 in course 7 it is invalidateContent(42, 7) but getAssignment(7, 42). Both are
         * plain numbers, so the compiler accepts them the wrong way round.
         */
        invalidateContent(moduleId: number, courseId: number, siteId?: string): Promise<void>;
        /**
         * A promise is truthy even when it will resolve to false, so the answer must be awaited
         * before it is used in a condition. The same holds for the other yes-or-no calls in this
         * interface.
         */
        isPluginEnabled(siteId?: string): Promise<boolean>;
        getAssignment(courseId: number, cmId: number, options?: ActivityWsOptions): Promise<AssignRecord>;
        /**
         * The second number is the assignment's own id, where getAssignment wants the id of the
         * course module. Both calls resolve to the same record type, so a mix-up shows neither in
         * the arguments nor in the result type.
         */
        getAssignmentById(courseId: number, assignId: number, options?: ActivityWsOptions): Promise<AssignRecord>;
        /**
         * Resolves to one number, not to a list. The user comes before the options, so options
         * without a user need a placeholder: getAssignmentUserMappings(5, undefined, options).
         */
        getAssignmentUserMappings(assignId: number, userId?: number, options?: ActivityWsOptions): Promise<number>;
        getAssignmentGrades(assignId: number, options?: ActivityWsOptions): Promise<AssignGradeRecord[]>;
        getSubmissions(assignId: number, options?: ActivityWsOptions): Promise<AssignSubmissions>;
        getSubmissionStatus(assignId: number, options?: AssignStatusOptions): Promise<AssignSubmissionStatusRecord>;
        /**
         * Needs the whole assignment, so getAssignment or getAssignmentById has to come first.
         * getSubmissionStatus manages with the id alone and resolves to the same record type.
         */
        getSubmissionStatusWithRetry(
            assign: AssignRecord,
            options?: AssignStatusOptions,
        ): Promise<AssignSubmissionStatusRecord>;
        listParticipants(
            assignId: number,
            groupId?: number,
            options?: ActivityWsOptions,
        ): Promise<AssignParticipantRecord[]>;
        /**
         * May resolve to undefined, with or without an attempt given. The result must be checked
         * before it goes to a call that demands a submission, such as saveSubmission of
         * AddonModAssignHelper.
         */
        getSubmissionObjectFromAttempt(
            assign: AssignRecord,
            attempt?: AssignAttemptRecord,
        ): Promise<AssignSubmissionRecord | undefined>;
        getSubmissionPluginAttachments(plugin: AssignPluginRecord): Promise<RemoteFileInfo[]>;
        getSubmissionPluginText(plugin: AssignPluginRecord, keepUrls?: boolean): Promise<string>;
        /**
         * Both arguments may be left out, so it can be asked before the assignment or its status
         * has loaded. canSubmitOffline, in contrast, insists on both.
         */
        isSubmissionOpen(assign?: AssignRecord, status?: AssignSubmissionStatusRecord): Promise<boolean>;
        canSubmitOffline(assign: AssignRecord, status: AssignSubmissionStatusRecord): Promise<boolean>;
        /**
         * Records go in and strings come out, so a caller that wants to go on with the records has
         * to match them up again. The input is of the type that getPluginsEnabled of
         * AddonModAssignHelper resolves to.
         */
        getUnsupportedEditPlugins(plugins: AssignPluginRecord[]): Promise<string[]>;
        /**
         * Expects the participant form of a submission, which is what getSubmissionsUserData of
         * AddonModAssignHelper resolves to. The records from getSubmissions have to pass through
         * that call first.
         */
        needsSubmissionToBeGraded(submission: AssignParticipantSubmission, assignId: number): Promise<boolean>;
        getSubmissionStatusColor(status: string): Promise<string>;
        getSubmissionGradingStatusColor(status?: string): Promise<string>;
        /**
         * Unlike the two colour lookups above, this one can resolve to undefined, so the caller
         * needs something to show when there is no translation id.
         */
        getSubmissionGradingStatusTranslationId(status?: string): Promise<string | undefined>;
        startSubmission(assignId: number, siteId?: string): Promise<void>;
        /**
         * The plug-in data is of the prepared kind, as prepareSubmissionPluginData of
         * AddonModAssignHelper resolves to, not the raw input of the form. The promise carries no
         * value, so only a rejection can tell the caller that something failed.
         */
        saveSubmissionOnline(assignId: number, pluginData: AssignPluginData, siteId?: string): Promise<void>;
        submitForGradingOnline(assignId: number, acceptStatement: boolean, siteId?: string): Promise<void>;
        logGradingView(assignId: number, siteId?: string): Promise<void>;
        logSubmissionView(assignId: number, siteId?: string): Promise<void>;
        /**
         * Keyed by course, while the invalidating calls below it take an assignment id. For
         * assignment 5 in course 7 this one needs the 7 and invalidateSubmissionData needs the 5.
         */
        invalidateAssignmentData(courseId: number, siteId?: string): Promise<void>;
        invalidateAssignmentUserMappingsData(assignId: number, siteId?: string): Promise<void>;
        invalidateAssignmentGradesData(assignId: number, siteId?: string): Promise<void>;
        invalidateSubmissionData(assignId: number, siteId?: string): Promise<void>;
        invalidateAllSubmissionData(assignId: number, siteId?: string): Promise<void>;
        /**
         * Three optional values stand before the site, so naming just a site takes three
         * placeholders: invalidateSubmissionStatusData(5, undefined, undefined, undefined,
         * siteId). A site id given second does not compile, because that place wants a number.
         */
        invalidateSubmissionStatusData(
            assignId: number,
            userId?: number,
            groupId?: number,
            isBlind?: boolean,
            siteId?: string,
        ): Promise<void>;
        invalidateListParticipantsData(assignId: number, siteId?: string): Promise<void>;
        logView(id: number, siteId?: string): Promise<void>;
        /**
         * The field names are spelled out instead of taken from AssignRecord, so a field added to
         * the record has to be added here before it can be asked for. A misspelt field is refused,
         * but the value is unknown and not tied to the field: both 42 and '42' compile for 'cmid',
         * and the caller has to pass the type that the record holds.
         */
        getAssignmentByField(
            courseId: number,
            field:
                | 'id'
                | 'grade'
                | 'name'
                | 'course'
                | 'cmid'
                | 'introattachments'
                | 'activity'
                | 'activityattachments'
                | 'allowsubmissionsfromdate'
                | 'duedate'
                | 'cutoffdate'
                | 'timelimit'
                | 'submissiondrafts'
                | 'requiresubmissionstatement'
                | 'submissionstatement'
                | 'teamsubmission'
                | 'preventsubmissionnotingroup'
                | 'blindmarking'
                | 'revealidentities'
                | 'markingworkflow'
                | 'maxattempts'
                | 'attemptreopenmethod'
                | 'configs'
                | 'coursemodule'
                | 'intro'
                | 'introfiles',
            value: unknown,
            options?: ActivityWsOptions,
        ): Promise<AssignRecord>;
        /**
         * Takes the course, a time and the choice whether offline is allowed, none of which
         * saveSubmissionOnline asks for. It also resolves to a boolean where that call resolves to
         * nothing, so the outcome should be read and not merely awaited.
         */
        saveSubmission(
            assignId: number,
            courseId: number,
            pluginData: AssignPluginData,
            allowOffline: boolean,
            timemodified: number,
            allowsDrafts?: boolean,
            userId?: number,
            siteId?: string,
        ): Promise<boolean>;
        /**
         * The course id stands between the assignment and the accepted statement, while
         * submitForGradingOnline has the statement directly after the assignment. To name a site
         * without forcing offline, the fifth place must be filled with undefined or false.
         */
        submitForGrading(
            assignId: number,
            courseId: number,
            acceptStatement: boolean,
            timemodified: number,
            forceOffline?: boolean,
            siteId?: string,
        ): Promise<boolean>;
        /**
         * Has a course id in third place that submitGradingFormOnline lacks, so the later
         * arguments are shifted by one. For user 9, course 7 and grade 80 this begins (5, 9, 7,
         * 80) and the online call (5, 9, 80). Giving the longer list to the online call would make
         * 7 the grade, and it stops compiling only at the fifth argument, where a boolean is
         * expected.
         */
        submitGradingForm(
            assignId: number,
            userId: number,
            courseId: number,
            grade: number,
            attemptNumber: number,
            addAttempt: boolean,
            workflowState: string,
            applyToAll: boolean,
            outcomes?: Record<number, number>,
            pluginData?: AssignPluginData,
            siteId?: string,
        ): Promise<boolean>;
        /**
         * Resolves to nothing, unlike submitGradingForm with its boolean. The outcomes are an
         * object with numeric keys, which JavaScript turns into strings: Object.keys on { 3: 1 }
         * gives '3', so the ids need converting back when the object is walked.
         */
        submitGradingFormOnline(
            assignId: number,
            userId: number,
            grade: number,
            attemptNumber: number,
            addAttempt: boolean,
            workflowState: string,
            applyToAll: boolean,
            outcomes?: Record<number, number>,
            pluginData?: AssignPluginData,
            siteId?: string,
        ): Promise<void>;
    };

    /**
     * These calls mostly work on whole records where AddonModAssign works on ids. A submission
     * goes from raw input through prepareSubmissionPluginData to plug-in data, the form that the
     * saving calls of AddonModAssign and AddonModAssignOffline accept.
     */
    AddonModAssignHelper: {
        /**
         * Three entries have a saveSubmission, and they are not interchangeable. This one takes
         * records and the raw input, the one of AddonModAssign takes ids and prepared data, and
         * the one of AddonModAssignOffline also wants to know whether the submission counts as
         * submitted.
         */
        saveSubmission(
            assign: AssignRecord,
            submission: AssignSubmissionRecord,
            inputData: AssignInputData,
            siteId?: string,
        ): Promise<boolean>;
        canEditSubmissionOffline(assign: AssignRecord, submission?: AssignSubmissionRecord): Promise<boolean>;
        isSubmissionEmpty(assign: AssignRecord, submission?: AssignSubmissionRecord): Promise<boolean>;
        /**
         * The submission may be undefined but its place cannot be skipped, since the required
         * input follows it. Someone without a submission yet is checked with
         * hasSubmissionDataChanged(assign, undefined, inputData).
         */
        hasSubmissionDataChanged(
            assign: AssignRecord,
            submission: AssignSubmissionRecord | undefined,
            inputData: AssignInputData,
        ): Promise<boolean>;
        /**
         * The result fits the pluginData parameter of both saveSubmission and saveSubmissionOnline
         * in AddonModAssign. The offline flag stands before the site, so a caller that names a
         * site has to fill it in or pass undefined.
         */
        prepareSubmissionPluginData(
            assign: AssignRecord,
            submission: AssignSubmissionRecord | undefined,
            inputData: AssignInputData,
            offline?: boolean,
            siteId?: string,
        ): Promise<AssignPluginData>;
        /**
         * Takes the same first three arguments as prepareSubmissionPluginData, so a caller should
         * keep the input at hand until this has been called with it.
         */
        clearSubmissionPluginTmpData(
            assign: AssignRecord,
            submission: AssignSubmissionRecord | undefined,
            inputData: AssignInputData,
        ): Promise<void>;
        getSubmissionSizeForEdit(
            assign: AssignRecord,
            submission: AssignSubmissionRecord,
            inputData: AssignInputData,
        ): Promise<number>;
        copyPreviousAttempt(assign: AssignRecord, previousSubmission: AssignSubmissionRecord): Promise<void>;
        /**
         * The counterpart of getSubmissionSizeForEdit for copying: it measures from the earlier
         * submission alone, so no input data is needed. Its arguments are the same as those of
         * copyPreviousAttempt, which lets a caller ask for the size first and then copy with the
         * same pair.
         */
        getSubmissionSizeForCopy(assign: AssignRecord, previousSubmission: AssignSubmissionRecord): Promise<number>;
        /**
         * The extension may be missing, null or a number, and 0 is a number as well. Code that has
         * to tell 0 from no extension should use ?? and not ||, because || treats both alike.
         */
        calculateEndTime(
            assign: AssignRecord,
            submission?: AssignSubmissionRecord,
            extension?: number | null,
        ): Promise<number>;
        /**
         * Differs from listParticipants of AddonModAssign in its first argument, which is the
         * whole assignment here and just its id there. Both resolve to the same kind of list.
         */
        getParticipants(
            assign: AssignRecord,
            groupId?: number,
            options?: ActivityWsOptions,
        ): Promise<AssignParticipantRecord[]>;
        /**
         * The step from submissions to participants: its items are the type that
         * needsSubmissionToBeGraded of AddonModAssign expects. The submissions may be left out,
         * but a group without submissions then needs undefined in second place.
         */
        getSubmissionsUserData(
            assign: AssignRecord,
            submissions?: AssignSubmissionRecord[],
            groupId?: number,
            options?: ActivityWsOptions,
        ): Promise<AssignParticipantSubmission[]>;
        /**
         * Gives a proper record and not undefined, so its result can go where a submission is
         * required, such as into getSubmissionSizeForEdit.
         */
        createEmptySubmission(): Promise<AssignSubmissionRecord>;
        hasFeedbackDataChanged(
            assign: AssignRecord,
            submission: AssignSubmissionRecord | undefined,
            feedback: AssignFeedbackRecord,
            userId: number,
        ): Promise<boolean>;
        /**
         * Wants the assignment's id, where hasFeedbackDataChanged wants the record and the
         * submission too. The result has the type of the optional pluginData argument of
         * submitGradingForm, which comes after the outcomes there.
         */
        prepareFeedbackPluginData(
            assignId: number,
            userId: number,
            feedback: AssignFeedbackRecord,
            siteId?: string,
        ): Promise<AssignPluginData>;
        /**
         * Has the same parameter list as prepareFeedbackPluginData, so the four values used to
         * prepare the feedback can be used again to discard it.
         */
        discardFeedbackPluginData(
            assignId: number,
            userId: number,
            feedback: AssignFeedbackRecord,
            siteId?: string,
        ): Promise<void>;
        /**
         * Subtype and type are both strings, so the compiler does not notice when they are
         * swapped. The values of the result are strings as well: a setting of '0' is truthy and
         * has to be compared or converted before it serves as a switch.
         */
        getPluginConfig(assign: AssignRecord, subtype: string, pluginType: string): Promise<Record<string, string>>;
        getPluginsEnabled(assign: AssignRecord, subtype: string): Promise<AssignPluginRecord[]>;
        /**
         * The files are read-only here, so an implementation that keeps to this type cannot add to
         * or reorder the caller's list. The result is a single number for the whole list, not one
         * for each file.
         */
        uploadFiles(assignId: number, files: readonly FileItem[], siteId?: string): Promise<number>;
        storeSubmissionFiles(
            assignId: number,
            folderName: string,
            files: readonly FileItem[],
            userId?: number,
            siteId?: string,
        ): Promise<OfflineFilesSummary>;
        /**
         * The result is a number, as from uploadFiles, or a summary, as from storeSubmissionFiles.
         * The type does not link this to the offline argument, so the caller must narrow it, for
         * example with typeof result === 'number', even when it passed the flag itself.
         */
        uploadOrStoreFiles(
            assignId: number,
            folderName: string,
            files: readonly FileItem[],
            offline?: boolean,
            userId?: number,
            siteId?: string,
        ): Promise<number | OfflineFilesSummary>;
        /**
         * Takes the arguments of storeSubmissionFiles without the files, so the user moves from
         * fourth place to third. It resolves to file entries of the device and not to the FileItem
         * values that were handed in for storing.
         */
        getStoredSubmissionFiles(
            assignId: number,
            folderName: string,
            userId?: number,
            siteId?: string,
        ): Promise<FileEntry[]>;
        deleteStoredSubmissionFiles(
            assignId: number,
            folderName: string,
            userId?: number,
            siteId?: string,
        ): Promise<void>;
    };

    /**
     * Works with ids and with rows, not with assignment records. The calls that write resolve to a
     * row whose structured columns are strings, and those that read resolve to the row type
     * itself, so the two results should not be exchanged without converting.
     */
    AddonModAssignOffline: {
        /**
         * The row's own plugindata is removed before it is declared again as a string. A mere
         * intersection would have demanded a value that is both types at once. The plug-in data
         * may be undefined, but the argument cannot be left out.
         */
        saveSubmission(
            assignId: number,
            courseId: number,
            pluginData: AssignPluginData | undefined,
            timemodified: number,
            submitted: boolean,
            userId?: number,
            siteId?: string,
        ): Promise<Omit<AssignOfflineSubmissionRow, 'plugindata'> & { plugindata: string }>;
        /**
         * Two booleans follow each other, first submitted and then acceptStatement, and swapping
         * them still compiles. There is no argument for plug-in data, so the caller cannot change
         * the content of the submission through this call.
         */
        markSubmitted(
            assignId: number,
            courseId: number,
            submitted: boolean,
            acceptStatement: boolean,
            timemodified: number,
            userId?: number,
            siteId?: string,
        ): Promise<Omit<AssignOfflineSubmissionRow, 'plugindata'> & { plugindata: string }>;
        /**
         * The type has no undefined, unlike that of getResponse in AddonModChoiceOffline, so the
         * compiler gives no reminder about a submission that is not stored. A caller has to be
         * ready for a rejection.
         */
        getSubmission(assignId: number, userId?: number, siteId?: string): Promise<AssignOfflineSubmissionRow>;
        /**
         * There is no user in this call, so the site moves up to second place. getSubmission has
         * the user there and the site third.
         */
        getAssignSubmissions(assignId: number, siteId?: string): Promise<AssignOfflineSubmissionRow[]>;
        deleteSubmission(assignId: number, userId?: number, siteId?: string): Promise<void>;
        getSubmissionGrade(assignId: number, userId?: number, siteId?: string): Promise<AssignOfflineGradeRow>;
        getAssignSubmissionsGrade(assignId: number, siteId?: string): Promise<AssignOfflineGradeRow[]>;
        deleteSubmissionGrade(assignId: number, userId?: number, siteId?: string): Promise<void>;
        hasAssignOfflineData(assignId: number, siteId?: string): Promise<boolean>;
        getSubmissionFolder(assignId: number, userId?: number, siteId?: string): Promise<string>;
        /**
         * The plug-in's name stands between the assignment and the user, so the arguments of
         * getSubmissionFolder cannot be reused as they are: (5, 9) there becomes (5, name, 9)
         * here.
         */
        getSubmissionPluginFolder(
            assignId: number,
            pluginName: string,
            userId?: number,
            siteId?: string,
        ): Promise<string>;
        /**
         * Takes the same arguments in the same order as submitGradingForm of AddonModAssign,
         * course id included, but resolves to the row and not to a boolean.
         */
        submitGradingForm(
            assignId: number,
            userId: number,
            courseId: number,
            grade: number,
            attemptNumber: number,
            addAttempt: boolean,
            workflowState: string,
            applyToAll: boolean,
            outcomes?: Record<number, number>,
            pluginData?: AssignPluginData,
            siteId?: string,
        ): Promise<
            Omit<AssignOfflineGradeRow, 'outcomes' | 'began' | 'plugindata'> & {
                /**
                 * Text, although the outcomes go in as an object with numbers. Reading a single
                 * outcome from this result means parsing it first, and the same goes for
                 * plugindata below.
                 */
                outcomes: string;
                plugindata: string;
                /**
                 * The row's own began is left out above and declared afresh here, so this type
                 * replaces it: a string, null, or no such property.
                 */
                began?: string | null;
                /**
                 * This name is not among those left out above. If the row type declares it too,
                 * both types apply together, where began is replaced outright.
                 */
                seen?: string | null;
            }
        >;
        getAllSubmissions(siteId?: string): Promise<AssignOfflineSubmissionRow[]>;
        getAllSubmissionsGrade(siteId?: string): Promise<AssignOfflineGradeRow[]>;
        /**
         * Any object is accepted as conditions, so a misspelt column name still compiles. To name
         * a site without conditions, pass undefined first:
         * getAssignSubmissionsFormatted(undefined, siteId).
         */
        getAssignSubmissionsFormatted(conditions?: object, siteId?: string): Promise<AssignOfflineSubmissionRow[]>;
        getAssignSubmissionsGradeFormatted(conditions?: object, siteId?: string): Promise<AssignOfflineGradeRow[]>;
        /**
         * Resolves to bare numbers. To get from such a number to a record a course id is needed as
         * well, because getAssignmentById asks for one.
         */
        getAllAssigns(siteId?: string): Promise<number[]>;
    };

    /**
     * Joins the shared sync members with those written out here. With an intersection, a method
     * that both sides declare does not replace the shared one: the two become overloads, and an
     * implementation has to satisfy both.
     */
    AddonModAssignSync: KnownSync & {
        getGradeSyncId(assignId: number, userId: number): Promise<string>;
        /**
         * A resolved promise does not mean that all went smoothly, since warnings and blocked
         * grades are part of the result. The newId may be absent, so it should be compared with
         * undefined and not just tested for truth.
         */
        syncAssign(
            assignId: number,
            siteId?: string,
        ): Promise<{ gradesBlocked: number[]; updated: boolean; warnings: string[]; newId?: number }>;
        /**
         * Of the handler only download is required, so any object with a fitting download method
         * will do. The expression comes before the site, so a caller that names a site without a
         * pattern has to write undefined in fourth place.
         */
        prefetchAfterUpdate(
            prefetchHandler: Pick<ActivityDownloadHandler, 'download'>,
            module: CourseModuleRecord,
            courseId: number,
            regex?: RegExp,
            siteId?: string,
        ): Promise<boolean>;
        /**
         * Can resolve to undefined where syncAssign cannot. That is a different answer from a
         * result with updated set to false, so the caller should check for undefined before it
         * reads warnings or updated.
         */
        syncAssignIfNeeded(
            assignId: number,
            siteId?: string,
        ): Promise<{ gradesBlocked: number[]; updated: boolean; warnings: string[]; newId?: number } | undefined>;
        /**
         * The result is unknown, so it can be waited for but not read without narrowing it. To
         * force a run without naming a site, write syncAllAssignments(undefined, true), because
         * the site comes first.
         */
        syncAllAssignments(siteId?: string, force?: boolean): Promise<unknown>;
        /**
         * Both arguments are strings, so the compiler does not catch them in the wrong order: the
         * options come first and the selected one second.
         */
        getSelectedScaleId(options: string, selected: string): Promise<number>;
    };

    AddonModBBB: {
        invalidateContent(moduleId: number, courseId: number, siteId?: string): Promise<void>;
        isPluginEnabled(siteId?: string): Promise<boolean>;
        logView(id: number, siteId?: string): Promise<void>;
        getMeetingInfo(id: number, groupId?: number, options?: MeetingInfoOptions): Promise<MeetingInfoRecord>;
        getRecordings(id: number, groupId?: number, options?: ActivityWsOptions): Promise<RecordingsTable>;
        /**
         * Asks for a module id, while getMeetingInfo, getRecordings and endMeeting ask for an id
         * that is not called a module id. Both are numbers, so the compiler cannot tell when one
         * is passed for the other.
         */
        getJoinUrl(moduleId: number, groupId?: number, siteId?: string): Promise<string>;
        endMeeting(id: number, groupId?: number, siteId?: string): Promise<void>;
        invalidateAllGroupsMeetingInfo(id: number, siteId?: string): Promise<void>;
        /**
         * Resolves to the general ActivityInstance and not to a record type of this activity, so
         * only the fields common to activities can be read without a cast.
         */
        getBBB(courseId: number, cmId: number, options?: ActivityWsOptions): Promise<ActivityInstance>;
        invalidateBBBs(courseId: number, siteId?: string): Promise<void>;
        /**
         * The group keeps its place before the site, so a site goes third:
         * invalidateMeetingInfo(3, undefined, siteId). invalidateAllGroupsMeetingInfo has no group
         * and takes the site second.
         */
        invalidateMeetingInfo(id: number, _groupId?: number, siteId?: string): Promise<void>;
        invalidateRecordings(id: number, _groupId?: number, siteId?: string): Promise<unknown>;
        invalidateAllGroupsRecordings(id: number, siteId?: string): Promise<unknown>;
    };

    AddonModBook: {
        invalidateContent(moduleId: number, courseId: number, siteId?: string): Promise<void>;
        isPluginEnabled(siteId?: string): Promise<boolean>;
        /**
         * Works on the map from getContentsMap and not on the list of files, so that call has to
         * come first. The map can then serve for several chapters.
         */
        getChapterContent(contents: BookContentsMap, chapterId: number, moduleId: number): Promise<string>;
        /**
         * Resolves to undefined when there is no such chapter to name. getFirstChapter can stand
         * in, but it too may resolve to undefined, so a caller that chains them still needs a last
         * resort.
         */
        getLastChapterViewed(id: number, siteId?: string): Promise<number | undefined>;
        /**
         * Three numbers in a row: the book's id, the chapter and then the course. The compiler
         * cannot catch a wrong order, and getLastChapterViewed asks for the first of them only.
         */
        storeLastChapterViewed(id: number, chapterId: number, courseId: number, siteId?: string): Promise<void>;
        getBook(courseId: number, cmId: number, options?: ActivityWsOptions): Promise<BookRecord>;
        getBookByField(
            courseId: number,
            field: 'id' | 'name' | 'course' | 'coursemodule' | 'intro' | 'introfiles' | 'numbering' | 'navstyle',
            value: unknown,
            options?: ActivityWsOptions,
        ): Promise<BookRecord>;
        getContentsMap(contents: ModuleContentFile[]): Promise<BookContentsMap>;
        /**
         * The tree is written out for three levels before it passes on to the named type. A field
         * added to BookTocItem is therefore not seen on those upper levels until it is added to
         * each of them.
         */
        getToc(contents: ModuleContentFile[]): Promise<
            {
                title: string;
                href: string;
                level: number;
                /**
                 * Can be a number or a string, and the two behave differently in a condition: 0 is
                 * falsy but '0' is truthy. Converting with Number first makes them agree.
                 */
                hidden?: string | number;
                /**
                 * An entry without children may have no such property at all, so code that walks
                 * the tree has to allow for undefined as well as for an empty list.
                 */
                subitems?: {
                    title: string;
                    href: string;
                    level: number;
                    hidden?: string | number;
                    subitems?: {
                        title: string;
                        href: string;
                        level: number;
                        hidden?: string | number;
                        /**
                         * From the fourth level on the named type takes over, so a recursive
                         * function should take BookTocItem and must not count on a fixed depth.
                         */
                        subitems?: BookTocItem[];
                    }[];
                }[];
            }[]
        >;
        isFileDownloadable(file: ModuleContentFile): Promise<boolean>;
        getFirstChapter(chapters?: BookChapterEntry[]): Promise<number | undefined>;
        /**
         * Resolves to the type of list that getFirstChapter accepts, so the two can be chained:
         * getTocList(contents), then getFirstChapter with what it gave.
         */
        getTocList(contents: ModuleContentFile[]): Promise<BookChapterEntry[]>;
        invalidateBookData(courseId: number, siteId?: string): Promise<void>;
        /**
         * The chapter is required and stands where other activities have the site. Code that logs
         * any activity as logView(id, siteId) cannot treat a book the same way, and the compiler
         * refuses it because a string is no number.
         */
        logView(id: number, chapterId: number, siteId?: string): Promise<void>;
    };

    AddonModChat: {
        invalidateContent(moduleId: number, courseId: number, siteId?: string): Promise<void>;
        isPluginEnabled(siteId?: string): Promise<boolean>;
        /**
         * The user to beep is a required number, so there is no way to leave it out for an
         * ordinary message. The session id is a string, the type that loginUser resolves to, and
         * not the numeric id of the chat.
         */
        sendMessage(sessionId: string, message: string, beepUserId: number, siteId?: string): Promise<number>;
        logView(id: number, siteId?: string): Promise<void>;
        loginUser(chatId: number, siteId?: string): Promise<string>;
        getLatestMessages(sessionId: string, lastTime: number, siteId?: string): Promise<ChatLatestMessages>;
        /**
         * The list comes wrapped in an object, so it has to be read from users. getSessions, by
         * contrast, resolves to the array itself.
         */
        getChatUsers(sessionId: string, options?: ActivityWsOptions): Promise<{ users: ChatUserRecord[] }>;
        getSessions(
            chatId: number,
            groupId?: number,
            showAll?: boolean,
            options?: ActivityWsOptions,
        ): Promise<ChatSessionRecord[]>;
        /**
         * Start and end are both required and both numbers, with the start first. Options without
         * a group need a placeholder in fourth place.
         */
        getSessionMessages(
            chatId: number,
            sessionStart: number,
            sessionEnd: number,
            groupId?: number,
            options?: ActivityWsOptions,
        ): Promise<ChatMessageRecord[]>;
        /**
         * The bounds come as one object, so a period has both a start and an end or is left out
         * altogether. There is no place for a site id, unlike in logView.
         */
        logViewSessions(moduleId: number, period?: { start: number; end: number } | undefined): Promise<void>;
        /**
         * Only the user, the beep and the author's fields are part of the result's type. Richer
         * messages may be passed in, but their text and time can no longer be read from the result
         * without a cast.
         */
        getMessagesUserData(
            messages: ({ userid: number; beep?: string } & ChatAuthor)[],
            courseId: number,
            siteId?: string,
        ): Promise<({ userid: number; beep?: string } & ChatAuthor)[]>;
        getChat(courseId: number, cmId: number, options?: ActivityWsOptions): Promise<ChatRecord>;
        invalidateChats(courseId: number, siteId?: string): Promise<void>;
        /**
         * Group and showAll hold their places, so the site is the fourth argument:
         * invalidateSessions(3, undefined, undefined, siteId). invalidateAllSessions has the site
         * second.
         */
        invalidateSessions(id: number, _groupId?: number, _showAll?: boolean, siteId?: string): Promise<unknown>;
        invalidateAllSessions(id: number, siteId?: string): Promise<unknown>;
        /**
         * The start cannot be left out, even by a caller that only cares about the chat.
         * invalidateAllSessionMessages asks for the chat alone.
         */
        invalidateSessionMessages(id: number, _start: number, _groupId?: number, siteId?: string): Promise<unknown>;
        invalidateAllSessionMessages(id: number, siteId?: string): Promise<unknown>;
    };

    AddonModChoice: {
        invalidateContent(moduleId: number, courseId: number, siteId?: string): Promise<void>;
        isPluginEnabled(siteId?: string): Promise<boolean>;
        logView(id: number, siteId?: string): Promise<void>;
        getChoice(courseId: number, cmId: number, options?: ActivityWsOptions): Promise<ChoiceRecord>;
        /**
         * The only call of this entry that takes cache settings. They follow the options, so
         * settings without options are passed as getOptions(3, undefined, preSets).
         */
        getOptions(choiceId: number, options?: ActivityWsOptions, preSets?: WSPreSets): Promise<ChoiceOptionRecord[]>;
        getResults(choiceId: number, options?: ActivityWsOptions): Promise<ChoiceResultRecord[]>;
        /**
         * Whether the user has answered is not worked out from the choice: the caller has to find
         * it out beforehand and state it.
         */
        canStudentSeeResults(choice: ChoiceRecord, hasAnswered: boolean): Promise<boolean>;
        /**
         * The known responses come after the site, so giving them without a site needs a
         * placeholder: submitResponse(3, name, 7, [12], undefined, [11]). The name and the course
         * are required here, though submitResponseOnline does without them.
         */
        submitResponse(
            choiceId: number,
            name: string,
            courseId: number,
            responses: number[],
            siteId?: string,
            known?: number[],
        ): Promise<boolean>;
        submitResponseOnline(choiceId: number, responses: number[], siteId?: string): Promise<void>;
        /**
         * The responses may be left out here, but deleteResponsesOnline demands them. A caller
         * that moves from one to the other has to work out the list first.
         */
        deleteResponses(
            choiceId: number,
            name: string,
            courseId: number,
            responses?: number[],
            siteId?: string,
            known?: number[],
        ): Promise<boolean>;
        deleteResponsesOnline(choiceId: number, responses: number[], siteId?: string): Promise<void>;
        invalidateOptions(choiceId: number, siteId?: string): Promise<void>;
        invalidateResults(choiceId: number, siteId?: string): Promise<void>;
        /**
         * As with the similar lookups of other activities, the field is checked against a fixed
         * list and the value is not. Asking for 'timeopen' with a date string compiles, so the
         * caller must know what the record holds.
         */
        getChoiceByDataKey(
            courseId: number,
            field:
                | 'id'
                | 'name'
                | 'course'
                | 'coursemodule'
                | 'intro'
                | 'introfiles'
                | 'allowupdate'
                | 'allowmultiple'
                | 'showresults'
                | 'publish'
                | 'timeopen'
                | 'timeclose'
                | 'showpreview',
            value: unknown,
            options?: ActivityWsOptions,
        ): Promise<ChoiceRecord>;
        invalidateChoiceData(courseId: number, siteId?: string): Promise<void>;
    };

    AddonModChoiceOffline: {
        /**
         * The deleting flag has to be stated on each save, since the same call keeps both an
         * answer and the wish to delete one. The result is the plain row, and not the converted
         * form that the reading calls give.
         */
        saveResponse(
            choiceid: number,
            name: string,
            courseid: number,
            responses: number[],
            deleting: boolean,
            siteId?: string,
        ): Promise<ChoiceResponseRow>;
        /**
         * The keyof part yields the names 'responses' and 'deleting', so exactly those two columns
         * are replaced, by a list of numbers and a real boolean. Without a stored response it can
         * resolve to undefined, which is not the same as a response with an empty list.
         */
        getResponse(
            choiceid: number,
            siteId?: string,
        ): Promise<
            | (Omit<ChoiceResponseRow, keyof { responses: number[]; deleting: boolean }> & {
                  responses: number[];
                  deleting: boolean;
              })
            | undefined
        >;
        /**
         * The brackets around the type matter: [] binds more tightly than &, and without them only
         * the second half would be an array. Since the result is a list, having no responses needs
         * no check for undefined.
         */
        getResponses(siteId?: string): Promise<
            (Omit<ChoiceResponseRow, keyof { responses: number[]; deleting: boolean }> & {
                responses: number[];
                deleting: boolean;
            })[]
        >;
        hasResponse(choiceid: number, siteId?: string): Promise<boolean>;
        deleteResponse(choiceid: number, siteId?: string): Promise<void>;
    };

    AddonModChoiceSync: KnownSync & {
        prefetchAfterUpdate(
            prefetchHandler: Pick<ActivityDownloadHandler, 'download'>,
            module: CourseModuleRecord,
            courseId: number,
            regex?: RegExp,
            siteId?: string,
        ): Promise<boolean>;
        /**
         * Here the user is required, although it is optional when syncing. A caller that relies on
         * the current user when it syncs has to look up the number for this call.
         */
        getSyncId(id: number, userId: number): Promise<string>;
        syncAllChoices(siteId?: string, force?: boolean): Promise<unknown>;
        /**
         * The user stands between the id and the site. syncAssign has the site directly after the
         * id, so sync calls cannot be swapped between activities without a look at their
         * arguments.
         */
        syncChoice(
            id: number,
            userId?: number,
            siteId?: string,
        ): Promise<{ updated: boolean; warnings: string[]; newId?: number }>;
        syncChoiceIfNeeded(
            id: number,
            userId?: number,
            siteId?: string,
        ): Promise<{ updated: boolean; warnings: string[]; newId?: number } | undefined>;
    };

    /**
     * Has the same three signatures as AddonModPage, so code that needs no more than these can
     * treat both alike. There is no call that gets a record.
     */
    AddonModFolder: {
        invalidateContent(moduleId: number, courseId: number, siteId?: string): Promise<void>;
        isPluginEnabled(siteId?: string): Promise<boolean>;
        logView(id: number, siteId?: string): Promise<void>;
    };

    AddonModForum: {
        invalidateContent(moduleId: number, courseId: number, siteId?: string): Promise<void>;
        /**
         * Any key that begins with "can" is accepted, even one that no forum knows, and the value
         * may be undefined. Reading canfoo compiles and gives undefined, which counts as no in a
         * condition. A misspelt permission therefore looks like a denied one.
         */
        getAccessInformation(
            forumId: number,
            options?: ActivityWsOptions,
        ): Promise<Partial<Record<`can${string}`, boolean>>>;
        invalidateAccessInformation(forumId: number, siteId?: string): Promise<void>;
        isPluginEnabled(siteId?: string): Promise<boolean>;
        getDiscussions(forumId: number, options?: DiscussionsOptions): Promise<ForumDiscussionsPage>;
        logView(id: number, siteId?: string): Promise<void>;
        getCourseForums(courseId: number, options?: ActivityWsOptions): Promise<ForumRecord[]>;
        getForum(courseId: number, cmId: number, options?: ActivityWsOptions): Promise<ForumRecord>;
        /**
         * Resolves to an object, which is truthy even when status is false. The test has to be on
         * the field: (await canAddDiscussion(3)).status.
         */
        canAddDiscussion(
            forumId: number,
            groupId?: number,
            options?: ActivityWsOptions,
        ): Promise<{ status: boolean; canpindiscussions: boolean; cancreateattachment: boolean }>;
        /**
         * Trouble can be reported through error in a resolved result, so awaiting this without a
         * rejection does not prove that the list is complete. The number of pages goes in the
         * options, which getDiscussions has no need for.
         */
        getDiscussionsInPages(
            forumId: number,
            options?: DiscussionsOptions & { numPages?: number },
        ): Promise<{ discussions: ForumDiscussionRecord[]; error: boolean }>;
        /**
         * Four numbers in a row, which the compiler cannot tell apart: forum, course module,
         * discussion and the time it was created. The last is required, so the id alone is not
         * enough to look up a discussion.
         */
        getDiscussionById(
            forumId: number,
            cmId: number,
            discussionId: number,
            created: number,
            siteId?: string,
        ): Promise<ForumDiscussionRecord>;
        /**
         * The result's type has only the group's id and name. Full discussion records may be
         * passed in, but their other fields are not visible on what comes back.
         */
        formatDiscussionsGroups(
            cmId: number,
            discussions: { groupid: number; groupname?: string }[],
        ): Promise<{ groupid: number; groupname?: string }[]>;
        getDiscussionPosts(discussionId: number, options?: ActivityWsOptions, asWritten?: boolean): Promise<ForumPosts>;
        /**
         * Takes a site object and not a site id, unlike most calls around it that can name a site.
         * A string in this place does not compile.
         */
        isGetDiscussionPostsAvailable(site?: CoreSite): Promise<boolean>;
        isDiscussionListSortingAvailable(): Promise<boolean>;
        getAvailableSortOrders(): Promise<ForumSortOrder[]>;
        getSelectedSortOrder(): Promise<ForumSortOrder>;
        /**
         * The options are required here and stand before the group, so a post without any still
         * needs an empty object if the type allows one. The single number in the result differs
         * from addNewDiscussion of AddonModForumOffline, which resolves to a list of rows.
         */
        addNewDiscussionOnline(
            forumId: number,
            subject: string,
            message: string,
            options: PostOptions,
            groupId?: number,
            siteId?: string,
        ): Promise<number>;
        isDeletePostAvailable(): Promise<boolean>;
        isUpdatePostAvailable(): Promise<boolean>;
        /**
         * The discussion comes before the forum, but in setLockState the forum comes before the
         * discussion. For discussion 31 in forum 3 it is logDiscussionView(31, 3) and
         * setLockState(3, 31, true).
         */
        logDiscussionView(discussionId: number, forumId: number, siteId?: string): Promise<void>;
        setPinState(discussionId: number, pinned: boolean, siteId?: string): Promise<void>;
        toggleFavouriteState(discussionId: number, starred: boolean, siteId?: string): Promise<void>;
        invalidateForumData(courseId: number, siteId?: string): Promise<void>;
        invalidateDiscussionsList(forumId: number, siteId?: string): Promise<void>;
        invalidateCanAddDiscussion(forumId: number, siteId?: string): Promise<void>;
        getDiscussionPostsCacheKey(discussionId: number): Promise<string>;
        getForumById(courseId: number, forumId: number, options?: ActivityWsOptions): Promise<ForumRecord>;
        /**
         * Resolves to the same object as canAddDiscussion, so here too it is status that has to be
         * tested. With no group to give, the options move up to second place.
         */
        canAddDiscussionToAll(
            forumId: number,
            options?: ActivityWsOptions,
        ): Promise<{ status: boolean; canpindiscussions: boolean; cancreateattachment: boolean }>;
        /**
         * Forum and discussion are required although only their places matter to the type: the
         * post is the third number, as in getDiscussionPost(3, 31, 55).
         */
        getDiscussionPost(
            _forumId: number,
            _discussionId: number,
            postId: number,
            options?: ActivityWsOptions,
        ): Promise<ForumPostRecord>;
        isGetDiscussionPostAvailable(): Promise<boolean>;
        invalidateDiscussionPosts(discussionId: number, _forumId?: number, siteId?: string): Promise<void>;
        /**
         * Nothing is handed back, so the caller has to go on using the array it passed in, and a
         * read-only array is refused. The direction is any string, so a misspelt one is not caught
         * by the compiler.
         */
        sortDiscussionPosts(posts: { created?: number; timecreated?: number }[], direction: string): Promise<void>;
        /**
         * The options have to satisfy the online and the offline type at once, since the reply may
         * go either way. Whether offline is allowed comes last, after the site, so it needs a
         * placeholder when no site is named. The result is a boolean, whereas replyPostOnline
         * resolves to a number.
         */
        replyPost(
            postid: number,
            discussionid: number,
            forumid: number,
            name: string,
            courseid: number,
            subject: string,
            message: string,
            options?: PostOptions & OfflinePostOptions,
            siteId?: string,
            allowOffline?: boolean,
        ): Promise<boolean>;
        replyPostOnline(
            postId: number,
            subject: string,
            message: string,
            options?: PostOptions,
            siteId?: string,
        ): Promise<number>;
        updatePost(
            postId: number,
            subject: string,
            message: string,
            options?: PostOptions,
            siteId?: string,
        ): Promise<boolean>;
        /**
         * The answer is wrapped in an object, which is truthy even for a failed deletion. Read
         * status from it, in contrast to updatePost, which resolves to the boolean itself.
         */
        deletePost(postId: number, siteId?: string): Promise<{ status: boolean }>;
        setLockState(
            forumId: number,
            discussionId: number,
            locked: boolean,
            siteId?: string,
        ): Promise<{ id: number; locked: boolean }>;
    };

    AddonModForumOffline: {
        /**
         * Name and course stand between the forum and the subject, which addNewDiscussionOnline
         * does not have. The subject is thus second online and fourth here. The result is a list,
         * so a caller should not assume exactly one row.
         */
        addNewDiscussion(
            forumid: number,
            name: string,
            courseid: number,
            subject: string,
            message: string,
            options?: OfflinePostOptions,
            groupId?: number,
            timecreated?: number,
            siteId?: string,
            userid?: number,
        ): Promise<ForumOfflineDiscussionRow[]>;
        /**
         * Has no argument for allowing offline, unlike replyPost of AddonModForum, and ends with
         * the user where that one ends with the flag. The first seven arguments are in the same
         * order in both.
         */
        replyPost(
            postid: number,
            discussionid: number,
            forumid: number,
            name: string,
            courseid: number,
            subject: string,
            message: string,
            options?: OfflinePostOptions,
            siteId?: string,
            userid?: number,
        ): Promise<ForumOfflineReplyRow>;
        /**
         * A waiting discussion is found by its forum and its time of creation together.
         * deleteNewDiscussion and getNewDiscussionFolder use the same pair, so the time given when
         * it was added has to be kept unchanged. The options come back as an object, which
         * ParsedPost puts in place of the stored column.
         */
        getNewDiscussion(
            forumid: number,
            timecreated: number,
            siteId?: string,
            userId?: number,
        ): Promise<ParsedPost<ForumOfflineDiscussionRow>>;
        getNewDiscussions(
            id: number,
            siteId?: string,
            userId?: number,
        ): Promise<ParsedPost<ForumOfflineDiscussionRow>[]>;
        hasNewDiscussions(id: number, siteId?: string, userId?: number): Promise<boolean>;
        /**
         * Takes no user, unlike getNewDiscussions, so a caller that wants only one person's
         * discussions has to filter them itself or ask forum by forum.
         */
        getAllNewDiscussions(siteId?: string): Promise<ParsedPost<ForumOfflineDiscussionRow>[]>;
        getForumReplies(id: number, siteId?: string, userId?: number): Promise<ParsedPost<ForumOfflineReplyRow>[]>;
        hasForumReplies(id: number, siteId?: string, userId?: number): Promise<boolean>;
        getDiscussionReplies(id: number, siteId?: string, userId?: number): Promise<ParsedPost<ForumOfflineReplyRow>[]>;
        hasDiscussionReplies(id: number, siteId?: string, userId?: number): Promise<boolean>;
        getAllReplies(siteId?: string): Promise<ParsedPost<ForumOfflineReplyRow>[]>;
        deleteNewDiscussion(forumid: number, timecreated: number, siteId?: string, userId?: number): Promise<void>;
        /**
         * The post alone leads to the reply here. The call of the same name in AddonModForumSync
         * has a forum in front, so the post is first here and second there.
         */
        deleteReply(postid: number, siteId?: string, userId?: number): Promise<void>;
        getForumFolder(forumId: number, siteId?: string): Promise<string>;
        getNewDiscussionFolder(forumid: number, timecreated: number, siteId?: string): Promise<string>;
        getReplyFolder(forumid: number, postid: number, siteId?: string, userId?: number): Promise<string>;
    };

    AddonModForumSync: KnownSync & {
        prefetchAfterUpdate(
            prefetchHandler: Pick<ActivityDownloadHandler, 'download'>,
            module: CourseModuleRecord,
            courseId: number,
            regex?: RegExp,
            siteId?: string,
        ): Promise<boolean>;
        /**
         * The user is optional, whereas getSyncId of the choice and the survey requires one. The
         * result is a string and has to be awaited before it can serve as a key.
         */
        getForumSyncId(forumId: number, userId?: number): Promise<string>;
        getDiscussionSyncId(discussionId: number, userId?: number): Promise<string>;
        syncAllForums(siteId?: string, force?: boolean): Promise<unknown>;
        syncForumDiscussions(
            id: number,
            userId?: number,
            siteId?: string,
        ): Promise<{ updated: boolean; warnings: string[]; newId?: number }>;
        syncForumDiscussionsIfNeeded(
            id: number,
            userId?: number,
            siteId?: string,
        ): Promise<{ updated: boolean; warnings: string[]; newId?: number } | undefined>;
        syncDiscussionReplies(
            id: number,
            userId?: number,
            siteId?: string,
        ): Promise<{ updated: boolean; warnings: string[]; newId?: number }>;
        syncDiscussionRepliesIfNeeded(
            id: number,
            userId?: number,
            siteId?: string,
        ): Promise<{ updated: boolean; warnings: string[]; newId?: number } | undefined>;
        /**
         * Has no newId in its result, unlike syncForumDiscussions and syncDiscussionReplies, so
         * code that handles the three together must treat that field as missing.
         */
        syncForumReplies(
            id: number,
            userId?: number,
            siteId?: string,
        ): Promise<{ updated: boolean; warnings: string[] }>;
        /**
         * All four arguments are optional, with the narrowest choices first. Forcing a run without
         * a module or a discussion is written syncRatings(undefined, undefined, true).
         */
        syncRatings(
            cmId?: number,
            discussionId?: number,
            force?: boolean,
            siteId?: string,
        ): Promise<{ updated: boolean; warnings: string[] }>;
        deleteNewDiscussion(forumid: number, timecreated: number, siteId?: string, userId?: number): Promise<void>;
        /**
         * The forum is required in first place even though the post is what follows it:
         * deleteReply(3, 55). Passing the arguments of the offline call, a post and a site id,
         * does not compile because the second must be a number.
         */
        deleteReply(_forumId: number, postid: number, siteId?: string, userId?: number): Promise<void>;
    };

    AddonModImscp: {
        invalidateContent(moduleId: number, courseId: number, siteId?: string): Promise<void>;
        isPluginEnabled(siteId?: string): Promise<boolean>;
        logView(id: number, siteId?: string): Promise<void>;
        /**
         * Needs the module's record and not its id. The second argument is an href, the same kind
         * of string that getLastItemViewed may give, but that one can be undefined and has to be
         * checked first.
         */
        getIframeSrc(module: CourseModuleRecord, itemHref: string): Promise<string>;
        getLastItemViewed(id: number, siteId?: string): Promise<string | undefined>;
        storeLastItemViewed(id: number, href: string, courseId: number, siteId?: string): Promise<void>;
        /**
         * Each item has an href property, but its value may be undefined, so an item can have a
         * title and nothing to open. The level is a number here, where getToc also allows a
         * string.
         */
        createItemList(
            contents: ModuleContentFile[],
        ): Promise<{ href: string | undefined; title: string; level: number }[]>;
        getToc(contents: ModuleContentFile[]): Promise<
            {
                href?: string;
                title: string;
                /**
                 * May be a string, so it must be converted before any arithmetic: '1' + 1 gives
                 * '11', while Number('1') + 1 gives 2.
                 */
                level: string | number;
                subitems?: {
                    href?: string;
                    title: string;
                    level: string | number;
                    /**
                     * The third level is the last one written out, and ImscpTocItem carries on
                     * below it. Like the book's tree, a new field has to be added on each level
                     * above as well.
                     */
                    subitems?: { href?: string; title: string; level: string | number; subitems?: ImscpTocItem[] }[];
                }[];
            }[]
        >;
        /**
         * Resolves to undefined when it has no address for the path, so the result cannot go
         * straight into a place that needs a string.
         */
        getFileUrlFromContents(contents: ModuleContentFile[], path: string): Promise<string | undefined>;
        isFileDownloadable(file: ModuleContentFile): Promise<boolean>;
        getImscp(courseId: number, cmId: number, options?: ActivityWsOptions): Promise<ActivityInstance>;
        getImscpByKey(
            courseId: number,
            field: 'id' | 'name' | 'course' | 'coursemodule' | 'intro' | 'introfiles',
            value: unknown,
            options?: ActivityWsOptions,
        ): Promise<ActivityInstance>;
        invalidateImscpData(courseId: number, siteId?: string): Promise<void>;
    };

    AddonModLti: {
        invalidateContent(moduleId: number, courseId: number, siteId?: string): Promise<void>;
        isPluginEnabled(siteId?: string): Promise<boolean>;
        logView(id: number, siteId?: string): Promise<void>;
        getLti(courseId: number, cmId: number, options?: ActivityWsOptions): Promise<ActivityInstance>;
        getLtiLaunchData(toolId: number, siteId?: string): Promise<LtiLaunchData>;
        invalidateLti(courseId: number, siteId?: string): Promise<void>;
        invalidateLtiLaunchData(toolId: number, siteId?: string): Promise<void>;
        launch(url: string, parameters: LtiLaunchParameter[]): Promise<void>;
        /**
         * Takes the same arguments as launch but gives back a string and leaves the opening to the
         * caller. deleteLauncher has no argument to pick one launcher out of several.
         */
        generateLauncher(url: string, parameters: LtiLaunchParameter[]): Promise<string>;
        deleteLauncher(): Promise<void>;
        shouldLaunchInBrowser(siteId?: string): Promise<boolean>;
        /**
         * Takes the site itself, while isLaunchViaSiteDisabled takes its id. The pair for the
         * in-app browser is split in the same way, so the choice depends on what the caller has at
         * hand.
         */
        isLaunchViaSiteDisabledInSite(site?: CoreSite): Promise<boolean>;
        isOpenInAppBrowserDisabledInSite(site?: CoreSite): Promise<boolean>;
        isLaunchViaSiteDisabled(siteId?: string): Promise<boolean>;
        isOpenInAppBrowserDisabled(siteId?: string): Promise<boolean>;
    };

    AddonModPage: {
        invalidateContent(moduleId: number, courseId: number, siteId?: string): Promise<void>;
        isPluginEnabled(siteId?: string): Promise<boolean>;
        logView(id: number, siteId?: string): Promise<void>;
    };

    AddonModQuiz: {
        invalidateContent(moduleId: number, courseId: number, siteId?: string): Promise<void>;
        isPluginEnabled(siteId?: string): Promise<boolean>;
        logView(id: number, siteId?: string): Promise<void>;
        getQuiz(courseId: number, cmId: number, options?: ActivityWsOptions): Promise<QuizRecord>;
        getQuizById(courseId: number, id: number, options?: ActivityWsOptions): Promise<QuizRecord>;
        getQuizAccessInformation(quizId: number, options?: ActivityWsOptions): Promise<QuizAccessInfo>;
        getUserAttempts(quizId: number, options?: UserAttemptsOptions): Promise<QuizAttempt[]>;
        getUserBestGrade(quizId: number, options?: QuizUserOptions): Promise<QuizBestGrade>;
        getFeedbackForGrade(quizId: number, grade: number, options?: ActivityWsOptions): Promise<QuizFeedback>;
        getCombinedReviewOptions(quizId: number, options?: QuizUserOptions): Promise<QuizReviewOptions>;
        getQuizRequiredQtypes(quizId: number, options?: ActivityWsOptions): Promise<string[]>;
        /**
         * Course first and module second, unlike invalidateContent. The cache flag, the site and
         * the user follow in that order, so the grade of another user is asked for as
         * getGradeFromGradebook(7, 42, undefined, undefined, 9). There may be no grade, so
         * undefined has to be handled.
         */
        getGradeFromGradebook(
            courseId: number,
            moduleId: number,
            ignoreCache?: boolean,
            siteId?: string,
            userId?: number,
        ): Promise<GradeItemDisplay | undefined>;
        isNavigationSequential(quiz: QuizRecord): Promise<boolean>;
        isQuizOffline(quiz: QuizRecord): Promise<boolean>;
        /**
         * The preflight data is required, even for a quiz that asks nothing beforehand. It has the
         * type that getPreflightData of AddonModQuizHelper resolves to, and the later calls for
         * the attempt's data and answers want it again, so the caller has to keep it.
         */
        startAttempt(
            quizId: number,
            preflightData: QuizPreflightData,
            forceNew?: boolean,
            siteId?: string,
        ): Promise<QuizAttempt>;
        getAttemptAccessInformation(
            quizId: number,
            attemptId: number,
            options?: ActivityWsOptions,
        ): Promise<AttemptAccessInfo>;
        getAttemptData(
            attemptId: number,
            page: number,
            preflightData: QuizPreflightData,
            options?: ActivityWsOptions,
        ): Promise<QuizAttemptData>;
        /**
         * The result is an object with numeric keys and not an array, so it has no length.
         * saveAnswers of AddonModQuizOffline takes it as it is, but loadQuestionsLocalStates wants
         * a list, which Object.values provides. Without pages in the options no limit is stated.
         */
        getAllQuestionsData(
            quiz: QuizRecord,
            attempt: QuizAttempt,
            preflightData: QuizPreflightData,
            options?: ActivityWsOptions & { pages?: number[] },
        ): Promise<Record<number, AttemptQuestion>>;
        getAttemptSummary(
            attemptId: number,
            preflightData: QuizPreflightData,
            options?: ActivityWsOptions & { loadLocal?: boolean },
        ): Promise<AttemptQuestion[]>;
        /**
         * The page goes in the options and may be left out, while getAttemptData demands it as its
         * second argument. Page 0 is a valid number but falsy, so code that builds these options
         * should test for undefined.
         */
        getAttemptReview(
            attemptId: number,
            options?: ActivityWsOptions & { page?: number },
        ): Promise<QuizAttemptReview>;
        /**
         * Needs the quiz and the attempt as records because the answers may stay on the device.
         * saveAttemptOnline gets by with the attempt's id and has the site directly after the
         * preflight data.
         */
        saveAttempt(
            quiz: QuizRecord,
            attempt: QuizAttempt,
            answers: QuestionAnswersMap,
            preflightData: QuizPreflightData,
            offline?: boolean,
            siteId?: string,
        ): Promise<void>;
        saveAttemptOnline(
            attemptId: number,
            answers: QuestionAnswersMap,
            preflightData: QuizPreflightData,
            siteId?: string,
        ): Promise<void>;
        /**
         * Three optional booleans follow each other: finish, timeUp and offline. Finishing on the
         * device is processAttempt(quiz, attempt, answers, data, true, false, true), and a flag in
         * the wrong place still compiles.
         */
        processAttempt(
            quiz: QuizRecord,
            attempt: QuizAttempt,
            answers: QuestionAnswersMap,
            preflightData: QuizPreflightData,
            finish?: boolean,
            timeUp?: boolean,
            offline?: boolean,
            siteId?: string,
        ): Promise<void>;
        /**
         * Resolves to a string, whereas processAttempt and processAttemptOffline resolve to
         * nothing. A caller that needs this string has to use the online call directly.
         */
        processAttemptOnline(
            attemptId: number,
            answers: QuestionAnswersMap,
            preflightData: QuizPreflightData,
            finish?: boolean,
            timeUp?: boolean,
            siteId?: string,
        ): Promise<string>;
        /**
         * There is no flag for expired time, so the site follows finish directly. The seven or
         * eight arguments of processAttempt cannot simply be passed on.
         */
        processAttemptOffline(
            quiz: QuizRecord,
            attempt: QuizAttempt,
            answers: QuestionAnswersMap,
            preflightData: QuizPreflightData,
            finish?: boolean,
            siteId?: string,
        ): Promise<void>;
        getPreventSubmitMessages(questions: readonly AttemptQuestion[]): Promise<string[]>;
        logViewAttempt(
            attemptId: number,
            page?: number,
            preflightData?: QuizPreflightData,
            offline?: boolean,
            siteId?: string,
        ): Promise<void>;
        /**
         * The preflight data comes second and the quiz third, while logViewAttemptReview has the
         * quiz second. Both are required here.
         */
        logViewAttemptSummary(
            attemptId: number,
            preflightData: QuizPreflightData,
            quizId: number,
            siteId?: string,
        ): Promise<void>;
        logViewAttemptReview(attemptId: number, quizId: number, siteId?: string): Promise<void>;
        isQuestionBlocked(question: AttemptQuestion): Promise<boolean>;
        formatGrade(grade: string | number | null | undefined, decimals?: number): Promise<string>;
        /**
         * Can resolve to undefined, although formatGrade always has a string as its type. The raw
         * grade may be null or a string, so values can be passed on as they were received, but the
         * result needs a check before it is displayed.
         */
        rescaleGrade(
            rawGrade: string | number | null | undefined,
            quiz: QuizRecord,
            format?: GradeFormat,
        ): Promise<string | undefined>;
        getGradeDecimals(quiz: QuizRecord): Promise<number>;
        getQuizGradeMethod(method?: string | number): Promise<string>;
        quizHasGrades(quiz: QuizRecord): Promise<boolean>;
        /**
         * Resolves to a list of strings that describes a whole attempt, where
         * getAttemptReadableStateName takes only the state and resolves to one string.
         */
        getAttemptReadableState(quiz: QuizRecord, attempt: QuizAttempt): Promise<string[]>;
        getAttemptReadableStateName(state?: string): Promise<string>;
        isAttemptFinished(state?: string): Promise<boolean>;
        getLastFinishedAttemptFromList(attempts?: readonly QuizAttempt[]): Promise<QuizAttempt | undefined>;
        getAttemptDueDate(quiz: QuizRecord, attempt: QuizAttempt): Promise<number>;
        getAttemptDueDateWarning(quiz: QuizRecord, attempt: QuizAttempt): Promise<string | undefined>;
        /**
         * The present moment can be passed in, which lets a caller compare several attempts
         * against the same instant. The type does not tell the unit, so it has to match what the
         * implementation expects.
         */
        isAttemptTimeNearlyOver(quiz: QuizRecord, attempt: QuizAttempt, now?: number): Promise<boolean>;
        shouldShowTimeLeft(
            rules: readonly string[] | undefined,
            attempt: QuizAttempt,
            endTime: number,
        ): Promise<boolean>;
        getPagesFromLayout(text?: string): Promise<number[]>;
        /**
         * The questions are keyed by number with values of any type, so the result of
         * getAllQuestionsData fits. Unlike in getPagesFromLayout, the layout text is required.
         */
        getPagesFromLayoutAndQuestions(text: string, questions: Record<number, unknown>): Promise<number[]>;
        /**
         * Accepts the list that getQuizRequiredQtypes resolves to, so the two can be chained to
         * find out whether a quiz can be taken in the app.
         */
        getUnsupportedQuestions(types: readonly string[]): Promise<string[]>;
        getUnsupportedRules(rules: readonly string[]): Promise<string[]>;
        isAttemptFinishedOffline(attemptId: number, siteId?: string): Promise<boolean>;
        isLastAttemptOfflineUnfinished(quiz: QuizRecord, siteId?: string, userId?: number): Promise<boolean>;
        invalidateQuizData(courseId: number, siteId?: string): Promise<void>;
        invalidateQuizAccessInformation(quizId: number, siteId?: string): Promise<void>;
        invalidateQuizRequiredQtypes(quizId: number, siteId?: string): Promise<void>;
        invalidateUserAttempts(quizId: number, siteId?: string): Promise<void>;
        /**
         * The site comes before the user, as in the other calls of this entry that end in ForUser.
         * In syncChoice it is the other way round, with the user first. The types differ, so a
         * swap does not compile.
         */
        invalidateUserAttemptsForUser(quizId: number, siteId?: string, userId?: number): Promise<void>;
        invalidateUserBestGrade(quizId: number, siteId?: string): Promise<void>;
        invalidateUserBestGradeForUser(quizId: number, siteId?: string, userId?: number): Promise<void>;
        invalidateFeedback(quizId: number, siteId?: string): Promise<void>;
        invalidateFeedbackForGrade(quizId: number, grade: number, siteId?: string): Promise<void>;
        invalidateCombinedReviewOptions(quizId: number, siteId?: string): Promise<void>;
        invalidateCombinedReviewOptionsForUser(quizId: number, siteId?: string, userId?: number): Promise<void>;
        /**
         * Keyed by the quiz, although it concerns attempts. invalidateAttemptData,
         * invalidateAttemptReview and invalidateAttemptSummary take the attempt's id, and as both
         * are numbers the compiler does not object to the wrong one.
         */
        invalidateAttemptAccessInformation(quizId: number, siteId?: string): Promise<void>;
        invalidateAttemptAccessInformationForAttempt(quizId: number, attemptId: number, siteId?: string): Promise<void>;
        invalidateAttemptData(attemptId: number, siteId?: string): Promise<void>;
        invalidateAttemptDataForPage(attemptId: number, page: number, siteId?: string): Promise<void>;
        invalidateAttemptReview(attemptId: number, siteId?: string): Promise<void>;
        invalidateAttemptReviewForPage(attemptId: number, page: number, siteId?: string): Promise<void>;
        invalidateAttemptSummary(attemptId: number, siteId?: string): Promise<void>;
        invalidateGradeFromGradebook(courseId: number, siteId?: string, userId?: number): Promise<void>;
        /**
         * The quiz comes first, then the course and the attempt, both optional. In getQuizById and
         * invalidateQuizData the course leads, so the habit of putting it first gives the wrong
         * ids here without a compile error.
         */
        invalidateAllQuizData(
            quizId: number,
            courseId?: number,
            attemptId?: number,
            siteId?: string,
            userId?: number,
        ): Promise<void>;
        /**
         * The list mixes lower-case fields with others such as gradeFormatted, and the spelling
         * has to match exactly. setQuizCalculatedData of AddonModQuizHelper also works on a
         * QuizRecord, so whether a field is filled can depend on which record is searched.
         */
        getQuizByField(
            courseId: number,
            field:
                | 'id'
                | 'grade'
                | 'name'
                | 'course'
                | 'timelimit'
                | 'coursemodule'
                | 'intro'
                | 'introfiles'
                | 'timeopen'
                | 'timeclose'
                | 'graceperiod'
                | 'attempts'
                | 'grademethod'
                | 'sumgrades'
                | 'decimalpoints'
                | 'questiondecimalpoints'
                | 'hasfeedback'
                | 'hasquestions'
                | 'allowofflineattempts'
                | 'autosaveperiod'
                | 'navmethod'
                | 'preferredbehaviour'
                | 'gradeFormatted'
                | 'sumGradesFormatted'
                | 'showAttemptColumn'
                | 'showGradeColumn'
                | 'showMarkColumn'
                | 'showFeedbackColumn',
            value: unknown,
            options?: ActivityWsOptions,
        ): Promise<QuizRecord>;
        logViewQuiz(id: number, siteId?: string): Promise<void>;
    };

    AddonModQuizHelper: {
        /**
         * Resolves to the attempt and not to the preflight data. The caller has to hold on to the
         * object it passed in, because getAttemptData and saveAttempt ask for it again. The
         * retrying flag follows the site and needs a placeholder when no site is named.
         */
        getAndCheckPreflightData(
            quiz: QuizRecord,
            accessInfo: QuizAccessInfo | undefined,
            preflightData: QuizPreflightData,
            attempt?: QuizAttempt,
            offline?: boolean,
            prefetch?: boolean,
            title?: string,
            siteId?: string,
            retrying?: boolean,
        ): Promise<QuizAttempt>;
        /**
         * Resolves to the data itself, which validatePreflightData then takes to arrive at an
         * attempt. The attempt may be undefined here but has to be stated, as optional arguments
         * only begin after it.
         */
        getPreflightData(
            quiz: QuizRecord,
            accessInfo: QuizAccessInfo | undefined,
            attempt: QuizAttempt | undefined,
            prefetch?: boolean,
            title?: string,
            siteId?: string,
        ): Promise<QuizPreflightData>;
        validatePreflightData(
            quiz: QuizRecord,
            accessInfo: QuizAccessInfo | undefined,
            preflightData: QuizPreflightData,
            attempt?: QuizAttempt,
            offline?: boolean,
            prefetch?: boolean,
            siteId?: string,
        ): Promise<QuizAttempt>;
        /**
         * Gives the quiz's id only. Loading the quiz with getQuizById also takes a course id,
         * which has to come from elsewhere.
         */
        getQuizIdByAttemptId(attemptId: number, options?: ActivityWsOptions): Promise<number>;
        handleReviewLink(attemptId: number, page?: number, quizId?: number, siteId?: string): Promise<void>;
        /**
         * The best grade is a string here, while other grade arguments such as that of
         * getFeedbackForGrade are numbers. Go on with the record that the promise gives, since the
         * type does not promise that the one passed in is changed.
         */
        setAttemptCalculatedData(
            quiz: QuizRecord,
            attempt: QuizAttempt,
            highlight?: boolean,
            bestGrade?: string,
            isLastAttempt?: boolean,
            siteId?: string,
        ): Promise<QuizAttempt>;
        /**
         * The review options are required and are of the type that getCombinedReviewOptions of
         * AddonModQuiz resolves to, so that call has to come before this one.
         */
        setQuizCalculatedData(quiz: QuizRecord, options: QuizReviewOptions): Promise<QuizRecord>;
        getQuestionMarkFromHtml(html: string): Promise<string | undefined>;
    };

    AddonModQuizOffline: {
        getAllAttempts(siteId?: string): Promise<OfflineQuizAttemptRow[]>;
        getAttemptById(attemptId: number, siteId?: string): Promise<OfflineQuizAttemptRow>;
        getQuizAttempts(quizId: number, siteId?: string, userId?: number): Promise<OfflineQuizAttemptRow[]>;
        /**
         * Needs the questions besides the answers, in the keyed form of getAllQuestionsData.
         * processAttemptOffline of AddonModQuiz takes preflight data instead, so the arguments
         * differ from the fourth place on, and questions stand third here.
         */
        processAttempt(
            quiz: QuizRecord,
            attempt: QuizAttempt,
            questions: Record<number, AttemptQuestion>,
            answers: QuestionAnswersMap,
            finish?: boolean,
            siteId?: string,
        ): Promise<void>;
        setAttemptCurrentPage(attemptId: number, page: number, siteId?: string): Promise<void>;
        /**
         * Works on a list of questions and resolves to one, unlike processAttempt and saveAnswers
         * with their keyed objects.
         */
        loadQuestionsLocalStates(
            attemptId: number,
            questions: AttemptQuestion[],
            siteId?: string,
        ): Promise<AttemptQuestion[]>;
        removeAttemptAndAnswers(attemptId: number, siteId?: string): Promise<void>;
        removeQuestionAndAnswers(attemptId: number, slot: number, siteId?: string): Promise<void>;
        /**
         * Groups a flat map of answers under numeric keys, and extractAnswersFromQuestions takes
         * that grouped form back to a flat map. Stored answers can thus be handled by question and
         * still be sent as one map.
         */
        classifyAnswersInQuestions(answers: QuestionAnswersMap): Promise<Record<number, SlotAnswers>>;
        extractAnswersFromQuestions(classified: Record<number, SlotAnswers>): Promise<QuestionAnswersMap>;
        /**
         * The time is given by the caller and is required, so several saves can share one moment.
         * processAttempt has no such argument.
         */
        saveAnswers(
            quiz: QuizRecord,
            attempt: QuizAttempt,
            questions: Record<number, AttemptQuestion>,
            answers: QuestionAnswersMap,
            timeModified: number,
            siteId?: string,
        ): Promise<void>;
    };

    AddonModQuizSync: KnownSync & {
        prefetchAfterUpdate(
            prefetchHandler: Pick<ActivityDownloadHandler, 'download'>,
            module: CourseModuleRecord,
            courseId: number,
            regex?: RegExp,
            siteId?: string,
        ): Promise<boolean>;
        /**
         * Takes the quiz's record and not an id, so it cannot be called in the way of syncSurvey
         * or syncChoice. The second argument is whether to ask, and there is no place for a user.
         */
        syncQuiz(
            quiz: QuizRecord,
            ask?: boolean,
            siteId?: string,
        ): Promise<{ warnings: string[]; attemptFinished: boolean; updated: boolean }>;
        syncAllQuizzes(siteId?: string, force?: boolean): Promise<unknown>;
        syncQuizIfNeeded(
            quiz: QuizRecord,
            ask?: boolean,
            siteId?: string,
        ): Promise<{ warnings: string[]; attemptFinished: boolean; updated: boolean } | undefined>;
        /**
         * Accepts a string or a number as the key. If the shared sync members declare this method
         * too, both signatures stand as overloads.
         */
        hasDataToSync(syncId: string | number, siteId?: string): Promise<boolean>;
    };

    AddonModResource: {
        invalidateContent(moduleId: number, courseId: number, siteId?: string): Promise<void>;
        isPluginEnabled(siteId?: string): Promise<boolean>;
        /**
         * The site is the third argument, unlike in most of the other logView calls. A site id
         * given second still compiles, because both are strings, but it lands in _name, so write
         * logView(8, undefined, siteId).
         */
        logView(id: number, _name?: string, siteId?: string): Promise<void>;
    };

    AddonModSurvey: {
        invalidateContent(moduleId: number, courseId: number, siteId?: string): Promise<void>;
        isPluginEnabled(siteId?: string): Promise<boolean>;
        logView(id: number, siteId?: string): Promise<void>;
        getQuestions(surveyId: number, options?: ActivityWsOptions): Promise<SurveyFormQuestion[]>;
        /**
         * Needs the name and the course besides the answers, which submitAnswersOnline leaves out.
         * It also resolves to a boolean and the online call to nothing, so code that switches
         * between them loses that information.
         */
        submitAnswers(
            surveyId: number,
            name: string,
            courseId: number,
            answers: SurveyAnswer[],
            siteId?: string,
        ): Promise<boolean>;
        submitAnswersOnline(surveyId: number, answers: SurveyAnswer[], siteId?: string): Promise<void>;
        invalidateQuestions(surveyId: number, siteId?: string): Promise<void>;
        getSurvey(courseId: number, cmId: number, options?: ActivityWsOptions): Promise<SurveyRecord>;
        getSurveyById(courseId: number, surveyId: number, options?: ActivityWsOptions): Promise<SurveyRecord>;
        /**
         * Includes surveydone among the fields but, as with the other lookups, leaves the value
         * unchecked. The course is needed in any case, so a survey cannot be searched for across
         * courses.
         */
        getSurveyDataByKey(
            courseId: number,
            field: 'id' | 'name' | 'course' | 'coursemodule' | 'intro' | 'introfiles' | 'surveydone',
            value: unknown,
            options?: ActivityWsOptions,
        ): Promise<SurveyRecord>;
        invalidateSurveyData(courseId: number, siteId?: string): Promise<void>;
    };

    AddonModSurveyOffline: {
        /**
         * Takes the same arguments in the same order as submitAnswers of AddonModSurvey, so an
         * answer can be passed on to the device unchanged. The result is the stored row and not a
         * boolean.
         */
        saveAnswers(
            surveyid: number,
            name: string,
            courseid: number,
            answers: SurveyAnswer[],
            siteId?: string,
        ): Promise<SurveyAnswersRow>;
        hasAnswers(surveyid: number, siteId?: string): Promise<boolean>;
        getAllData(siteId?: string): Promise<SurveyAnswersRow[]>;
        deleteSurveyAnswers(surveyid: number, siteId?: string): Promise<void>;
    };

    AddonModSurveySync: KnownSync & {
        prefetchAfterUpdate(
            prefetchHandler: Pick<ActivityDownloadHandler, 'download'>,
            module: CourseModuleRecord,
            courseId: number,
            regex?: RegExp,
            siteId?: string,
        ): Promise<boolean>;
        getSyncId(id: number, userId: number): Promise<string>;
        syncAllSurveys(siteId?: string, force?: boolean): Promise<unknown>;
        /**
         * Has the same parameters and result as syncChoice, with the user before the site. A site
         * without a user is given as syncSurvey(4, undefined, siteId).
         */
        syncSurvey(
            id: number,
            userId?: number,
            siteId?: string,
        ): Promise<{ updated: boolean; warnings: string[]; newId?: number }>;
        syncSurveyIfNeeded(
            id: number,
            userId?: number,
            siteId?: string,
        ): Promise<{ updated: boolean; warnings: string[]; newId?: number } | undefined>;
    };

    AddonModUrl: {
        invalidateContent(moduleId: number, courseId: number, siteId?: string): Promise<void>;
        isPluginEnabled(siteId?: string): Promise<boolean>;
        logView(id: number, siteId?: string): Promise<void>;
        /**
         * Only display and externalurl are needed, so a small object with these two will do in
         * place of a full record. The answer is a number, which the caller has to compare with the
         * display types it knows.
         */
        getFinalDisplayType(url?: Pick<UrlRecord, 'display' | 'externalurl'>): Promise<number>;
        guessIcon(url?: string): Promise<string>;
        getUrl(courseId: number, cmId: number, options?: ActivityWsOptions): Promise<UrlRecord>;
        /**
         * The externalurl field is searched by value like any other, so a text that differs in a
         * single character counts as a different value to whatever compares them strictly. The
         * type only guarantees that the field's name is a known one.
         */
        getUrlDataByKey(
            courseId: number,
            field:
                | 'id'
                | 'name'
                | 'course'
                | 'coursemodule'
                | 'intro'
                | 'introfiles'
                | 'displayoptions'
                | 'display'
                | 'externalurl',
            value: unknown,
            options?: ActivityWsOptions,
        ): Promise<UrlRecord>;
        invalidateUrlData(courseId: number, siteId?: string): Promise<void>;
    };
}
