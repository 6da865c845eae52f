import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreFileUploaderHelper } from '@core/features/fileuploader/services/fileuploader-helper';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { AddonPrivateFiles, type AddonPrivateFilesQuotaInfo } from './privatefiles';

@Injectable({ providedIn: 'root' })
export class AddonPrivateFilesHelperProvider {
    /** Has the user choose or make a file, and puts it among his own on the site. */
    async uploadPrivateFile(info?: AddonPrivateFilesQuotaInfo): Promise<void> {
        const { usermaxuploadfilesize: limit = 0, userquota: quota = 0 } = CoreSites.getCurrentSite()?.getInfo() ?? {};
        const space = info && quota > 0 ? quota - info.filesizewithoutreferences : Infinity;
        if (space <= 0) {
            throw new CoreError(Translate.instant('addon.privatefiles.nospace'));
        }

        const maxSize = Math.min(limit > 0 ? limit : Infinity, space);
        const { itemid } = await CoreFileUploaderHelper.selectAndUploadFile(
            Number.isFinite(maxSize) ? maxSize : -1,
            Translate.instant('core.fileuploader.addfile'),
        );

        await AddonPrivateFiles.moveFromDraftToPrivate(itemid);
    }
}

export const AddonPrivateFilesHelper = makeSingleton(AddonPrivateFilesHelperProvider);
