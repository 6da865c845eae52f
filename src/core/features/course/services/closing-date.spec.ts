/*
 * Checks getClosedReason for the combinations of connection, silent site and closing date, each
 * with a signed-in account and faked clock and network.
 */
import { CoreNetwork } from '@core/services/network';
import { CoreTimeUtils } from '@core/services/utils/time';
import { useAccounts } from '../../../../testing/unit/account';
import { getClosedReason } from './closing-date';

describe('An activity whose closing date has come', () => {
    const { signIn } = useAccounts();

    test.each([
        { isOnline: false, isSilent: false, seconds: -60, isClosed: true },
        { isOnline: true, isSilent: true, seconds: -60, isClosed: true },
        // The teacher may have given more time.
        { isOnline: true, isSilent: false, seconds: -60, isClosed: false },
        { isOnline: false, isSilent: false, seconds: 60, isClosed: false },
        { isOnline: false, isSilent: false, seconds: undefined, isClosed: false },
    ])('is closed ($isClosed) $seconds seconds from now', async ({ isOnline, isSilent, seconds, isClosed }) => {
        const site = await signIn();
        // On the device it is ten minutes later.
        vi.spyOn(site.clock, 'now').mockImplementation(() => Date.now() - 600_000);
        vi.spyOn(site, 'isSilent').mockReturnValue(isSilent);
        vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(isOnline);

        // Counts from the same timestamp that the code under test compares with: -60 gives a date
        // already reached, 60 one still ahead. An undefined value passes through and becomes the
        // default 0, which stands for no closing date.
        const reason = getClosedReason(seconds && CoreTimeUtils.timestamp() + seconds);
        // Only the label is compared, as the date after it differs with each run.
        expect(reason).toEqual(isClosed ? expect.stringContaining('Open until: ') : undefined);
        vi.restoreAllMocks();
    });
});
