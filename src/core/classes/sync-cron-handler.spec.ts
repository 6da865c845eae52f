/*
 * Runs a small job, whose sync() just notes its parameters, through execute() without an account
 * and then with one that has logged out.
 */
import { CoreSites } from '@core/services/sites';
import { useAccounts } from '../../testing/unit/account';
import { CoreSyncCronHandlerBase } from './sync-cron-handler';

describe('jobs that send stored work', () => {
    const { signIn } = useAccounts();

    it('have something to do as soon as there is an account, signed in or not', async () => {
        const runs: unknown[][] = [];
        const job = new (class extends CoreSyncCronHandlerBase {
            readonly name = 'job';

            protected async sync(...parameters: unknown[]): Promise<void> {
                runs.push(parameters);
            }
        })();

        await job.execute();
        expect(runs).toEqual([]);

        await signIn();
        // Logging out leaves the account stored, so hasSites() still lets the call without a site
        // id through.
        await CoreSites.logout();
        await job.execute();
        await job.execute('one', true);
        expect(runs).toEqual([
            [undefined, undefined],
            ['one', true],
        ]);
    });
});
