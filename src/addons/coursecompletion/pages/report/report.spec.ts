/*
 * Covers a site that refuses a declaration of completion with an error. The mocked service keeps
 * one flag, `complete`: the refused write may set it and the next read reports it, so the page has
 * to find out by reading again whether the refusal still means success.
 */
import { Component } from '@angular/core';
import { provideRouter } from '@angular/router';
import { CoreWSError } from '@core/classes/errors/wserror';
import { CoreDomUtils } from '@core/services/utils/dom';
import { Router } from '@core/singletons/angular';
import { useAccounts } from '../../../../testing/unit/account';
import { render } from '../../../../testing/unit/render';
import { AddonCourseCompletion, type CourseCompletionStatus } from '../../services/coursecompletion';
import { AddonCourseCompletionReportPage } from './report';

@Component({ template: '' })
class AnyPage {}

describe('Who declares a course complete', () => {
    // The wildcard route accepts the address used below, which gives the page its `courseId`.
    const { app, signIn } = useAccounts([provideRouter([{ path: '**', component: AnyPage }])]);
    const refusal = new CoreWSError({ errorcode: 'useralreadymarkedcomplete', message: 'Already' });

    beforeAll(async () => void (await signIn()));
    afterEach(() => vi.restoreAllMocks());

    it.each([
        ['is told that it is, when the site has heard it and its answer was lost', true],
        ['is told why not', false],
    ])('%s', async (_, isHeard) => {
        let complete = false;
        vi.spyOn(AddonCourseCompletion.instance, 'getCompletion').mockImplementation(async () => {
            const details = { type: '', criteria: '', requirement: '', status: '' };
            const criterion = { type: 1, title: 'Yourself', status: '', complete, details };

            return { completed: false, aggregation: 1, completions: [criterion] } satisfies CourseCompletionStatus;
        });
        vi.spyOn(AddonCourseCompletion.instance, 'markCourseAsSelfCompleted').mockImplementation(async () => {
            // True plays a site that has stored the declaration; either way the write is then
            // refused.
            complete = isHeard;
            throw refusal;
        });
        // Resolving stands for the user's consent, which `completeCourse` awaits before it writes.
        vi.spyOn(CoreDomUtils.instance, 'showConfirm').mockResolvedValue(undefined as never);
        const showSaved = vi.spyOn(CoreDomUtils.instance, 'showSaved').mockResolvedValue(undefined as never);
        await Router.navigateByUrl('/any?courseId=5');
        const ref = render(app, AddonCourseCompletionReportPage);
        const page = ref.instance;
        await vi.waitFor(() => expect(page.completion).toBeDefined());

        // Both outcomes become a string: 'done' when it resolves, the error's text when it
        // rejects.
        await expect(page.completeCourse().then(() => 'done', String)).resolves.toBe(
            isHeard ? 'done' : String(refusal),
        );
        // One message for the heard case, none for the other.
        expect(showSaved).toHaveBeenCalledTimes(Number(isHeard));
        ref.destroy();
    });
});
