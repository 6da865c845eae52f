import { useAccounts } from '../../../../testing/unit/account';
import { AddonModH5PActivity } from './h5pactivity';

describe('The results of a whole course', () => {
    const { server, signIn } = useAccounts();

    it('lack nobody, though they come page by page', async () => {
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
});
