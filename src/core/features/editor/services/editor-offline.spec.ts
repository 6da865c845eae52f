/*
 * Follows one draft from its creation to its deletion while two editors compete for it. The steps
 * build on each other, since each works on the row that the earlier ones left.
 */
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { useAccounts } from '../../../../testing/unit/account';
import { SITE_SCHEMA } from './database/editor';
import { CoreEditorOffline } from './editor-offline';

const { signIn } = useAccounts([{ provide: CORE_SITE_SCHEMAS, multi: true, useValue: [SITE_SCHEMA] }]);

describe('CoreEditorOffline', () => {
    beforeAll(() => signIn());

    it('lets only the editor that opened a field last change its draft', async () => {
        const field = ['module', 5, 'id_a', { b: 1, a: 2 }] as const;
        // The keys are sorted before they are stored, so both orders must lead to the same row.
        const sameField = ['module', 5, 'id_a', { a: 2, b: 1 }] as const;

        expect(await CoreEditorOffline.resumeDraft(...field, 'app_1')).toBeUndefined();
        await CoreEditorOffline.saveDraft(...field, 'app_1', ' one\n', 'site');
        const { timecreated } = await CoreEditorOffline.getDraft(...field);
        expect(await CoreEditorOffline.resumeDraft(...sameField, 'app_2')).toMatchObject({ drafttext: 'one' });

        // `app_2` has taken over the draft, so this write changes no row and is refused.
        await expect(CoreEditorOffline.saveDraft(...field, 'app_1', 'two')).rejects.toThrow('in another page');
        await CoreEditorOffline.saveDraft(...sameField, 'app_2', 'three');
        // The last save passed no original content, which must keep 'site' rather than clear it.
        expect(await CoreEditorOffline.getDraft(...field)).toMatchObject({
            drafttext: 'three',
            originalcontent: 'site',
            timecreated,
        });

        await CoreEditorOffline.deleteDraft(...field);
        // Deleting a draft that is already gone must not reject.
        await CoreEditorOffline.deleteDraft(...field);
        await expect(CoreEditorOffline.getDraft(...field)).rejects.toThrow();
    });
});
