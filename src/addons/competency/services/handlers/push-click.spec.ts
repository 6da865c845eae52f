/*
 * Drives competency notifications through the push delegate and checks which path of the app a
 * click opens. Each case supplies the part of the notification that differs; the test adds the
 * rest, passes it to `clicked` and reads the path from a spied navigator. The handler is
 * registered once, after signing in, because each notification carries the id of the current site.
 */
import {
    CorePushNotificationsDelegate,
    type PushNotificationData,
} from '@core/features/pushnotifications/services/push-delegate';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { useAccounts } from '../../../../testing/unit/account';
import { AddonCompetencyPushClickHandler } from './push-click';

describe('notifications about competencies', () => {
    const { signIn } = useAccounts();
    const page = 'https://campus.example/admin/tool/lp/';

    beforeAll(async () => {
        await signIn();
        CorePushNotificationsDelegate.registerClickHandler(AddonCompetencyPushClickHandler.instance);
    });

    // Removes the navigator spy, so the calls of one case can't count in the next.
    afterEach(() => vi.restoreAllMocks());

    it.each<[string, Partial<PushNotificationData>, string | undefined]>([
        ['a plan', { name: 'competencyplancomment', contexturl: `${page}plan.php?id=4` }, 'competency/4'],
        [
            'a competency in it',
            {
                name: 'competencyusercompcomment',
                contexturl: `${page}user_competency_in_plan.php?planid=4&userid=8&competencyid=7`,
            },
            'competency/4/competencies/7',
        ],
        ['something else', { name: 'instantmessage', contexturl: `${page}plan.php?id=4` }, undefined],
        ['no address', { name: 'competencyplancomment' }, undefined],
    ])('open what somebody has commented on: %s', async (_, data, path) => {
        const navigate = vi.spyOn(CoreNavigator.instance, 'navigateToSitePath').mockResolvedValue(true);

        await CorePushNotificationsDelegate.clicked({
            title: '',
            message: '',
            notif: '1',
            orvelacomponent: 'orvela',
            site: CoreSites.getCurrentSiteId(),
            ...data,
        });

        // Without a call, `lastCall` is undefined and so is the path, which is what the last two
        // cases expect.
        expect(navigate.mock.lastCall?.[0]).toBe(path);
    });
});
