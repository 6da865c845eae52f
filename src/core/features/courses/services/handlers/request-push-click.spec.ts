/*
 * Taps notifications through the real delegate, with both handlers for courses registered, and
 * checks which page opens. A fake server knows two courses: the user is in 5, while 6 exists
 * without them. An expected path thus shows both that a handler took the notification and that
 * enrolment decided between the course and its summary.
 */
import {
    CorePushNotificationsDelegate,
    type PushNotificationData,
} from '@core/features/pushnotifications/services/push-delegate';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { useAccounts } from '../../../../../testing/unit/account';
import { CoreCoursesEnrolPushClickHandler } from './enrol-push-click';
import { CoreCoursesRequestPushClickHandler } from './request-push-click';

describe('notifications about courses', () => {
    const { server, signIn } = useAccounts();

    // The defaults make a notification that isn't from an enrolment plugin. The given data comes
    // last and overrides them, so each case names only what sets it apart.
    const tap = (data: Partial<PushNotificationData>): Promise<void> =>
        CorePushNotificationsDelegate.clicked({
            title: '',
            message: '',
            notif: '1',
            orvelacomponent: 'orvela',
            site: CoreSites.getCurrentSiteId(),
            ...data,
        });

    beforeAll(async () => {
        Object.assign(server.functions, {
            core_enrol_get_users_courses: () => [{ id: 5, fullname: 'Mine' }],
            // Compares as text, because the value is looked at in the form of a string. Course 9
            // matches nothing and gets an empty list.
            core_course_get_courses_by_field: ({ value }: Record<string, string>) => ({
                courses: [{ id: 6, fullname: 'Other' }].filter(({ id }) => value === String(id)),
            }),
        });
        await signIn();
        // Registered once for the suite, since the delegate is shared by its tests.
        CorePushNotificationsDelegate.registerClickHandler(CoreCoursesRequestPushClickHandler.instance);
        CorePushNotificationsDelegate.registerClickHandler(CoreCoursesEnrolPushClickHandler.instance);
    });

    // Takes the spies off again, so that a navigation of one case can't count for the next.
    afterEach(() => vi.restoreAllMocks());

    // The third value is the path that should open, or undefined if the tap should open nothing.
    it.each<[string, Partial<PushNotificationData>, string | undefined]>([
        ['an approved course', { name: 'courserequestapproved', courseid: '5' }, 'course/5'],
        ['an approved course for others', { name: 'courserequestapproved', courseid: 6 }, 'course/6/summary'],
        ['a refused course', { name: 'courserequestrejected', courseid: '5' }, undefined],
        ['a message of that name', { name: 'courserequestapproved', courseid: '5', notif: '0' }, undefined],
        ['an enrolment', { name: 'expiry_notification', orvelacomponent: 'enrol_self', courseid: '5' }, 'course/5'],
    ])('open what they are about: %s', async (_, data, path) => {
        // Answers in place of the navigator, so no page is really opened.
        const navigate = vi.spyOn(CoreNavigator.instance, 'navigateToSitePath').mockResolvedValue(true);

        await tap(data);

        // Without a navigation there is no last call and this gives undefined, which is what the
        // refused course and the plain message expect.
        expect(navigate.mock.lastCall?.[0]).toBe(path);
    });

    it('say so when the course is gone', async () => {
        const navigate = vi.spyOn(CoreNavigator.instance, 'navigateToSitePath');
        const showError = vi.spyOn(CoreDomUtils.instance, 'showErrorModalDefault').mockResolvedValue(null);

        // Neither answer of the server has course 9, so looking it up fails before any navigation
        // and the error reaches the message with its fallback text.
        await tap({ name: 'courserequestapproved', courseid: '9' });

        expect(showError).toHaveBeenCalledWith(expect.anything(), 'Error getting course.');
        expect(navigate).not.toHaveBeenCalled();
    });
});
