/*
 * Checks what CorePlatform derives from the device's data and from the document. The first group
 * provides a device for each platform, and the second changes the page's state and looks at what
 * the service emits or returns.
 */
import { useApp } from '../../testing/unit/app';
import { CoreDevice } from '../native/device';
import { NgZone } from '../singletons/angular';
import { CorePlatform } from './platform';

describe('CorePlatform', () => {
    // The major version is the leading number: "7.1.2" gives 7, and the browser's empty version
    // can't be parsed and gives 0.
    describe.each([
        { platform: 'browser', version: '', native: false, android: false, ios: false, major: 0 },
        { platform: 'android', version: '7.1.2', native: true, android: true, ios: false, major: 7 },
        { platform: 'ios', version: '17.4', native: true, android: false, ios: true, major: 17 },
    ])('on $platform', ({ platform, version, native, android, ios, major }) => {
        useApp([{ provide: CoreDevice, useValue: { platform, version } }]);

        it('knows what it runs on', () => {
            expect([CorePlatform.is('native'), CorePlatform.isMobile()]).toEqual([native, native]);
            expect([CorePlatform.isAndroid(), CorePlatform.isIOS()]).toEqual([android, ios]);
            expect(CorePlatform.getPlatformMajorVersion()).toBe(major);
        });
    });

    describe('in a page', () => {
        useApp();

        it('tells when the app comes and goes, where screens follow', () => {
            const hidden = vi.spyOn(document, 'hidden', 'get');
            const events: unknown[] = [];
            // Within NgZone.run() the zone isn't stable, so false proves that the event is told
            // inside the zone, where Angular updates the screens afterwards.
            const note = (name: string) => () => events.push([name, NgZone.instance.isStable]);
            CorePlatform.pause.subscribe(note('pause'));
            CorePlatform.resume.subscribe(note('resume'));

            for (const isHidden of [true, false]) {
                hidden.mockReturnValue(isHidden);
                document.dispatchEvent(new Event('visibilitychange'));
            }
            // Comes before the expectation, so that a failure doesn't leave the document with a
            // mocked state.
            hidden.mockRestore();

            expect(events).toEqual([
                ['pause', false],
                ['resume', false],
            ]);
        });

        it('follows the direction of texts', () => {
            document.dir = 'rtl';
            expect(CorePlatform.isRTL).toBe(true);
            document.dir = 'ltr';
            expect(CorePlatform.isRTL).toBe(false);
        });
    });
});
