/*
 * Checks how the entry page deletes an entry whose text has changed on the site since it was
 * shown. The page loads the entry from a fake site, the text there is changed, and a first attempt
 * ends at a question that is answered with no. The page then loads the new text by itself, and a
 * second attempt deletes without asking about a newer version.
 */
import { Component } from '@angular/core';
import { provideRouter } from '@angular/router';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { Router } from '@core/singletons/angular';
import { LOAD_FEATURES } from '@core/utils/feature';
import { useAccounts } from '../../../../../testing/unit/account';
import { renderPage } from '../../../../../testing/unit/render';
import { AddonModGlossaryModule } from '../../glossary.feature';
import { AddonModGlossaryEntryPage } from './entry';

@Component({ template: '' })
class AnyPage {}

describe('An open entry', () => {
    const { app, server, signIn } = useAccounts([
        provideRouter([{ path: '**', component: AnyPage }]),
        { provide: LOAD_FEATURES, useValue: async () => [AddonModGlossaryModule] },
    ]);

    afterEach(() => vi.restoreAllMocks());

    it('is deleted only in a version that the user has seen', async () => {
        // The fake site answers from this object on each call, so changing a property later acts
        // as an edit on the site.
        const entry = { id: 50, glossaryid: 4, concept: 'Bog', definition: '<p>Wet.</p>', attachments: [] };
        const remove = vi.fn(() => ({ result: true }));
        server.functions = {
            mod_glossary_get_glossaries_by_courses: () => ({ glossaries: [{ id: 4, coursemodule: 70 }] }),
            mod_glossary_get_entry_by_id: () => ({ entry, permissions: { candelete: true } }),
            mod_glossary_delete_entry: remove,
        };
        await signIn();
        await Router.navigateByUrl('/entry?courseId=7&cmId=70&entrySlug=50');
        const page = renderPage(app, AddonModGlossaryEntryPage);
        const { instance } = page;
        await vi.waitFor(() => expect(instance.onlineEntry).toBeDefined(), { timeout: 10_000 });
        vi.spyOn(CoreDomUtils.instance, 'showDeleteConfirm').mockResolvedValue();
        const leave = vi.spyOn(CoreNavigator.instance, 'back').mockResolvedValue();
        // False stands for a no to the question about the newer text.
        const ask = vi.spyOn(CoreDomUtils.instance, 'openModal').mockResolvedValue(false);

        entry.definition = '<p>Wet, and deep.</p>';
        await expect(instance['deleteEntry']()).rejects.toBeInstanceOf(CoreCanceledError);
        expect(remove).not.toHaveBeenCalled();
        expect(ask.mock.lastCall![0].componentProps).toMatchObject({ onSite: '<p>Bog</p><p>Wet, and deep.</p>' });

        // The refusal has marked the page outdated. Without this wait, the second attempt could
        // still compare the old text and ask again.
        await vi.waitFor(() => expect(instance.onlineEntry).toMatchObject(entry));
        await instance['deleteEntry']();
        // Once over both attempts: the second finds the same text on both sides.
        expect(ask).toHaveBeenCalledOnce();
        expect(remove).toHaveBeenCalledOnce();
        expect(leave).toHaveBeenCalledOnce();
        page.destroy();
    });
});
