/*
 * Draws the buttons beside one item of a storage list and runs the functions that the parent
 * passes in. It keeps no state of its own: the inputs alone decide what is shown. While busy, a
 * spinner takes the place of both buttons; otherwise the download and delete buttons appear
 * independently of each other.
 */
import { booleanAttribute, Component, Input } from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreConstants } from '@core/constants';

/** Downloads what a row of a list stands for, and removes it from the device. */
@Component({
    selector: 'addon-storagemanager-buttons',
    imports: [BASIC_PARTS],
    template: `
        @if (busy) {
            <ion-spinner [attr.aria-label]="('core.downloading' | translate) + ': ' + name" />
        } @else if (download && canDownload) {
            <ion-button
                fill="clear"
                [attr.aria-label]="
                    (isOutdated ? 'addon.storagemanager.refreshitem' : 'addon.storagemanager.downloaditem')
                        | translate: { name }
                "
                [core-action]="download"
            >
                <ion-icon slot="icon-only" [name]="isOutdated ? outdatedIcon : downloadIcon" aria-hidden="true" />
            </ion-button>
        }
        @if (canDelete && !busy) {
            <ion-button
                fill="clear"
                class="addon-storage-delete"
                [attr.aria-label]="'addon.storagemanager.deletedatafrom' | translate: { name }"
                [core-action]="remove"
            >
                <ion-icon slot="icon-only" name="fas-trash" aria-hidden="true" />
            </ion-button>
        }
    `,
    styles: `
        :host {
            display: flex;
            flex-shrink: 0;
            align-items: center;
        }

        ion-button {
            width: var(--core-touch);
            height: var(--core-touch);
            margin: 0;
        }

        /* One beside each row would cry out in red. */
        .addon-storage-delete {
            --color: var(--core-text-soft);
        }

        ion-spinner {
            width: 24px;
            margin-inline: 10px;
        }
    `,
})
export class AddonStorageManagerButtonsComponent {
    /**
     * Goes into the labels for screen readers, which tell the buttons of different rows apart.
     */
    @Input({ required: true }) name!: string;
    @Input({ required: true }) remove!: () => unknown;

    /** Whether there is something of it on the device. */
    @Input({ transform: booleanAttribute }) canDelete = false;
    /**
     * Wins over canDelete and download, so nothing can be started or removed from this row
     * meanwhile.
     */
    @Input({ transform: booleanAttribute }) busy = false;

    /** Missing where nothing can be downloaded from here. */
    @Input() download?: () => unknown;
    /**
     * Compared with the status constants of CoreConstants. While it is missing, no download is
     * offered.
     */
    @Input() status?: string;

    protected readonly downloadIcon = CoreConstants.ICON_NOT_DOWNLOADED;
    protected readonly outdatedIcon = CoreConstants.ICON_OUTDATED;

    protected get isOutdated(): boolean {
        return this.status === CoreConstants.OUTDATED;
    }

    /**
     * Just two statuses offer a download, and the template also asks for a download function. An
     * outdated item shows the refresh icon and label, and any status besides these two hides the
     * button.
     */
    protected get canDownload(): boolean {
        return this.isOutdated || this.status === CoreConstants.NOT_DOWNLOADED;
    }
}
