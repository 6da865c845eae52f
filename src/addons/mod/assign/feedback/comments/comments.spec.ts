/*
 * Checks what the comment form puts in its editor when the teacher edits, with the reading of the
 * unfiltered comment replaced by a success or a network failure.
 */
import { NgZone } from '@angular/core';
import { CoreNetworkError } from '@core/classes/errors/networkerror';
import { useAccounts } from '../../../../../testing/unit/account';
import { render } from '../../../../../testing/unit/render';
import { AddonModAssignHelper } from '../../services/assign-helper';
import type { AssignFeedbackRecord, AssignPluginRecord, AssignRecord } from '../../services/types';
import { AddonModAssignFeedbackCommentsComponent } from './comments';

const { app, signIn } = useAccounts([]);

const getPlugin = (text: string) => ({ type: 'comments', editorfields: [{ text }] }) as AssignPluginRecord;

test.each([
    ['can be read', '{mlang en}Good{mlang}{mlang de}Gut{mlang}'],
    ['can’t be read', undefined],
])('The teacher is warned only if the editor lacks the unfiltered comment: it %s', async (_, unfiltered) => {
    await signIn();
    // A rejection here stands for a failed request: the component swallows it, gets no record and
    // falls back to the plugin it was given.
    vi.spyOn(AddonModAssignHelper.instance, 'getFeedbackToEdit').mockImplementation(async () => {
        if (!unfiltered) {
            throw new CoreNetworkError();
        }

        return { plugins: [getPlugin(unfiltered)] } as AssignFeedbackRecord;
    });
    // The plugin's own text must not be empty, or the component would skip the mocked call and
    // take the plugin as it is.
    const inputs = { assign: { id: 1, cmid: 9 } as AssignRecord, userId: 5, plugin: getPlugin('Good'), edit: true };
    const form = app.injector.get(NgZone).run(() => render(app, AddonModAssignFeedbackCommentsComponent, inputs));
    const element: HTMLElement = form.location.nativeElement;

    // The form fills its control only after several awaits, so the checks wait for the editor to
    // appear.
    await vi.waitFor(() => expect(element.querySelector('core-rich-text-editor')).not.toBeNull(), 10_000);
    // With the request answered, both languages arrive with their tags; with it failed, only the
    // filtered 'Good' is left, and the notice must show.
    expect(form.instance['control'].value).toBe(unfiltered ?? 'Good');
    expect(!!element.querySelector('core-notice')).toBe(!unfiltered);
    form.destroy();
});
