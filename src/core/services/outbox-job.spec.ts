/*
 * Checks when the outbox job goes ahead with sending, given whether it has to wait for Wi-Fi and
 * whether the work is urgent. Timers are faked, so the job's pause passes at once.
 */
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
        vi.spyOn(CoreCronDelegate.instance, 'isWaitingForWifi').mockResolvedValue(isWaitingForWifi);
        // Sending to all accounts begins with this list, so a call shows that the job went ahead.
        // The empty list leaves nothing to send and no failure to repeat.
        const send = vi.spyOn(CoreSites.instance, 'getLoggedInSitesIds').mockResolvedValue([]);
        vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });

        if (isUrgent) {
            job.sendAtOnce();
        } else {
            job.sendSoon();
        }
        // Covers the first pause of 3000 milliseconds, and the urgent one of 2000.
        await vi.advanceTimersByTimeAsync(3_000);
        vi.useRealTimers();

        expect(send).toHaveBeenCalledTimes(Number(isSent));
        vi.restoreAllMocks();
    });
});
