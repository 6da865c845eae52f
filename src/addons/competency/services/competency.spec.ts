import { CoreUserDelegateContext } from '@core/features/user/services/user-delegate';
import { useAccounts } from '../../../testing/unit/account';
import { AddonCompetency } from './competency';
import { AddonCompetencyUserHandler } from './handlers/user';

const REFUSED = { exception: 'core_exception', errorcode: 'nopermission', message: 'Not for you' };

describe('The competencies of a course', () => {
    const { network, server, signIn } = useAccounts();
    let listed: number[];

    /** What the site was asked for, with the person in question. */
    const getRequests = (): string[] =>
        network.requests
            .map(({ body }) => [body['wsfunction'], body['competencyid'], body['userid']].filter(Boolean).join(' '))
            .filter(name => /competenc/.test(name));

    beforeAll(async () => {
        Object.assign(server.functions, {
            tool_lp_data_for_course_competencies_page: () => ({
                competencies: listed.map(id => ({ competency: { id }, usercompetencycourse: { grade: 1 } })),
            }),
            tool_lp_data_for_user_competency_summary_in_course: ({ competencyid, userid }: Record<string, string>) =>
                userid === '9'
                    ? REFUSED
                    : { usercompetencysummary: { usercompetencycourse: { grade: Number(competencyid) * 10 } } },
            tool_lp_data_for_plans_page: ({ userid }: Record<string, string>) =>
                userid === '9' ? REFUSED : { plans: [{ id: 1 }] },
            core_competency_user_competency_plan_viewed: () => true,
            core_competency_user_competency_viewed_in_plan: () => true,
        });
        await signIn();
    });
    beforeEach(() => {
        listed = [1, 2];
        network.requests = [];
    });

    it('come with the ratings of whom they are asked for', async () => {
        const grades = async (userId?: number): Promise<unknown[]> =>
            (await AddonCompetency.getCourseCompetencies(5, userId)).competencies.map(
                ({ usercompetencycourse }) => usercompetencycourse?.grade,
            );

        expect([await grades(), await grades(0), await grades(3)]).toEqual([
            [1, 1],
            [1, 1],
            [1, 1],
        ]);
        expect(getRequests()).toHaveLength(1);
        expect(await grades(8)).toEqual([10, 20]);
    });

    it('are there where the site tells of them, and shown where the user may see one', async () => {
        listed = [];
        expect([
            await AddonCompetency.isPluginForCourseEnabled(6),
            await AddonCompetency.canViewUserCompetenciesInCourse(6),
            await AddonCompetency.canViewUserCompetenciesInCourse(6, 8),
        ]).toEqual([true, false, false]);

        listed = [1, 2];
        expect([
            await AddonCompetency.canViewUserCompetenciesInCourse(7),
            await AddonCompetency.canViewUserCompetenciesInCourse(7, 8),
            await AddonCompetency.canViewUserCompetenciesInCourse(7, 9),
        ]).toEqual([true, true, false]);
    });

    it('are not taken for missing while the site can’t be asked', async () => {
        const isShown = (id: number): Promise<boolean> =>
            AddonCompetencyUserHandler.isEnabledForUser({ id, fullname: '' }, CoreUserDelegateContext.USER_MENU, 1);

        network.answer = () => undefined;
        await expect(isShown(8)).rejects.toThrow();
        await expect(AddonCompetency.canViewUserCompetenciesInCourse(9, 8)).rejects.toThrow();

        network.answer = server.answer;
        expect([await isShown(8), await isShown(9)]).toEqual([true, false]);
    });

    it('are read anew with all ratings of a person', async () => {
        await AddonCompetency.getCourseCompetencies(15, 8);
        await AddonCompetency.invalidateCourseCompetencies(15, 8);
        network.requests = [];
        await AddonCompetency.getCourseCompetencies(15, 8);

        expect(getRequests()).toEqual([
            'tool_lp_data_for_user_competency_summary_in_course 1 8',
            'tool_lp_data_for_user_competency_summary_in_course 2 8',
        ]);
    });

    it('are reported as seen the way the plan wants it', async () => {
        await AddonCompetency.logCompetencyInPlanView(1, 2, 2);
        await AddonCompetency.logCompetencyInPlanView(1, 2, 1, 8);

        expect(getRequests()).toEqual([
            'core_competency_user_competency_plan_viewed 2 3',
            'core_competency_user_competency_viewed_in_plan 2 8',
        ]);
    });

    it('are off when the site has switched off all ways to them', async () => {
        const site = await signIn();
        const isFeatureDisabled = vi.spyOn(site, 'isFeatureDisabled');

        isFeatureDisabled.mockImplementation(name => !name.startsWith('CoreUserDelegate_'));
        expect(await AddonCompetency.allCompetenciesDisabled()).toBe(false);
        isFeatureDisabled.mockReturnValue(true);
        expect(await AddonCompetency.allCompetenciesDisabled()).toBe(true);
    });
});
