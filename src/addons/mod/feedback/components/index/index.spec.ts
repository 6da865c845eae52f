/*
 * Renders the feedback's main page against a fake site and walks it through three states: open
 * with a connection, closed without one, and closed but begun on the device. The steps build on
 * each other, since the same screen loads its content anew after the connection and then the draft
 * have changed.
 */
import { NgZone } from '@angular/core';
import { provideRouter } from '@angular/router';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreNetwork } from '@core/services/network';
import { LOAD_FEATURES } from '@core/utils/feature';
import { useAccounts } from '../../../../../testing/unit/account';
import { render } from '../../../../../testing/unit/render';
import { AddonModFeedbackModule } from '../../feedback.feature';
import { AddonModFeedbackOffline } from '../../services/feedback-offline';
import { AddonModFeedbackIndexComponent } from './index';

describe("A feedback's page", () => {
    const { app, server, signIn } = useAccounts([
        provideRouter([]),
        { provide: LOAD_FEATURES, useValue: async () => [AddonModFeedbackModule] },
    ]);

    it('leads into a form that has closed while there is no connection only if it was begun', async () => {
        const now = Math.floor(Date.now() / 1000);
        // The site still calls the form open although its closing time passed a minute ago. With a
        // connection the site's word counts, so the button to answer shows at first.
        server.functions = {
            mod_feedback_get_feedbacks_by_courses: () => ({
                feedbacks: [{ id: 3, coursemodule: 50, course: 7, name: 'Day', timeclose: now - 60 }],
            }),
            mod_feedback_get_feedback_access_information: () => ({ cancomplete: true, cansubmit: true, isopen: true }),
            mod_feedback_launch_feedback: () => ({ gopage: 0 }),
        };
        await signIn();
        const module = { id: 50, instance: 3, modname: 'feedback', name: 'Day' } as CourseModuleRecord;
        const show = () => render(app, AddonModFeedbackIndexComponent, { module, courseId: 7 });
        const screen = app.injector.get(NgZone).run(show);
        const getText = (): string => (screen.location.nativeElement as HTMLElement).innerText;
        await vi.waitFor(() => expect(getText()).toContain('Answer the questions'), 10_000);

        // From here on the device has to judge by the closing time, and finds the form closed.
        const connection = vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
        await screen.instance.loadContent();
        await vi.waitFor(() => expect(getText()).toContain('This form is not open.'));
        expect(getText()).not.toContain('Answer the questions');

        // One kept answer is enough to open the way into the closed form again.
        await AddonModFeedbackOffline.saveDraft(3, 0, { textfield_5: 'Wet' }, 7);
        await screen.instance.loadContent();
        await vi.waitFor(() => expect(getText()).toContain('Go on answering'));
        connection.mockRestore();
        screen.destroy();
    });
});
