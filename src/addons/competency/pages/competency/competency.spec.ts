/*
 * Checks that answers arriving in the wrong order don't put an old rating on the page. The service
 * is replaced by promises that the test settles by hand, so it can answer the refresh before the
 * first reading.
 */
import { CoreNavigator } from '@core/services/navigator';
import { NgZone } from '@core/singletons/angular';
import { wait } from '@core/utils/timing';
import { useAccounts } from '../../../../testing/unit/account';
import { render } from '../../../../testing/unit/render';
import { AddonCompetencyCompetenciesSwipeManager } from '../../classes/competencies-swipe-manager';
import { AddonCompetency } from '../../services/competency';
import type { CompetencyInCourseReply } from '../../services/types';
import { AddonCompetencyCompetencyPage } from './competency';

describe('The page of a competency', () => {
    const { app, signIn } = useAccounts();

    it('shows the newest rating, however late an older one comes', async () => {
        await signIn();
        // Any required number in the route reads as 5, which is enough to build a source without a
        // real address.
        vi.spyOn(CoreNavigator.instance, 'getRequiredRouteNumberParam').mockReturnValue(5);
        // With an item already selected, the page goes straight to asking for the competency and
        // doesn't load a list first.
        vi.spyOn(AddonCompetencyCompetenciesSwipeManager.prototype, 'getSelectedItem').mockReturnValue({
            competency: { id: 1 },
        } as never);
        // Holds one resolver for each request, in the order of asking: index 0 is the first
        // reading, index 1 the refresh.
        const answers: ((grade: number) => void)[] = [];
        vi.spyOn(AddonCompetency.instance, 'getCompetencyInCourse').mockImplementation(
            () =>
                new Promise(resolve =>
                    answers.push(grade =>
                        resolve({
                            usercompetencysummary: {
                                competency: {
                                    competency: { shortname: 'Counting' },
                                    comppath: { framework: { name: 'Maths' }, ancestors: [] },
                                },
                                evidence: [],
                                user: { id: 3 },
                                usercompetencycourse: { grade },
                            },
                        } as unknown as CompetencyInCourseReply),
                    ),
                ),
        );
        const page = NgZone.run(() => render(app, AddonCompetencyCompetencyPage));
        await vi.waitFor(() => expect(answers).toHaveLength(1));

        // Starts while the first request is still open. The brackets reach the protected loader.
        const reading = page.instance['loader'].refresh();
        await vi.waitFor(() => expect(answers).toHaveLength(2));
        answers[1](2);
        await reading;
        // The older answer comes last, with grade 1; the page has to stay at 2.
        answers[0](1);
        // Gives the late answer time to run through its promise callbacks; without it the check
        // could pass before a wrong overwrite happens.
        await wait(0);

        expect(page.instance.userCompetency?.grade).toBe(2);
        page.destroy();
    });
});
