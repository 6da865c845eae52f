/*
 * Builds the notifications table from one of two lists, chosen by the site's catalogue: mixed news
 * for the college, lesson reminders for anything else. Both lists leave out the id, because it is
 * given only after sorting, counting from 1 at the newest. The numbers therefore run across all
 * recipients, and a new entry shifts the ids of everything older. The constants after the lists
 * name what people can choose to hear of and how it reaches them.
 */
import { getModuleId } from '../kit/activities';
import { daysAgo, hoursAgo } from '../kit/clock';
import { defineTable } from '../kit/table';
import type { Site } from '../site';
import { COURSES } from './courses';
import { STUDENT_ID, TEACHER_ID } from './people';

export interface SiteNotification {
    id: number;
    user: number;
    /** Missing when the site itself speaks. */
    from?: number;
    /**
     * May carry markup too, as the one about graded spelling does.
     */
    subject: string;
    /** HTML */
    message: string;
    component: string;
    /**
     * Component and event type together can spell the key of a kind below, as mod_assign and
     * assign_notification do.
     */
    eventtype: string;
    /** Begins with a slash. */
    contexturl?: string;
    customdata?: Record<string, unknown>;
    timecreated: number;
    /**
     * 0 while unread, otherwise a moment no earlier than timecreated.
     */
    timeread: number;
}

/** What the parts of the site have told people. */
export const notifications = defineTable<SiteNotification>('notifications', site =>
    (site.settings.catalogue === 'college' ? describeNews(site) : describeLessons())
        .sort((a, b) => b.timecreated - a.timecreated)
        .map((notification, index) => ({ ...notification, id: index + 1 })),
);

/**
 * The order of entries here is free, because the table sorts them. The site's url goes into links
 * inside messages and customdata, while contexturl stays relative to the site.
 */
function describeNews({ url }: Site): Omit<SiteNotification, 'id'>[] {
    // Spreads other last, so an entry can replace any default, such as the student as recipient or
    // the unread state. A message passed through other would lose the paragraph tags that are put
    // round the third argument.
    const tell = (
        time: number,
        subject: string,
        message: string,
        other: Partial<SiteNotification> = {},
    ): Omit<SiteNotification, 'id'> => ({
        user: STUDENT_ID,
        subject,
        message: `<p>${message}</p>`,
        component: 'orvela',
        eventtype: 'instantmessage',
        timecreated: time,
        timeread: 0,
        ...other,
    });

    // The generated water levels count down as the days go back: index 0 is day 28, created 8 days
    // ago, at 40 cm, and index 27 is day 1, created 35 days ago, at 40 + 27 % 5 = 42 cm. All of
    // them were read 7 days ago, which is later than the newest was created.
    return [
        tell(
            daysAgo(3),
            'Daniel Lindqvist has graded <em>Spelling, as often as you like</em>',
            `Have a look at what he wrote: <a href="${url}/grade/report/user/index.php?id=${COURSES.german}">your grades</a>.`,
            {
                from: TEACHER_ID,
                component: 'mod_assign',
                eventtype: 'assign_notification',
                contexturl: `/mod/assign/view.php?id=${getModuleId('assign', 24)}`,
                customdata: { courseid: COURSES.german },
            },
        ),
        tell(hoursAgo(3), 'You have got a badge: Friend of the moorhen', 'Well done! It is yours for a year.', {
            component: 'orvela',
            eventtype: 'badgerecipientnotice',
            contexturl: '/badges/badge.php?hash=5a1f0c3be8d94772',
        }),
        tell(hoursAgo(20), 'Your plan: somebody has written a comment', 'Three notebooks are enough, says Daniel.', {
            from: TEACHER_ID,
            eventtype: 'competencyplancomment',
            contexturl: '/admin/tool/lp/plan.php?id=1',
        }),
        tell(daysAgo(2), 'Maya, you may like this', 'People who finished Wetland Ecology also read birds.', {
            component: 'analytics',
            eventtype: 'insights',
            contexturl: '/report/insights/insights.php?id=1',
            customdata: { appurl: `${url}/report/insights/action.php?action=useful&predictionid=1` },
        }),
        tell(daysAgo(6), 'New sign-in', 'Somebody has signed in as you on a new device. Was it you?', {
            eventtype: 'newlogin',
            timeread: daysAgo(6),
        }),
        ...Array.from({ length: 28 }, (_, index) =>
            tell(daysAgo(8 + index), `Water level, day ${28 - index}`, `${40 + (index % 5)} cm at the north gate.`, {
                component: 'mod_page',
                eventtype: 'updated',
                contexturl: `/mod/page/view.php?id=${getModuleId('page', 5)}`,
                timeread: daysAgo(7),
            }),
        ),
        tell(daysAgo(3), 'Maya Okafor has handed in A polite complaint', 'It waits for you.', {
            user: TEACHER_ID,
            from: STUDENT_ID,
            component: 'mod_assign',
            eventtype: 'assign_notification',
            contexturl: `/mod/assign/view.php?id=${getModuleId('assign', 28)}`,
        }),
    ];
}

/**
 * Weekly reminders for the student, already newest first: index 0 is lesson 26 with an age of 0
 * days, and index 25 is lesson 1, 25 * 7 = 175 days old.
 */
function describeLessons(): Omit<SiteNotification, 'id'>[] {
    // Indexes 0 to 21 stay unread. The other four, lessons 4 to 1, were read a day after they
    // came: index 22 was created 154 days ago and read 153 days ago.
    return Array.from({ length: 26 }, (_, index) => ({
        user: STUDENT_ID,
        subject: `Lesson ${26 - index} is tomorrow`,
        message: '<p>Bring the blue book.</p>',
        component: 'orvela',
        eventtype: 'instantmessage',
        timecreated: daysAgo(index * 7),
        timeread: index < 22 ? 0 : daysAgo(index * 7 - 1),
    }));
}

/** What people can choose to hear of. */
export const NOTIFICATION_KINDS = [
    {
        name: 'Assignment',
        kinds: [{ key: 'message_provider_mod_assign_assign_notification', name: 'Assignment notifications' }],
    },
    {
        name: 'Forum',
        kinds: [
            { key: 'message_provider_mod_forum_posts', name: 'Subscribed forum posts' },
            { key: 'message_provider_mod_forum_digests', name: 'Forum digests' },
        ],
    },
    {
        name: 'Quiz',
        kinds: [{ key: 'message_provider_mod_quiz_confirmation', name: 'Confirmation of your own quiz submissions' }],
    },
    {
        name: 'System',
        kinds: [
            { key: 'message_provider_orvela_badgerecipientnotice', name: 'Badge recipient notifications' },
            { key: 'message_provider_orvela_newlogin', name: 'New login notifications', locked: true },
            { key: 'message_provider_orvela_insights', name: 'Insights generated by prediction models' },
        ],
    },
];

/** Ways of delivery, by their names. */
export const PROCESSORS = { popup: 'Web', email: 'Email', airnotifier: 'Mobile' };

/** Comes with a plug-in. */
export const LETTER_PROCESSOR = { letter: 'Letter' };
