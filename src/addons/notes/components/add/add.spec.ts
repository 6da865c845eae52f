import { TextDraft } from '@core/features/editor/classes/text-draft';
import { SITE_SCHEMA } from '@core/features/editor/services/database/editor';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { useAccounts } from '../../../../testing/unit/account';
import { render } from '../../../../testing/unit/render';
import { AddonNotes } from '../../services/notes';
import { AddonNotesAddComponent } from './add';

const { app, signIn } = useAccounts([{ provide: CORE_SITE_SCHEMAS, multi: true, useValue: [SITE_SCHEMA] }]);

it('A note that the site refuses is there again when the app has ended meanwhile', async () => {
    const siteId = (await signIn()).getId();
    const sending = vi.spyOn(AddonNotes.instance, 'addNote').mockRejectedValue(new Error('Be kind'));
    const page = render(app, AddonNotesAddComponent, { courseId: 7, userId: 4 });

    page.instance['draft']!.change('A rude one');
    await expect(page.instance['addNote']()).rejects.toThrow('Be kind');
    await vi.waitFor(async () => {
        const again = new TextDraft(['course', 7, 'note', { userId: 4 }], siteId);
        await again.load();
        expect(again.text).toBe('A rude one');
    });
    page.destroy();
    sending.mockRestore();
});
