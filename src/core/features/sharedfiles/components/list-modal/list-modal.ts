/*
 * Wraps the list of shared files in a modal and passes its inputs on. The list reports the folder
 * it moves to, which updates the title, and the file that was picked, which closes the modal and
 * becomes its result.
 */
import { Component, Input, type OnInit } from '@angular/core';
import { PAGE_PARTS } from '@core/components/parts';
import type { FileEntry } from '@core/native/file-system';
import { ModalController } from '@core/singletons/ionic';
import { getListTitle } from '../../title';
import { CoreSharedFilesListComponent } from '../list/list';

/** Has the user pick a shared file. Closes with it. */
@Component({
    selector: 'core-shared-files-list-modal',
    imports: [CoreSharedFilesListComponent, PAGE_PARTS],
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-title>
                    <h1>{{ title }}</h1>
                </ion-title>
                <ion-buttons slot="end">
                    <ion-button
                        fill="clear"
                        [attr.aria-label]="'core.close' | translate"
                        [core-action]="() => closeModal()"
                    >
                        <ion-icon slot="icon-only" name="fas-xmark" aria-hidden="true" />
                    </ion-button>
                </ion-buttons>
            </ion-toolbar>
        </ion-header>
        <ion-content>
            <core-shared-files-list
                [siteId]="siteId"
                [mimetypes]="mimetypes"
                [manage]="manage"
                [pick]="pick"
                [path]="path ?? ''"
                [showSitePicker]="!hideSitePicker"
                (onPathChanged)="calculateTitle($event)"
                (onFilePicked)="filePicked($event)"
            />
        </ion-content>
    `,
})
export class CoreSharedFilesListModalComponent implements OnInit {
    @Input() siteId?: string;
    @Input() mimetypes?: string[];
    @Input() manage = false;
    @Input() pick = false;
    /**
     * The folder to start in. The list keeps track of the current one itself, so this value
     * doesn't change as the user moves on.
     */
    @Input() path?: string;
    @Input() hideSitePicker = false;

    title = '';

    ngOnInit(): void {
        // The list reports a path when the user moves, not the one it starts with, so the first
        // title is set here.
        this.calculateTitle(this.path);
    }

    calculateTitle(path?: string): void {
        this.title = getListTitle(path);
    }

    async closeModal(): Promise<void> {
        // Dismisses without data, which lets the opener tell closing from picking.
        await ModalController.dismiss();
    }

    async filePicked(file: FileEntry): Promise<void> {
        await ModalController.dismiss(file);
    }
}
