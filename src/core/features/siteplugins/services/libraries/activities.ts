/*
 * Keeps the function names and parameter orders that plug-ins know for several activity add-ons,
 * and passes the calls on to the services as they are now. In each adapter a string names the
 * method that answers, and a function receives the service first and then the plug-in's arguments.
 * Offline answers are turned into table rows and read back through the helpers of stored-work. The
 * sync adapters for choices and surveys build one id from the activity and the user before they
 * call the service.
 */
import { AddonModBBB } from '@addons/mod/bigbluebuttonbn/services/bigbluebuttonbn';
import { AddonModBook } from '@addons/mod/book/services/book';
import { type BookChapterEntry, getContentsMap, getToc, getTocList } from '@addons/mod/book/services/book-contents';
import { AddonModChat } from '@addons/mod/chat/services/chat';
import { AddonModChoiceOffline } from '@addons/mod/choice/services/choice-offline';
import { AddonModChoiceSync, CHOICE_ANSWERS } from '@addons/mod/choice/services/choice-sync';
import { AddonModImscp } from '@addons/mod/imscp/services/imscp';
import { createItemList, findPackageFile, getToc as getPackageToc } from '@addons/mod/imscp/services/package-contents';
import { AddonModLti } from '@addons/mod/lti/services/lti';
import { AddonModQuizSync } from '@addons/mod/quiz/services/quiz-sync';
import type { QuizRecord } from '@addons/mod/quiz/services/types';
import { AddonModResource } from '@addons/mod/resource/services/resource';
import { AddonModSurvey, type SurveyAnswer } from '@addons/mod/survey/services/survey';
import { AddonModSurveyOffline } from '@addons/mod/survey/services/survey-offline';
import { AddonModSurveySync, SURVEY_ANSWERS } from '@addons/mod/survey/services/survey-sync';
import { getAnswerSyncId } from '@core/features/course/classes/activity-answers';
import type { ActivityWsOptions, ModuleContentFile } from '@core/features/course/services/types';
import { CoreSites } from '@core/services/sites';
import { adapt } from './adapt';
import { discardRows, getOwner, readRows, syncAll } from './stored-work';

/** Forgets all that was read of one activity, beside its own record. */
function forgetDetails(
    service: typeof AddonModBBB | typeof AddonModChat,
    id: number,
    siteId = CoreSites.getCurrentSiteId(),
): Promise<unknown> {
    // The method is fetched by its name, so its type is stated by hand. The compiler won't report
    // it if invalidateDetails() changes its parameters.
    type Forget = (activity: { id: number }, siteId: string) => Promise<unknown>;

    return (Reflect.get(service, 'invalidateDetails') as Forget)({ id }, siteId);
}

export const BBB = adapt(AddonModBBB, {
    getBBB: 'getActivity',
    invalidateBBBs: 'invalidateActivities',
    // `_groupId` is unused but must keep its place: in invalidateMeetingInfo(7, 2, 'site') the 2
    // would otherwise be taken for the site. The call forgets the info of all groups, not just the
    // one asked for.
    invalidateMeetingInfo: (meetings, id: number, _groupId?: number, siteId?: string) =>
        meetings.invalidateAllGroupsMeetingInfo(id, siteId),
    invalidateRecordings: (meetings, id: number, _groupId?: number, siteId?: string) =>
        forgetDetails(meetings, id, siteId),
    invalidateAllGroupsRecordings: forgetDetails,
});

export const BOOK = adapt(AddonModBook, {
    getBook: 'getActivity',
    getBookByField: 'getActivityByField',
    getContentsMap: (_, contents: ModuleContentFile[]) => getContentsMap(contents),
    getToc: (_, contents: ModuleContentFile[]) => getToc(contents),
    isFileDownloadable: (_, { type }: ModuleContentFile) => type === 'file',
    // Missing chapters and an empty list both give undefined.
    getFirstChapter: (_, chapters?: BookChapterEntry[]) => chapters?.at(0)?.id,
    getTocList: (_, contents: ModuleContentFile[]) => getTocList(contents),
    invalidateBookData: 'invalidateActivities',
    logView: 'logChapterView',
});

export const IMSCP = adapt(AddonModImscp, {
    // Plug-ins know the id of an item as `href`: { id: 'a.html', title: 'A', level: 1 } becomes {
    // href: 'a.html', title: 'A', level: 1 }. Other fields of the item are left out.
    createItemList: (_, contents: ModuleContentFile[]) =>
        createItemList(contents).map(({ id, title, level }) => ({ href: id, title, level })),
    getToc: (_, contents: ModuleContentFile[]) => getPackageToc(contents),
    // Gives undefined when the package has no file for the path.
    getFileUrlFromContents: (_, contents: ModuleContentFile[], path: string) =>
        findPackageFile(contents, path)?.fileurl,
    // The manifest is a file of the package too, but is ruled out by its exact name.
    isFileDownloadable: (_, { type, filename }: ModuleContentFile) => type === 'file' && filename !== 'imsmanifest.xml',
    getImscp: 'getActivity',
    getImscpByKey: 'getActivityByField',
    invalidateImscpData: 'invalidateActivities',
});

export const RESOURCE = adapt(AddonModResource, {
    // The name is dropped and the site moves up: logView(5, 'Notes', 's1') calls logView(5, 's1').
    logView: (files, id: number, _name?: string, siteId?: string) => files.logView(id, siteId),
});

export const CHAT = adapt(AddonModChat, {
    getChat: 'getActivity',
    invalidateChats: 'invalidateActivities',
    // Group and showAll only hold their places before siteId. All four functions for sessions and
    // messages end in forgetDetails(), so asking for one session forgets the details of the whole
    // chat.
    invalidateSessions: (chats, id: number, _groupId?: number, _showAll?: boolean, siteId?: string) =>
        forgetDetails(chats, id, siteId),
    invalidateAllSessions: forgetDetails,
    invalidateSessionMessages: (chats, id: number, _start: number, _groupId?: number, siteId?: string) =>
        forgetDetails(chats, id, siteId),
    invalidateAllSessionMessages: forgetDetails,
});

export const LTI = adapt(AddonModLti, {
    // The service's method takes a site object, so the id is resolved first. If getSite() fails,
    // the caller's promise is rejected.
    isLaunchViaSiteDisabled: async (tools, siteId?: string) =>
        tools.isLaunchViaSiteDisabledInSite(await CoreSites.getSite(siteId)),
    isOpenInAppBrowserDisabled: async (tools, siteId?: string) =>
        tools.isOpenInAppBrowserDisabledInSite(await CoreSites.getSite(siteId)),
});

export const QUIZ_SYNC = adapt(AddonModQuizSync, {
    syncAllQuizzes: syncAll,
    // Resolves to undefined when no sync is due, so callers must not count on a result.
    syncQuizIfNeeded: async (sync, quiz: QuizRecord, ask?: boolean, siteId?: string) =>
        (await sync.isSyncNeeded(quiz.id, siteId)) ? sync.syncQuiz(quiz, ask, siteId) : undefined,
    hasDataToSync: 'hasWork',
});

// Answers to choices and surveys: each user has one.

interface ChoiceAnswer {
    responses: number[];
    deleting: boolean;
}

/**
 * The spread has to come first, so that the parsed values replace the raw ones: responses '[3,5]'
 * and deleting 1 become [3, 5] and true. Text that isn't JSON throws.
 */
const parseAnswer = <Row extends { responses: string; deleting: number }>(
    row: Row,
): Omit<Row, keyof ChoiceAnswer> & ChoiceAnswer => ({
    ...row,
    responses: JSON.parse(row.responses) as number[],
    deleting: !!row.deleting,
});

export const CHOICE_OFFLINE = adapt(AddonModChoiceOffline, {
    // The reverse of parseAnswer(): [3, 5] is stored as '[3,5]' and true as 1. A change to one
    // needs the same change in the other.
    saveResponse: (
        answers,
        choiceid: number,
        name: string,
        courseid: number,
        responses: number[],
        deleting: boolean,
        siteId?: string,
    ) =>
        answers.store(
            { choiceid, name, courseid, responses: JSON.stringify(responses), deleting: Number(deleting) },
            siteId,
        ),
    // When no row is found, what find() gave is returned unparsed.
    async getResponse(answers, choiceid: number, siteId?: string) {
        const row = await answers.find({ choiceid }, siteId);

        return row && parseAnswer(row);
    },
    // One row that can't be parsed rejects the whole list.
    getResponses: async (_, siteId?: string) => (await readRows(CHOICE_ANSWERS, {}, siteId)).map(parseAnswer),
    hasResponse: async (answers, choiceid: number, siteId?: string) => !!(await answers.find({ choiceid }, siteId)),
    // The owner is awaited first because it is part of the condition; with choiceid alone, the
    // rows of other users would match too.
    deleteResponse: async (_, choiceid: number, siteId?: string) =>
        discardRows(AddonModChoiceSync, CHOICE_ANSWERS, { choiceid, userid: await getOwner(0, siteId) }, siteId),
});

export const CHOICE_SYNC = adapt(AddonModChoiceSync, {
    getSyncId: (_, id: number, userId: number) => getAnswerSyncId(id, userId),
    syncAllChoices: syncAll,
    // The user may be left out here, so getOwner() settles who it is before the id is built.
    // getSyncId() above does no such step and needs the user given.
    syncChoice: async (sync, id: number, userId?: number, siteId?: string) =>
        sync.syncItem(getAnswerSyncId(id, await getOwner(userId, siteId)), siteId),
    syncChoiceIfNeeded: async (sync, id: number, userId?: number, siteId?: string) =>
        sync.syncItemIfNeeded(getAnswerSyncId(id, await getOwner(userId, siteId)), siteId),
});

export const SURVEY = adapt(AddonModSurvey, {
    getSurvey: 'getActivity',
    // A search by field with the field fixed: getSurveyById(3, 12) looks in course 3 for the
    // survey whose 'id' is 12.
    getSurveyById: (surveys, courseId: number, surveyId: number, options?: ActivityWsOptions) =>
        surveys.getActivityByField(courseId, 'id', surveyId, options),
    getSurveyDataByKey: 'getActivityByField',
    invalidateSurveyData: 'invalidateActivities',
});

export const SURVEY_OFFLINE = adapt(AddonModSurveyOffline, {
    // The answers go into the row as JSON text.
    saveAnswers: (rows, surveyid: number, name: string, courseid: number, answers: SurveyAnswer[], siteId?: string) =>
        rows.store({ surveyid, name, courseid, answers: JSON.stringify(answers) }, siteId),
    hasAnswers: async (rows, surveyid: number, siteId?: string) => !!(await rows.find({ surveyid }, siteId)),
    // Unlike the choices' getResponses(), this has no parsing step, so `answers` is not turned
    // back into a list here.
    getAllData: (_, siteId?: string) => readRows(SURVEY_ANSWERS, {}, siteId),
    deleteSurveyAnswers: async (_, surveyid: number, siteId?: string) =>
        discardRows(AddonModSurveySync, SURVEY_ANSWERS, { surveyid, userid: await getOwner(0, siteId) }, siteId),
});

export const SURVEY_SYNC = adapt(AddonModSurveySync, {
    getSyncId: (_, id: number, userId: number) => getAnswerSyncId(id, userId),
    syncAllSurveys: syncAll,
    syncSurvey: async (sync, id: number, userId?: number, siteId?: string) =>
        sync.syncItem(getAnswerSyncId(id, await getOwner(userId, siteId)), siteId),
    // Builds the id just as syncSurvey() does; the two must agree, or they would work on different
    // items for the same survey and user.
    syncSurveyIfNeeded: async (sync, id: number, userId?: number, siteId?: string) =>
        sync.syncItemIfNeeded(getAnswerSyncId(id, await getOwner(userId, siteId)), siteId),
});
