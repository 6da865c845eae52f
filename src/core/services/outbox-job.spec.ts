import { useAccounts } from '../../testing/unit/account';
import { CoreCronDelegate } from './cron';
import { CoreOutboxJobService } from './outbox-job';
import { CoreSites } from './sites';

describe('work that waits to be sent', () => {
    useAccounts();

    test.each([
        { connection: 'Wi-Fi', isWaitingForWifi: false, isUrgent: false, isSent: true },
        { connection: 'mobile data', isWaitingForWifi: true, isUrgent: false, isSent: false },
        { connection: 'mobile data', isWaitingForWifi: true, isUrgent: true, isSent: true },
    ])('With $connection, urgent: $isUrgent, it is sent: $isSent', async ({ isWaitingForWifi, isUrgent, isSent }) => {
        const job = new CoreOutboxJobService();
        const ask = vi.spyOn(CoreCronDelegate.instance, 'isWaitingForWifi').mockResolvedValue(isWaitingForWifi);
        const send = vi.spyOn(CoreSites.instance, 'getLoggedInSitesIds').mockResolvedValue([]);

        if (isUrgent) {
            job.sendAtOnce();
        } else {
            job.pauses[0] = 1;
            job.sendSoon();
        }
        await vi.waitFor(() => expect([...ask.mock.calls, ...send.mock.calls].length).toBeGreaterThan(0), 5000);
        await new Promise(resolve => setTimeout(resolve, 50));

        expect(send).toHaveBeenCalledTimes(Number(isSent));
        vi.restoreAllMocks();
    });
});
