/*
 * Looks on iOS for files that wait in the inbox or that the app was opened with, and treats one at
 * a time. A file goes to the only account, or to a page that asks for one when there are several;
 * without accounts it is deleted. CoreSharedFiles marks an inbox file when it hands it out, and
 * this code takes the mark off while the outcome is open, so that a later search offers the file
 * again. Until then isHandling and isChoosingSite hold searches back. Picking a file for an upload
 * is a separate path that starts no search.
 */
import { Injectable } from '@angular/core';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreError } from '@core/classes/errors/error';
import { CoreFileUploader } from '@core/features/fileuploader/services/fileuploader';
import type { UploadHandlerResult } from '@core/features/fileuploader/services/fileuploader-delegate';
import type { FileEntry } from '@core/native/file-system';
import { CoreFile } from '@core/services/file';
import { CoreNavigator } from '@core/services/navigator';
import { CorePlatform } from '@core/services/platform';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { escapeHTML } from '@core/services/utils/text/html';
import { ApplicationInit } from '@core/singletons/angular';
import { CoreEvents } from '@core/singletons/events';
import { CoreLogger } from '@core/singletons/logger';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { SHAREDFILES_PAGE_NAME } from '../constants';
import { CoreSharedFiles } from './sharedfiles';

/** An address that comes with the return to the app goes first. */
const RESUME_DELAY = 200;
/**
 * Milliseconds since the last search before a return to the app starts another.
 */
const MIN_INTERVAL = 1000;

/** Takes the files that other apps share with this one on iOS to the account where the user wants them. */
@Injectable({ providedIn: 'root' })
export class CoreSharedFilesHelperProvider {
    protected readonly logger = CoreLogger.getInstance('CoreSharedFilesHelperProvider');
    private lastCheck = 0;

    /** While the user is asked about a file, a search would take it for a left-over and delete it. */
    private isHandling = false;

    /**
     * Meant to be called once: the listeners stay for as long as the app runs, so a second call
     * would double each search.
     */
    initialize(): void {
        if (!CorePlatform.isIOS()) {
            return;
        }

        const search = (path?: string): void => {
            // Noted before the search begins, so that an address keeps the timer below from
            // searching too. When the address comes 50 ms after the return, the timer fires at 200
            // ms, sees 150 ms, which is less than 1000, and does nothing.
            this.lastCheck = Date.now();
            void this.searchIOSNewSharedFiles(path);
        };

        search();
        CorePlatform.resume.subscribe(() =>
            setTimeout(() => {
                if (Date.now() - this.lastCheck >= MIN_INTERVAL) {
                    search();
                }
            }, RESUME_DELAY),
        );
        CoreEvents.on(CoreEvents.APP_LAUNCHED_URL, ({ url }) => {
            // Launch addresses of other kinds are not files and are left to others.
            if (url.startsWith('file://')) {
                search(url);
            }
        });
    }

    /** @param path Address of a file that the app was opened with. */
    async searchIOSNewSharedFiles(path?: string): Promise<void> {
        // Callers don't wait for the result, so errors end here. A cancelled question is a normal
        // answer and isn't logged.
        try {
            await ApplicationInit.donePromise;
            // Checked after the wait and with no further wait before isHandling is set. Two
            // searches that waited for the start together can't both get through.
            if (this.isHandling || this.isChoosingSite()) {
                return;
            }

            this.isHandling = true;
            try {
                const file = path ? await CoreFile.getExternalFile(path) : await CoreSharedFiles.checkIOSNewFiles();
                if (file) {
                    // A file that came by address doesn't count as one from the inbox, so it has
                    // no mark to look after.
                    await this.treatFile(file, !path);
                }
            } finally {
                // Also after a failure, or no search would run again until the app restarts.
                this.isHandling = false;
            }
        } catch (error) {
            if (!CoreDomUtils.isCanceledError(error)) {
                this.logger.error('Error searching iOS new shared files', error, path);
            }
        }
    }

    /**
     * Rejects when the user closes the question about the name. A failure to store is shown to the
     * user instead, and the promise then resolves.
     */
    async storeSharedFileInSite(
        fileEntry: FileEntry,
        siteId = CoreSites.getCurrentSiteId(),
        isInbox = false,
    ): Promise<void> {
        const folder = CoreSharedFiles.getSiteSharedFilesDirPath(siteId);
        // When the suggested name is the file's own, apart from upper and lower case, nothing is
        // in the way and nobody is asked. If 'plan.txt' is taken and 'plan(1).txt' comes back, the
        // user chooses between the two.
        const freeName = await CoreFile.getUniqueNameInFolder(folder, fileEntry.name);
        const name =
            freeName.toLowerCase() === fileEntry.name.toLowerCase()
                ? fileEntry.name
                : await this.askRenameReplace(fileEntry.name, freeName);

        try {
            await CoreSharedFiles.storeFileInSite(fileEntry, name, siteId);
        } catch (error) {
            void CoreDomUtils.showErrorModal(error || 'Error moving file.');
            await this.offerAgain(fileEntry, isInbox);

            return;
        }

        // The file is in the account by now, so cleaning up its source neither delays the message
        // nor turns success into an error.
        void ignoreErrors(this.removeSharedFile(fileEntry, isInbox));
        void CoreDomUtils.showAlertTranslated('core.success', 'core.sharedfiles.successstorefile');
    }

    /** Resolves with the name that the user wants for a file whose own name is taken. */
    askRenameReplace(originalName: string, newName: string): Promise<string> {
        // The first call settles the promise and later ones have no effect. Closing the question
        // without a button gives a CoreCanceledError, which treatFile takes to mean that the file
        // isn't wanted.
        return new Promise((resolve, reject) => {
            const alert = CoreDomUtils.showAlertWithOptions({
                header: Translate.instant('core.sharedfiles.sharedfiles'),
                message: Translate.instant('core.sharedfiles.chooseactionrepeatedfile', {
                    $a: escapeHTML(newName, true),
                }),
                buttons: [
                    { text: Translate.instant('core.sharedfiles.rename'), handler: () => resolve(newName) },
                    { text: Translate.instant('core.sharedfiles.replace'), handler: () => resolve(originalName) },
                ],
            });

            alert.then(
                // Nothing happens when a button has answered already.
                element => element.onDidDismiss().then(() => reject(new CoreCanceledError())),
                reject,
            );
        });
    }

    /** Resolves when the question is on the screen. */
    async goToChooseSite(filePath: string, isInbox: boolean): Promise<void> {
        const path = `/${SHAREDFILES_PAGE_NAME}/choosesite`;
        const options = { params: { filePath, isInbox } };

        // Somebody signed in sees the page inside the site. Otherwise it opens at the top level,
        // where the start module provides the same route.
        await (CoreSites.isLoggedIn()
            ? CoreNavigator.navigateToSitePath(path, options)
            : CoreNavigator.navigate(path, options));
    }

    /**
     * Holds for both ways of opening the question, because only the end of the path is compared.
     */
    isChoosingSite(): boolean {
        return CoreNavigator.getCurrentPath().endsWith(`/${SHAREDFILES_PAGE_NAME}/choosesite`);
    }

    /** Has the user pick one of his shared files for an upload. */
    async pickSharedFile(mimetypes?: readonly string[]): Promise<UploadHandlerResult> {
        const { CoreSharedFilesListModalComponent } = await import('../components/list-modal/list-modal');
        const file = await CoreDomUtils.openModal<FileEntry>({
            component: CoreSharedFilesListModalComponent,
            componentProps: { mimetypes, pick: true },
            cssClass: 'core-modal-fullscreen',
        });
        if (!file) {
            throw new CoreCanceledError();
        }

        // The list also shows files whose type can't be told from their name, so the choice itself
        // is checked once more.
        const message = CoreFileUploader.isInvalidMimetype(mimetypes, file.fullPath);
        if (message) {
            throw new CoreError(message);
        }

        return { path: file.toURL(), treated: false };
    }

    /**
     * For the inbox the mark has to go along with the file; other files have none.
     */
    removeSharedFile(fileEntry: FileEntry, isInbox: boolean): Promise<void> {
        return isInbox ? CoreSharedFiles.deleteInboxFile(fileEntry) : CoreFile.removeFileByFileEntry(fileEntry);
    }

    private async treatFile(file: FileEntry, isInbox: boolean): Promise<void> {
        const siteIds = await CoreSites.getSitesIds();

        // With no account there is nowhere to keep the file, so it is deleted and not offered
        // later.
        if (!siteIds.length) {
            void CoreDomUtils.showErrorModal('core.sharedfiles.errorreceivefilenosites', true);
            await this.removeSharedFile(file, isInbox);

            return;
        }

        // The question may not open, or the app may end before somebody has answered.
        await this.offerAgain(file, isInbox);
        // From here the page takes over and this method ends without an answer. The inbox file
        // stays unmarked: if the page didn't open, the next search asks again, and while it is
        // open isChoosingSite stops the searches.
        if (siteIds.length > 1) {
            if (!this.isChoosingSite()) {
                await this.goToChooseSite(file.toURL(), isInbox);
            }

            return;
        }

        try {
            await this.storeSharedFileInSite(file, siteIds[0], isInbox);
        } catch (error) {
            // Who gives it no name doesn't want the file: the next search deletes it.
            if (isInbox && CoreDomUtils.isCanceledError(error)) {
                // The mark was taken off above, so it has to be put back: checkIOSNewFiles deletes
                // only what is marked.
                await CoreSharedFiles.markAsTreated(CoreSharedFiles.getFileId(file));
            }

            throw error;
        }
    }

    /** Has the next search find a file that is still the only copy. */
    private async offerAgain(file: FileEntry, isInbox: boolean): Promise<void> {
        if (isInbox) {
            await ignoreErrors(CoreSharedFiles.unmarkAsTreated(CoreSharedFiles.getFileId(file)));
        }
    }
}

export const CoreSharedFilesHelper = makeSingleton(CoreSharedFilesHelperProvider);
