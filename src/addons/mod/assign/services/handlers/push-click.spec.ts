/*
 * Sends notifications through the real delegate, with the assignment handler registered, and looks
 * at what would be opened. `navigateToModule` is replaced, so its last call tells the module,
 * course and site.
 */
import { CoreCourseHelper } from '@core/features/course/services/course-helper';
import {
    CorePushNotificationsDelegate,
    type PushNotificationData,
} from '@core/features/pushnotifications/services/push-delegate';
import { CoreSites } from '@core/services/sites';
import { useAccounts } from '../../../../../testing/unit/account';
import { AddonModAssignPushClickHandler } from './push-click';

describe('Notifications about assignments', () => {
    const { signIn } = useAccounts();
    // The address has two ids: 90 is the module to open, and `userid` must not be taken for it.
    const contexturl = 'https://campus.example/mod/assign/view.php?id=90&action=grader&userid=4';

    beforeAll(async () => {
        await signIn();
        CorePushNotificationsDelegate.registerClickHandler(AddonModAssignPushClickHandler.instance);
    });

    // Without this, a case that expects nothing could find the call of the case before.
    afterEach(() => vi.restoreAllMocks());

    it.each<[string, Partial<PushNotificationData>, unknown[] | undefined]>([
        ['its assignment', { contexturl, courseid: '7' }, [90, 7]],
        ['its assignment, whatever the course', { contexturl }, [90, undefined]],
        ['nothing without an address', {}, undefined],
        ['nothing that is a message of somebody', { contexturl, notif: '0' }, undefined],
        ['nothing of other activities', { contexturl, orvelacomponent: 'mod_quiz' }, undefined],
    ])('open %s', async (_, data, expected) => {
        const navigate = vi.spyOn(CoreCourseHelper.instance, 'navigateToModule').mockResolvedValue();
        const site = CoreSites.getCurrentSiteId();

        // The later values win, so each case names only what differs from a proper notification.
        await CorePushNotificationsDelegate.clicked({
            ...{ title: '', message: '', notif: '1', orvelacomponent: 'mod_assign', site },
            ...data,
        });

        const [moduleId, options] = navigate.mock.lastCall ?? [];
        // Without a call both sides are `undefined`, and so is the expected site below.
        expect(moduleId && [moduleId, options?.courseId]).toEqual(expected);
        expect(options?.siteId).toBe(expected && site);
    });
});
