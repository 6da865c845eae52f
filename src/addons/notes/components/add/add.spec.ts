/*
 * A refused note has to outlive its window: the test writes, fails to send and closes, then opens
 * a second window for the same course and person and expects the words and the readers there.
 */
import { SITE_SCHEMA } from '@core/features/editor/services/database/editor';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { useAccounts } from '../../../../testing/unit/account';
import { render } from '../../../../testing/unit/render';
import { AddonNotes } from '../../services/notes';
import { AddonNotesAddComponent } from './add';

const { app, signIn } = useAccounts([{ provide: CORE_SITE_SCHEMAS, multi: true, useValue: [SITE_SCHEMA] }]);

it('A note that the site refuses is there again when the app has ended meanwhile, for the same readers', async () => {
    await signIn();
    const sending = vi.spyOn(AddonNotes.instance, 'addNote').mockRejectedValue(new Error('Be kind'));
    const open = () => render(app, AddonNotesAddComponent, { courseId: 7, userId: 4 });
    const page = open();

    Object.assign(page.instance, { text: 'A rude one', type: 'personal' });
    page.instance['keepDraft']();
    await expect(page.instance['addNote']()).rejects.toThrow('Be kind');
    page.destroy();
    // `keepDraft` and `destroy` give no promise to wait for, so a fresh window is opened and
    // loaded until the kept words turn up.
    await vi.waitFor(async () => {
        const again = open();
        await again.instance['draft']!.load();
        again.destroy();
        expect(again.instance).toMatchObject({ text: 'A rude one', type: 'personal' });
    });
    sending.mockRestore();
});
