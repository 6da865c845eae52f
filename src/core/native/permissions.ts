import { makeSingleton } from '@core/singletons/singletons';

export enum PermissionStatus {
    NOT_REQUESTED = 'not_requested',
    /** The user refused, but may be asked again. */
    DENIED_ONCE = 'denied_once',
    DENIED_ALWAYS = 'denied_always',
    /** The device's owner or a policy forbids it. */
    RESTRICTED = 'restricted',
    GRANTED = 'granted',
    GRANTED_WHEN_IN_USE = 'granted_when_in_use',
}

/** What the device lets the app do, and what it has switched on. */
export abstract class CorePermissions {
    abstract getLocationStatus(): Promise<PermissionStatus>;

    /** Shows the system's question. */
    abstract requestLocation(): Promise<void>;

    abstract isLocationEnabled(): Promise<boolean>;

    /** Shows the system's question, unless the user has answered it before. */
    abstract requestMicrophone(): Promise<PermissionStatus>;

    /** Leaves the app. */
    abstract openLocationSettings(): void;

    /** Leaves the app for its own page in the device's settings. */
    abstract openAppSettings(): void;
}

export const Permissions = makeSingleton(CorePermissions);
