/*
 * Runs the native QR scanner behind the page and hands the first text it reads to whoever waits.
 * start() prepares the camera and joins or opens a scan, and each way a scan ends goes through
 * stop(), which restores the page and settles the shared promise. The presence of the scan data
 * tells that a scan is running.
 */
import type { Subscription } from 'rxjs';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreError } from '@core/classes/errors/error';
import { QRScanner } from '@core/native/qr-scanner';
import { CorePlatform } from '@core/services/platform';
import { CoreDomUtils } from '../dom';
import { CorePromisedValue } from '@core/utils/promised-value';

interface QRScanData {
    deferred: CorePromisedValue<string>;
    observable: Subscription;
}

/** Reads QR codes with the phone's camera, one scan at a time. */
export class QRScan {
    private qrScanData?: QRScanData;
    /**
     * Put back by stop(). This value stays in use when the page declares no colour scheme.
     */
    private initialColorSchemeContent = 'light dark';

    isAvailable(): boolean {
        return CorePlatform.isMobile();
    }

    /** Resolves with nothing when the user closes the screen, or the scan fails. */
    async openScreen(title?: string): Promise<string | undefined> {
        // Loaded on demand, so the scanner screen costs nothing until someone opens it.
        const { CoreViewerQRScannerComponent } = await import('@core/features/viewer/components/qr-scanner/qr-scanner');

        return CoreDomUtils.openModal<string>({
            component: CoreViewerQRScannerComponent,
            cssClass: 'core-modal-fullscreen',
            componentProps: { title },
        });
    }

    /** Resolves with the text of the first code. Who calls it during a scan gets that scan's text. */
    async start(): Promise<string> {
        if (!this.isAvailable()) {
            throw new CoreError('The QR scanner is not available in a browser.');
        }

        try {
            const { authorized } = await QRScanner.prepare();

            if (!authorized) {
                throw new CoreError('The user denied camera access.');
            }

            // A second caller finds the running scan here and awaits the same promise instead of
            // opening the camera again.
            this.qrScanData ??= this.open();

            return await this.qrScanData.deferred;
        } catch (error) {
            throw withNativeMessage(error);
        }
    }

    stop(data?: unknown, error?: boolean): void {
        // Lets stop() be called twice, for instance by the screen after a code was read; the
        // second call does nothing.
        if (!this.qrScanData) {
            return;
        }

        const { deferred, observable } = this.qrScanData;
        // Cleared before anything else, so that a show() that finishes late sees its scan is over,
        // and the next start() opens a new one.
        this.qrScanData = undefined;

        document.body.classList.remove('core-scanning-qr');
        getColorSchemeElement()?.setAttribute('content', this.initialColorSchemeContent);
        observable.unsubscribe();
        QRScanner.hide().catch(() => undefined);
        QRScanner.destroy().catch(() => undefined);

        // Three endings: an error rejects with it, no data means a cancelled scan, and other data
        // is the text that was read. An empty text still resolves, as the check is for undefined.
        if (error) {
            deferred.reject(typeof data === 'string' ? new CoreError(data) : data);
        } else if (data === undefined) {
            deferred.reject(new CoreCanceledError());
        } else {
            deferred.resolve(data as string);
        }
    }

    private open(): QRScanData {
        const scan: QRScanData = {
            deferred: new CorePromisedValue<string>(),
            observable: QRScanner.scan().subscribe({
                next: text => this.stop(text, false),
                error: error => this.stop(error, true),
            }),
        };

        // The scan may end before the camera shows. Comparing with this very scan keeps the page
        // from turning see-through after stop() has already restored it.
        QRScanner.show().then(
            () => this.qrScanData === scan && this.showThroughPage(),
            error => this.stop(error, true),
        );

        return scan;
    }

    private showThroughPage(): void {
        const colorScheme = getColorSchemeElement();

        document.body.classList.add('core-scanning-qr');
        // Read before it is overwritten below, or stop() would restore "normal".
        this.initialColorSchemeContent = colorScheme?.getAttribute('content') || this.initialColorSchemeContent;

        // Android shows no camera behind a page with a colour scheme.
        colorScheme?.setAttribute('content', 'normal');
    }
}

function getColorSchemeElement(): HTMLMetaElement | null {
    return document.querySelector<HTMLMetaElement>('meta[name="color-scheme"]');
}

/** The scanner's own errors keep their text in another member. */
function withNativeMessage(error: unknown): unknown {
    const failure = error as { message?: string; _message?: string } | undefined;

    // Fills in the text only where there is none, and changes the error itself, so its class and
    // other members stay.
    if (failure?._message && !failure.message) {
        failure.message = failure._message;
    }

    return error;
}
