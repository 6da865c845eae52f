/*
 * Takes a file from the user's choice to the queue of uploads. It works out the largest size
 * allowed, has the file selected, asks for consent and a name, and hands everything to the uploads
 * service, which does the sending. Once a file is selected, the user's answers change how it is
 * queued, not whether it is.
 */
import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreFileUploaderHelper } from '@core/features/fileuploader/services/fileuploader-helper';
import { CoreFile } from '@core/services/file';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import { AddonPrivateFiles, type AddonPrivateFilesQuotaInfo } from './privatefiles';
import { AddonPrivateFilesUploads, getNames } from './uploads';

@Injectable({ providedIn: 'root' })
export class AddonPrivateFilesHelperProvider {
    /** Has the user choose or make a file. From then on it is on its way to his own on the site, also without a connection. */
    async uploadPrivateFile(info?: AddonPrivateFilesQuotaInfo): Promise<void> {
        const { usermaxuploadfilesize: limit = 0, userquota: quota = 0 } = CoreSites.getCurrentSite()?.getInfo() ?? {};
        // With a quota of 100 MB and 90 MB stored, 10 MB are left. Without information or a quota,
        // space is no limit.
        const space = info && quota > 0 ? quota - info.filesizewithoutreferences : Infinity;
        if (space <= 0) {
            throw new CoreError(Translate.instant('addon.privatefiles.nospace'));
        }

        // The smaller bound counts: a limit of 50 MB and 10 MB of space give 10 MB. If neither is
        // known, the result is Infinity, and -1 is passed instead.
        const maxSize = Math.min(limit > 0 ? limit : Infinity, space);
        const file = await CoreFileUploaderHelper.selectFile(
            Number.isFinite(maxSize) ? maxSize : -1,
            Translate.instant('core.fileuploader.addfile'),
            undefined,
            true,
        );

        // From here on nothing that the user answers may cost a recording.
        const { size } = await CoreFile.getMetadata(file);
        // A rejected confirmation becomes false. The file is then queued with a problem, which
        // holds it back until the user says so.
        const isWanted = await promiseWorks(CoreFileUploaderHelper.confirmUploadFile(size, false, true));
        const { name, replaces } = await this.chooseName(file.name);

        await AddonPrivateFilesUploads.add(
            file,
            name,
            replaces,
            isWanted ? undefined : Translate.instant('addon.privatefiles.heldback'),
        );
    }

    private async chooseName(name: string): Promise<{ name: string; replaces: boolean }> {
        // Without a connection the list may be missing, and then just the waiting uploads are
        // compared.
        const files = (await ignoreErrors(AddonPrivateFiles.getPrivateFiles())) ?? [];
        const waiting = await AddonPrivateFilesUploads.getAll();
        // Waiting files count as taken, or two uploads of one name could meet on the site.
        const names = getNames([...files, ...waiting.map(({ name: filename }) => ({ filename }))]);
        const freeName = CoreFile.calculateUniqueName(names, name);

        if (freeName === name) {
            return { name, replaces: false };
        }

        const replaces = await promiseWorks(
            CoreDomUtils.showConfirm(
                Translate.instant('addon.privatefiles.nametaken', { name: CoreTextUtils.escapeHTML(name) }),
                undefined,
                Translate.instant('addon.privatefiles.replace'),
                Translate.instant('addon.privatefiles.keepboth'),
            ),
        );

        // If "a.txt" is taken, replacing keeps that name. Any other end of the dialog, also
        // closing it, leads to the free name, so nothing is replaced without a clear yes.
        return replaces ? { name, replaces } : { name: freeName, replaces };
    }
}

export const AddonPrivateFilesHelper = makeSingleton(AddonPrivateFilesHelperProvider);
