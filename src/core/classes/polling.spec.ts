import { Component, type ComponentRef, NgZone } from '@angular/core';
import { CoreNetwork } from '@core/services/network';
import { useApp } from '../../testing/unit/app';
import { render } from '../../testing/unit/render';
import { CorePolling } from './polling';

const question = vi.fn<() => Promise<boolean>>();

@Component({ template: 'News', styles: ':host:not([hidden]) { display: block; }' })
class NewsPage {
    readonly polling = new CorePolling(question, 20);
}

describe('a page that looks for news', () => {
    const app = useApp();
    let page: ComponentRef<NewsPage>;

    const pause = (): Promise<void> => new Promise(resolve => setTimeout(resolve, 150));

    beforeEach(() => {
        question.mockReset().mockResolvedValue(true);
        page = app.injector.get(NgZone).run(() => render(app, NewsPage));
        page.instance.polling.begin();
    });

    afterEach(() => {
        vi.restoreAllMocks();
        page.destroy();
    });

    const element = (): HTMLElement => page.location.nativeElement;
    const setHidden = (isHidden: boolean): void => {
        vi.spyOn(document, 'hidden', 'get').mockReturnValue(isHidden);
        document.dispatchEvent(new Event('visibilitychange'));
    };
    const setOnline = (isOnline: boolean): void => {
        vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(isOnline);
        CoreNetwork.instance['changes'].next();
    };

    test.each<[string, () => void, () => void]>([
        ['the app is in the background', () => setHidden(true), () => setHidden(false)],
        ['there is no connection', () => setOnline(false), () => setOnline(true)],
        ['another page covers it', () => (element().hidden = true), () => (element().hidden = false)],
    ])('rests while %s, and looks at once afterwards', async (_, leave, comeBack) => {
        await vi.waitFor(() => expect(question).toHaveBeenCalled());
        leave();
        await vi.waitFor(() => expect(page.instance.polling.isSeen && CoreNetwork.isOnline()).toBe(false));
        await pause();
        question.mockClear();
        await page.instance.polling.ask();
        await pause();
        expect(question).not.toHaveBeenCalled();

        page.instance.polling['pause'] = 60_000;
        comeBack();
        await vi.waitFor(() => expect(question).toHaveBeenCalled());
    });

    test('looks when the user turns to the window, in which it was in sight all the time', async () => {
        await vi.waitFor(() => expect(question).toHaveBeenCalled());
        page.instance.polling['pause'] = 60_000;
        await page.instance.polling.ask();
        page.instance.polling['plan']();
        clearTimeout(page.instance.polling['timer']);
        await pause();
        question.mockClear();

        window.dispatchEvent(new Event('focus'));
        await vi.waitFor(() => expect(question).toHaveBeenCalled());
    });

    test('never asks twice at once, and asks again for who has done something meanwhile', async () => {
        let running = 0;
        let most = 0;
        question.mockImplementation(async () => {
            most = Math.max(most, ++running);
            await new Promise(resolve => setTimeout(resolve, 30));
            running--;

            return true;
        });
        await vi.waitFor(() => expect(running).toBe(1));
        const before = question.mock.calls.length;
        await Promise.all([page.instance.polling.ask(), page.instance.polling.ask()]);

        expect(question.mock.calls.length).toBe(before + 1);
        expect(most).toBe(1);
    });

    test('goes on after a failure, and ends with the page', async () => {
        const { polling } = page.instance;
        const hadFailed = new Promise(resolve =>
            question.mockRejectedValueOnce(new Error('No answer')).mockImplementationOnce(async () => {
                resolve(polling.hasFailed);

                return true;
            }),
        );
        expect(await hadFailed).toBe(true);
        await vi.waitFor(() => expect(polling.hasFailed).toBe(false));
        page.destroy();
        question.mockClear();
        await pause();
        expect(question).not.toHaveBeenCalled();
    });
});
