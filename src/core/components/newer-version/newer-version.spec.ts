import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreDomUtils } from '@core/services/utils/dom';
import { useApp } from '../../../testing/unit/app';
import { confirmReplacingText } from './newer-version';

useApp();

describe('A text that can’t wait on the device', () => {
    const shown: unknown[] = [];
    let onSite: string | undefined;
    const confirm = (own: string): Promise<void> =>
        confirmReplacingText({ known: '<p>Reeds</p>', own, readOnSite: async () => onSite }, 'site');
    /** What the function does happens while the question is open. */
    const decide = (decision: () => boolean): void => {
        vi.spyOn(CoreDomUtils.instance, 'openModal').mockImplementation(async ({ componentProps }) => {
            shown.push(componentProps?.['onSite']);

            return decision() as never;
        });
    };

    beforeEach(() => shown.splice(0));

    it.each([
        { title: 'has what the form began with', text: 'Reeds' },
        { title: 'has the same already', text: '<p>Rushes</p>' },
        { title: 'has deleted it', text: undefined },
    ])('replaces nothing unseen if the site $title', async ({ text }) => {
        decide(() => false);
        onSite = text;

        await confirm('Rushes');
        expect(shown).toEqual([]);
    });

    it('replaces only what the user has seen', async () => {
        onSite = 'Herons';
        decide(() => {
            const isFirst = onSite === 'Herons';
            onSite = 'Herons and cranes';

            return isFirst;
        });

        await expect(confirm('Rushes')).rejects.toBeInstanceOf(CoreCanceledError);
        expect(shown).toEqual(['Herons', 'Herons and cranes']);
    });

    it('is deleted only in a version that the user has seen', async () => {
        const ask = vi.spyOn(CoreDomUtils.instance, 'openModal').mockResolvedValue(false);
        const confirmDeletion = (): Promise<void> =>
            confirmReplacingText({ known: '<p>Reeds</p>', readOnSite: async () => onSite }, 'site');

        onSite = 'Reeds';
        await confirmDeletion();
        expect(ask).not.toHaveBeenCalled();

        onSite = 'Herons';
        await expect(confirmDeletion()).rejects.toBeInstanceOf(CoreCanceledError);
        expect(ask.mock.lastCall?.[0].componentProps).toMatchObject({
            onSite: 'Herons',
            own: undefined,
            reason: 'It has been changed on the site since.',
            cancelText: 'Cancel',
            confirmText: 'Delete',
        });
    });
});
