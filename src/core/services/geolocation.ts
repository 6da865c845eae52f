/*
 * Reads the device's position in three steps that have to keep their order: get the permission,
 * make sure the location is switched on, then ask for the coordinates. The first two reject with a
 * CoreGeolocationError that carries the reason, and a refusal that shows up only in the last step
 * is turned into the same error. The permission question and the settings screen can both take the
 * user out of the app, so the state is read again after each of them.
 */
import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreSilentError } from '@core/classes/errors/silenterror';
import { Geolocation } from '@core/native/geolocation';
import { Permissions, PermissionStatus } from '@core/native/permissions';
import { CoreApp } from '@core/services/app';
import { CorePlatform } from '@core/services/platform';
import { CoreLogger } from '@core/singletons/logger';
import { makeSingleton } from '@core/singletons/singletons';
import { CoreSubscriptions } from '@core/singletons/subscriptions';
import { promiseWorks } from '@core/utils/promises';

export enum CoreGeolocationErrorReason {
    PERMISSION_DENIED = 'permission-denied',
    LOCATION_NOT_ENABLED = 'location-not-enabled',
}

export class CoreGeolocationError extends CoreError {
    override name = 'CoreGeolocationError';

    constructor(readonly reason: CoreGeolocationErrorReason) {
        super(reason);
    }
}

const POSITION_TIMEOUT = 30_000;
const SETTINGS_TIMEOUT = 30_000;
const RESUME_TIMEOUT = 500;

/** Finds out where the device is, asking the user for whatever that takes. */
@Injectable({ providedIn: 'root' })
export class CoreGeolocationProvider {
    private readonly logger = CoreLogger.getInstance('CoreGeolocationProvider');

    /** Rejects with a `CoreGeolocationError` when the user doesn't allow it. */
    async getCoordinates(): Promise<GeolocationCoordinates> {
        try {
            this.logger.debug('Getting coordinates.');

            await this.authorizeLocation();
            await this.enableLocation();
            this.logger.debug('Getting coordinates: authorized and enabled.');

            const { coords } = await Geolocation.getCurrentPosition({
                enableHighAccuracy: true,
                timeout: POSITION_TIMEOUT,
            });
            this.logger.debug('Coordinates retrieved');

            return coords;
        } catch (error) {
            this.logger.debug('Error getting coordinates.', error);

            // Other failures, such as a timeout, go on unchanged, so callers get the original
            // object.
            throw isPermissionDenied(error)
                ? new CoreGeolocationError(CoreGeolocationErrorReason.PERMISSION_DENIED)
                : error;
        }
    }

    authorizeLocation(): Promise<void> {
        return this.doAuthorizeLocation(false);
    }

    /** Sends the user to the system's settings when the device's location is off. */
    async enableLocation(): Promise<void> {
        if (await Permissions.isLocationEnabled()) {
            return;
        }

        if (!CorePlatform.isIOS()) {
            // Opening is not awaited; the wait for the resume covers the time that the user spends
            // in the settings.
            Permissions.openLocationSettings();
            await CoreApp.waitForResume(SETTINGS_TIMEOUT);

            // Coming back doesn't mean that the user switched it on.
            if (await Permissions.isLocationEnabled()) {
                return;
            }
        }

        throw new CoreGeolocationError(CoreGeolocationErrorReason.LOCATION_NOT_ENABLED);
    }

    /** Whether the device can tell if the app may use its position. */
    canRequest(): Promise<boolean> {
        return promiseWorks(Permissions.getLocationStatus());
    }

    /**
     * Runs again after each question, then with `failOnDeniedOnce` set: DENIED_ONCE is worth a
     * question on the first pass, but afterwards it is the user's answer. Starting from
     * DENIED_ONCE, a new refusal gives one question and then PERMISSION_DENIED.
     */
    private async doAuthorizeLocation(failOnDeniedOnce: boolean): Promise<void> {
        const status = await Permissions.getLocationStatus();
        this.logger.debug(`Authorize location: status ${status}`);

        if (status === PermissionStatus.GRANTED || status === PermissionStatus.GRANTED_WHEN_IN_USE) {
            return;
        }

        const canAsk =
            status === PermissionStatus.NOT_REQUESTED || (status === PermissionStatus.DENIED_ONCE && !failOnDeniedOnce);

        if (!canAsk) {
            throw new CoreGeolocationError(CoreGeolocationErrorReason.PERMISSION_DENIED);
        }

        this.logger.debug('Request location authorization.');
        await this.requestLocationAuthorization();
        this.logger.debug('Location authorization granted.');

        // The request's own result is not looked at. What counts is the status that the next pass
        // reads, after the app had time to come back.
        await CoreApp.waitForResume(RESUME_TIMEOUT);
        await this.doAuthorizeLocation(true);
    }

    private async requestLocationAuthorization(): Promise<void> {
        if (!CorePlatform.isIOS()) {
            return Permissions.requestLocation();
        }

        // iOS drops its question when the screen is locked, and the request would never settle.
        let stopWatching: () => void = () => undefined;
        // The executor runs at once, so `stopWatching` is the real one before the race starts.
        const paused = new Promise<never>((_, reject) => {
            stopWatching = CoreSubscriptions.once(CorePlatform.pause, () =>
                reject(new CoreSilentError('The app went to the background while asking for the location.')),
            );
        });

        try {
            await Promise.race([Permissions.requestLocation(), paused]);
        } finally {
            // Runs however the race ends, so no listener for the pause stays behind after an
            // answer.
            stopWatching();
        }
    }
}

export const CoreGeolocation = makeSingleton(CoreGeolocationProvider);

function isPermissionDenied(error: unknown): boolean {
    const { code, PERMISSION_DENIED } = (error ?? {}) as Partial<GeolocationPositionError>;

    // Without the first check an ordinary Error would count as a refusal, as both fields are
    // undefined and so equal.
    return PERMISSION_DENIED !== undefined && code === PERMISSION_DENIED;
}
