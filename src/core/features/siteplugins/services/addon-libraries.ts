import { CoreCourseSync } from '@core/features/course/services/sync';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import { adapt, lazy } from './libraries/adapt';
import { COMMENTS, COMMENTS_OFFLINE, COMMENTS_SYNC } from './libraries/comments';
import { IFRAME_UTILS } from './libraries/frames';
import { RATING, RATING_OFFLINE, RATING_SYNC } from './libraries/ratings';
import { syncAll } from './libraries/stored-work';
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
    CoreCourseSync: adapt(CoreCourseSync, {
        syncCourse: (sync, courseId: number, _name?: string, siteId?: string) => sync.syncCourse(courseId, siteId),
        syncCourseIfNeeded: (sync, courseId: number, _name?: string, siteId?: string) =>
            sync.syncCourse(courseId, siteId),
        syncCourseCompletion: (sync, courseId: number, _name?: string, siteId?: string) =>
            sync.syncCourse(courseId, siteId),
        syncCoursesCompletion: syncAll,
    }),
    CoreIframeUtils: IFRAME_UTILS,
    CoreRating: RATING,
    CoreRatingOffline: RATING_OFFLINE,
    CoreRatingSync: RATING_SYNC,

    // Add-ons.
    AddonBadges: lazy(async () => (await import('@addons/badges/services/badges')).AddonBadges),
    AddonBlog: lazy(async () => (await import('@addons/blog/services/blog')).AddonBlog),
    AddonCalendar: lazy(async () => (await import('./libraries/calendar')).CALENDAR),
    AddonCalendarHelper: lazy(async () => (await import('./libraries/calendar')).CALENDAR_HELPER),
    AddonCalendarOffline: lazy(async () => (await import('./libraries/calendar')).CALENDAR_OFFLINE),
    AddonCalendarSync: lazy(async () => (await import('./libraries/calendar')).CALENDAR_SYNC),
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
    AddonMessagesSync: lazy(async () => (await import('@addons/messages/services/messages-sync')).AddonMessagesSync, {
        syncAllDiscussions: syncAll,
    }),
    AddonModAssign: lazy(async () => (await import('./libraries/assign')).ASSIGN),
    AddonModAssignHelper: lazy(
        async () => (await import('@addons/mod/assign/services/assign-helper')).AddonModAssignHelper,
    ),
    AddonModAssignOffline: lazy(async () => (await import('./libraries/assign')).ASSIGN_OFFLINE),
    AddonModAssignSync: lazy(async () => (await import('./libraries/assign')).ASSIGN_SYNC),
    AddonModBBB: lazy(async () => (await import('./libraries/activities')).BBB),
    AddonModBook: lazy(async () => (await import('./libraries/activities')).BOOK),
    AddonModChat: lazy(async () => (await import('./libraries/activities')).CHAT),
    AddonModChoice: lazy(async () => (await import('@addons/mod/choice/services/choice')).AddonModChoice, {
        getChoiceByDataKey: 'getActivityByField',
        invalidateChoiceData: 'invalidateActivities',
    }),
    AddonModChoiceOffline: lazy(async () => (await import('./libraries/activities')).CHOICE_OFFLINE),
    AddonModChoiceSync: lazy(async () => (await import('./libraries/activities')).CHOICE_SYNC),
    AddonModFolder: lazy(async () => (await import('@addons/mod/folder/services/folder')).AddonModFolder),
    AddonModForum: lazy(async () => (await import('./libraries/forum')).FORUM),
    AddonModForumOffline: lazy(async () => (await import('./libraries/forum')).FORUM_OFFLINE),
    AddonModForumSync: lazy(async () => (await import('./libraries/forum')).FORUM_SYNC),
    AddonModImscp: lazy(async () => (await import('./libraries/activities')).IMSCP),
    AddonModLti: lazy(async () => (await import('./libraries/activities')).LTI),
    AddonModPage: lazy(async () => (await import('@addons/mod/page/services/page')).AddonModPage),
    AddonModQuiz: lazy(async () => (await import('@addons/mod/quiz/services/quiz')).AddonModQuiz, {
        getQuizByField: 'getActivityByField',
        logViewQuiz: 'logView',
    }),
    AddonModQuizHelper: lazy(async () => (await import('@addons/mod/quiz/services/quiz-helper')).AddonModQuizHelper),
    AddonModQuizOffline: lazy(async () => (await import('@addons/mod/quiz/services/quiz-offline')).AddonModQuizOffline),
    AddonModQuizSync: lazy(async () => (await import('./libraries/activities')).QUIZ_SYNC),
    AddonModResource: lazy(async () => (await import('./libraries/activities')).RESOURCE),
    AddonModSurvey: lazy(async () => (await import('@addons/mod/survey/services/survey')).AddonModSurvey, {
        getSurvey: 'getActivity',
        getSurveyById: (surveys, courseId: number, surveyId: number, options?: ActivityWsOptions) =>
            surveys.getActivityByField(courseId, 'id', surveyId, options),
        getSurveyDataByKey: 'getActivityByField',
        invalidateSurveyData: 'invalidateActivities',
    }),
    AddonModSurveyOffline: lazy(async () => (await import('./libraries/activities')).SURVEY_OFFLINE),
    AddonModSurveySync: lazy(async () => (await import('./libraries/activities')).SURVEY_SYNC),
    AddonModUrl: lazy(async () => (await import('@addons/mod/url/services/url')).AddonModUrl, {
        getUrl: 'getActivity',
        getUrlDataByKey: 'getActivityByField',
        invalidateUrlData: 'invalidateActivities',
    }),
    AddonNotes: lazy(async () => (await import('@addons/notes/services/notes')).AddonNotes),
    AddonNotesOffline: lazy(async () => (await import('./libraries/notes')).NOTES_OFFLINE),
    AddonNotesSync: lazy(async () => (await import('./libraries/notes')).NOTES_SYNC),
    AddonNotifications: lazy(
        async () => (await import('@addons/notifications/services/notifications')).AddonNotifications,
    ),
    AddonPrivateFiles: lazy(async () => (await import('@addons/privatefiles/services/privatefiles')).AddonPrivateFiles),
};
