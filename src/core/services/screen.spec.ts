/*
 * Drives the width and the orientation of the screen and checks what the service makes of them.
 * The width is changed for real, through the viewport of the browser page, because the service
 * listens to media queries. The orientation can't be turned that way, so its cases replace what
 * the browser reports.
 */
import { page } from 'vitest/browser';
import { CoreEvents } from '@core/singletons/events';
import { useApp } from '../../testing/unit/app';
import { Breakpoint, CoreScreen, CoreScreenLayout, CoreScreenOrientation } from './screen';

const { MOBILE, TABLET } = CoreScreenLayout;

describe('CoreScreen', () => {
    useApp();

    // Waits for the service, since media queries may report only after the viewport has its new
    // size. The breakpoints stand from narrow to wide, so the last one reached is the widest;
    // below 576 pixels it is undefined.
    const resize = async (width: number, reached: Breakpoint | undefined): Promise<void> => {
        await page.viewport(width, 800);
        await vi.waitFor(() =>
            expect(Object.entries(CoreScreen.breakpoints).findLast(([, isReached]) => isReached)?.[0]).toBe(reached),
        );
    };

    it('lays out for a phone below 768 pixels and for a tablet from there on', async () => {
        await page.viewport(1024, 800);
        expect(CoreScreen.isMobile).toBe(true);

        CoreScreen.watchViewport();
        expect(CoreScreen.isTablet).toBe(true);

        const layouts: CoreScreenLayout[] = [];
        CoreScreen.layoutObservable.subscribe(layout => layouts.push(layout));

        await resize(1300, Breakpoint.XLARGE);
        await resize(768, Breakpoint.MEDIUM);
        expect(CoreScreen.layout).toBe(TABLET);
        await resize(767, Breakpoint.SMALL);
        expect(CoreScreen.layout).toBe(MOBILE);
        await resize(400, undefined);
        // The step from 767 to 400 changes breakpoints but not the layout, so it adds no third
        // entry.
        expect(layouts).toEqual([TABLET, MOBILE]);

        const late: CoreScreenLayout[] = [];
        CoreScreen.layoutObservable.subscribe(layout => late.push(layout));
        expect(late).toEqual([MOBILE]);
    });

    it('announces each turn of the device', async () => {
        const turns: unknown[] = [];
        const type = vi.spyOn(screen.orientation, 'type', 'get');
        CoreEvents.on(CoreEvents.ORIENTATION_CHANGE, ({ orientation }) => turns.push(orientation));
        await CoreScreen.watchOrientation();

        for (const turned of ['landscape-secondary', 'portrait-primary'] as const) {
            // Comes before the event, because the listener reads the type only when it is called.
            type.mockReturnValue(turned);
            screen.orientation.dispatchEvent(new Event('change'));
        }

        expect(turns).toEqual([CoreScreenOrientation.LANDSCAPE, CoreScreenOrientation.PORTRAIT]);
    });

    it('knows how it stands by its shape where the browser tells nothing else', async () => {
        // Without screen.orientation the service falls back to its media query.
        vi.stubGlobal('screen', {});
        await CoreScreen.watchOrientation();

        expect(CoreScreen.isPortrait).toBe(innerHeight > innerWidth);
        vi.unstubAllGlobals();
    });
});
