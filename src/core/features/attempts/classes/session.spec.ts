/*
 * Checks that sessions on the same activity hold its sync independently: it stays blocked while a
 * session that began is still open, and a closed session can't begin again.
 */
import { CoreOutboxJob } from '@core/services/outbox-job';
import { CoreSync } from '@core/services/sync';
import { useApp } from '../../../../testing/unit/app';
import { CoreAttemptSession } from './session';

describe('the session of an attempt', () => {
    useApp();

    const sync = { waitForSync: async () => undefined };

    test('blocks the sync until all sessions are closed, however often each was begun', async () => {
        vi.spyOn(CoreOutboxJob.instance, 'sendAtOnce').mockReturnValue();
        const [first, second, left] = ['a', 'a', 'a'].map(siteId => new CoreAttemptSession(siteId));
        await first.begin('quiz', 1, sync);
        await second.begin('quiz', 1, sync);
        // The session keeps the release function of its first call, so its single close below
        // undoes both.
        await second.begin('quiz', 1, sync);

        first.close();
        expect(CoreSync.isBlocked('quiz', 1, 'a')).toBe(true);
        second.close();
        left.close();
        await expect(left.begin('quiz', 1, sync)).rejects.toThrow();
        expect(CoreSync.isBlocked('quiz', 1, 'a')).toBe(false);
    });
});
