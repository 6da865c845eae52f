/*
 * Builds one table from the names plug-ins use to the objects that answer for them. Core services
 * are imported along with this module and stand in the table ready, many of them behind an adapter
 * that translates names or parameters. The add-ons' services are handed to lazy() as loaders, so a
 * dynamic import stands between a plug-in's call and the add-on's code. DIFFERENCES then compares
 * the type of the table with what plug-ins know; where LIBRARIES has the same name, the entry here
 * counts. LIBRARIES comes through `import type`, which leaves nothing to load at run time.
 */
import type { LIBRARIES } from '@core/features/compile/services/libraries';
import { CoreReminders, CoreRemindersService } from '@core/features/reminders/services/reminders';
import { adapt, lazy } from './libraries/adapt';
import type { Differences } from '../known/services';
import { COMMENTS, COMMENTS_OFFLINE, COMMENTS_SYNC } from './libraries/comments';
import { COURSE_LOG, COURSE_OFFLINE, COURSE_SYNC } from './libraries/course';
import { IFRAME_UTILS } from './libraries/frames';
import { RATING, RATING_OFFLINE, RATING_SYNC } from './libraries/ratings';
import { CoreSitePlugins } from './siteplugins';

/**
 * What scripts and templates of plug-ins may use of the add-ons, beside what `core/features/compile/services/libraries.ts` lists.
 * The code of an add-on comes with its first use, so its functions all answer with promises here.
 */
export const ADDON_LIBRARIES = {
    CoreSitePlugins,

    // Services of the core whose functions plug-ins know with other parameters.
    CoreComments: COMMENTS,
    CoreCommentsOffline: COMMENTS_OFFLINE,
    CoreCommentsSync: COMMENTS_SYNC,
    CoreCourseLogHelper: COURSE_LOG,
    CoreCourseOffline: COURSE_OFFLINE,
    CoreCourseSync: COURSE_SYNC,
    CoreIframeUtils: IFRAME_UTILS,
    CoreRating: RATING,
    CoreRatingOffline: RATING_OFFLINE,
    CoreRatingSync: RATING_SYNC,
    CoreReminders: adapt(CoreReminders, {
        // This runs on the class and not on the service that adapt() passes first, so that
        // argument goes unused. When a plug-in gives no seconds, undefined is passed on and the
        // class decides what comes back.
        convertSecondsToValueAndUnit: (_, seconds?: number) =>
            CoreRemindersService.convertSecondsToValueAndUnit(seconds),
    }),

    // Add-ons.
    ...lazy({
        // The entries are functions, not imports already under way: a bare `import()` here would
        // fetch the add-on as soon as the table is built. The export is picked after the await
        // because import() answers with the whole module.
        AddonBadges: async () => (await import('@addons/badges/services/badges')).AddonBadges,
        AddonBlog: async () => (await import('@addons/blog/services/blog')).AddonBlog,
        // The four calendar names share one module. Importing a loaded module again gives the same
        // instance, so its adapters are made once, whichever name is asked for first.
        AddonCalendar: async () => (await import('./libraries/calendar')).CALENDAR,
        AddonCalendarHelper: async () => (await import('./libraries/calendar')).CALENDAR_HELPER,
        AddonCalendarOffline: async () => (await import('./libraries/calendar')).CALENDAR_OFFLINE,
        AddonCalendarSync: async () => (await import('./libraries/calendar')).CALENDAR_SYNC,
        AddonCompetency: async () => (await import('@addons/competency/services/competency')).AddonCompetency,
        AddonCompetencyHelper: async () =>
            (await import('@addons/competency/services/competency-helper')).AddonCompetencyHelper,
        AddonCourseCompletion: async () =>
            (await import('@addons/coursecompletion/services/coursecompletion')).AddonCourseCompletion,
        AddonMessages: async () => (await import('./libraries/messages')).MESSAGES,
        AddonMessagesOffline: async () => (await import('./libraries/messages')).MESSAGES_OFFLINE,
        AddonMessagesSync: async () => (await import('./libraries/messages')).MESSAGES_SYNC,
        AddonModAssign: async () => (await import('./libraries/assign')).ASSIGN,
        // The helper comes straight from the add-on, while the other assign entries go through an
        // adapter module. A method renamed in the helper is therefore renamed for plug-ins too,
        // unless an adapter is put in front of it.
        AddonModAssignHelper: async () =>
            (await import('@addons/mod/assign/services/assign-helper')).AddonModAssignHelper,
        AddonModAssignOffline: async () => (await import('./libraries/assign')).ASSIGN_OFFLINE,
        AddonModAssignSync: async () => (await import('./libraries/assign')).ASSIGN_SYNC,
        // libraries/activities imports the services of several add-ons statically, so the first
        // use of BBB, for example, also loads book, chat, IMSCP, LTI and survey. An entry that
        // must stay light should not be moved into that module.
        AddonModBBB: async () => (await import('./libraries/activities')).BBB,
        AddonModBook: async () => (await import('./libraries/activities')).BOOK,
        AddonModChat: async () => (await import('./libraries/activities')).CHAT,
        // A key is the name plug-ins call and its string the method that answers:
        // getChoiceByDataKey() runs getActivityByField(). A string leaves no room to reorder
        // arguments, so it fits where both take the same ones; otherwise a function is needed.
        AddonModChoice: async () =>
            adapt((await import('@addons/mod/choice/services/choice')).AddonModChoice, {
                getChoiceByDataKey: 'getActivityByField',
                invalidateChoiceData: 'invalidateActivities',
            }),
        AddonModChoiceOffline: async () => (await import('./libraries/activities')).CHOICE_OFFLINE,
        AddonModChoiceSync: async () => (await import('./libraries/activities')).CHOICE_SYNC,
        AddonModFolder: async () => (await import('@addons/mod/folder/services/folder')).AddonModFolder,
        AddonModForum: async () => (await import('./libraries/forum')).FORUM,
        AddonModForumOffline: async () => (await import('./libraries/forum')).FORUM_OFFLINE,
        AddonModForumSync: async () => (await import('./libraries/forum')).FORUM_SYNC,
        AddonModImscp: async () => (await import('./libraries/activities')).IMSCP,
        AddonModLti: async () => (await import('./libraries/activities')).LTI,
        AddonModPage: async () => (await import('@addons/mod/page/services/page')).AddonModPage,
        // With the adapter made in the loader, the first use of this service does not import
        // libraries/activities. AddonModQuizSync below does.
        AddonModQuiz: async () =>
            adapt((await import('@addons/mod/quiz/services/quiz')).AddonModQuiz, {
                getQuizByField: 'getActivityByField',
                logViewQuiz: 'logView',
            }),
        AddonModQuizHelper: async () => (await import('@addons/mod/quiz/services/quiz-helper')).AddonModQuizHelper,
        AddonModQuizOffline: async () => (await import('@addons/mod/quiz/services/quiz-offline')).AddonModQuizOffline,
        AddonModQuizSync: async () => (await import('./libraries/activities')).QUIZ_SYNC,
        AddonModResource: async () => (await import('./libraries/activities')).RESOURCE,
        AddonModSurvey: async () => (await import('./libraries/activities')).SURVEY,
        AddonModSurveyOffline: async () => (await import('./libraries/activities')).SURVEY_OFFLINE,
        AddonModSurveySync: async () => (await import('./libraries/activities')).SURVEY_SYNC,
        // Two similar names go to different methods here: getUrl() ends in getActivity(),
        // getUrlDataByKey() in getActivityByField(), which also takes the field to search by and
        // its value.
        AddonModUrl: async () =>
            adapt((await import('@addons/mod/url/services/url')).AddonModUrl, {
                getUrl: 'getActivity',
                getUrlDataByKey: 'getActivityByField',
                invalidateUrlData: 'invalidateActivities',
            }),
        AddonNotes: async () => (await import('@addons/notes/services/notes')).AddonNotes,
        AddonNotesOffline: async () => (await import('./libraries/notes')).NOTES_OFFLINE,
        AddonNotesSync: async () => (await import('./libraries/notes')).NOTES_SYNC,
        AddonNotifications: async () =>
            (await import('@addons/notifications/services/notifications')).AddonNotifications,
        AddonPrivateFiles: async () => (await import('@addons/privatefiles/services/privatefiles')).AddonPrivateFiles,
    }),
};

/**
 * The compiler names here what plug-ins know and don't get, or get in another form. Then give the service back what they know, or
 * put a function in front of it with `adapt()`.
 *
 * @public
 */
export const DIFFERENCES: Differences<Omit<typeof LIBRARIES, keyof typeof ADDON_LIBRARIES> & typeof ADDON_LIBRARIES> =
    'none';
