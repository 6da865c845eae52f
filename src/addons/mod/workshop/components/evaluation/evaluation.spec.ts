/*
 * Renders the evaluation form against a test server that refuses each evaluation, and counts the
 * requests. The first one is made without the form, which then has to show the refused text and
 * send it again unchanged. After that the submission becomes newer on the site: the teacher is
 * asked, nothing is sent when they decline, and saving works again once the page shows the new
 * state.
 */
import { NgZone } from '@angular/core';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { LOAD_FEATURES } from '@core/utils/feature';
import { useAccounts } from '../../../../../testing/unit/account';
import { openFiles } from '../../../../../testing/unit/files';
import { render } from '../../../../../testing/unit/render';
import { evaluateSubmission } from '../../services/hand-over';
import type { WorkshopAccessInfo, WorkshopRecord, WorkshopSubmission } from '../../services/types';
import { getEvaluationVersion, getSubmissionEvaluation } from '../../services/versions';
import { AddonModWorkshopModule } from '../../workshop.feature';
import { AddonModWorkshopEvaluationComponent } from './evaluation';

const { app, server, signIn } = useAccounts([
    { provide: LOAD_FEATURES, useValue: async () => [AddonModWorkshopModule] },
]);

beforeAll(() => openFiles(app));

test('An evaluation that the site has refused is sent again when it is saved as it is, unless the work is newer', async () => {
    const evaluate = vi.fn(() => ({ exception: 'site_exception', errorcode: 'locked', message: 'Not now' }));
    const submission = { id: 5, workshopid: 4, title: 'Mud', content: '', timemodified: 100 } as WorkshopSubmission;
    const workshop = { id: 4, course: 7, coursemodule: 90, name: 'Poems', grade: 80 } as WorkshopRecord;
    server.functions = {
        mod_workshop_get_workshops_by_courses: () => ({ workshops: [workshop] }),
        mod_workshop_get_submission: () => ({ submission }),
        mod_workshop_evaluate_submission: evaluate,
    };
    await signIn();
    // Made of the submission that the server returns, so that the first two attempts meet no newer
    // state.
    const version = getEvaluationVersion(getSubmissionEvaluation(submission));
    const row = { workshopid: 4, courseid: 7, submissionid: 5, version, published: 0, gradeover: '' };
    const refused = evaluateSubmission({ ...row, feedbacktext: '<p>Yes</p>' }, CoreSites.getCurrentSiteId());
    await expect(refused).rejects.toThrow('Not now');

    const members = { workshop, submissionId: 5, workTime: 100, access: {} as WorkshopAccessInfo };
    // Tests run outside Angular's zone; inside it, what the form does asynchronously leads to
    // change detection.
    const form = app.injector.get(NgZone).run(() => render(app, AddonModWorkshopEvaluationComponent, members));
    await vi.waitFor(() => expect(form.instance['draft'].values?.text).toBe('<p>Yes</p>'));
    // Nothing was changed in the form. It is the stored row that makes save() send instead of only
    // emitting.
    await expect(form.instance['save']()).rejects.toThrow('Not now');

    expect(evaluate).toHaveBeenCalledTimes(2);

    // The teacher chooses to read the new version first: the evaluation stays as it is, and is sent once they have.
    Object.assign(submission, { content: 'More mud', timemodified: 101 });
    // Stands for a teacher who declines to send.
    const ask = vi.spyOn(CoreDomUtils.instance, 'openModal').mockResolvedValue(false);
    await expect(form.instance['save']()).rejects.toThrow(CoreCanceledError);
    expect(ask.mock.calls[0][0].componentProps).toMatchObject({
        onSite: expect.stringContaining('More mud'),
        reason: 'The submission has changed on the site since.',
    });
    expect(evaluate).toHaveBeenCalledTimes(2);
    await form.instance.reload();
    expect(form.instance['draft'].values.text).toBe('<p>Yes</p>');

    // Now equal to the submission's `timemodified`, so there is no second question: one in all,
    // and a third request.
    form.instance.workTime = 101;
    await expect(form.instance['save']()).rejects.toThrow('Not now');
    expect([ask.mock.calls.length, evaluate.mock.calls.length]).toEqual([1, 3]);
    form.destroy();
});
