import type { Observable } from 'rxjs';
import { makeSingleton } from '@core/singletons/singletons';

/** The device's position. Failures arrive as the web's own position errors, with `code` and `PERMISSION_DENIED`. */
export abstract class CoreNativeGeolocation {
    abstract getCurrentPosition(options?: PositionOptions): Promise<GeolocationPosition>;

    /** Each subscription watches the position on its own, until it ends. */
    abstract watchPosition(options?: PositionOptions): Observable<GeolocationPosition>;
}

export const Geolocation = makeSingleton(CoreNativeGeolocation);
