/*
 * Brings notifications into the one shape that screens use, whether they come as the site's own
 * record or as a push. A push is first rewritten as such a record by convertPushToMessage, then
 * takes the same path through formatNotification. That one fills in text, read state, course and
 * picture, and then lets two helpers look up the icon and the sender at the same time. All of them
 * write into the same object, so the caller's record is changed as well.
 */
import { CoreCourseModuleDelegate } from '@core/features/course/services/module-delegate';
import type { PushNotificationData } from '@core/features/pushnotifications/services/push-delegate';
import { CoreUser, CoreUserProvider } from '@core/features/user/services/user';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import type { FormattedNotification, NotificationMessage } from '../types';

const ACTIVITY_PREFIX = 'mod_';
/**
 * Matches when id is the first parameter: "course/view.php?id=42" gives "42", while
 * "course/view.php?lang=en&id=42" gives nothing.
 */
const COURSE_LINK = /course\/view\.php\?id=(\d+)/;

/** Completes the record in place. */
export async function formatNotification(notification: NotificationMessage): Promise<FormattedNotification> {
    const formatted = notification as unknown as FormattedNotification;
    const { component = '', fullmessagehtml, fullmessage, smallmessage, timeread, useridfrom } = notification;
    // A record that was formatted before already holds an object here, which is kept as it is.
    // JSON that says null becomes an empty record.
    const customdata: Record<string, unknown> | undefined =
        typeof notification.customdata === 'string'
            ? (CoreTextUtils.parseJSON<Record<string, unknown> | null>(notification.customdata, {}) ?? {})
            : notification.customdata;
    const picture = customdata?.['notificationpictureurl'] || customdata?.['notificationiconurl'];

    Object.assign(formatted, {
        mobiletext: fullmessagehtml || fullmessage || smallmessage || '',
        orvelacomponent: notification.component,
        notification: 1,
        notif: 1,
        read: timeread > 0,
        customdata,
    } satisfies Partial<FormattedNotification>);

    if (customdata?.['courseid']) {
        formatted.courseid = customdata['courseid'] as number;
    } else if (!formatted.courseid) {
        // Without a match exec gives null, the empty array takes its place, and courseid ends up
        // undefined instead of NaN.
        const [, courseId] = COURSE_LINK.exec(fullmessagehtml ?? '') ?? [];
        formatted.courseid = courseId ? parseInt(courseId, 10) : undefined;
    }
    if (picture) {
        formatted.imgUrl = String(picture);
    }

    // Has to come after courseid is set, since addSender asks for the sender's profile in that
    // course. Both helpers ignore failed lookups, so a missing icon or profile doesn't cost the
    // notification.
    await Promise.all([
        !formatted.iconurl && component.startsWith(ACTIVITY_PREFIX) && addIcon(formatted, component),
        useridfrom > 0 && addSender(formatted),
    ]);

    return formatted;
}

export async function convertPushToMessage(push: PushNotificationData): Promise<FormattedNotification> {
    const site = CoreSites.getCurrentSite();
    const { customdata, senderImage, message = '' } = push;

    if (senderImage && customdata && !customdata['notificationiconurl']) {
        // An icon that customdata already names wins over the sender's image. This changes the
        // push's own object, and must happen before it is turned into JSON below.
        customdata['notificationiconurl'] = senderImage;
    }

    // Number gives 0 or NaN for a missing or unreadable id, and both fall through to the value
    // after ||. With timeread 0 the result counts as unread.
    return formatNotification({
        id: push.id ?? 0,
        useridfrom: Number(push['userfromid']) || CoreUserProvider.USER_NOREPLY_USER,
        userfromfullname: String(push['userfromfullname'] ?? Translate.instant('core.noreplyname')),
        useridto: Number(push['usertoid']) || (site?.getUserId() ?? 0),
        usertofullname: site?.getInfo()?.fullname ?? '',
        subject: push.title ?? '',
        text: message,
        fullmessage: message,
        fullmessageformat: 1,
        fullmessagehtml: message,
        smallmessage: message,
        notification: 1,
        contexturl: push.contexturl || null,
        contexturlname: null,
        timecreated: Number(push['date']) || 0,
        timeread: 0,
        component: push.orvelacomponent,
        customdata: customdata && JSON.stringify(customdata),
    });
}

async function addIcon(notification: FormattedNotification, component: string): Promise<void> {
    // "mod_assign" is looked up as "assign".
    notification.iconurl = await ignoreErrors(
        CoreCourseModuleDelegate.getModuleIconSrc(component.slice(ACTIVITY_PREFIX.length)),
    );
}

/** Who can't be found keeps the name that the site sent. */
async function addSender(notification: FormattedNotification): Promise<void> {
    // Without a course, Number(undefined) is NaN, which || turns into undefined.
    const sender = await ignoreErrors(
        CoreUser.getProfile(notification.useridfrom, Number(notification.courseid) || undefined, true),
    );

    if (sender) {
        notification.profileimageurlfrom = sender.profileimageurl;
        notification.userfromfullname = sender.fullname;
    }
}
