/*
 * Tests the form page against a simulated site whose functions are set up by name. The site
 * accepts the answers of the first page and names page 1 as the next, but reading that page fails.
 * The test checks that the answer was sent and that the reason of the failure is told.
 */
import { Component, NgZone } from '@angular/core';
import { provideRouter } from '@angular/router';
import { CoreError } from '@core/classes/errors/error';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreDomUtils } from '@core/services/utils/dom';
import { Router } from '@core/singletons/angular';
import { LOAD_FEATURES } from '@core/utils/feature';
import { useAccounts } from '../../../../../testing/unit/account';
import { render } from '../../../../../testing/unit/render';
import { AddonModFeedbackModule } from '../../feedback.feature';
import { AddonModFeedback } from '../../services/feedback';
import { AddonModFeedbackFormPage } from './form';

/**
 * Gives the catch-all route something to show; the form itself is rendered by hand.
 */
@Component({ template: '' })
class AnyPage {}

describe('The form of a feedback', () => {
    const { app, server, signIn } = useAccounts([
        provideRouter([{ path: '**', component: AnyPage }]),
        { provide: LOAD_FEATURES, useValue: async () => [AddonModFeedbackModule] },
    ]);

    test('tells why no page follows, and keeps what was sent', async () => {
        // One text question is enough; the same list serves `get_items` and `get_page_items`.
        const items = [{ id: 5, typ: 'textfield', name: 'Why?', presentation: '', hasvalue: 1, itemfiles: [] }];
        let sent: unknown;
        Object.assign(server.functions, {
            mod_feedback_get_feedbacks_by_courses: () => ({ feedbacks: [{ id: 3, coursemodule: 50, name: 'Day' }] }),
            mod_feedback_get_feedback_access_information: () => ({ cansubmit: true, isempty: false, isopen: true }),
            mod_feedback_get_items: () => ({ items }),
            mod_feedback_get_page_items: () => ({ items, hasprevpage: false, hasnextpage: false }),
            mod_feedback_launch_feedback: () => ({ gopage: 0 }),
            mod_feedback_get_unfinished_responses: () => ({ responses: [] }),
            mod_feedback_get_finished_responses: () => ({ responses: [] }),
            // The parameters arrive flattened, so the first answer is found under this one key.
            mod_feedback_process_page: ({ 'responses[0][value]': answer }) => {
                sent = answer;

                // Not completed and with a page to jump to, so `gotoPage` asks the loader for page
                // 1.
                return { jumpto: 1, completed: false };
            },
        } satisfies typeof server.functions);
        await signIn();
        // The page reads its ids from the route. `cmId` 50 matches the `coursemodule` of the
        // feedback above.
        await Router.navigateByUrl('/form?courseId=7&cmId=50');
        const module = { id: 50, modname: 'feedback' } as CourseModuleRecord;
        const page = app.injector.get(NgZone).run(() => render(app, AddonModFeedbackFormPage, { module }));
        const { instance } = page;
        await vi.waitFor(() => expect(instance.items).toHaveLength(1));
        // Sets the value on the item directly, as the question component does when the user types.
        instance.items[0].value = 'Meetings';
        // Comes after the first page is there, because that page is read with the same method.
        vi.spyOn(AddonModFeedback.instance, 'getPageItemsWithValues').mockRejectedValue(new CoreError('Not now'));
        const tell = vi.spyOn(CoreDomUtils.instance, 'showErrorModal').mockResolvedValue(null);

        // Brackets reach the protected method; `false` means going forward.
        await instance['gotoPage'](false);
        expect(sent).toBe('Meetings');
        expect(tell).toHaveBeenCalledWith('Not now');
        page.destroy();
    });
});
