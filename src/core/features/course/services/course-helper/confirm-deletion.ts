import { CoreDomUtils } from '@core/services/utils/dom';
import { getPlainName } from '@core/services/utils/text/plain-name';

/** Asks before the download of a course or an activity is deleted. Rejects when the user declines. */
export async function confirmDeletion(siteName: string): Promise<void> {
    const name = await getPlainName(siteName);

    await CoreDomUtils.showDeleteConfirm('addon.storagemanager.confirmdeletedatafrom', { name });
}
