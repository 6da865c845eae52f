/*
 * Draws the quiz component in a signed-in app whose server is replaced by functions, and checks
 * two things that reach the screen late: a grade to pass that the site is slow to tell, and the
 * start of a download. The functions describe one quiz without attempts that the user may begin,
 * so each test changes only what it is about.
 */
import { NgZone } from '@angular/core';
import { CoreConstants } from '@core/constants';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreEvents } from '@core/singletons/events';
import { LOAD_FEATURES } from '@core/utils/feature';
import { wait } from '@core/utils/timing';
import { useAccounts } from '../../../../../testing/unit/account';
import { render } from '../../../../../testing/unit/render';
import { AddonModQuizModule } from '../../quiz.feature';
import { AddonModQuiz } from '../../services/quiz';
import { AddonModQuizIndexComponent } from './index';

describe("A quiz's page", () => {
    const { app, server, signIn } = useAccounts([
        { provide: LOAD_FEATURES, useValue: async () => [AddonModQuizModule] },
    ]);

    beforeEach(() => {
        server.functions = {
            mod_quiz_get_quizzes_by_courses: () => ({ quizzes: [{ id: 12, coursemodule: 70, course: 7 }] }),
            mod_quiz_get_quiz_access_information: () => ({
                canattempt: true,
                accessrules: [],
                activerulenames: [],
                preventaccessreasons: [],
            }),
            mod_quiz_get_attempt_access_information: () => ({ isfinished: false, preventnewattemptreasons: [] }),
            mod_quiz_get_user_attempts: () => ({ attempts: [], warnings: [] }),
        };
    });

    it('names the grade to pass also where the site takes longer to tell it than anybody waits', async () => {
        const site = await signIn();
        // Then the screen waits for half a second.
        vi.spyOn(site, 'isSilent').mockReturnValue(true);
        // 700 milliseconds outlast that half second, so the first overview is built without a best
        // grade. The 50 can then come only from the second reading, which waits for the late
        // extras.
        vi.spyOn(AddonModQuiz.instance, 'getUserBestGrade').mockImplementation(async () => {
            await wait(700);

            return { hasgrade: false, gradetopass: 50 };
        });

        const module = { id: 70, instance: 12, modname: 'quiz', name: 'Clouds' } as CourseModuleRecord;
        const show = () => render(app, AddonModQuizIndexComponent, { module, courseId: 7 });
        // Rendering starts inside Angular's zone, so that what the component does asynchronously
        // is followed by change detection.
        const screen = app.injector.get(NgZone).run(show);

        await expect
            .poll(() => screen.instance['overview']?.facts, { timeout: 10_000 })
            .toContainEqual(expect.objectContaining({ value: '50' }));
        screen.destroy();
    });

    it('says so where its button waits for a download', async () => {
        const siteId = (await signIn()).getId();
        const module = { id: 70, instance: 12, modname: 'quiz', name: 'Clouds' } as CourseModuleRecord;
        const show = () => render(app, AddonModQuizIndexComponent, { module, courseId: 7 });
        const screen = app.injector.get(NgZone).run(show);
        const getText = (): string => (screen.location.nativeElement as HTMLElement).innerText;
        // The button has to be there before the status changes; otherwise the test would not show
        // that the event replaces it.
        await vi.waitFor(() => expect(getText()).toContain('Start the quiz'), 10_000);

        // The package goes by the course module's id, 70, and not by the quiz's own id, 12.
        const change = { component: AddonModQuiz.component, componentId: 70, status: CoreConstants.DOWNLOADING };
        CoreEvents.trigger(CoreEvents.PACKAGE_STATUS_CHANGED, change, siteId);
        await vi.waitFor(() => expect(getText()).toContain('Downloading'));
        screen.destroy();
    });
});
