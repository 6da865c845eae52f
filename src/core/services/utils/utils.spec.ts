/*
 * Runs the general helpers of `CoreUtils` against mocks of the device's plugins and checks what
 * users see, what is logged and what is handed to other apps. One set of mocks is provided for the
 * whole suite, and tests steer it by changing shared state: the platform's name, the scanner's
 * code stream and its permission. Hooks bring part of that state back before and after a test.
 * Opening and scanning tests often start an operation without awaiting it, wait for a visible sign
 * of progress, then send the event that lets it finish.
 */
import { Subject } from 'rxjs';
import { CoreAjaxError } from '@core/classes/errors/ajaxerror';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreHttpError } from '@core/classes/errors/httperror';
import { CoreNetworkError } from '@core/classes/errors/networkerror';
import { CoreSiteError } from '@core/classes/errors/siteerror';
import { CoreWSError } from '@core/classes/errors/wserror';
import { CoreConstants } from '@core/constants';
import { CoreClipboard } from '@core/native/clipboard';
import { CoreFileOpener } from '@core/native/file-opener';
import { CoreInAppBrowser } from '@core/native/in-app-browser';
import { CoreQRScanner } from '@core/native/qr-scanner';
import { CoreWebIntent } from '@core/native/web-intent';
import { CoreAnalyticsService } from '@core/services/analytics';
import { CorePlatformService } from '@core/services/platform';
import { CoreEvents } from '@core/singletons/events';
import { CoreWindow } from '@core/singletons/window';
import { CorePromisedValue } from '@core/utils/promised-value';
import { useApp } from '../../../testing/unit/app';
import { CoreDomUtils } from './dom';
import { CoreUtils } from './utils';
import { OpenFileAction } from './utils/files';

describe('general utilities', () => {
    // The three questions read `name` when they are called, so a test switches platform by
    // assigning `platform.name`. The object itself must stay the same one, since it is what the
    // app was given.
    const platform = {
        name: 'browser',
        isMobile: () => platform.name !== 'browser',
        isAndroid: () => platform.name === 'android',
        isIOS: () => platform.name === 'ios',
    };
    const analytics = { logEvent: vi.fn(async () => undefined) };
    // Serves all in-app browser objects of the suite, whichever event they are asked for. A
    // Subject repeats nothing to late subscribers, so an exit has to be sent after the browser was
    // opened.
    const closed = new Subject<{ type: 'exit' }>();
    // The unused rest parameter gives the recorded calls a typed list of arguments, which lets a
    // test read `mock.calls[0][0]`.
    const inAppBrowser = { create: vi.fn((..._: unknown[]) => ({ on: () => closed, close: () => undefined })) };
    const webIntent = { view: vi.fn(async () => undefined) };
    const opener = { open: vi.fn(async () => undefined), openWithDialog: vi.fn(async () => undefined) };
    const clipboard = { copy: vi.fn(async () => undefined) };
    // A code sent while nobody is subscribed is lost, so tests wait for the scan to be running
    // before they send one. `stream.observed` shows whether a scan still listens.
    const codes = { stream: new Subject<string>(), authorized: true };
    const scanner = {
        // Reads the permission at the time of the call, so a test can withdraw it between two
        // scans.
        prepare: async () => ({ authorized: codes.authorized }),
        show: vi.fn(async () => undefined),
        hide: vi.fn(async () => undefined),
        destroy: vi.fn(async () => undefined),
        scan: () => codes.stream,
    };
    useApp([
        { provide: CorePlatformService, useValue: platform },
        { provide: CoreAnalyticsService, useValue: analytics },
        { provide: CoreInAppBrowser, useValue: inAppBrowser },
        { provide: CoreWebIntent, useValue: webIntent },
        { provide: CoreFileOpener, useValue: opener },
        { provide: CoreClipboard, useValue: clipboard },
        { provide: CoreQRScanner, useValue: scanner },
    ]);

    const tokenUrl = 'https://site.example/webservice/pluginfile.php/5/a.pdf?token=secret';
    // What may be shown or logged for the address above: the `/webservice` part and the token are
    // gone, while the question mark stays.
    const plainUrl = 'https://site.example/pluginfile.php/5/a.pdf?';
    let open: ReturnType<typeof vi.spyOn>;
    let isTapRecent: ReturnType<typeof vi.spyOn>;

    beforeEach(() => {
        // Forgets recorded calls but keeps the behaviour given to a mock. A failure set with
        // `mockRejectedValue` therefore lasts into later tests, unlike one set with
        // `mockRejectedValueOnce`.
        vi.clearAllMocks();
        platform.name = 'browser';
        // Keeps the test run from opening real windows while still recording the arguments.
        open = vi.spyOn(window, 'open').mockReturnValue(null);
        // Pretends that the user has just tapped, which browsers require before a page may open a
        // window. The test about a slow address turns this off.
        isTapRecent = vi.spyOn(navigator.userActivation, 'isActive', 'get').mockReturnValue(true);
    });

    afterEach(() => {
        open.mockRestore();
        isTapRecent.mockRestore();
        // The configuration is one shared object that outlives a test, and the test of the exit
        // event counts on there being no configured colours.
        delete CoreConstants.CONFIG.iabToolbarColors;
    });

    // A code from the site or an HTTP status makes an error a refusal. Maintenance, an unfinished
    // profile and an invalid token are exceptions, as they concern the site or the session and not
    // the request. `accessexception` is decided by its message: "Invalid token" gives false,
    // another text gives true. Errors with neither code nor status give false.
    it.each([
        { error: new CoreWSError({ message: 'x', errorcode: 'invalidparameter' }), refused: true },
        { error: new CoreWSError({ message: 'x', warningcode: '1' }), refused: true },
        { error: new CoreHttpError('x', 404), refused: true },
        { error: new CoreWSError({ message: 'x', errorcode: 'sitemaintenance' }), refused: false },
        { error: new CoreWSError({ message: 'x', errorcode: 'usernotfullysetup' }), refused: false },
        { error: new CoreWSError({ message: 'x', errorcode: 'invalidtoken' }), refused: false },
        { error: new CoreWSError({ message: 'Invalid token', errorcode: 'accessexception' }), refused: false },
        { error: new CoreWSError({ message: 'Not for this function', errorcode: 'accessexception' }), refused: true },
        { error: new CoreSiteError({ message: 'x' }), refused: false },
        { error: new CoreAjaxError('x'), refused: false },
        { error: new CoreHttpError('x'), refused: false },
        { error: new CoreCanceledError(), refused: false },
        { error: undefined, refused: false },
    ])('tells whether the site refused a request: $error, $refused', ({ error, refused }) => {
        expect(CoreUtils.isWebServiceError(error)).toBe(refused);
    });

    it('tells the user when data is missing for lack of a connection', () => {
        const refused = new CoreWSError({ message: 'Refused', errorcode: 'nopermission' });

        expect(CoreUtils.addDataNotDownloadedError(refused)).toBe('Refused');
        // The pattern asks just for some text after the blank line, so the added sentence can be
        // reworded without breaking the test.
        expect(CoreUtils.addDataNotDownloadedError(new CoreNetworkError('No net'))).toMatch(/^No net<br><br>.+/);
        // Without an error the default text takes its place, and the hint is still added.
        expect(CoreUtils.addDataNotDownloadedError(undefined, 'Default')).toMatch(/^Default<br><br>.+/);
    });

    it('counts ids by name', () => {
        // Each name has its own counter starting at 1, so "item" is not affected by the two calls
        // for "tab". These exact numbers hold as long as nothing has counted the same names
        // earlier in the run.
        expect([CoreUtils.getUniqueId('tab'), CoreUtils.getUniqueId('tab'), CoreUtils.getUniqueId('item')]).toEqual([
            1, 2, 1,
        ]);
    });

    it('lists the names of enumerations', () => {
        // A numeric enumeration also maps values back to names, so this object has the keys "1",
        // "ONE", "-1" and "MINUS". The negative member makes sure that "-1" is dropped as a number
        // too.
        enum Numbers {
            ONE = 1,
            MINUS = -1,
        }

        expect(CoreUtils.enumKeys(Numbers)).toEqual(['ONE', 'MINUS']);
    });

    it('names countries', async () => {
        const countries = await CoreUtils.getCountryListSorted();
        const names = countries.map(({ name }) => name);

        expect(countries).toContainEqual({ code: 'FR', name: 'France' });
        expect(countries.length).toBeGreaterThan(200);
        // Sorting by character codes would put "Å" after "Z"; this holds only if names are
        // compared by the rules of a language.
        expect(names.indexOf('Åland Islands')).toBeLessThan(names.indexOf('Zambia'));
        // An unknown code comes back unchanged, so callers always have something to show.
        expect([CoreUtils.getCountryName('ES'), CoreUtils.getCountryName('??')]).toEqual(['Spain', '??']);
    });

    it('finds names that two files share', () => {
        // A device file carries `name`, a site's record carries `filename`; the two kinds must be
        // compared with each other. The cast spares the test the other members of a file entry.
        const entry = { isFile: true, isDirectory: false, name: 'a.txt' } as never;

        // Case counts: "a.txt" and "A.txt" are different names.
        expect(CoreUtils.hasRepeatedFilenames([entry, { filename: 'A.txt' }, { filename: 'b.txt' }])).toBe(false);
        expect(CoreUtils.hasRepeatedFilenames([entry, { filename: 'a.txt' }])).toContain('a.txt');
        expect(CoreUtils.hasRepeatedFilenames()).toBe(false);
    });

    describe('opening addresses', () => {
        it('shows and logs no token, but opens with it', async () => {
            const confirm = vi.spyOn(CoreWindow, 'confirmOpenBrowserIfNeeded').mockResolvedValue();

            await CoreUtils.openInBrowser(tokenUrl);

            // Comparing the whole list of calls also proves that there was exactly one, with no
            // further arguments.
            expect(confirm.mock.calls).toEqual([[plainUrl]]);
            expect(analytics.logEvent.mock.calls).toEqual([[{ type: 'open_link', link: plainUrl }]]);
            // Leaves any third argument of `window.open` unchecked.
            expect(open.mock.calls[0].slice(0, 2)).toEqual([tokenUrl, '_system']);

            // The count of confirmations stays at one because the warning is off, and the log
            // takes `originalUrl` in place of the address opened.
            await CoreUtils.openInBrowser(tokenUrl, { showBrowserWarning: false, originalUrl: 'https://site.example' });
            expect(confirm).toHaveBeenCalledOnce();
            expect(analytics.logEvent).toHaveBeenLastCalledWith({ type: 'open_link', link: 'https://site.example' });

            // A rejected confirmation is how the user declines. The call must still resolve, and
            // both counts stay at two: nothing is opened and nothing is logged.
            confirm.mockRejectedValue(new CoreCanceledError());
            await CoreUtils.openInBrowser(tokenUrl);
            expect(open).toHaveBeenCalledTimes(2);
            expect(analytics.logEvent).toHaveBeenCalledTimes(2);
            confirm.mockRestore();
        });

        it('asks for another tap when the address took so long that the browser would open nothing', async () => {
            // Stands for the moment the alert is closed, which the test decides by resolving it.
            const tapped = new CorePromisedValue<never>();
            const alert = { onDidDismiss: () => tapped } as unknown as HTMLIonAlertElement;
            const showAlert = vi.spyOn(CoreDomUtils.instance, 'showAlert').mockResolvedValue(alert);
            isTapRecent.mockReturnValue(false);

            const opening = CoreUtils.openInBrowser(tokenUrl, { showBrowserWarning: false });
            // Awaiting `opening` here would never end, since it waits for the alert to be
            // dismissed. The alert itself appears some promise turns after the call.
            await vi.waitFor(() => expect(showAlert).toHaveBeenCalledOnce());
            expect(open).not.toHaveBeenCalled();

            tapped.resolve(undefined as never);
            await opening;
            expect(open).toHaveBeenCalledOnce();
            showAlert.mockRestore();
        });

        // URL parsers drop leading spaces and line breaks inside an address, so the second one is
        // still a script and a plain comparison of its start would miss it.
        it.each(['javascript:alert(1)', ' java\nscript:alert(1)', 'data:text/html,<script>1</script>'])(
            'refuses %s',
            async url => {
                await expect(CoreUtils.openInBrowser(url, { showBrowserWarning: false })).rejects.toThrow();
                // `openInApp` is synchronous and throws at once, so it needs a wrapping function,
                // whereas `openInBrowser` rejects its promise.
                expect(() => CoreUtils.openInApp(url)).toThrow();
                expect(open).not.toHaveBeenCalled();
                expect(inAppBrowser.create).not.toHaveBeenCalled();
            },
        );

        it('tells when the in-app browser was closed', () => {
            const exit = vi.fn();
            const listener = CoreEvents.on(CoreEvents.IAB_EXIT, exit);

            CoreUtils.openInApp('https://site.example', { clearsessioncache: 'yes', originalUrl: 'x' });
            // `originalUrl` is for the app and must not reach the plugin's settings. Without
            // configured colours the location bar alone gets one.
            expect(inAppBrowser.create).toHaveBeenCalledWith('https://site.example', '_blank', {
                clearsessioncache: 'yes',
                locationcolor: '#000000',
            });
            expect(exit).not.toHaveBeenCalled();

            closed.next({ type: 'exit' });
            expect(exit).toHaveBeenCalledOnce();
            // Listeners are registered globally and would otherwise stay for the tests that
            // follow.
            listener.off();
        });

        it('colours the in-app browser', () => {
            // The background goes to both the toolbar and the location bar. With no text colour
            // configured, the buttons and the address become white.
            CoreConstants.CONFIG.iabToolbarColors = { background: '#112233' };
            expect(CoreUtils.setInAppBrowserToolbarColors({ closebuttoncaption: 'x' })).toEqual({
                closebuttoncaption: 'x',
                toolbarcolor: '#112233',
                locationcolor: '#112233',
                closebuttoncolor: '#ffffff',
                navigationbuttoncolor: '#ffffff',
                locationtextcolor: '#ffffff',
            });

            CoreConstants.CONFIG.iabToolbarColors = { background: '#112233', text: '#445566' };
            expect(CoreUtils.setInAppBrowserToolbarColors({}).closebuttoncolor).toBe('#445566');
            // One colour given by the caller is enough to leave out all of the app's, so the two
            // sets are never mixed.
            expect(CoreUtils.setInAppBrowserToolbarColors({ toolbarcolor: '#000000' })).toEqual({
                toolbarcolor: '#000000',
            });
        });
    });

    describe('opening files of the site', () => {
        it('asks Android for an app, and logs no token', async () => {
            platform.name = 'android';

            await CoreUtils.openOnlineFile(tokenUrl);
            expect(webIntent.view.mock.calls).toEqual([[tokenUrl, 'application/pdf']]);
            expect(analytics.logEvent.mock.calls).toEqual([[{ type: 'open_link', link: plainUrl }]]);

            const log = vi.spyOn(console, 'error').mockReturnValue();
            // Fails this one call; later ones succeed again.
            webIntent.view.mockRejectedValueOnce(new Error('No app'));
            await expect(CoreUtils.openOnlineFile(tokenUrl)).rejects.toMatchObject({ name: 'CoreError' });
            // Joins the arguments of all logged calls into one text, so the token is looked for in
            // each message and not just the first.
            expect(log.mock.calls.flat().join()).not.toContain('secret');
            // A missing app is reported as an error and does not lead to the in-app browser.
            expect(inAppBrowser.create).not.toHaveBeenCalled();
            log.mockRestore();
        });

        it('lets the user of an iPhone pick the app, if asked to', async () => {
            const options = { iOSOpenFileAction: OpenFileAction.OPEN_WITH };

            // The platform is still the browser here, where the wish for a dialog has no effect.
            expect(CoreUtils.shouldOpenWithDialog(options)).toBe(false);
            await CoreUtils.openFile('/_fs/a.pdf', options);

            platform.name = 'ios';
            expect(CoreUtils.shouldOpenWithDialog(options)).toBe(true);
            expect(CoreUtils.shouldOpenWithDialog()).toBe(false);
            await CoreUtils.openFile('/_fs/a.pdf', options);

            // The same call was made twice with the same options: the first, outside iOS, went to
            // `open`, the second to `openWithDialog`.
            expect(opener.open.mock.calls).toEqual([['/_fs/a.pdf', 'application/pdf']]);
            expect(opener.openWithDialog.mock.calls).toEqual([['/_fs/a.pdf', 'application/pdf']]);

            opener.open.mockRejectedValue(new Error('No app'));
            const log = vi.spyOn(console, 'error').mockReturnValue();
            await expect(CoreUtils.openFile('/_fs/a.pdf')).rejects.toThrow('There is no app on this device');
            // The plugin fails in the same way as above, but a name without an extension gets its
            // own explanation.
            await expect(CoreUtils.openFile('/_fs/a')).rejects.toThrow('its name has no extension');
            log.mockRestore();
        });

        it('uses the in-app browser elsewhere', async () => {
            platform.name = 'ios';

            // Puts `forcedownload=1` in front of the token; the address opened must equal the one
            // without it.
            await CoreUtils.openOnlineFile(tokenUrl.replace('?', '?forcedownload=1&'));
            // Browsers would save the file instead of showing it.
            expect(inAppBrowser.create.mock.calls[0][0]).toBe(tokenUrl);
        });
    });

    it('says truly whether a text was copied', async () => {
        // Looks at toasts and alerts alike, so the test does not depend on which of them carries a
        // message. The cast is just for reading `message`, which both have.
        const getMessages = () =>
            [...document.querySelectorAll('ion-toast, ion-alert')].map(
                element => (element as HTMLIonToastElement).message,
            );

        await CoreUtils.copyToClipboard('text');
        expect(clipboard.copy).toHaveBeenCalledWith('text');
        expect(getMessages()).toEqual(['Copied']);

        clipboard.copy.mockRejectedValue(undefined);
        // `execCommand` reports failure by returning false and not by throwing, so its result has
        // to be checked before success is claimed.
        const command = vi.spyOn(document, 'execCommand').mockReturnValue(false);
        await CoreUtils.copyToClipboard('text');
        // The toast of the first copy may still be on the page, hence no comparison of the full
        // list.
        expect(getMessages()).toContain('The text could not be copied.');
        command.mockRestore();
    });

    describe('scanning QR codes', () => {
        // Runs after the outer hook, which sets the platform to the browser, where scanning is not
        // available. The permission is restored because one test takes it away.
        beforeEach(() => {
            platform.name = 'android';
            codes.authorized = true;
        });

        it('gives all who wait the text of the first code', async () => {
            // The page's colour scheme has to give way while the camera shows behind it, and the
            // earlier value has to return afterwards.
            const scheme = document.createElement('meta');
            scheme.name = 'color-scheme';
            scheme.content = 'dark';
            document.head.append(scheme);

            // The second call joins the scan already under way, which is why both get the same
            // text and the scanner is destroyed once.
            const texts = Promise.all([CoreUtils.startScanQR(), CoreUtils.startScanQR()]);
            await vi.waitFor(() => expect(document.body.classList).toContain('core-scanning-qr'));
            expect(scheme.content).toBe('normal');

            codes.stream.next('first');
            // Arrives straight after the first code and must change nothing.
            codes.stream.next('second');
            await expect(texts).resolves.toEqual(['first', 'first']);

            expect(document.body.classList).not.toContain('core-scanning-qr');
            expect(scheme.content).toBe('dark');
            expect(scanner.destroy).toHaveBeenCalledOnce();
            expect(codes.stream.observed).toBe(false);
            scheme.remove();
        });

        it('has a screen of its own, which gives the text or nothing', async () => {
            // Returns the promise inside an object on purpose: an async function that returned it
            // directly would wait for the scan's result, and no code could be sent before that.
            const openScanner = async (): Promise<{ text: Promise<string | undefined>; modal: Element }> => {
                const text = CoreUtils.scanQR('Scan the code');
                const modal = await vi.waitFor(() => {
                    // The assertion throws until the scan listens, which makes `waitFor` try
                    // again. Finding the modal alone would be too early to send a code.
                    expect(codes.stream.observed).toBe(true);

                    return document.querySelector('ion-modal')!;
                });

                return { text, modal };
            };

            const { text, modal } = await openScanner();
            expect(modal.textContent).toContain('Scan the code');
            codes.stream.next('https://site.example');
            await expect(text).resolves.toBe('https://site.example');
            // The text is resolved before the modal has left the page.
            await vi.waitFor(() => expect(document.querySelector('ion-modal')).toBeNull());

            // This `closed` is the second screen, not the Subject of the in-app browser above.
            const closed = await openScanner();
            closed.modal.querySelector('ion-button')?.click();
            // Closing the screen is a normal answer here, whereas a cancelled `startScanQR`
            // rejects.
            await expect(closed.text).resolves.toBeUndefined();
            expect(codes.stream.observed).toBe(false);
        });

        it('ends when the user closes the scanner, also before the camera is ready', async () => {
            let showCamera: () => void = () => undefined;
            // Holds the camera back until `showCamera` is called. The promise's function runs at
            // once, so the variable is set before the scan begins.
            scanner.show.mockReturnValueOnce(new Promise(resolve => (showCamera = () => resolve(undefined))));

            const text = CoreUtils.startScanQR();
            await vi.waitFor(() => expect(scanner.show).toHaveBeenCalled());
            CoreUtils.stopScanQR();
            // Stopping twice must do no harm, as the scan has already ended by then.
            CoreUtils.stopScanQR();
            // The camera becomes ready after the cancellation; the page must not be left in its
            // scanning state.
            showCamera();

            await expect(text).rejects.toBeInstanceOf(CoreCanceledError);
            expect(document.body.classList).not.toContain('core-scanning-qr');
        });

        it('fails without a camera', async () => {
            // The error has an empty `message` and its text in `_message`, from which the user's
            // message must be taken.
            scanner.show.mockRejectedValueOnce(Object.assign(new Error(''), { _message: 'Camera in use' }) as never);
            await expect(CoreUtils.startScanQR()).rejects.toThrow('Camera in use');

            codes.authorized = false;
            await expect(CoreUtils.startScanQR()).rejects.toThrow('The user denied camera access.');

            // Where scanning is not available, starting it anyway has to reject and not wait for a
            // code.
            platform.name = 'browser';
            expect(CoreUtils.canScanQR()).toBe(false);
            await expect(CoreUtils.startScanQR()).rejects.toThrow();
        });
    });
});
