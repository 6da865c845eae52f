/*
 * Maps service names to the method signatures they offer, for comments, grades, groups, questions,
 * ratings, reports, tags and users. It is purely a compile-time description: the imports are
 * type-only and the interface is erased, so nothing here runs or holds state. Several entries are
 * intersected with KnownDelegate or KnownSync, which add their shared members to the ones spelled
 * out here. Online, offline and sync entries pass the same row and context types between them, and
 * callers tell them apart by whether a result can be false, null or undefined. Arguments are
 * positional, and an optional site id usually comes last or just before a cache flag.
 */
import type { KnownDelegate, KnownSync } from './bases';
import type { EventEmitter, Type } from '@angular/core';
import type { CoreSite } from '@core/classes/site/site';
import type { CoreUserSupportConfig } from '@core/classes/support/support-config';
import type { DeletedOfflineCommentRow, OfflineCommentRow } from '@core/features/comments/services/database/comments';
import type { CommentEntry, CommentItem, CommentsListAnswer } from '@core/features/comments/services/types';
import type { CourseAccess } from '@core/features/course/services/course-options-delegate';
import type { CourseOptionFlags } from '@core/features/courses/services/types';
import type {
    CourseGradeSummary,
    GradeItemDisplay,
    GradesRow,
    GradesTableView,
    LegacyGradesRow,
    SiteGradeItem,
    SiteGradesCell,
    SiteGradesTable,
} from '@core/features/grades/services/types';
import type { StoredAnswer, StoredQuestion } from '@core/features/question/services/question';
import type { QuestionHtmlField } from '@core/features/question/services/question-helper/behaviour-parts';
import type {
    AttemptQuestion,
    QuestionAnswersMap,
    QuestionAttachment,
    QuestionHiddenInput,
    QuestionStateInfo,
} from '@core/features/question/services/types';
import type { OfflineRatingRow } from '@core/features/rating/services/database/rating';
import type { RatingInfo, RatingItemSet, UserItemRating } from '@core/features/rating/services/types';
import type { LoadedReport, ReportListEntry } from '@core/features/reportbuilder/services/types';
import type { TagCloud, TagCollection, TagFeedItem, TagIndexArea } from '@core/features/tag/services/types';
import type { StoredUserSummary, UserPreferenceRow } from '@core/features/user/services/database/user';
import type { SupportContactOptions } from '@core/features/user/services/support';
import type { UserProfileRecord, UserRole, UserSummary } from '@core/features/user/services/types';
import type {
    CoreUserDelegateContext,
    ProfileHandlerEntry,
    ProfileUser,
} from '@core/features/user/services/user-delegate';
import type { ProfileFieldValue, UserProfileField } from '@core/features/user/services/user-profile-field-delegate';
import type { PreferenceToSet } from '@core/features/user/services/user/preferences';
import type { FileEntry } from '@core/native/file-system';
import type { RemoteFileInfo } from '@core/services/file-helper';
import type { ActivityAllowedGroups, ActivityGroupInfo, CoreGroup } from '@core/services/groups';
import type { GradeMenuOption } from '@core/utils/menus';
import type { Observable } from 'rxjs';

/**
 * Each key is a service name and its value an object type, so indexing with a name yields that
 * service's methods. Members use method syntax, which TypeScript compares bivariantly in their
 * parameters even under strictFunctionTypes. An object whose method takes a narrower parameter
 * type can therefore still be assigned without an error.
 */
export interface KnownPeople {
    CoreComments: {
        /**
         * The page sits before the site id, so naming a site without a page needs a placeholder:
         * getComments(level, 5, component, 9, area, undefined, siteId). In the sibling methods
         * that have no page, the site id is the sixth argument instead of the seventh.
         */
        getComments(
            contextLevel: string,
            instanceId: number,
            component: string,
            itemId: number,
            area?: string,
            page?: number,
            siteId?: string,
        ): Promise<CommentsListAnswer>;
        /**
         * The count resolves to a string. Convert it before comparing or adding: as strings, '10'
         * < '9' is true and '1' + 1 gives '11'.
         */
        getCommentsCount(
            contextLevel: string,
            instanceId: number,
            component: string,
            itemId: number,
            area?: string,
            siteId?: string,
        ): Promise<string>;
        /**
         * Resolves to false or to an object, so test for false before reading fields. Even an
         * object is only a Partial, which means any single field of the entry may still be
         * undefined.
         */
        addComment(
            content: string,
            contextLevel: string,
            instanceId: number,
            component: string,
            itemId: number,
            area?: string,
            siteId?: string,
        ): Promise<false | Partial<CommentEntry>>;
        /**
         * The intersection demands a numeric id. A CommentItem whose id may be absent has to be
         * narrowed first, or the call does not compile.
         */
        deleteComment(comment: CommentItem & { id: number }, siteId?: string): Promise<boolean>;
        isAddCommentsAvailable(siteId?: string): Promise<boolean>;
        /**
         * Answers synchronously and takes a site object, whereas isAddCommentsAvailable takes a
         * site id and must be awaited. Using that promise directly in a condition would always be
         * truthy.
         */
        areCommentsDisabledInSite(site?: CoreSite): boolean;
        /**
         * Takes the same place as getComments but no page, so a caller cannot ask for a single
         * page to be invalidated.
         */
        invalidateCommentsData(
            contextLevel: string,
            instanceId: number,
            component: string,
            itemId: number,
            area?: string,
            siteId?: string,
        ): Promise<void>;
        /**
         * Needs just the context level and instance, which lets a caller invalidate without
         * knowing the component, item or area.
         */
        invalidateCommentsByInstance(contextLevel: string, instanceId: number, siteId?: string): Promise<void>;
        /**
         * Same arguments as addComment, but the result is a full CommentEntry and never false.
         * Failure can therefore be reported only by a rejected promise, which callers have to
         * handle.
         */
        addCommentOnline(
            content: string,
            contextLevel: string,
            instanceId: number,
            component: string,
            itemId: number,
            area?: string,
            siteId?: string,
        ): Promise<CommentEntry>;
        /**
         * Every element must carry its content, and each one brings its own context fields,
         * because no shared context is passed beside the list.
         */
        addCommentsOnline(comments: (CommentItem & { content: string })[], siteId?: string): Promise<CommentEntry[]>;
        /**
         * One context covers the whole id list. Comments belonging to different items or areas
         * have to be grouped and sent in separate calls.
         */
        deleteCommentsOnline(
            ids: number[],
            contextLevel: string,
            instanceId: number,
            component: string,
            itemId: number,
            area?: string,
            siteId?: string,
        ): Promise<void>;
    };

    /**
     * Works on locally stored rows, with new comments and pending deletions kept as two different
     * row types. That split is why most operations exist twice, once for comments and once for
     * deleted comments.
     */
    CoreCommentsOffline: {
        /**
         * Identifies the deletion by comment id alone, unlike removeDeletedComments, which
         * addresses every deletion stored for one place.
         */
        undoDeleteComment(commentId: number, siteId?: string): Promise<void>;
        saveComment(
            content: string,
            contextLevel: string,
            instanceId: number,
            component: string,
            itemId: number,
            area?: string,
            siteId?: string,
        ): Promise<OfflineCommentRow>;
        /**
         * The id comes before the context, where saveComment has the content. The resolved row
         * describes the recorded deletion, not the comment itself.
         */
        deleteComment(
            id: number,
            contextLevel: string,
            instanceId: number,
            component: string,
            itemId: number,
            area?: string,
            siteId?: string,
        ): Promise<DeletedOfflineCommentRow>;
        /**
         * There is no id or content parameter, so a caller cannot pick one out of several stored
         * comments for the same place.
         */
        removeComment(
            contextLevel: string,
            instanceId: number,
            component: string,
            itemId: number,
            area?: string,
            siteId?: string,
        ): Promise<void>;
        removeDeletedComments(
            contextLevel: string,
            instanceId: number,
            component: string,
            itemId: number,
            area?: string,
            siteId?: string,
        ): Promise<void>;
        /**
         * Resolves to undefined when there is no row, so absence is a normal result to check for
         * and need not be caught as an error.
         */
        getComment(
            contextLevel: string,
            instanceId: number,
            component: string,
            itemId: number,
            area?: string,
            siteId?: string,
        ): Promise<OfflineCommentRow | undefined>;
        getDeletedComments(
            contextLevel: string,
            instanceId: number,
            component: string,
            itemId: number,
            area?: string,
            siteId?: string,
        ): Promise<DeletedOfflineCommentRow[]>;
        /**
         * Elements are typed as plain object, so reading a field needs a cast or a check first.
         * The deleted-comment lists keep their row type and can be read directly.
         */
        getComments(
            contextLevel: string,
            instanceId: number,
            component: string,
            itemId: number,
            area?: string,
            siteId?: string,
        ): Promise<object[]>;
        getAllComments(siteId?: string): Promise<object[]>;
        getAllDeletedComments(siteId?: string): Promise<DeletedOfflineCommentRow[]>;
    };

    /**
     * The intersection keeps the members of KnownSync next to these. If both sides declare a
     * method with the same name, TypeScript treats the two signatures as overloads.
     */
    CoreCommentsSync: KnownSync & {
        /**
         * Builds the identifier synchronously from the same parts that syncComments takes, so both
         * calls can be given one argument list.
         */
        getSyncId(
            contextLevel: string,
            instanceId: number,
            component: string,
            itemId: number,
            area?: string,
            siteId?: string,
        ): string;
        /**
         * Warnings come back in the resolved value, so a fulfilled promise does not by itself mean
         * that there was nothing to report. newId is optional and has to be checked before use.
         */
        syncComments(
            contextLevel: string,
            instanceId: number,
            component: string,
            itemId: number,
            area?: string,
            siteId?: string,
        ): Promise<{ updated: boolean; warnings: string[]; newId?: number }>;
        /**
         * Adds two cases to the syncComments result: the whole value may be undefined, and a
         * comment may be included. Check for undefined before destructuring.
         */
        syncCommentsIfNeeded(
            contextLevel: string,
            instanceId: number,
            component: string,
            itemId: number,
            area?: string,
            siteId?: string,
        ): Promise<{ comment?: CommentEntry; updated: boolean; warnings: string[]; newId?: number } | undefined>;
        /**
         * The result is unknown, so it can be awaited for completion but needs narrowing before
         * anything is read from it.
         */
        syncAllComments(siteId?: string, force?: boolean): Promise<unknown>;
    };

    CoreGrades: {
        /**
         * Has the same signature as getCourseGradesItems, so the compiler will not notice if one
         * is used in place of the other.
         */
        getGradeItems(
            courseId: number,
            userId?: number,
            groupId?: number,
            siteId?: string,
            ignoreCache?: boolean,
        ): Promise<SiteGradeItem[]>;
        getCourseGradesItems(
            courseId: number,
            userId?: number,
            groupId?: number,
            siteId?: string,
            ignoreCache?: boolean,
        ): Promise<SiteGradeItem[]>;
        /**
         * Takes no group id, so the site id is third here but fourth in getGradeItems. With a
         * group, the item call reads (5, 12, 3, siteId); the table call is (5, 12, siteId).
         */
        getCourseGradesTable(
            courseId: number,
            userId?: number,
            siteId?: string,
            ignoreCache?: boolean,
        ): Promise<SiteGradesTable>;
        getCoursesGrades(siteId?: string): Promise<CourseGradeSummary[]>;
        canViewAllGrades(courseId: number): Promise<boolean>;
        isCourseGradesEnabled(siteId?: string): Promise<boolean>;
        isPluginEnabledForCourse(courseId?: number, siteId?: string): Promise<boolean>;
        logCourseGradesView(courseId: number, userId?: number): Promise<void>;
        /**
         * The course id is optional here but required in logCourseGradesView, so a call without a
         * course compiles only for this one.
         */
        logCoursesGradesView(courseId?: number): Promise<void>;
        /**
         * Mirrors the parameters of getCourseGradesTable. The item data has its own method below
         * with a group id, matching the getters that accept a group.
         */
        invalidateCourseGradesData(courseId: number, userId?: number, siteId?: string): Promise<void>;
        invalidateCourseGradesItemsData(
            courseId: number,
            userId?: number,
            groupId?: number,
            siteId?: string,
        ): Promise<void>;
        invalidateCoursesGradesData(siteId?: string): Promise<void>;
        /**
         * Accepts no site id, just like canViewAllGrades, so neither of the two can be pointed at
         * a particular site by the caller.
         */
        invalidateCourseGradesPermissionsData(courseId: number): Promise<void>;
        invalidateAllCourseGradesData(courseId: number, siteId?: string): Promise<void>;
    };

    CoreGradesHelper: {
        formatGradesTable(siteTable: SiteGradesTable): Promise<GradesTableView>;
        /**
         * Partial makes every column optional, so a row may lack any of these cells and each must
         * be checked for undefined. The same list of column names is written out again in
         * formatGradeRowForTable and formatGradeRow; a column added to one has to be added to all
         * three to keep a row acceptable everywhere.
         */
        formatGradesTableRows(
            rows: Partial<
                Record<
                    | 'grade'
                    | 'itemname'
                    | 'weight'
                    | 'range'
                    | 'percentage'
                    | 'lettergrade'
                    | 'rank'
                    | 'average'
                    | 'feedback'
                    | 'contributiontocoursetotal'
                    | 'leader',
                    SiteGradesCell
                >
            >[],
        ): Promise<GradesRow[]>;
        /**
         * Handles one row of the kind formatGradesTableRows takes in bulk. The isLegacy flag is
         * required, yet the result type is GradesRow for both values; LegacyGradesRow comes from
         * formatGradeRow.
         */
        formatGradeRowForTable(
            row: Partial<
                Record<
                    | 'grade'
                    | 'itemname'
                    | 'weight'
                    | 'range'
                    | 'percentage'
                    | 'lettergrade'
                    | 'rank'
                    | 'average'
                    | 'feedback'
                    | 'contributiontocoursetotal'
                    | 'leader',
                    SiteGradesCell
                >
            >,
            isLegacy: boolean,
        ): Promise<GradesRow>;
        /**
         * Returns nothing, so a caller can see an effect only through the row it passed in. Pass
         * the row that will be displayed, not a temporary copy.
         */
        setRowStyleClasses(row: GradesRow, siteClasses: string): void;
        getModuleGrades(courseId: number, moduleId: number): Promise<GradesRow[]>;
        /**
         * The module id comes second and the user id third, while goToGrades has them the other
         * way round. All are numbers, so a swap compiles: course 5, module 30, user 12 is (5, 30,
         * 12) here and (5, 12, 30) there.
         */
        getGradeModuleItems(
            courseId: number,
            moduleId: number,
            userId?: number,
            groupId?: number,
            siteId?: string,
            ignoreCache?: boolean,
        ): Promise<GradeItemDisplay[]>;
        formatGradeItem(item: SiteGradeItem): GradeItemDisplay;
        invalidateGradeModuleItems(courseId: number, userId?: number, groupId?: number, siteId?: string): Promise<void>;
        getGradesCourseData(grades: CourseGradeSummary[]): Promise<CourseGradeSummary[]>;
        /**
         * Synchronous, with the courses supplied by the caller and keyed by course id, whereas
         * getGradesCourseData needs only the grades and is awaited. Record<number, ...> claims a
         * value for every id, so unless noUncheckedIndexedAccess is on, a missing course is not
         * flagged by the compiler.
         */
        addCourseData(grades: CourseGradeSummary[], courses: Record<number, { fullname: string }>): boolean;
        /**
         * Every argument is optional and positional, so giving a scale alone means passing
         * undefined four times first. The resolved options have the type that
         * getGradeLabelFromValue searches.
         */
        makeGradesMenu(
            gradingType?: number,
            moduleId?: number,
            defaultLabel?: string,
            defaultValue?: string | number,
            scale?: string,
        ): Promise<GradeMenuOption[]>;
        /**
         * Null and undefined are accepted as values, while 0 is an ordinary number and must not be
         * treated as absent. Undefined in the result means that there is no label to show.
         */
        getGradeLabelFromValue(options: GradeMenuOption[], value?: string | number | null): string | undefined;
        goToGrades(courseId: number, userId?: number, moduleId?: number, siteId?: string): Promise<void>;
        showGradebook(courseId: number, accessData?: CourseAccess, navOptions?: CourseOptionFlags): Promise<boolean>;
        /**
         * Takes the same cells as formatGradeRowForTable but resolves to the older row shape,
         * which getGradesTableRow, getModuleGradesTableRows and getGradeItem also use.
         */
        formatGradeRow(
            row: Partial<
                Record<
                    | 'grade'
                    | 'itemname'
                    | 'weight'
                    | 'range'
                    | 'percentage'
                    | 'lettergrade'
                    | 'rank'
                    | 'average'
                    | 'feedback'
                    | 'contributiontocoursetotal'
                    | 'leader',
                    SiteGradesCell
                >
            >,
        ): Promise<LegacyGradesRow>;
        /**
         * Works from a table that has already been obtained, for example from
         * getCourseGradesTable. It can resolve to undefined, while the module variant below
         * returns a list that may simply be empty.
         */
        getGradesTableRow(siteTable: SiteGradesTable, gradeId: number): Promise<LegacyGradesRow | undefined>;
        getModuleGradesTableRows(siteTable: SiteGradesTable, moduleId: number): Promise<LegacyGradesRow[]>;
        getGradeItem(
            courseId: number,
            gradeId: number,
            userId?: number,
            siteId?: string,
            ignoreCache?: boolean,
        ): Promise<LegacyGradesRow | undefined>;
    };

    CoreGroups: {
        /**
         * The cache flag follows the site id, so bypassing the cache for the default site is
         * written (cmId, undefined, true).
         */
        getActivityGroupMode(cmId: number, siteId?: string, ignoreCache?: boolean): Promise<number>;
        activityHasGroups(cmId: number, siteId?: string, ignoreCache?: boolean): Promise<boolean>;
        getActivityAllowedGroups(
            cmId: number,
            userId?: number,
            siteId?: string,
            ignoreCache?: boolean,
        ): Promise<ActivityAllowedGroups>;
        /**
         * Has the same result type as getActivityAllowedGroups, with no undefined. A caller
         * therefore receives an ActivityAllowedGroups value even when groups are not enabled.
         */
        getActivityAllowedGroupsIfEnabled(
            cmId: number,
            userId?: number,
            siteId?: string,
            ignoreCache?: boolean,
        ): Promise<ActivityAllowedGroups>;
        /**
         * The second parameter still takes up a position although its underscore marks it as
         * ignored by convention. A user id goes third, as in (7, undefined, 12); putting 12 second
         * fails to compile because a boolean is expected.
         */
        getActivityGroupInfo(
            cmId: number,
            _addAllParticipants?: boolean,
            userId?: number,
            siteId?: string,
            ignoreCache?: boolean,
        ): Promise<ActivityGroupInfo>;
        /**
         * Accepts an undefined group id but always returns a number, so the result can be used
         * directly as the selected group. It needs the group info to be fetched beforehand,
         * because it is synchronous.
         */
        validateGroupId(groupId: number | undefined, groupInfo: ActivityGroupInfo): number;
        /**
         * The site id precedes the user id, the reverse of the activity methods above. One is a
         * string and the other a number, so a mix-up is caught at compile time.
         */
        getUserGroupsInCourse(courseId: number, siteId?: string, userId?: number): Promise<CoreGroup[]>;
        /**
         * Courses may be ids, objects with an id, or a mixture such as [4, { id: 9 }]. The
         * matching invalidation method accepts the same forms, so one list serves both.
         */
        getUserGroups(courses: (number | { id: number })[], siteId?: string, userId?: number): Promise<CoreGroup[]>;
        getAllUserGroups(siteId?: string): Promise<CoreGroup[]>;
        invalidateActivityGroupMode(cmId: number, siteId?: string): Promise<void>;
        invalidateActivityAllowedGroups(cmId: number, userId?: number, siteId?: string): Promise<void>;
        invalidateActivityGroupInfo(cmId: number, userId?: number, siteId?: string): Promise<void>;
        invalidateUserGroupsInCourse(courseId: number, siteId?: string, userId?: number): Promise<void>;
        invalidateUserGroups(courses: (number | { id: number })[], siteId?: string, userId?: number): Promise<void>;
        invalidateAllUserGroups(siteId?: string): Promise<void>;
    };

    CoreQuestion: {
        parseQuestions(questions: AttemptQuestion[]): AttemptQuestion[];
        getState(name: string): QuestionStateInfo;
        getQuestionSlotFromName(name: string): number;
        removeQuestionPrefix(name: string): string;
        isExtraAnswer(name: string): boolean;
        /**
         * The generic returns the caller's own map type. Keys left out of the result would still
         * look present to the compiler, so check a key at run time before relying on it.
         */
        getBasicAnswers<Answers extends QuestionAnswersMap>(answers: Answers): Answers;
        getBasicAnswersFromArray(answers: StoredAnswer[]): StoredAnswer[];
        compareAllAnswers(previous: QuestionAnswersMap, next: QuestionAnswersMap): boolean;
        /**
         * An object holds one value per key, so array entries with equal names cannot all survive.
         * With removePrefix set, names that differ only in the removed part end up sharing a key
         * as well.
         */
        convertAnswersArrayToObject(answers: StoredAnswer[], removePrefix?: boolean): Record<string, string>;
        /**
         * Needs only the slot of the question, so stored or partial questions work too. The string
         * it returns fits the questionComponentId parameter of getQuestionFolder.
         */
        getQuestionComponentId(question: Pick<AttemptQuestion, 'slot'>, componentId: string | number): string;
        getQuestionFolder(
            type: string,
            component: string,
            questionComponentId: string | number,
            siteId?: string,
        ): string;
        /**
         * The user id has to be supplied to keep the later arguments in place, although its
         * underscore marks it as ignored by convention. The component id must be a number here,
         * while getQuestionComponentId also takes a string.
         */
        saveQuestion(
            component: string,
            componentId: number,
            attemptId: number,
            _userId: number,
            question: Pick<AttemptQuestion, 'slot'>,
            state: string,
            siteId?: string,
        ): Promise<void>;
        /**
         * The modification time comes before the site id, so choosing a site without a time means
         * passing undefined in between.
         */
        saveAnswers(
            component: string,
            componentId: number,
            attemptId: number,
            userId: number,
            answers: QuestionAnswersMap,
            timeModified?: number,
            siteId?: string,
        ): Promise<void>;
        /**
         * Looks up by component, attempt and slot; the component id given to saveQuestion is not
         * part of the lookup. The result type has no undefined, so a caller cannot test the value
         * for a missing row and should be ready for a rejection.
         */
        getQuestion(component: string, attemptId: number, slot: number, siteId?: string): Promise<StoredQuestion>;
        getAttemptQuestions(component: string, attemptId: number, siteId?: string): Promise<StoredQuestion[]>;
        getAnswer(component: string, attemptId: number, name: string, siteId?: string): Promise<StoredAnswer>;
        getAttemptAnswers(component: string, attemptId: number, siteId?: string): Promise<StoredAnswer[]>;
        /**
         * The filter flag sits before the site id. Results are stored answers in array form, which
         * convertAnswersArrayToObject can turn into a map.
         */
        getQuestionAnswers(
            component: string,
            attemptId: number,
            slot: number,
            filter?: boolean,
            siteId?: string,
        ): Promise<StoredAnswer[]>;
        removeQuestion(component: string, attemptId: number, slot: number, siteId?: string): Promise<void>;
        /**
         * Removing a question and removing its answers are separate calls, here and at attempt
         * level. Their types do not promise that one covers the other.
         */
        removeQuestionAnswers(component: string, attemptId: number, slot: number, siteId?: string): Promise<void>;
        removeAnswer(component: string, attemptId: number, name: string, siteId?: string): Promise<void>;
        removeAttemptQuestions(component: string, attemptId: number, siteId?: string): Promise<void>;
        removeAttemptAnswers(component: string, attemptId: number, siteId?: string): Promise<void>;
    };

    CoreQuestionBehaviourDelegate: KnownDelegate & {
        /**
         * The component id comes after the question here, whereas saveQuestion expects it right
         * after the component.
         */
        determineNewState(
            behaviour: string,
            component: string,
            attemptId: number,
            question: AttemptQuestion,
            componentId: string | number,
            siteId?: string,
        ): Promise<QuestionStateInfo>;
        /**
         * Undefined and an empty array are both possible, so test the value before iterating. The
         * elements are component classes, not instances.
         */
        handleQuestion(behaviour: string, question: AttemptQuestion): Promise<Type<unknown>[] | undefined>;
    };

    CoreQuestionDelegate: KnownDelegate & {
        /**
         * Accepts anything with a type field, so no complete question is needed.
         * isQuestionSupported takes a type string instead of the object.
         */
        getTypeName(question: Pick<AttemptQuestion, 'type'>): string;
        isQuestionSupported(type: string): boolean;
        getComponent(question: AttemptQuestion): Promise<Type<unknown> | undefined>;
        getBehaviour(question: AttemptQuestion, preferredBehaviour: string): string;
        /**
         * Undefined stands for no message, which makes the return value both the test and the text
         * to show.
         */
        getPreventSubmitMessage(question: AttemptQuestion): string | undefined;
        getValidationError(
            question: AttemptQuestion,
            answers: QuestionAnswersMap,
            onlineError?: string,
        ): string | undefined;
        /**
         * Returns a number, not a boolean, in spite of its name. Any nonzero number is truthy, -1
         * included, so compare with an explicit value; isGradableResponse works the same way.
         */
        isCompleteResponse(
            question: AttemptQuestion,
            answers: QuestionAnswersMap,
            component: string,
            componentId: string | number,
        ): number;
        isGradableResponse(
            question: AttemptQuestion,
            answers: QuestionAnswersMap,
            component: string,
            componentId: string | number,
        ): number;
        /**
         * Unlike the two checks above, this one gives a real boolean. It takes the previous
         * answers first and the new ones second.
         */
        isSameResponse(
            question: AttemptQuestion,
            previousAnswers: QuestionAnswersMap,
            newAnswers: QuestionAnswersMap,
            component: string,
            componentId: string | number,
        ): boolean;
        /**
         * Resolves to nothing, so prepared values can reach the caller only through the answers
         * map passed in. Await it before reading that map, and do not pass a throwaway copy.
         */
        prepareAnswersForQuestion(
            question: AttemptQuestion,
            answers: QuestionAnswersMap,
            offline: boolean,
            component: string,
            componentId: string | number,
            siteId?: string,
        ): Promise<void>;
        /**
         * Follows the same pattern as prepareAnswersForQuestion but has no offline flag, so the
         * component moves up to third position.
         */
        prepareSyncData(
            question: AttemptQuestion,
            answers: QuestionAnswersMap,
            component: string,
            componentId: string | number,
            siteId?: string,
        ): Promise<void>;
        deleteOfflineData(
            question: AttemptQuestion,
            component: string,
            componentId: string | number,
            siteId?: string,
        ): Promise<void>;
        /**
         * Takes no site id, unlike deleteOfflineData just above. CoreQuestionHelper has a method
         * of the same name that accepts a whole list of questions.
         */
        clearTmpData(question: AttemptQuestion, component: string, componentId: string | number): Promise<void>;
        validateSequenceCheck(question: AttemptQuestion, offlineSequenceCheck?: string): boolean;
        getAdditionalDownloadableFiles(question: AttemptQuestion, usageId?: number): RemoteFileInfo[];
    };

    /**
     * Many of these helpers return void and take a question or an element, so their outcome is
     * visible only on that object. Those returning a boolean additionally let the caller branch on
     * the result.
     */
    CoreQuestionHelper: {
        /**
         * The button may be null, so the result of a querySelector call for an input can be passed
         * on without a check.
         */
        addBehaviourButton(question?: AttemptQuestion, button?: HTMLInputElement | null): void;
        extractQbehaviourButtons(question: AttemptQuestion, selector?: string): void;
        extractQbehaviourCBM(question: AttemptQuestion): boolean;
        extractQbehaviourRedoButton(question: AttemptQuestion): void;
        searchBehaviourButton(question: AttemptQuestion, field: QuestionHtmlField, selector: string): boolean;
        extractQbehaviourSeenInput(question: AttemptQuestion): boolean;
        extractQuestionLastElementNotInContent(
            question: AttemptQuestion,
            selector: string,
            field: QuestionHtmlField,
        ): void;
        extractQuestionInfoBox(question: AttemptQuestion, selector: string): void;
        extractQuestionScripts(question: AttemptQuestion, usageId?: number): void;
        /**
         * Returns nothing and receives a live element, so it must be called with the element that
         * will be shown. Changes to a clone would be lost.
         */
        replaceCorrectnessClasses(element: HTMLElement): void;
        replaceFeedbackClasses(element: HTMLElement): void;
        treatCorrectnessIcons(element: HTMLElement): void;
        treatCorrectnessIconsClicks(
            element: HTMLElement,
            component?: string,
            componentId?: string | number,
            contextLevel?: string,
            contextInstanceId?: number,
            courseId?: number,
        ): void;
        getQuestionStateClass(name: string): string;
        showComponentError(onAbort?: EventEmitter<void>, error?: string): void;
        /**
         * Null and undefined forms are accepted, yet a map always comes back, so callers need no
         * separate branch for a form that is not rendered yet.
         */
        getAnswersFromForm(form?: HTMLFormElement | null): QuestionAnswersMap;
        /**
         * The record serves as a set: a listed name gives true and any other gives undefined, so
         * test membership by looking the name up.
         */
        getAllInputNamesFromHtml(html: string): Record<string, true>;
        loadLocalAnswers(question: AttemptQuestion, component: string, attemptId: number): Promise<void>;
        /**
         * Synchronous, with no component or attempt id, unlike loadLocalAnswers. Await that method
         * first so that the question already carries its local answers.
         */
        loadLocalAnswersInHtml(question: AttemptQuestion): void;
        /**
         * Covers several questions and resolves to a map, so use the resolved value. The
         * delegate's prepareAnswersForQuestion handles a single question and resolves to nothing.
         */
        prepareAnswers(
            questions: AttemptQuestion[],
            answersMap: QuestionAnswersMap,
            offline: boolean,
            component: string,
            componentId: string | number,
            siteId?: string,
        ): Promise<QuestionAnswersMap>;
        getQuestionSequenceCheckFromHtml(html?: string): QuestionHiddenInput | undefined;
        /**
         * Accepts an undefined list, so cleanup can be called even when the questions were never
         * loaded.
         */
        clearTmpData(
            questions: AttemptQuestion[] | undefined,
            component: string,
            componentId: string | number,
        ): Promise<void>;
        getQuestionAttachmentsFromHtml(html: string): QuestionAttachment[];
        hasDraftFileUrls(html: string): boolean;
        getResponseFileAreaFiles(question: AttemptQuestion, areaName: string): RemoteFileInfo[];
        getStoredQuestionFiles(
            question: AttemptQuestion,
            component: string,
            componentId: string | number,
            siteId?: string,
        ): Promise<FileEntry[]>;
        deleteStoredQuestionFiles(
            question: AttemptQuestion,
            component: string,
            componentId: string | number,
            siteId?: string,
        ): Promise<void>;
        /**
         * The usage id comes after the site id here, so it needs a placeholder when the default
         * site is meant.
         */
        prefetchQuestionFiles(
            question: AttemptQuestion,
            component?: string,
            componentId?: string | number,
            siteId?: string,
            usageId?: number,
        ): Promise<void>;
    };

    CoreRating: {
        /**
         * Eight number parameters follow one another, from instanceId to aggregateMethod, so
         * swapped values compile silently. Check the order by hand. The result may be undefined,
         * which addRatingOnline does not allow.
         */
        addRating(
            component: string,
            ratingArea: string,
            contextLevel: string,
            instanceId: number,
            itemId: number,
            itemSetId: number,
            courseId: number,
            scaleId: number,
            rating: number,
            ratedUserId: number,
            aggregateMethod: number,
            siteId?: string,
        ): Promise<{ success: boolean; aggregate?: string; count?: number; itemid?: number } | undefined>;
        /**
         * Leaves out the item set and the course, so later arguments shift. The sixth argument is
         * the scale here but the item set in addRating; both are numbers, so a copied argument
         * list can go wrong unnoticed.
         */
        addRatingOnline(
            component: string,
            ratingArea: string,
            contextLevel: string,
            instanceId: number,
            itemId: number,
            scaleId: number,
            rating: number,
            ratedUserId: number,
            aggregateMethod: number,
            siteId?: string,
        ): Promise<{ success: boolean; aggregate?: string; count?: number; itemid?: number }>;
        /**
         * Starts with the context, not with the component as addRating does. Since the second
         * argument is a number here and a string there, confusing the two orders fails to compile.
         */
        getItemRatings(
            contextLevel: string,
            instanceId: number,
            component: string,
            ratingArea: string,
            itemId: number,
            scaleId: number,
            sort?: string,
            courseId?: number,
            siteId?: string,
            ignoreCache?: boolean,
        ): Promise<UserItemRating[]>;
        /**
         * Has no course id, so the site id directly follows the sort, whereas in getItemRatings
         * the course comes between them.
         */
        invalidateRatingItems(
            contextLevel: string,
            instanceId: number,
            component: string,
            ratingArea: string,
            itemId: number,
            scaleId: number,
            sort?: string,
            siteId?: string,
        ): Promise<void>;
        /**
         * Undefined entries are allowed in the list, so optional rating infos need no filtering
         * first. The result may itself be undefined and can be passed on to prefetchRatings, where
         * the info is optional.
         */
        mergeRatingInfos(infos: (RatingInfo | undefined)[]): RatingInfo | undefined;
        prefetchRatings(
            contextLevel: string,
            instanceId: number,
            scaleId: number,
            courseId: number,
            ratingInfo?: RatingInfo,
            siteId?: string,
        ): Promise<void>;
        isRatingDisabledInSite(site?: CoreSite): boolean;
        isRatingDisabled(siteId?: string): Promise<boolean>;
        isAddRatingWSAvailable(): boolean;
    };

    CoreRatingOffline: {
        /**
         * Only component and area are required; the others can narrow the selection and may be
         * left out. hasRatings takes the same arguments and gives just a yes or no.
         */
        getItemSets(
            component: string,
            ratingArea: string,
            contextLevel?: string,
            instanceId?: number,
            itemSetId?: number,
            siteId?: string,
        ): Promise<RatingItemSet[]>;
        /**
         * Context first, component second, whereas deleteRating below begins with the component.
         * No undefined is declared for a rating that is not stored, unlike getComment for offline
         * comments.
         */
        getRating(
            contextLevel: string,
            instanceId: number,
            component: string,
            ratingArea: string,
            itemId: number,
            siteId?: string,
        ): Promise<OfflineRatingRow>;
        hasRatings(
            component: string,
            ratingArea: string,
            contextLevel?: string,
            instanceId?: number,
            itemSetId?: number,
            siteId?: string,
        ): Promise<boolean>;
        /**
         * The lower-case parameter names have no effect on callers, since arguments are
         * positional. The order is the same as in CoreRating.addRating, so one argument list fits
         * both.
         */
        addRating(
            component: string,
            ratingarea: string,
            contextlevel: string,
            instanceid: number,
            itemid: number,
            itemsetid: number,
            courseid: number,
            scaleid: number,
            rating: number,
            rateduserid: number,
            aggregation: number,
            siteId?: string,
        ): Promise<void>;
        deleteRating(
            component: string,
            ratingarea: string,
            contextlevel: string,
            instanceid: number,
            itemid: number,
            siteId?: string,
        ): Promise<void>;
        /**
         * Every part of the item set key is required here, unlike in getItemSets. There is no item
         * id because the result spans the items of the set.
         */
        getRatings(
            component: string,
            ratingArea: string,
            contextLevel: string,
            instanceId: number,
            itemSetId: number,
            siteId?: string,
        ): Promise<OfflineRatingRow[]>;
    };

    CoreRatingSync: KnownSync & {
        /**
         * Gives one result per item set, each naming its set together with the updated ids and
         * warnings. The force flag precedes the site id.
         */
        syncRatings(
            component: string,
            ratingArea: string,
            contextLevel?: string,
            instanceId?: number,
            itemSetId?: number,
            force?: boolean,
            siteId?: string,
        ): Promise<{ itemSet: RatingItemSet; updated: number[]; warnings: string[] }[]>;
        getItemSetSyncId(
            component: string,
            ratingArea: string,
            contextLevel: string,
            instanceId: number,
            itemSetId: number,
            siteId?: string,
        ): string;
        /**
         * Omit drops itemSet from the result, leaving updated and warnings, because the caller has
         * already named the set in the arguments.
         */
        syncItemSet(
            component: string,
            ratingArea: string,
            contextLevel: string,
            instanceId: number,
            itemSetId: number,
            siteId?: string,
        ): Promise<Omit<{ itemSet: RatingItemSet; updated: number[]; warnings: string[] }, 'itemSet'>>;
        /**
         * Adds undefined to the syncItemSet result, so destructuring it without a check would
         * throw when nothing is returned.
         */
        syncItemSetIfNeeded(
            component: string,
            ratingArea: string,
            contextLevel: string,
            instanceId: number,
            itemSetId: number,
            siteId?: string,
        ): Promise<Omit<{ itemSet: RatingItemSet; updated: number[]; warnings: string[] }, 'itemSet'> | undefined>;
    };

    CoreReportBuilder: {
        isEnabled(siteId?: string): Promise<boolean>;
        /**
         * Resolves to a bare array with no total or has-more flag, so a paging caller has to judge
         * from the entries received whether to go on.
         */
        getReports(page?: number, perPage?: number): Promise<ReportListEntry[]>;
        loadReport(reportId: number, page?: number, perPage?: number): Promise<LoadedReport>;
        /**
         * The report id is a string here but a number in loadReport, so code using both must
         * convert, for instance with String(7).
         */
        viewReport(reportId: string): Promise<void>;
        invalidateReport(): Promise<void>;
        /**
         * A type guard: in the true branch the compiler narrows an unknown value to string, so no
         * cast is needed there.
         */
        isString(value: unknown): value is string;
    };

    CoreTag: {
        areTagsAvailableInSite(site?: CoreSite): boolean;
        areTagsAvailable(siteId?: string): Promise<boolean>;
        /**
         * All filters are optional numbers, strings and flags in fixed positions. The limit is
         * eighth and the site id ninth; invalidateTagCloud has no limit, so its site id is eighth.
         */
        getTagCloud(
            collectionId?: number,
            isStandard?: boolean,
            sort?: string,
            search?: string,
            fromContextId?: number,
            contextId?: number,
            recursive?: boolean,
            limit?: number,
            siteId?: string,
        ): Promise<TagCloud>;
        getTagCollections(siteId?: string): Promise<TagCollection[]>;
        /**
         * The id is required even when a name is given. The page precedes the site id and is
         * missing from invalidateTagIndexPerArea, so invalidation cannot be aimed at one page.
         */
        getTagIndexPerArea(
            id: number,
            name?: string,
            collectionId?: number,
            areaId?: number,
            fromContextId?: number,
            contextId?: number,
            recursive?: boolean,
            page?: number,
            siteId?: string,
        ): Promise<TagIndexArea[]>;
        invalidateTagCloud(
            collectionId?: number,
            isStandard?: boolean,
            sort?: string,
            search?: string,
            fromContextId?: number,
            contextId?: number,
            recursive?: boolean,
            siteId?: string,
        ): Promise<void>;
        invalidateTagCollections(siteId?: string): Promise<void>;
        invalidateTagIndexPerArea(
            id: number,
            name?: string,
            collectionId?: number,
            areaId?: number,
            fromContextId?: number,
            contextId?: number,
            recursive?: boolean,
            siteId?: string,
        ): Promise<void>;
    };

    CoreTagAreaDelegate: KnownDelegate & {
        /**
         * Component and item type together select the area. Undefined has to be handled, and the
         * parsed items are unknown, so they need narrowing before use.
         */
        parseContent(component: string, itemType: string, content: string): Promise<unknown[] | undefined>;
        getComponent(component: string, itemType: string): Promise<Type<unknown> | undefined>;
        /**
         * Always returns a string synchronously, unlike getComponent, and that string is a key to
         * be translated, not the text to display.
         */
        getDisplayNameKey(component: string, itemType: string): string;
    };

    CoreTagHelper: {
        parseFeedContent(content: string): Promise<TagFeedItem[]>;
    };

    CoreUser: {
        /**
         * The forceLocal flag stands between the course and the site. The result is the
         * UserSummary shape, while getUserFromWS gives the UserProfileRecord shape.
         */
        getProfile(userId: number, courseId?: number, forceLocal?: boolean, siteId?: string): Promise<UserSummary>;
        getUserFromWS(
            userId: number,
            courseId?: number,
            siteId?: string,
            isSecondary?: boolean,
        ): Promise<UserProfileRecord>;
        getUserFromLocalDb(userId: number, siteId?: string): Promise<StoredUserSummary>;
        /**
         * Always resolves to a string, so the name can be displayed without a check for a missing
         * user.
         */
        getUserFullNameWithDefault(userId: number, courseId?: number, siteId?: string): Promise<string>;
        invalidateUserCache(userId: number, siteId?: string): Promise<void>;
        logView(userId: number, courseId?: number, siteId?: string): Promise<unknown>;
        /**
         * The draft item comes first and the user second. Both are numbers, so reversing them
         * compiles and would name the wrong user.
         */
        changeProfilePicture(draftItemId: number, userId: number, siteId?: string): Promise<string>;
        /**
         * The site is required here, whereas the other site-based checks of this service let it be
         * omitted.
         */
        isUpdatePictureDisabledInSite(site: CoreSite): boolean;
        storeUser(userId: number, fullname: string, avatar?: string, siteId?: string): Promise<void>;
        /**
         * The id may be a string, a number or missing, so raw lists from various sources fit. The
         * picture field is called profileimageurl here, while storeUser takes it as the avatar
         * argument.
         */
        storeUsers(
            users: { id?: string | number; fullname?: string; profileimageurl?: string }[],
            siteId?: string,
        ): Promise<void>;
        deleteStoredUser(userId: number, siteId?: string): Promise<void>;
        /**
         * Pages by starting offset and count, while searchParticipants uses page and page size.
         * Both report canLoadMore, which decides whether to request more, so the list length need
         * not be used for that.
         */
        getParticipants(
            courseId: number,
            limitFrom?: number,
            limitNumber?: number,
            siteId?: string,
            ignoreCache?: boolean,
        ): Promise<{ participants: UserProfileRecord[]; canLoadMore: boolean }>;
        searchParticipants(
            courseId: number,
            search: string,
            searchAnywhere?: boolean,
            page?: number,
            perPage?: number,
            siteId?: string,
        ): Promise<{ participants: UserProfileRecord[]; canLoadMore: boolean }>;
        canSearchParticipants(siteId?: string): Promise<boolean>;
        canSearchParticipantsInSite(site?: CoreSite): boolean;
        isParticipantsDisabled(siteId?: string): Promise<boolean>;
        isParticipantsDisabledInSite(site?: CoreSite): boolean;
        isPluginEnabledForCourse(courseId: number, siteId?: string): Promise<boolean>;
        invalidateParticipantsList(courseId: number, siteId?: string): Promise<void>;
        logParticipantsView(courseId: number, siteId?: string): Promise<unknown>;
        /**
         * Ids may be strings or null, so author ids can be passed straight from records where some
         * are absent.
         */
        prefetchProfiles(userIds: (string | number | null)[], courseId?: number, siteId?: string): Promise<void>;
        /**
         * Entries are plain objects and the property is named by a string, so the compiler cannot
         * detect a misspelled property name.
         */
        prefetchUserAvatars(entries: object[], propertyName: string, siteId?: string): Promise<void>;
        /**
         * Null means that the preference has no value. An empty string is a different result, so
         * compare with null instead of testing truthiness.
         */
        getUserPreference(name: string, siteId?: string): Promise<string | null>;
        getUserPreferenceOnline(name: string, siteId?: string, ignoreCache?: boolean): Promise<string | null>;
        setUserPreference(name: string, value: string, siteId?: string): Promise<void>;
        updateUserPreferences(
            values: PreferenceToSet[],
            disableNotifications?: boolean,
            userId?: number,
            siteId?: string,
        ): Promise<void>;
        /**
         * The value may be omitted, unlike in setUserPreference, and no site id can be given. Use
         * updateUserPreferences to name a user or a site.
         */
        updateUserPreference(name: string, value?: string): Promise<void>;
        invalidateUserPreference(name: string, siteId?: string): Promise<void>;
    };

    CoreUserDelegate: KnownDelegate & {
        /**
         * Returns an Observable, so the handler list can arrive in more than one emission.
         * Subscribers should replace their list on each one and unsubscribe when the view goes
         * away.
         */
        getProfileHandlersFor(
            user: ProfileUser,
            context: CoreUserDelegateContext,
            contextId?: number,
        ): Observable<ProfileHandlerEntry[]>;
        areHandlersLoaded(userId: number, context: CoreUserDelegateContext, contextId?: number): boolean;
        /**
         * All arguments are optional, so a call without any names no user or context at all. It
         * shares its signature with clearHandlerCache, so the compiler will not notice if the two
         * are confused.
         */
        clearUserHandlers(userId?: number, context?: CoreUserDelegateContext, contextId?: number): void;
        clearHandlerCache(userId?: number, context?: CoreUserDelegateContext, contextId?: number): void;
    };

    CoreUserHelper: {
        /**
         * Each part may be missing, yet a string is always returned, so there is no undefined to
         * handle.
         */
        formatAddress(address?: string, city?: string, country?: string): string;
        formatRoleList(roles?: UserRole[]): string;
        /**
         * Takes one object with optional names, so a user record can be passed whole and either
         * name may be absent.
         */
        getUserInitials({ firstname, lastname }: { firstname?: string; lastname?: string }): string;
        openCompleteProfile(siteId: string): void;
    };

    CoreUserOffline: {
        getPreference(name: string, siteId?: string): Promise<UserPreferenceRow>;
        /**
         * The online value can be omitted or explicitly null, and these are different inputs:
         * undefined says nothing about it, null is a value. The value itself is required but may
         * also be null.
         */
        setPreference(
            name: string,
            value: string | null,
            onlineValue?: string | null,
            siteId?: string,
        ): Promise<UserPreferenceRow>;
    };

    CoreUserProfileFieldDelegate: KnownDelegate & {
        hasRequiredUnsupportedField(fields?: UserProfileField[]): boolean;
        getFieldComponent(field: UserProfileField): Promise<Type<object> | undefined>;
        /**
         * Undefined means that the field contributes no value. The form values are untyped, so the
         * field's own entry has to be found and checked at run time.
         */
        getFieldData(
            field: UserProfileField,
            signup: boolean,
            registerAuth: string,
            formValues: Record<string, unknown>,
        ): Promise<ProfileFieldValue | undefined>;
        /**
         * The list has no undefined elements, so a field without a value has no place in it. With
         * three fields of which one gives nothing, two results remain, and positions no longer
         * match the input.
         */
        getFieldsData(
            fields: UserProfileField[] | undefined,
            signup: boolean,
            registerAuth: string,
            formValues: Record<string, unknown>,
        ): Promise<ProfileFieldValue[]>;
    };

    CoreUserSupport: {
        contact(options?: SupportContactOptions): Promise<void>;
        /**
         * Both texts are required, and the support configuration is optional, so the call works
         * without one being at hand.
         */
        showHelp(helpText: string, subject: string, supportConfig?: CoreUserSupportConfig): Promise<void>;
    };

    CoreUserSync: KnownSync & {
        /**
         * Resolves to nothing, so unlike syncComments it gives the caller no warnings or updated
         * flag; only rejection can signal a failure.
         */
        syncPreferences(siteId?: string): Promise<void>;
    };
}
