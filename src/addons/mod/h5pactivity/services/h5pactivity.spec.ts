/*
 * Checks two ways of reading attempts against a simulated site: a whole course page by page, and
 * one person from a stored page while offline. Each test installs its own site functions before it
 * signs in.
 */
import { useAccounts } from '../../../../testing/unit/account';
import { offline } from '../../../../testing/unit/offline';
import { AddonModH5PActivity } from './h5pactivity';

describe('The results of a whole course', () => {
    const { server, signIn } = useAccounts();

    it('lack nobody, though they come page by page', async () => {
        // At the service's page size of 20 these 45 people come as 20, 20 and 5, and the short
        // third page ends the reading.
        const ids = Array.from({ length: 45 }, (_, index) => index + 1);
        server.functions['mod_h5pactivity_get_user_attempts'] = ({ page, perpage }) => {
            const start = Number(page) * Number(perpage);

            return {
                usersattempts: ids.slice(start, start + Number(perpage)).map(userid => ({ userid, attempts: [] })),
            };
        };
        const site = await signIn();
        const users = await AddonModH5PActivity.getAllUsersAttempts(7, { siteId: site.getId() });

        expect(users.map(({ userid }) => userid)).toEqual(ids);
    });

    it('are found without a connection, also if the device has only the first page', async () => {
        const readAttempts = vi.fn();
        Object.assign(server.functions, {
            mod_h5pactivity_get_user_attempts: () => ({
                usersattempts: Array.from({ length: 20 }, (_, index) => ({ userid: index + 1, attempts: [{ id: 5 }] })),
            }),
            mod_h5pactivity_get_attempts: readAttempts,
        });
        const site = await signIn('bo');
        // This page is full, so the later search goes on to page 1, which isn't stored. That
        // failure must not lose user 12, who was on page 0.
        await AddonModH5PActivity.getUsersAttempts(7, 0, { siteId: site.getId() });

        const { attempts } = await offline(() => AddonModH5PActivity.getUserAttempts(7, 12, { siteId: site.getId() }));
        expect(attempts).toEqual([{ id: 5 }]);
        expect(readAttempts).not.toHaveBeenCalled();
    });
});
