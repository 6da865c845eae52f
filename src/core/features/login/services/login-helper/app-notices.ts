/*
 * Shows the notices that send the user to another edition of the app, one with a link to the store
 * and one with the message alone.
 */
import { CoreConstants } from '@core/constants';
import { CoreApp } from '@core/services/app';
import { CoreDomUtils } from '@core/services/utils/dom';

export function showOrvelaAppNoticeModal(message: string): void {
    const { appstores, orvelaappurl } = CoreConstants.CONFIG;
    // The two later keys replace entries of the same name in the configured stores.
    const link = CoreApp.getAppStoreUrl({ ...appstores, mobile: orvelaappurl, default: orvelaappurl });

    void CoreDomUtils.showDownloadAppNoticeModal(message, link);
}

export function showOstraneNoticeModal(message: string): void {
    void CoreDomUtils.showDownloadAppNoticeModal(message);
}
