import type { SurveyAnswer } from '@addons/mod/survey/services/survey';
import type { CoreActivityAnswersSyncBaseProvider } from '@core/features/course/classes/activity-answers-sync';
import { getAnswerSyncId } from '@core/features/course/classes/activity-answers';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import { CoreSites } from '@core/services/sites';
import { CoreSitePlugins } from './siteplugins';

/**
 * What scripts and templates of plug-ins may use of the add-ons, beside what `core/features/compile/services/libraries.ts` lists.
 * The code of an add-on comes with its first use, so its functions all answer with promises here.
 */
export const ADDON_LIBRARIES = {
    CoreSitePlugins,
    AddonBadges: lazy(async () => (await import('@addons/badges/services/badges')).AddonBadges),
    AddonBlog: lazy(async () => (await import('@addons/blog/services/blog')).AddonBlog),
    AddonCalendar: lazy(async () => (await import('@addons/calendar/services/calendar')).AddonCalendar),
    AddonCalendarHelper: lazy(
        async () => (await import('@addons/calendar/services/calendar-helper')).AddonCalendarHelper,
    ),
    AddonCalendarOffline: lazy(
        async () => (await import('@addons/calendar/services/calendar-offline')).AddonCalendarOffline,
    ),
    AddonCalendarSync: lazy(async () => (await import('@addons/calendar/services/calendar-sync')).AddonCalendarSync),
    AddonCompetency: lazy(async () => (await import('@addons/competency/services/competency')).AddonCompetency),
    AddonCompetencyHelper: lazy(
        async () => (await import('@addons/competency/services/competency-helper')).AddonCompetencyHelper,
    ),
    AddonCourseCompletion: lazy(
        async () => (await import('@addons/coursecompletion/services/coursecompletion')).AddonCourseCompletion,
    ),
    AddonMessages: lazy(async () => (await import('@addons/messages/services/messages')).AddonMessages),
    AddonMessagesOffline: lazy(
        async () => (await import('@addons/messages/services/messages-offline')).AddonMessagesOffline,
    ),
    AddonMessagesSync: lazy(async () => (await import('@addons/messages/services/messages-sync')).AddonMessagesSync),
    AddonModAssign: lazy(async () => (await import('@addons/mod/assign/services/assign')).AddonModAssign),
    AddonModAssignHelper: lazy(
        async () => (await import('@addons/mod/assign/services/assign-helper')).AddonModAssignHelper,
    ),
    AddonModAssignOffline: lazy(
        async () => (await import('@addons/mod/assign/services/assign-offline')).AddonModAssignOffline,
    ),
    AddonModAssignSync: lazy(async () => (await import('@addons/mod/assign/services/assign-sync')).AddonModAssignSync),
    AddonModBBB: lazy(async () => (await import('@addons/mod/bigbluebuttonbn/services/bigbluebuttonbn')).AddonModBBB, {
        getBBB: 'getActivity',
        invalidateBBBs: 'invalidateActivities',
    }),
    AddonModBook: lazy(async () => (await import('@addons/mod/book/services/book')).AddonModBook, {
        getBook: 'getActivity',
        getBookByField: 'getActivityByField',
        invalidateBookData: 'invalidateActivities',
        logView: 'logChapterView',
    }),
    AddonModChat: lazy(async () => (await import('@addons/mod/chat/services/chat')).AddonModChat, {
        getChat: 'getActivity',
        invalidateChats: 'invalidateActivities',
    }),
    AddonModChoice: lazy(async () => (await import('@addons/mod/choice/services/choice')).AddonModChoice, {
        getChoiceByDataKey: 'getActivityByField',
        invalidateChoiceData: 'invalidateActivities',
    }),
    AddonModChoiceOffline: lazy(
        async () => (await import('@addons/mod/choice/services/choice-offline')).AddonModChoiceOffline,
        {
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
            getResponse: async (answers, choiceid: number, siteId?: string) => {
                const row = await answers.find({ choiceid }, siteId);

                return row && { ...row, responses: JSON.parse(row.responses) as number[], deleting: !!row.deleting };
            },
        },
    ),
    AddonModChoiceSync: lazy(async () => (await import('@addons/mod/choice/services/choice-sync')).AddonModChoiceSync, {
        getSyncId: (_, choiceId: number, userId: number) => getAnswerSyncId(choiceId, userId),
        syncChoice: syncAnswers,
    }),
    AddonModFolder: lazy(async () => (await import('@addons/mod/folder/services/folder')).AddonModFolder),
    AddonModForum: lazy(async () => (await import('@addons/mod/forum/services/forum')).AddonModForum),
    AddonModForumOffline: lazy(
        async () => (await import('@addons/mod/forum/services/forum-offline')).AddonModForumOffline,
    ),
    AddonModForumSync: lazy(async () => (await import('@addons/mod/forum/services/forum-sync')).AddonModForumSync),
    AddonModImscp: lazy(async () => (await import('@addons/mod/imscp/services/imscp')).AddonModImscp, {
        getImscp: 'getActivity',
        getImscpByKey: 'getActivityByField',
        invalidateImscpData: 'invalidateActivities',
    }),
    AddonModLti: lazy(async () => (await import('@addons/mod/lti/services/lti')).AddonModLti),
    AddonModPage: lazy(async () => (await import('@addons/mod/page/services/page')).AddonModPage),
    AddonModQuiz: lazy(async () => (await import('@addons/mod/quiz/services/quiz')).AddonModQuiz, {
        logViewQuiz: 'logView',
    }),
    AddonModQuizHelper: lazy(async () => (await import('@addons/mod/quiz/services/quiz-helper')).AddonModQuizHelper),
    AddonModQuizOffline: lazy(async () => (await import('@addons/mod/quiz/services/quiz-offline')).AddonModQuizOffline),
    AddonModQuizSync: lazy(async () => (await import('@addons/mod/quiz/services/quiz-sync')).AddonModQuizSync),
    AddonModResource: lazy(async () => (await import('@addons/mod/resource/services/resource')).AddonModResource),
    AddonModSurvey: lazy(async () => (await import('@addons/mod/survey/services/survey')).AddonModSurvey, {
        getSurvey: 'getActivity',
        getSurveyById: (surveys, courseId: number, surveyId: number, options?: ActivityWsOptions) =>
            surveys.getActivityByField(courseId, 'id', surveyId, options),
        getSurveyDataByKey: 'getActivityByField',
        invalidateSurveyData: 'invalidateActivities',
    }),
    AddonModSurveyOffline: lazy(
        async () => (await import('@addons/mod/survey/services/survey-offline')).AddonModSurveyOffline,
        {
            saveAnswers: (
                rows,
                surveyid: number,
                name: string,
                courseid: number,
                answers: SurveyAnswer[],
                siteId?: string,
            ) => rows.store({ surveyid, name, courseid, answers: JSON.stringify(answers) }, siteId),
            hasAnswers: async (rows, surveyid: number, siteId?: string) => !!(await rows.find({ surveyid }, siteId)),
        },
    ),
    AddonModSurveySync: lazy(async () => (await import('@addons/mod/survey/services/survey-sync')).AddonModSurveySync, {
        getSyncId: (_, surveyId: number, userId: number) => getAnswerSyncId(surveyId, userId),
        syncSurvey: syncAnswers,
    }),
    AddonModUrl: lazy(async () => (await import('@addons/mod/url/services/url')).AddonModUrl, {
        getUrl: 'getActivity',
        getUrlDataByKey: 'getActivityByField',
        invalidateUrlData: 'invalidateActivities',
    }),
    AddonNotes: lazy(async () => (await import('@addons/notes/services/notes')).AddonNotes),
    AddonNotesOffline: lazy(async () => (await import('@addons/notes/services/notes-offline')).AddonNotesOffline),
    AddonNotesSync: lazy(async () => (await import('@addons/notes/services/notes-sync')).AddonNotesSync),
    AddonNotifications: lazy(
        async () => (await import('@addons/notifications/services/notifications')).AddonNotifications,
    ),
    AddonPrivateFiles: lazy(async () => (await import('@addons/privatefiles/services/privatefiles')).AddonPrivateFiles),
};

/**
 * @param names What plug-ins call functions that have another name in the app, or that it does in another way by now.
 */
function lazy<Service extends object>(
    load: () => Promise<Service>,
    names: Record<string, (keyof Service & string) | ((service: Service, ...args: never[]) => unknown)> = {},
): object {
    return new Proxy(
        {},
        {
            // Whoever waits for the service itself gets it at once.
            get: (_, member: string) =>
                member === 'then'
                    ? undefined
                    : async (...args: never[]) => {
                          const service = await load();
                          const name = names[member] ?? member;

                          return typeof name === 'function'
                              ? name(service, ...args)
                              : (Reflect.get(service, name) as (...args: unknown[]) => unknown).apply(service, args);
                      },
        },
    );
}

/** By default, those of the account's own user. */
async function syncAnswers(
    sync: CoreActivityAnswersSyncBaseProvider,
    instanceId: number,
    userId?: number,
    siteId?: string,
): Promise<unknown> {
    const site = await CoreSites.getSite(siteId);

    return sync.syncItem(getAnswerSyncId(instanceId, userId || site.getUserId()), site.getId());
}
