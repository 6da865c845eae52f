import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreDomUtils } from '@core/services/utils/dom';
import { useApp } from '../../../testing/unit/app';
import { confirmDeletingText } from './newer-version';

useApp();

it('A text that can’t wait on the device is deleted only in a version that the user has seen', async () => {
    const ask = vi.spyOn(CoreDomUtils.instance, 'openModal').mockResolvedValue(false);
    const confirm = (onSite: string): Promise<void> =>
        confirmDeletingText({ known: '<p>Reeds</p>', readOnSite: async () => onSite }, 'site');

    await confirm('Reeds');
    expect(ask).not.toHaveBeenCalled();

    await expect(confirm('Herons')).rejects.toBeInstanceOf(CoreCanceledError);
    expect(ask.mock.lastCall?.[0].componentProps).toMatchObject({
        onSite: 'Herons',
        own: undefined,
        reason: 'It has been changed on the site since.',
        cancelText: 'Cancel',
        confirmText: 'Delete',
    });
});
