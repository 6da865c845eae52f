import type { Observable } from 'rxjs';
import { makeSingleton } from '@core/singletons/singletons';

/** The phone's camera as a reader of QR codes; its picture lies behind the app's page. */
export abstract class CoreQRScanner {
    /** Asks the user for the camera. On Android a refusal arrives as a rejection. */
    abstract prepare(): Promise<{ authorized: boolean }>;
    abstract show(): Promise<void>;
    abstract hide(): Promise<void>;
    abstract destroy(): Promise<void>;

    /** Texts of the codes that the camera sees. */
    abstract scan(): Observable<string>;
}

export const QRScanner = makeSingleton(CoreQRScanner);
