import { Component, Input } from '@angular/core';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreExternalContentDirective } from '@core/directives/external-content';
import { ModalController } from '@core/singletons/ionic';

/** Shows a picture as large as the screen, or in its own size after a click. `CoreDomUtils.viewImage` opens it. */
@Component({
    selector: 'core-viewer-image',
    imports: [CoreExternalContentDirective, PAGE_PARTS],
    templateUrl: './image.html',
    styleUrl: './image.scss',
})
export class CoreViewerImageComponent {
    @Input() title?: string;
    @Input({ required: true }) image!: string;
    @Input() component?: string;
    @Input() componentId?: string | number;

    protected isFullSize = false;

    async closeModal(): Promise<void> {
        await ModalController.dismiss();
    }
}
