/*
 * Runs the directives for swipes, long presses, file downloads and user links together on one
 * small page, with real DOM events. The page counts what the directives emit, and its host counts
 * the clicks that bubble up to it, which shows whether a directive kept a click to itself.
 * Navigation, downloads and dialogs are replaced by spies, so each test checks the calls that
 * would have been made.
 */
import { Component } from '@angular/core';
import { CoreFileHelper, type RemoteFileInfo } from '@core/services/file-helper';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { NgZone } from '@core/singletons/angular';
import { useApp } from '../../testing/unit/app';
import { render } from '../../testing/unit/render';
import { CoreDownloadFileDirective } from './download-file';
import { CoreLongPressDirective } from './long-press';
import { CoreSwipeDirective } from './swipe';
import { CoreUserLinkDirective } from './user-link';

@Component({
    imports: [CoreDownloadFileDirective, CoreLongPressDirective, CoreSwipeDirective, CoreUserLinkDirective],
    template: `
        <button class="hold" (longPress)="presses = presses + 1">Hold</button>
        <p
            class="card"
            (swipe)="swipes.push('any')"
            (swipeleft)="swipes.push('left')"
            (swipeup)="swipes.push('up')"
        ></p>
        <button class="file" [core-download-file]="file" component="mod_page" [componentId]="3">File</button>
        <button class="user" core-user-link [userId]="userId" [courseId]="courseId"><b>Ana</b></button>
    `,
    host: { '(click)': 'clicks = clicks + 1' },
})
class TapsComponent {
    /**
     * Clicks that reached the host. A click that a directive handles and stops is not among them.
     */
    clicks = 0;
    presses = 0;
    /**
     * Names of the outputs that fired, in order. `swiperight` and `swipedown` have no listener in
     * the template, so they leave no entry.
     */
    swipes: string[] = [];
    file?: RemoteFileInfo;
    userId?: number;
    courseId?: number;
}

describe('elements that answer to taps', () => {
    const app = useApp();
    // Renders the page inside Angular's zone with the given members. A test that changes a member
    // later must call `detectChanges` before the directives see it.
    const show = (members: Partial<TapsComponent> = {}) => {
        const page = NgZone.run(() => render(app, TapsComponent, members));
        const find = (selector: string): HTMLElement => page.location.nativeElement.querySelector(selector);

        return { page, find, instance: page.instance };
    };

    // Fake timers and spies would otherwise leak into the next test.
    afterEach(() => {
        vi.useRealTimers();
        vi.restoreAllMocks();
    });

    // Columns are the way in x and y, the duration in milliseconds and the expected entries. For
    // example, -80 and 20 make about 82 pixels in 100 ms, mostly sideways and negative: `swipe`,
    // then `swipeleft`. The way of 5 and 5 is about 7 pixels, below the 30 needed, and 900 ms is
    // over the limit of 500.
    it.each([
        ['to the left', -80, 20, 100, ['any', 'left']],
        ['to the right', 80, 20, 100, ['any']],
        ['up', 10, -80, 100, ['any', 'up']],
        ['hardly at all', 5, 5, 100, []],
        ['slowly', -80, 0, 900, []],
    ])('tell a swipe %s', (_, x, y, duration, expected) => {
        const { find, instance } = show();
        const touch = (type: string, timeStamp: number, clientX: number, clientY: number): void => {
            const place = new Touch({ identifier: 1, target: find('.card'), clientX, clientY });
            const event = new TouchEvent(type, {
                touches: type === 'touchstart' ? [place] : [],
                changedTouches: [place],
            });
            // `timeStamp` is read-only and set by the browser, so an own property hides it to make
            // the duration exact.
            Object.defineProperty(event, 'timeStamp', { value: timeStamp });
            find('.card').dispatchEvent(event);
        };

        touch('touchstart', 1000, 100, 100);
        touch('touchend', 1000 + duration, 100 + x, 100 + y);

        expect(instance.swipes).toEqual(expected);
    });

    it('tell a long press from a tap and from a move', () => {
        // Only these two are faked; other clocks and timers stay real.
        vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
        const { page, find, instance } = show();
        const press = (duration: number, move = 0): number => {
            const before = instance.presses;
            const at = (clientX: number): MouseEventInit => ({ bubbles: true, clientX, clientY: 10 });

            find('.hold').dispatchEvent(new MouseEvent('mousedown', at(10)));
            vi.advanceTimersByTime(duration / 2);
            if (move) {
                document.dispatchEvent(new MouseEvent('mousemove', at(10 + move)));
            }
            vi.advanceTimersByTime(duration / 2);
            document.dispatchEvent(new MouseEvent('mouseup', at(10 + move)));
            // Lets time go on after the release, so that a timer left running would still be
            // counted.
            vi.advanceTimersByTime(1000);

            return instance.presses - before;
        };

        expect(press(498)).toBe(0);
        expect(press(2000)).toBe(1);
        expect(press(600)).toBe(1);

        // The button is still held when the page goes away. The count must stay at the 2 from the
        // presses above.
        find('.hold').dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
        page.destroy();
        vi.advanceTimersByTime(1000);
        expect(instance.presses).toBe(2);
    });

    it.each([
        [{ userId: 5 }, { userId: 5 }],
        [
            { userId: 5, courseId: 2 },
            { userId: 5, courseId: 2 },
        ],
    ])('open the profile of %o and nothing around it', (members, params) => {
        const navigate = vi.spyOn(CoreNavigator.instance, 'navigateToSitePath').mockResolvedValue(true);
        const { page, find, instance } = show(members);
        // The click starts on the child `<b>`, so it has to bubble to the button to be handled.
        find('.user b').click();

        expect(navigate).toHaveBeenCalledExactlyOnceWith('user', { params });
        expect(instance.clicks).toBe(0);

        // From here on the link must ignore clicks: first because a listener on the child has
        // already prevented the default, then because there is no user. Both clicks travel on to
        // the host, hence 2, while navigation stays at one call.
        find('.user b').addEventListener('click', event => event.preventDefault());
        find('.user b').click();
        instance.userId = undefined;
        page.changeDetectorRef.detectChanges();
        find('.user').click();
        expect(navigate).toHaveBeenCalledOnce();
        expect(instance.clicks).toBe(2);
        page.destroy();
    });

    it('download and open a file, and say when that fails', async () => {
        const dismiss = vi.fn();
        vi.spyOn(CoreDomUtils.instance, 'showModalLoading').mockResolvedValue({ dismiss } as never);
        const open = vi.spyOn(CoreFileHelper.instance, 'downloadAndOpenFile').mockRejectedValue(new Error('No room'));
        const showError = vi.spyOn(CoreDomUtils.instance, 'showErrorModalDefault').mockResolvedValue(null);
        const { page, find, instance } = show();

        // Without a file the directive leaves the click alone: it reaches the host and nothing is
        // opened.
        find('.file').click();
        expect([instance.clicks, open.mock.calls.length]).toEqual([1, 0]);

        instance.file = { url: 'https://school.example/a.pdf' };
        page.changeDetectorRef.detectChanges();
        find('.file').click();
        // The download is rejected, yet the loading modal must still be dismissed. The click
        // counter stays at 1, as this click was kept from the host.
        await vi.waitFor(() => expect(dismiss).toHaveBeenCalledOnce());
        expect(instance.clicks).toBe(1);
        expect(open).toHaveBeenCalledExactlyOnceWith(instance.file, 'mod_page', 3);
        expect(showError).toHaveBeenCalledExactlyOnceWith(new Error('No room'), 'core.errordownloading', true);
        page.destroy();
    });
});
