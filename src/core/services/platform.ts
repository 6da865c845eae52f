import { inject, Injectable, NgZone } from '@angular/core';
import { Subject } from 'rxjs';
import { Device } from '@core/native/device';
import { makeSingleton } from '@core/singletons/singletons';

/** Tells what the app runs on, and when it comes and goes. */
@Injectable({ providedIn: 'root' })
export class CorePlatformService {
    /** Emits when the app comes back to the foreground. */
    readonly resume = new Subject<void>();
    /** Emits when the app goes to the background. */
    readonly pause = new Subject<void>();
    /**
     * Emits each minute while the app is in the foreground, and when it comes back there: what a page says about time may be
     * outdated by then.
     */
    readonly minutes = new Subject<void>();

    constructor() {
        const zone = inject(NgZone);
        const tellMinute = (): void => void (document.hidden || zone.run(() => this.minutes.next()));

        this.resume.subscribe(this.minutes);
        zone.runOutsideAngular(() => setInterval(tellMinute, 60_000));
        document.addEventListener('visibilitychange', () =>
            zone.run(() => (document.hidden ? this.pause : this.resume).next()),
        );
    }

    /** Whether texts run from right to left. After a change of language it is true from the next tick on. */
    get isRTL(): boolean {
        return document.dir === 'rtl';
    }

    /** Resolves when the native capabilities can be used. */
    ready(): Promise<void> {
        return Device.ready();
    }

    /** Whether the app runs in its native container, with the phone's own capabilities. */
    is(_container: 'native'): boolean {
        return Device.platform !== 'browser';
    }

    /** Whether this is the phone app, not a browser. */
    isMobile(): boolean {
        return this.is('native');
    }

    /** Whether people type on the screen: on phones and tablets, also in their browsers. */
    hasTouchKeyboard(): boolean {
        return this.isMobile() || matchMedia('(pointer: coarse)').matches;
    }

    isAndroid(): boolean {
        return Device.platform === 'android';
    }

    isIOS(): boolean {
        return Device.platform === 'ios';
    }

    /** Major version of the operating system. */
    getPlatformMajorVersion(): number {
        return parseInt(Device.version, 10) || 0;
    }

    /** Whether the web view can record sound itself. */
    supportsMediaCapture(): boolean {
        return 'MediaRecorder' in window && !!navigator.mediaDevices;
    }

    supportsWebAssembly(): boolean {
        return typeof WebAssembly === 'object';
    }

    prefersReducedMotion(): boolean {
        return matchMedia('(prefers-reduced-motion: reduce)').matches;
    }
}

export const CorePlatform = makeSingleton(CorePlatformService);
