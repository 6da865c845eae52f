import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { getPlainName } from '@core/services/utils/text/plain-name';

/** Asks before the download of a course or an activity is deleted. Rejects when the user declines. */
export async function confirmDeletion(siteName: string): Promise<void> {
    // The dialog takes its text for HTML.
    const name = CoreTextUtils.escapeHTML(await getPlainName(siteName));

    await CoreDomUtils.showDeleteConfirm('addon.storagemanager.confirmdeletedatafrom', { name });
}
