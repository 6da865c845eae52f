import { CoreOutboxJob } from '@core/services/outbox-job';
import { CoreSync } from '@core/services/sync';
import { useApp } from '../../../../testing/unit/app';
import { CoreAttemptSession } from './session';

describe('Who works on an attempt', () => {
    useApp();

    const sync = { waitForSync: async () => undefined };

    test('holds it back until they are done in all tabs of the menu, however often they had to try', async () => {
        vi.spyOn(CoreOutboxJob.instance, 'sendAtOnce').mockReturnValue();
        const [first, second, left] = ['a', 'a', 'a'].map(siteId => new CoreAttemptSession(siteId));
        await first.begin('quiz', 1, sync);
        await second.begin('quiz', 1, sync);
        await second.begin('quiz', 1, sync);

        first.close();
        expect(CoreSync.isBlocked('quiz', 1, 'a')).toBe(true);
        second.close();
        left.close();
        await expect(left.begin('quiz', 1, sync)).rejects.toThrow();
        expect(CoreSync.isBlocked('quiz', 1, 'a')).toBe(false);
    });
});
