/*
 * Checks that the answer about a meeting follows the site while there is a connection, and that
 * the last answer read is given again without one.
 */
import { useAccounts } from '../../../../testing/unit/account';
import { offline } from '../../../../testing/unit/offline';
import { AddonModBBB } from './bigbluebuttonbn';

describe('the state of a video meeting', () => {
    const { server, signIn } = useAccounts();

    test('is told as it is now, and as it was last without a connection', async () => {
        const tell = (isOpen: boolean): void => {
            server.functions['mod_bigbluebuttonbn_meeting_info'] = () => ({ canjoin: isOpen, userlimit: 0 });
        };
        const canJoin = async (): Promise<boolean> => (await AddonModBBB.getMeetingInfo(1)).canjoin;
        await signIn();

        tell(false);
        expect(await canJoin()).toBe(false);
        tell(true);
        expect(await canJoin()).toBe(true);

        // The site's new answer can't be reached offline, so the true of the second read has to
        // come back.
        tell(false);
        expect(await offline(canJoin)).toBe(true);
    });
});
