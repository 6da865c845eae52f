/*
 * Calls functions through ADDON_LIBRARIES with fixed lists of positional arguments, and compares
 * what they return and what the site is sent with what plug-ins count on. The calls stand in two
 * tables, and `run` carries out one entry of either. All of them share one signed-in account with
 * its database and one fake server, so an entry often relies on those before it. The offline table
 * leaves comments, ratings, notes and answers behind, and the online table expects them to be
 * sent. Entries therefore can't be reordered, removed or run alone without a look at the others.
 */
import { CALENDAR_SITE_SCHEMA } from '@addons/calendar/services/database/calendar';
import { CALENDAR_OFFLINE_SITE_SCHEMA } from '@addons/calendar/services/database/calendar-offline';
import { MESSAGES_OFFLINE_SITE_SCHEMA } from '@addons/messages/services/database/messages';
import { OFFLINE_SITE_SCHEMA as ASSIGN_SITE_SCHEMA } from '@addons/mod/assign/services/database/assign';
import { AddonModChoiceOffline } from '@addons/mod/choice/services/choice-offline';
import { OFFLINE_SITE_SCHEMA as FORUM_SITE_SCHEMA } from '@addons/mod/forum/services/database/offline';
import { SITE_SCHEMA as QUIZ_SITE_SCHEMA } from '@addons/mod/quiz/services/database/offline';
import { AddonModSurveyOffline } from '@addons/mod/survey/services/survey-offline';
import { NOTES_OFFLINE_SITE_SCHEMA } from '@addons/notes/services/database/notes';
import { COMMENTS_OFFLINE_SITE_SCHEMA } from '@core/features/comments/services/database/comments';
import { OFFLINE_SITE_SCHEMA as COURSE_SITE_SCHEMA } from '@core/features/course/services/database/course-offline';
import { SITE_SCHEMA as LOG_SITE_SCHEMA } from '@core/features/course/services/database/log';
import { RATINGS_SITE_SCHEMA } from '@core/features/rating/services/database/rating';
import { REMINDERS_SITE_SCHEMA } from '@core/features/reminders/services/database/reminders';
import { CoreLocalNotifications } from '@core/services/local-notifications';
import { CoreNetwork } from '@core/services/network';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { useAccounts } from '../../../../testing/unit/account';
import { ADDON_LIBRARIES } from './addon-libraries';

/**
 * The id of the signed-in user. It also stands as a plain 3 in expected texts: the sync id '5#3',
 * and the folder ending in reply_22_3, which is asked for without naming a user.
 */
const ME = 3;
/**
 * Passed explicitly as the user, to show that this late parameter is heeded. Submission 7 is
 * saved, read and deleted for user 8, while submission 5 belongs to the signed-in user and stays.
 */
const OTHER = 8;
/**
 * The expected calendar address holds this as `course=7`, so the two change together.
 */
const COURSE = 7;
/**
 * Spread into the arguments, so the order counts. The sync id joins the same values in the same
 * order: 'module#5#mod_data#8#entry'.
 */
const ITEM = ['module', 5, 'mod_data', 8, 'entry'];
/**
 * The first four arguments of the rating calls. Adding or deleting a rating puts the item's id
 * next, 21 or 22, while reading a whole set puts the set's id next, here 6.
 */
const RATED = ['mod_forum', 'post', 'module', 5];
/**
 * Seconds, not milliseconds. A reminder of 60 is expected at 1,999,999,940, and a list that starts
 * 1 day later is asked for from 2,000,086,400.
 */
const START = 2_000_000_000;
/**
 * The id in here doesn't decide what is stored: submitEvent takes it as its first argument, where
 * 0 makes a new event and 4 edits this one. There is no courseid, so the server's answers add
 * their own.
 */
const EVENT = { id: 4, name: 'Field trip', eventtype: 'user', timestart: START, timeduration: 0 };
/**
 * The end of the argument list for both ways to grade. Offline it follows assignment, user and
 * course, online only assignment and user. The leading 80 is what comes back as the stored grade.
 */
const GRADE = [80, 0, false, '', false, {}, { assignfeedbackcomments_editor: { text: 'Good', format: 1 } }];
/**
 * The server's answer for a single post. Its message is 'Old', so the 'New' that updatePost must
 * send can only come from the arguments of the call.
 */
const POST = { id: 21, discussionid: 6, subject: 'Reeds', message: 'Old', author: { id: ME }, timecreated: 1 };

/**
 * The first entry carries the table of contents as JSON text, the second is the file that it
 * refers to. The href 'tides.html' is found again as path '/' plus file name, which leads to the
 * file's address.
 */
const PACKAGE = [
    { type: 'content', content: '[{"title":"Tides","href":"tides.html","level":0}]' },
    { type: 'file', filepath: '/', filename: 'tides.html', fileurl: 'https://site.example/tides.html' },
];

/**
 * A call of a plug-in: the function, its arguments, what it returns and what the site gets. What is left out isn't looked at.
 */
type Call = [name: string, args: unknown[], result?: unknown, sent?: Record<string, unknown>];

/**
 * Members that aren't named may have any value. The named ones are still compared in full, also
 * when they are nested.
 */
const like = (members: object): unknown => expect.objectContaining(members);
/**
 * A list with exactly one entry, so that leftovers are noticed too. After submission 7 has been
 * deleted, getAllSubmissions has to give assignment 5 and nothing else.
 */
const one = (members: object): unknown => [like(members)];

/** Without a connection, in this order. */
const OFFLINE: Call[] = [
    ['CoreComments.addComment', ['Reeds', ...ITEM], false],
    ['CoreCommentsOffline.getComment', ITEM, like({ content: 'Reeds', itemid: 8 })],
    ['CoreCommentsOffline.removeComment', ITEM],
    ['CoreCommentsOffline.getAllComments', [], []],
    ['CoreCommentsOffline.saveComment', ['Sedge', ...ITEM], like({ content: 'Sedge', area: 'entry' })],
    ['CoreCommentsOffline.deleteComment', [40, ...ITEM], like({ commentid: 40 })],
    ['CoreCommentsOffline.getComments', ITEM, [like({ content: 'Sedge' }), like({ commentid: 40 })]],
    ['CoreCommentsOffline.getAllComments', [], [like({ content: 'Sedge' }), like({ commentid: 40 })]],
    ['CoreCommentsOffline.getAllDeletedComments', [], one({ commentid: 40 })],
    ['CoreCommentsOffline.removeDeletedComments', ITEM],
    ['CoreCommentsOffline.getDeletedComments', ITEM, []],
    ['CoreCommentsSync.getSyncId', ITEM, 'module#5#mod_data#8#entry'],

    ['CoreRating.addRating', [...RATED, 21, 6, COURSE, 10, 4, 9, 1]],
    ['CoreRatingOffline.addRating', [...RATED, 22, 6, COURSE, 10, 5, 9, 1]],
    ['CoreRatingOffline.getRatings', [...RATED, 6], [like({ itemid: 21, rating: 4 }), like({ itemid: 22, rating: 5 })]],
    ['CoreRatingOffline.hasRatings', [...RATED, 6], true],
    ['CoreRatingOffline.deleteRating', [...RATED, 21]],
    ['CoreRatingOffline.getRatings', [...RATED, 6], one({ itemid: 22 })],
    ['CoreRatingSync.getItemSetSyncId', [...RATED, 6], expect.stringContaining('mod_forum#post#module#5#6')],

    ['AddonNotesOffline.saveNote', [9, COURSE, 'personal', 'Late']],
    ['AddonNotesOffline.getAllNotes', [], one({ userid: 9, content: 'Late' })],
    ['AddonNotesOffline.getNotesForCourse', [COURSE], one({ content: 'Late' })],
    ['AddonNotesOffline.getNotesForUser', [8], []],
    ['AddonNotesOffline.getNotesWithPublishState', ['personal'], one({ content: 'Late' })],
    ['AddonNotesOffline.deleteNote', [12, COURSE]],
    ['AddonNotesOffline.getAllDeletedNotes', [], one({ noteid: 12 })],

    ['AddonModAssign.saveSubmission', [5, COURSE, { place: 'Pond' }, true, 100], false],
    ['AddonModAssign.submitForGrading', [5, COURSE, true, 100, true], false],
    ['AddonModAssignOffline.getSubmission', [5], like({ plugindata: { place: 'Pond' }, submitted: 1 })],
    ['AddonModAssign.saveSubmission', [7, COURSE, { place: 'Fen' }, true, 100, false, OTHER], false],
    ['AddonModAssignOffline.getSubmission', [7, OTHER], like({ plugindata: { place: 'Fen' } })],
    ['AddonModAssignOffline.deleteSubmission', [7, OTHER]],
    ['AddonModAssignOffline.getAllSubmissions', [], one({ assignid: 5, plugindata: { place: 'Pond' } })],
    ['AddonModAssignOffline.submitGradingForm', [6, 9, COURSE, ...GRADE]],
    ['AddonModAssignOffline.getAllSubmissionsGrade', [], one({ assignid: 6, userid: 9, grade: 80 })],
    ['AddonModAssignOffline.getAssignSubmissionsFormatted', [{ assignid: 6 }], []],
    ['AddonModAssignOffline.getAssignSubmissionsGradeFormatted', [{ userid: 9 }], one({ assignid: 6 })],
    ['AddonModAssignOffline.getAllAssigns', [], [5, 6]],
    ['AddonModAssignSync.getSelectedScaleId', ['Poor, Fair, Good', 'Fair'], 2],

    ['AddonModForum.replyPost', [21, 6, 2, 'News', COURSE, 'Re', 'Yes', {}, undefined, true], false],
    ['AddonModForumOffline.replyPost', [22, 6, 2, 'News', COURSE, 'Re', 'No', { private: true }]],
    ['AddonModForumOffline.getForumReplies', [2], [like({ postid: 21 }), like({ options: { private: true } })]],
    ['AddonModForumOffline.hasDiscussionReplies', [7], false],
    ['AddonModForumOffline.deleteReply', [21]],
    ['AddonModForumOffline.getAllReplies', [], one({ postid: 22, message: 'No' })],
    ['AddonModForumOffline.addNewDiscussion', [2, 'News', COURSE, 'Trip', 'Who?', {}, 0, 1000]],
    ['AddonModForumOffline.getNewDiscussion', [2, 1000], like({ subject: 'Trip', options: {} })],
    ['AddonModForumOffline.getAllNewDiscussions', [], one({ subject: 'Trip' })],
    ['AddonModForumOffline.deleteNewDiscussion', [2, 1000]],
    ['AddonModForumOffline.hasNewDiscussions', [2], false],
    ['AddonModForumOffline.addNewDiscussion', [2, 'News', COURSE, 'Trip', 'Who?', {}, 0, 1001, undefined, OTHER]],
    ['AddonModForumOffline.replyPost', [23, 6, 2, 'News', COURSE, 'Re', 'Me', {}, undefined, OTHER]],
    ['AddonModForumOffline.getNewDiscussions', [2, undefined, OTHER], one({ timecreated: 1001 })],
    ['AddonModForumOffline.getForumReplies', [2, undefined, OTHER], one({ postid: 23 })],
    ['AddonModForumOffline.deleteNewDiscussion', [2, 1001, undefined, OTHER]],
    ['AddonModForumOffline.deleteReply', [23, undefined, OTHER]],
    ['AddonModForumOffline.getReplyFolder', [2, 22], expect.stringMatching(/offlineforum\/2\/reply_22_3$/)],

    ['AddonCalendar.submitEvent', [0, { ...EVENT, description: { text: 'Boots' } }], like({ sent: false })],
    ['AddonCalendarOffline.getAllEditedEvents', [], one({ name: 'Field trip', description: 'Boots' })],
    ['AddonCalendar.submitEvent', [4, EVENT, { forceOffline: true, reminders: [{ time: 60 }] }], like({ sent: false })],
    ['AddonCalendarHelper.getEventReminders', [4, START], one({ timestamp: START - 60 })],
    ['AddonCalendarOffline.hasEditedEvents', [], true],
    ['AddonCalendar.deleteEvent', [4, 'Field trip', false, true], false],
    ['AddonCalendarOffline.getDeletedEvent', [4], like({ name: 'Field trip' })],
    ['AddonCalendarOffline.getAllDeletedEvents', [], one({ id: 4 })],
    ['AddonCalendarOffline.getAllEventsIds', [], [4, expect.any(Number)]],
    ['AddonCalendar.storeEventInLocalDb', [EVENT, { addDefaultReminder: false }]],
    ['AddonCalendar.getEventFromLocalDb', [4], like({ name: 'Field trip' })],
    ['AddonCalendar.getAllEventsFromLocalDb', [], one({ id: 4 })],
    ['AddonCalendarHelper.getEventIcon', ['course'], 'fas-graduation-cap'],
    ['AddonCalendarHelper.getOfflineMonthWeeks', [2026, 2], like({ weeks: expect.any(Array) })],

    ['AddonModChoiceOffline.saveResponse', [5, 'Which day?', COURSE, [1, 2], false]],
    ['AddonModChoiceOffline.getResponse', [5], like({ userid: ME, responses: [1, 2], deleting: false })],
    ['AddonModChoiceOffline.getResponses', [], one({ choiceid: 5, responses: [1, 2] })],
    ['AddonModChoiceOffline.saveResponse', [6, 'Which week?', COURSE, [3], false]],
    ['AddonModChoiceOffline.deleteResponse', [6]],
    ['AddonModChoiceOffline.hasResponse', [6], false],
    ['AddonModChoiceSync.getSyncId', [5, ME], '5#3'],

    ['AddonModSurveyOffline.saveAnswers', [5, 'Your week', COURSE, [{ key: 'q11', value: '3' }]]],
    ['AddonModSurveyOffline.getAllData', [], one({ answers: '[{"key":"q11","value":"3"}]' })],
    ['AddonModSurveyOffline.saveAnswers', [6, 'Your day', COURSE, []]],
    ['AddonModSurveyOffline.deleteSurveyAnswers', [6]],
    ['AddonModSurveyOffline.hasAnswers', [6], false],
    ['AddonModQuizSync.hasDataToSync', [5], false],

    ['CoreCourseOffline.markCompletedManually', [50, true, COURSE], like({ offline: true })],
    ['CoreCourseLogHelper.storeOffline', ['view_page', { pageid: 2, tab: 1 }, 'mod_page', 2]],
    ['CoreCourseLogHelper.deleteWSLogs', ['view_page', { tab: 1, pageid: 2 }]],
    ['CoreCourseLogHelper.getLogs', ['mod_page', 2], []],
    ['CoreReminders.convertSecondsToValueAndUnit', [7200], { value: 2, unit: 3600 }],
];

/** The event that was made without a connection has the site's id by then. */
const NEW_IDS = expect.toSatisfy((ids: object) => String(Object.values(ids)) === '4');

/** With a connection again: what waits is sent, and the site is asked. */
const ONLINE: Call[] = [
    ['CoreCommentsSync.syncComments', ITEM, like({ updated: true }), { 'comments[0][content]': 'Sedge' }],
    ['CoreComments.addCommentOnline', ['<b>', ...ITEM], { id: 41 }, { 'comments[0][content]': '&lt;b&gt;' }],
    ['CoreComments.addCommentsOnline', [[]], []],
    ['CoreComments.deleteCommentsOnline', [[41], ...ITEM], undefined, { 'comments[0]': '41' }],
    ['CoreRatingSync.syncItemSet', [...RATED, 6], { updated: [22], warnings: [] }, { itemid: '22', rating: '5' }],
    ['AddonNotesSync.syncAllNotes', [undefined, true], undefined, { 'notes[0][text]': 'Late' }],
    ['AddonModChoiceSync.syncChoice', [5], like({ updated: true }), { 'responses[1]': '2' }],
    ['AddonModSurveySync.syncSurvey', [5], like({ updated: true }), { 'answers[0][value]': '3' }],
    ['CoreCourseSync.syncCourse', [COURSE, 'Wetlands'], like({ warnings: one({ message: expect.any(String) }) })],
    // Work that was stored a moment after the last synchronisation doesn't wait for the next one.
    ['CoreCourseOffline.markCompletedManually', [51, true, COURSE]],
    ['CoreCourseSync.syncCourseIfNeeded', [COURSE], like({ updated: true })],
    ['CoreCourseOffline.markCompletedManually', [52, true, COURSE]],
    ['CoreCourseSync.syncCoursesCompletion', [], undefined, { cmid: '52' }],
    ['CoreCourseLogHelper.storeOffline', ['view_page', { pageid: 2 }, 'mod_page', 2]],
    ['CoreCourseLogHelper.syncSite', [], undefined, { pageid: '2' }],
    ['CoreCourseLogHelper.storeOffline', ['view_page', { pageid: 3 }, 'mod_page', 2]],
    ['CoreCourseLogHelper.syncSite', [], undefined, { pageid: '3' }],
    ['AddonMessagesOffline.saveMessage', [9, 'Reeds']],
    ['AddonMessagesSync.syncAllDiscussions', [], undefined, { 'messages[0][text]': 'Reeds' }],
    ['AddonMessagesOffline.saveMessage', [9, 'Sedge']],
    ['AddonMessagesSync.syncAllDiscussions', [], undefined, { 'messages[0][text]': 'Sedge' }],
    ['CoreComments.addComment', ['Rush', ...ITEM], like({ id: 41 })],

    ['AddonModAssign.getAssignmentByField', [COURSE, 'id', 5], like({ cmid: 50 })],
    ['AddonModAssign.submitGradingFormOnline', [5, 9, ...GRADE], undefined, { assignmentid: '5', userid: '9' }],
    ['AddonModAssign.saveSubmission', [8, COURSE, { place: 'Sea' }, false, 1], true, { 'plugindata[place]': 'Sea' }],
    [
        'AddonModAssign.saveSubmission',
        [8, COURSE, { place: 'Bay' }, false, 1, false, OTHER],
        true,
        { assignmentid: '8' },
    ],
    [
        'AddonModAssign.saveSubmission',
        [8, COURSE, { place: 'Sky' }, true, 1, false, OTHER],
        true,
        { assignmentid: '8' },
    ],

    ['AddonModForum.getForumById', [COURSE, 2], like({ cmid: 20 })],
    ['AddonModForum.canAddDiscussionToAll', [2], like({ status: true }), { groupid: '-1' }],
    ['AddonModForum.getDiscussionPost', [2, 6, 21], like({ subject: 'Reeds' }), { postid: '21' }],
    ['AddonModForum.replyPostOnline', [21, 'Re', 'Yes', {}], 23, { postid: '21', message: 'Yes' }],
    ['AddonModForum.updatePost', [21, 'Reeds', 'New', {}], true, { postid: '21', message: 'New' }],
    ['AddonModForum.deletePost', [21], { status: true }, { wsfunction: 'mod_forum_delete_post', postid: '21' }],
    ['AddonModForum.invalidateDiscussionPosts', [6, 2]],

    ['AddonCalendar.getEvent', [4], like({ name: 'Field trip' }), { eventid: '4' }],
    ['AddonCalendar.getUpcomingEvents', [9], { events: one({ courseid: 9 }) }],
    [
        'AddonCalendar.getEventsList',
        [START, 1, 2],
        one({ courseid: 9 }),
        { 'options[timestart]': String(START + 86400) },
    ],
    ['AddonCalendar.getAllowedEventTypes', [COURSE], { user: true, course: true }],
    ['AddonCalendar.getViewUrl', ['day', 5, 7], expect.stringContaining('/calendar/view.php?view=day&time=5&course=7')],
    ['AddonCalendar.getEventType', [EVENT], 'user'],
    ['AddonCalendar.submitEventOnline', [4, EVENT], like({ id: 4 }), { formdata: expect.stringContaining('id=4') }],
    ['AddonCalendar.invalidateDayEvents', [2026, 5, 1]],
    [
        'AddonCalendarSync.syncEvents',
        [],
        like({ events: expect.arrayContaining(one({ id: 4 }) as unknown[]), offlineIdMap: NEW_IDS, deleted: [4] }),
    ],

    ['AddonModSurvey.getSurvey', [COURSE, 50], like({ id: 5 })],
    ['AddonModSurvey.getSurveyById', [COURSE, 5], like({ coursemodule: 50 })],
    ['AddonModChat.getChat', [COURSE, 30], like({ id: 3 })],
    ['AddonModChat.invalidateAllSessions', [3]],
    ['AddonModBBB.getBBB', [COURSE, 40], like({ id: 4 })],
    ['AddonModBBB.invalidateRecordings', [4, 0]],
    [
        'AddonModBook.getTocList',
        [[{ content: '[{"title":"One","href":"12/index.html"}]' }]],
        one({ id: 12, title: 'One' }),
    ],
    ['AddonModResource.logView', [5, 'Tide table'], undefined, { resourceid: '5' }],
    ['AddonModLti.isLaunchViaSiteDisabled', [], false],
    ['AddonModBBB.getRecordings', [4], like({ columns: [], parsedData: [{ recording: 'Tides' }] })],
    ['AddonModChat.getChatUsers', ['s1'], like({ users: one({ id: ME }) })],
    ['AddonModImscp.createItemList', [PACKAGE], [{ href: 'tides.html', title: 'Tides', level: 0 }]],
    ['AddonModImscp.getFileUrlFromContents', [PACKAGE, 'tides.html'], 'https://site.example/tides.html'],
    [
        'AddonMessages.getConversation',
        [3, true, null, 0, 5, 0, 10],
        like({ id: 3 }),
        { messagelimit: '5', memberlimit: '10' },
    ],
    ['AddonModQuiz.getQuizByField', [COURSE, 'id', 5], like({ coursemodule: 55 })],
];

// The groups inside run in the order in which they are written. The one with a connection must
// stay last, as it sends what the one without has stored.
describe('what plug-ins call, with the parameters that they have always given', () => {
    // The tables for what the calls store on the device. A call that writes to a new table needs
    // its schema in this list. With `multi`, the list is added to others under the same token
    // instead of taking their place.
    const { network, server, signIn } = useAccounts([
        {
            provide: CORE_SITE_SCHEMAS,
            useValue: [
                AddonModChoiceOffline.schema,
                AddonModSurveyOffline.schema,
                ASSIGN_SITE_SCHEMA,
                CALENDAR_OFFLINE_SITE_SCHEMA,
                CALENDAR_SITE_SCHEMA,
                COMMENTS_OFFLINE_SITE_SCHEMA,
                COURSE_SITE_SCHEMA,
                FORUM_SITE_SCHEMA,
                LOG_SITE_SCHEMA,
                MESSAGES_OFFLINE_SITE_SCHEMA,
                NOTES_OFFLINE_SITE_SCHEMA,
                QUIZ_SITE_SCHEMA,
                RATINGS_SITE_SCHEMA,
                REMINDERS_SITE_SCHEMA,
            ],
            multi: true,
        },
    ]);
    // The tables name functions by text, so the types are given up here and the compiler checks
    // neither names nor arguments. A wrong name shows only when its test runs.
    const libraries = ADDON_LIBRARIES as unknown as Record<string, Record<string, (...args: unknown[]) => unknown>>;

    // Carries out one entry: clears the record of requests, makes the call, then checks the answer
    // and the requests, as far as the entry says something about them.
    const run = async ([name, args, result, sent]: Call): Promise<void> => {
        // 'CoreRating.addRating' becomes the service 'CoreRating' and its member 'addRating'.
        const [service, member] = name.split('.');
        // Only requests of this call may count. Three entries in a row expect assignmentid '8',
        // and with the old requests still there, the first would satisfy the other two.
        network.requests = [];

        // Awaiting does no harm to functions that return a plain value. A rejection isn't caught,
        // so it fails the test even when the entry expects nothing.
        const answer = await libraries[service][member](...args);
        // Compared with undefined and not just tested for truth, because many entries expect
        // false. An explicit undefined fills the place of the result when only the request
        // matters, as for syncAllNotes.
        if (result !== undefined) {
            // Strict about lists and values, but a member that is undefined counts as absent.
            expect(answer).toEqual(result);
        }
        if (sent) {
            // One fitting request is enough, and others may go out beside it. Bodies are flat and
            // hold text, so the place in a submission is looked for as 'plugindata[place]' and the
            // user 9 as '9'.
            expect(network.requests.map(({ body }) => body)).toContainEqual(expect.objectContaining(sent));
        }
    };

    // Runs once for both groups and not before each test, so that what one call stores is still
    // there for the next.
    beforeAll(async () => {
        // Makes an answer function for a list of activities: list('chats', chat) returns a
        // function that gives { chats: [chat], warnings: [] }.
        const list =
            (name: string, ...activities: object[]) =>
            () => ({ [name]: activities, warnings: [] });
        // The same event under id 5 and in course 9. The upcoming view below adds another one of
        // course 8, and getUpcomingEvents for course 9 must return just the first, so the choice
        // has to be made in the app.
        const events = [{ ...EVENT, id: 5, courseid: 9 }];
        // Adds to the functions that the server already has and replaces those of the same name.
        Object.assign(server.functions, {
            // The id 41 comes back from addCommentOnline and addComment, and is the one that
            // deleteCommentsOnline is then given.
            core_comment_add_comments: () => [{ id: 41 }],
            core_comment_delete_comments: () => [],
            core_rating_add_rating: () => ({ success: true, warnings: [] }),
            core_notes_create_notes: () => [{ noteid: 13 }],
            core_notes_delete_notes: () => [],
            core_enrol_get_users_courses: () => [],
            // Gives event 4 whatever id is asked for, so the request itself is checked for eventid
            // '4'.
            core_calendar_get_calendar_event_by_id: () => ({ event: EVENT }),
            core_calendar_get_calendar_upcoming_view: () => ({ events: [...events, { ...EVENT, id: 6, courseid: 8 }] }),
            core_calendar_get_calendar_events: () => ({ events }),
            core_calendar_get_allowed_event_types: () => ({ allowedeventtypes: ['user', 'course'] }),
            core_calendar_delete_calendar_events: () => null,
            // Also answers for the event that was made offline. Synchronising must therefore map
            // its temporary id to 4, and NEW_IDS accepts only a map with that single value.
            core_calendar_submit_create_update_form: () => ({ event: EVENT }),
            mod_assign_get_assignments: () => ({ courses: [{ id: COURSE, assignments: [{ id: 5, cmid: 50 }] }] }),
            // An empty list means that the site has no warnings, and saveSubmission is expected to
            // turn it into true.
            mod_assign_save_submission: () => [],
            mod_assign_submit_grading_form: () => [],
            mod_forum_get_forums_by_courses: () => [{ id: 2, cmid: 20 }],
            // Whether a discussion may go to everyone is asked with the group '-1', which the
            // entry for canAddDiscussionToAll looks for.
            mod_forum_can_add_discussion: () => ({ status: true }),
            mod_forum_get_discussion_post: () => ({ post: POST }),
            // replyPostOnline must return this bare number, not the object around it.
            mod_forum_add_discussion_post: () => ({ postid: 23 }),
            mod_forum_update_discussion_post: () => ({ status: true }),
            mod_forum_delete_post: () => ({ status: true }),
            // No options are needed: the stored answer [1, 2] is sent by its ids, and
            // 'responses[1]' has to be '2'.
            mod_choice_get_choice_options: () => ({ options: [], warnings: [] }),
            mod_choice_submit_choice_response: () => ({ answers: [], warnings: [] }),
            mod_survey_get_surveys_by_courses: list('surveys', { id: 5, coursemodule: 50, surveydone: false }),
            mod_survey_submit_answers: () => ({ status: true, warnings: [] }),
            // The rows come as JSON text inside the answer. getRecordings has to parse them, so
            // its result holds parsedData with a real object.
            mod_bigbluebuttonbn_get_recordings: () => ({
                tabledata: { columns: [], data: '[{"recording":"Tides"}]' },
                warnings: [],
            }),
            mod_chat_get_chat_users: () => ({ users: [{ id: ME }], warnings: [] }),
            // The answer is the same for any limits. That 5 and 10 end up as the limits for
            // messages and members can only be seen in the request.
            core_message_get_conversation: () => ({ id: 3, members: [], messages: [] }),
            mod_chat_get_chats_by_courses: list('chats', { id: 3, coursemodule: 30 }),
            mod_bigbluebuttonbn_get_bigbluebuttonbns_by_courses: list('bigbluebuttonbns', { id: 4, coursemodule: 40 }),
            mod_resource_view_resource: () => ({ status: true }),
            mod_quiz_get_quizzes_by_courses: list('quizzes', { id: 5, coursemodule: 55 }),
        });
        // One of the calls stores an event with a reminder. With this spy, nothing is handed to
        // the device's notifications in any of the tests.
        vi.spyOn(CoreLocalNotifications.instance, 'schedule').mockResolvedValue();
        // Comes last, so that the answers and the spy are in place for whatever signing in sets
        // off.
        await signIn();
    });

    describe('without a connection', () => {
        // The name `network` hides the outer one inside this hook. Here it is the spy, while `run`
        // goes on using the recorder of requests.
        beforeAll(() => {
            const network = vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);

            // Vitest runs a function that beforeAll returns once the group is done. Without it the
            // app would stay offline, and the calls of the second group would store their work
            // instead of sending it.
            return () => network.mockRestore();
        });

        // The title shows the call as it would be written. JSON puts brackets around the arguments
        // and slice takes them off, which gives AddonNotesOffline.getNotesForCourse(7). An
        // undefined argument appears as null there, but `run` gets the entry itself, unchanged.
        test.each(OFFLINE.map(call => [`${call[0]}(${JSON.stringify(call[1]).slice(1, -1)})`, call] as const))(
            '%s',
            (_, call) => run(call),
        );
    });

    test('values of add-ons are there at once, and unknown functions are named', async () => {
        // Read without a call or await: a plug-in that uses the value directly must get the number
        // and not a promise of it.
        expect(libraries['AddonModAssignSync']['syncInterval']).toBe(300_000);
        // Even a name that the library doesn't know can be called. The call rejects, and its
        // message holds service and function, which tells the author of a plug-in what was asked
        // for.
        await expect(libraries['AddonModBook']['getPages']()).rejects.toThrow('AddonModBook.getPages');
    });

    describe('with a connection', () => {
        // Titles can repeat here, as syncSite and syncAllDiscussions are called twice with the
        // same arguments. The stored entry before each call differs, and so does the text that
        // must be sent: 'Reeds' the first time, 'Sedge' the second.
        test.each(ONLINE.map(call => [`${call[0]}(${JSON.stringify(call[1]).slice(1, -1)})`, call] as const))(
            '%s',
            (_, call) => run(call),
        );
    });
});
