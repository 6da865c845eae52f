import { Component, ElementRef, inject, Input, type OnDestroy, type OnInit } from '@angular/core';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreUtils } from '@core/services/utils/utils';

/** A frame around the picture of the phone's camera, which lies behind the page. Closes with the code's text. */
@Component({
    selector: 'core-viewer-qr-scanner',
    imports: [PAGE_PARTS],
    templateUrl: './qr-scanner.html',
    styleUrl: './qr-scanner.scss',
})
export class CoreViewerQRScannerComponent implements OnInit, OnDestroy {
    @Input() title?: string;

    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

    async ngOnInit(): Promise<void> {
        try {
            await this.closeModal(await CoreUtils.startScanQR());
        } catch (error) {
            // Says nothing when the user closed the scanner.
            await CoreDomUtils.showErrorModalDefault(error, 'core.unexpectederror', true);
            await this.closeModal();
        }
    }

    ngOnDestroy(): void {
        CoreUtils.stopScanQR();
    }

    protected cancel(): void {
        CoreUtils.stopScanQR();
    }

    private async closeModal(text?: string): Promise<void> {
        // The modal itself waits until it is open; a camera that fails at once is faster.
        await this.element.closest('ion-modal')?.dismiss(text);
    }
}
