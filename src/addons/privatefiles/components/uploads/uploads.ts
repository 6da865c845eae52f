/*
 * Shows the uploads that the service still holds, with their progress, and lets the user retry or
 * cancel each one. The component keeps no state beyond the rows last read: retry and cancel go to
 * the service, and the list is read anew when the service or a refused_work_changed event reports
 * a change. Both listeners start with the component and have to be released with it.
 */
import { Component, type OnDestroy, type OnInit } from '@angular/core';
import { IonProgressBar } from '@ionic/angular/ion-progress-bar';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreEvents } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import type { UploadRow } from '../../services/database/uploads';
import { AddonPrivateFilesUploads } from '../../services/uploads';

/** Lists the files that are on their way to the site. */
@Component({
    selector: 'addon-private-files-uploads',
    imports: [BASIC_PARTS, IonProgressBar],
    templateUrl: './uploads.html',
    styleUrl: './uploads.scss',
})
export class AddonPrivateFilesUploadsComponent implements OnInit, OnDestroy {
    protected uploads: UploadRow[] = [];
    private readonly changes = AddonPrivateFilesUploads.changes.subscribe(() => this.load());
    /**
     * Listens for the site that is current when the component is made.
     */
    private readonly refusals = CoreEvents.on(
        'refused_work_changed',
        () => void this.load(),
        CoreSites.getCurrentSiteId(),
    );

    async ngOnInit(): Promise<void> {
        await this.load();
    }

    ngOnDestroy(): void {
        this.changes.unsubscribe();
        this.refusals.off();
    }

    protected getProgress(upload: UploadRow): number | undefined {
        return AddonPrivateFilesUploads.getProgress(upload);
    }

    protected retry(upload: UploadRow): Promise<void> {
        return AddonPrivateFilesUploads.retry(upload);
    }

    protected async cancel(upload: UploadRow): Promise<void> {
        // A rejected confirmation ends the method here, so the upload stays. The name is escaped
        // because it goes into a text that may hold markup.
        await CoreDomUtils.showDeleteConfirm('addon.privatefiles.confirmcancel', {
            name: CoreTextUtils.escapeHTML(upload.name),
        });
        await AddonPrivateFilesUploads.cancel(upload);
    }

    private async load(): Promise<void> {
        // If reading fails, the rows from the last time stay on the screen.
        this.uploads = (await ignoreErrors(AddonPrivateFilesUploads.getAll())) ?? this.uploads;
    }
}
