/*
 * Lets the user choose the account that gets a shared file. The route gives the file's path and
 * whether it lies in the inbox; the file and the accounts are loaded from there. Choosing an
 * account stores the file and goes back, while leaving without a choice marks an inbox file as
 * treated.
 */
import { Component, type OnDestroy, type OnInit } from '@angular/core';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreLoginSiteNameComponent } from '@core/features/login/components/site-name/site-name';
import type { FileEntry } from '@core/native/file-system';
import { CoreFile } from '@core/services/file';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import type { SiteSummary } from '@core/services/sites/types';
import { CoreDomUtils } from '@core/services/utils/dom';
import { ignoreErrors } from '@core/utils/promises';
import { CoreSharedFiles } from '../../services/sharedfiles';
import { CoreSharedFilesHelper } from '../../services/sharedfiles-helper';

/** Asks which account a file is for that another app has shared. */
@Component({
    selector: 'page-core-shared-files-choose-site',
    imports: [CoreLoadingComponent, CoreLoginSiteNameComponent, LIST_PARTS, PAGE_PARTS],
    templateUrl: './choose-site.html',
})
export class CoreSharedFilesChooseSitePage implements OnDestroy, OnInit {
    fileName = '';
    sites: SiteSummary[] = [];
    loaded = false;

    private fileEntry?: FileEntry;
    private isInbox = false;
    private isSeen = false;

    async ngOnInit(): Promise<void> {
        try {
            this.isInbox = !!CoreNavigator.getRouteBooleanParam('isInbox');
            this.fileEntry = await CoreFile.getExternalFile(CoreNavigator.getRequiredRouteParam<string>('filePath'));
            this.fileName = this.fileEntry.name;
            this.sites = await CoreSites.getSites();
            this.loaded = true;
        } catch (error) {
            // Without the file or the accounts there is nothing to choose, so the page explains
            // the error and leaves.
            void CoreDomUtils.showErrorModalDefault(error, 'core.errorloadingcontent', true);
            void CoreNavigator.back();
        }
    }

    ionViewDidEnter(): void {
        // A page that is destroyed before the user saw it doesn't count as a refusal.
        this.isSeen = true;
    }

    /** Who goes back without an answer doesn't want the file: the next search deletes it. */
    ngOnDestroy(): void {
        if (this.isSeen && this.isInbox && this.fileEntry) {
            void ignoreErrors(CoreSharedFiles.markAsTreated(CoreSharedFiles.getFileId(this.fileEntry)));
        }
    }

    /** The page stays until the file is stored: no search touches it as long. */
    async storeInSite(siteId: string): Promise<void> {
        if (this.fileEntry) {
            await CoreSharedFilesHelper.storeSharedFileInSite(this.fileEntry, siteId, this.isInbox);
            // Cleared before going back, or `ngOnDestroy` would treat the stored file as refused.
            // If storing fails, this line isn't reached and the user can choose again.
            this.fileEntry = undefined;
            void CoreNavigator.back();
        }
    }
}
