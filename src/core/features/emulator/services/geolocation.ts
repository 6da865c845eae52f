/*
 * Turns the callbacks of `navigator.geolocation` into a promise for one position and an observable
 * for many, and hands the browser's error objects on unchanged.
 */
import { Injectable } from '@angular/core';
import { Observable } from 'rxjs';
import { CoreNativeGeolocation } from '@core/native/geolocation';

/** Asks the browser where the device is. */
@Injectable({ providedIn: 'root' })
export class GeolocationMock extends CoreNativeGeolocation {
    getCurrentPosition(options?: PositionOptions): Promise<GeolocationPosition> {
        return new Promise((resolve, reject) => navigator.geolocation.getCurrentPosition(resolve, reject, options));
    }

    watchPosition(options?: PositionOptions): Observable<GeolocationPosition> {
        // Nothing is watched before a subscription, and each subscriber starts a watch of its own.
        return new Observable(subscriber => {
            const watchId = navigator.geolocation.watchPosition(
                position => subscriber.next(position),
                error => subscriber.error(error),
                options,
            );

            // Runs on unsubscribe and after an error alike.
            return () => navigator.geolocation.clearWatch(watchId);
        });
    }
}
