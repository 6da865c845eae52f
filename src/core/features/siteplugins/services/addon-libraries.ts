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
    ),
    AddonModChoiceSync: lazy(async () => (await import('@addons/mod/choice/services/choice-sync')).AddonModChoiceSync),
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
    AddonModQuiz: lazy(async () => (await import('@addons/mod/quiz/services/quiz')).AddonModQuiz),
    AddonModQuizHelper: lazy(async () => (await import('@addons/mod/quiz/services/quiz-helper')).AddonModQuizHelper),
    AddonModQuizOffline: lazy(async () => (await import('@addons/mod/quiz/services/quiz-offline')).AddonModQuizOffline),
    AddonModQuizSync: lazy(async () => (await import('@addons/mod/quiz/services/quiz-sync')).AddonModQuizSync),
    AddonModResource: lazy(async () => (await import('@addons/mod/resource/services/resource')).AddonModResource),
    AddonModSurvey: lazy(async () => (await import('@addons/mod/survey/services/survey')).AddonModSurvey, {
        getSurveyDataByKey: 'getActivityByField',
    }),
    AddonModSurveyOffline: lazy(
        async () => (await import('@addons/mod/survey/services/survey-offline')).AddonModSurveyOffline,
    ),
    AddonModSurveySync: lazy(async () => (await import('@addons/mod/survey/services/survey-sync')).AddonModSurveySync),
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

/** @param names What plug-ins call functions that have another name in the app. */
function lazy<Service extends object>(
    load: () => Promise<Service>,
    names: Record<string, keyof Service & string> = {},
): object {
    return new Proxy(
        {},
        {
            // Whoever waits for the service itself gets it at once.
            get: (_, member: string) =>
                member === 'then'
                    ? undefined
                    : async (...args: unknown[]) => {
                          const service = await load();

                          return (Reflect.get(service, names[member] ?? member) as (...args: unknown[]) => unknown)(
                              ...args,
                          );
                      },
        },
    );
}
