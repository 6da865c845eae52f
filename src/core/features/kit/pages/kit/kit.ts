/*
 * Feeds a page of sample pieces with made-up data, and opens the dialogs, sheets, menus and
 * messages that can't simply stand in a template. The fields are values for the template; the
 * methods answer its controls. The dark theme reaches beyond the page, as it is a class on the
 * document's root, so the page notes how it found it and puts it back when it is destroyed.
 */
import { Component, type OnDestroy } from '@angular/core';
import { FormControl, FormsModule } from '@angular/forms';
import { CoreChoiceMenuComponent } from '@core/components/choice-menu/choice-menu';
import { CoreNoticeComponent } from '@core/components/notice/notice';
import { FORM_PARTS, LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreEditorRichTextEditorComponent } from '@core/features/editor/components/rich-text-editor/rich-text-editor';
import { CoreAttachmentsComponent } from '@core/features/fileuploader/components/attachments/attachments';
import { CoreSearchBoxComponent } from '@core/features/search/components/search-box/search-box';
import type { FileItem } from '@core/services/file-helper';
import { CoreModals } from '@core/services/modals';
import { CoreDomUtils } from '@core/services/utils/dom';
// The compiler finds what is in an array only by the way to its file.
import { CoreSharedModule } from '../../../../shared.module';

import { CoreKitPagePartsComponent } from './page-parts';
import { CoreKitRatingsComponent } from './ratings';
import { CoreKitSheetComponent } from './sheet';
import { CoreKitStatesComponent } from './states';

/** Every shared piece in its states. Look here before you build one, and after you change one. */
@Component({
    selector: 'page-core-kit',
    imports: [
        CoreEditorRichTextEditorComponent,
        CoreAttachmentsComponent,
        CoreKitPagePartsComponent,
        CoreKitRatingsComponent,
        CoreKitStatesComponent,
        CoreNoticeComponent,
        CoreSearchBoxComponent,
        CoreSharedModule,
        FORM_PARTS,
        FormsModule,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './kit.html',
    styleUrl: './kit.scss',
})
export class CoreKitPage implements OnDestroy {
    protected readonly colors = ['accent', 'success', 'warning', 'danger', 'info'];
    protected readonly surfaces = ['page', 'surface', 'surface-raised', 'surface-sunken', 'accent-soft'];
    protected readonly states = ['success', 'warning', 'danger', 'medium', 'light'];
    protected readonly people = ['Ana Lopes', 'Bo Lind', 'Chidi Okafor', 'Dana Weiss'];
    /**
     * The second file lacks a time and has a very long name, so that a list shows both cases.
     */
    protected readonly files = [
        { filename: 'Reading list.pdf', filesize: 248_000, timemodified: 1_760_000_000 },
        {
            filename: 'A recording whose name is far longer than any phone is wide, from the second lesson.mp3',
            filesize: 12_400_000,
        },
    ];
    /**
     * A copy with the first file only, so that changes to the attachments leave the list above as
     * it is.
     */
    protected attachments: FileItem[] = this.files.slice(0, 1);
    /**
     * In seconds, while Date.now() counts milliseconds. It lies about 95 seconds, or 1:35, after
     * the page was made.
     */
    protected readonly endTime = Math.round(Date.now() / 1000) + 95;
    protected readonly text = new FormControl('<p>Reeds <strong>and</strong> rushes</p>');
    protected isDark = document.documentElement.classList.contains('dark');
    protected order = 'name';

    /**
     * Has to stand below `isDark`: fields are set from top to bottom, and above it this would be
     * undefined.
     */
    private readonly wasDark = this.isDark;

    ngOnDestroy(): void {
        // Without this, a theme that was tried here would stay on in the rest of the app.
        this.setDark(this.wasDark);
    }

    protected setDark(isDark: boolean): void {
        this.isDark = isDark;
        // With its second argument, toggle sets the class to that state instead of flipping it, so
        // the same value twice changes nothing.
        document.documentElement.classList.toggle('dark', isDark);
    }

    protected async showAlert(): Promise<void> {
        await CoreDomUtils.showAlert('A title', 'What happened, and what to do now.');
    }

    protected async showConfirm(): Promise<void> {
        // A rejection is swallowed, as nothing hangs on the answer here.
        await CoreDomUtils.showDeleteConfirm().catch(() => undefined);
    }

    protected async showToast(): Promise<void> {
        await CoreDomUtils.showToast('Saved');
    }

    protected async showSheet(): Promise<void> {
        // The toast waits for the sheet to close and shows what it answered.
        await CoreDomUtils.showToast(await CoreModals.openSheet(CoreKitSheetComponent));
    }

    protected async showChoices(event: Event): Promise<void> {
        // Both choices do the same, as only the menu matters here.
        const run = (): Promise<void> => this.showAlert();

        await CoreChoiceMenuComponent.open(event, [
            { icon: 'fas-share-from-square', label: 'core.openwith', run },
            { icon: 'fas-trash', label: 'core.delete', run },
        ]);
    }

    protected async showLoading(): Promise<void> {
        const loading = await CoreDomUtils.showModalLoading();

        // Nothing is loading, so a timer ends it after 1.5 seconds. The method itself is done
        // before that.
        setTimeout(() => loading.dismiss(), 1500);
    }
}
