/*
 * Checks how CoreWS talks to a site, with a fake network that records each request and answers as
 * the test says. The cases cover how parameters are written, how answers are read by their
 * expected type, which error class and code a failure gets, and how calls are split, shared,
 * paused and timed out. Uploads and blocking calls don't go through that network, so they replace
 * the file transfer and XMLHttpRequest instead. Much hangs on the difference between a refusal by
 * the site and a passing failure, since unsent work may be kept only after the latter.
 */
import { type HttpEvent, HttpEventType, HttpResponse } from '@angular/common/http';
import { filter, Subject } from 'rxjs';
import { CoreAjaxError } from '@core/classes/errors/ajaxerror';
import { CoreAjaxWSError } from '@core/classes/errors/ajaxwserror';
import type { CoreError } from '@core/classes/errors/error';
import { CoreHttpError } from '@core/classes/errors/httperror';
import { CoreNetworkError } from '@core/classes/errors/networkerror';
import { CoreSiteError } from '@core/classes/errors/siteerror';
import { CoreWSError } from '@core/classes/errors/wserror';
import { CoreInterceptor } from '@core/classes/interceptor';
import { CoreNativeToAngularHttpResponse } from '@core/classes/native-to-angular-http';
import { FileError, FileErrorCode } from '@core/native/file-system';
import { FileTransfer, FileTransferError } from '@core/native/file-transfer';
import { CoreLang } from '@core/services/lang';
import { CoreNetwork } from '@core/services/network';
import { CoreUtils } from '@core/services/utils/utils';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { useApp } from '../../testing/unit/app';
import { openDatabases } from '../../testing/unit/databases';
import { FakeNetwork, type SentRequest } from '../../testing/unit/network';
import { CoreWS } from './ws';
import { RetryQueue } from './ws/retry-queue';
import type { WSCallSettings } from './ws/types';

const siteUrl = 'https://site.example';
/**
 * Makes a new object for each call, because CoreWS.call writes its defaults into the settings it
 * is given.
 */
const preSets = (more: Partial<WSCallSettings> = {}): WSCallSettings => ({ siteUrl, wsToken: 'secret', ...more });
/**
 * Recognises both kinds of request: calls with a token name their function in the body, AJAX calls
 * in the query of the URL.
 */
const isFunction = (name: string) => (request: SentRequest) =>
    request.body.wsfunction === name || request.url.includes(`info=${name}`);

describe('CoreWS', () => {
    const network = new FakeNetwork();
    useApp([network.provider]);

    beforeAll(async () => {
        // The language is fixed because AJAX URLs carry it and some tests compare English
        // messages.
        await openDatabases();
        await CoreLang.changeCurrentLanguage('en');
    });

    // Forgets the recorded requests and the answer, so the counts below start from zero in each
    // test.
    beforeEach(() => network.reset());

    // Turns a rejection into a value that can be examined in several steps. A promise that
    // resolves fails the test.
    const fail = (promise: Promise<unknown>): Promise<CoreError & { errorcode?: string; status?: number }> =>
        promise.then(
            () => expect.unreachable(),
            error => error,
        );

    describe('parameters', () => {
        // Numbers and booleans become texts, true as "1" and false as "0", while undefined is left
        // out. Settings with the prefix of the second case want the words "true" and "false", also
        // when nested. A null in a list is dropped and the later items move up, so four items
        // become three.
        it.each([
            [
                { id: 5, flag: true, name: 'Ana', none: undefined },
                { id: '5', flag: '1', name: 'Ana' },
            ],
            [
                { orvelawssettingfilter: true, deep: { orvelawssettingfileurl: false } },
                { orvelawssettingfilter: 'true', deep: { orvelawssettingfileurl: 'false' } },
            ],
            [{ list: [1, null, 2.5, false] }, { list: ['1', '2.5', '0'] }],
            [undefined, {}],
        ])('%j become %j', (data, expected) => {
            expect(CoreWS.convertValuesToString(data)).toEqual(expected);
        });

        it('can travel as the text of a form', () => {
            const form = { grade: '2,5', text: 'a&b=ä', none: null, outcome: { 4: 1 } };

            // Null fields are left out unless the second argument asks for them, and then they are
            // sent empty. Nested names get brackets, which are encoded like the values: outcome[4]
            // turns into outcome%5B4%5D.
            expect(CoreInterceptor.serialize(form)).toBe('grade=2%2C5&text=a%26b%3D%C3%A4&outcome%5B4%5D=1');
            expect(CoreInterceptor.serialize(form, true)).toContain('&none=&');
        });

        it('are given up when stripping empties a text', () => {
            // Without its emoji the text is blank, so the whole set of parameters is given up and
            // the result is null, although the text sits one level down.
            expect(CoreWS.convertValuesToString({ a: { text: '😀 ' } }, true)).toBeNull();
            // A value that was blank from the start is no reason to give up, and the space before
            // a removed emoji stays.
            expect(CoreWS.convertValuesToString({ text: 'Hi 😀', blank: ' ' }, true)).toEqual({
                text: 'Hi ',
                blank: ' ',
            });
        });
    });

    it('sends a function with its token and nested parameters as a form', async () => {
        network.answer = () => ({ body: { ok: 1 } });
        const settings = preSets();

        await expect(CoreWS.call('do_it', { ids: ['3', '4'], options: [{ name: 'a' }] }, settings)).resolves.toEqual({
            ok: 1,
        });

        // The defaults show up in the caller's own object: an object is expected, and an empty
        // answer is an error.
        expect(settings).toMatchObject({ typeExpected: 'object', responseExpected: true });
        // Lists and records are flattened into names such as options[0][name]. The token travels
        // in the body, so it doesn't appear in the URL.
        expect(network.requests).toEqual([
            {
                method: 'POST',
                url: `${siteUrl}/webservice/rest/server.php?orvelawsrestformat=json`,
                body: { 'ids[0]': '3', 'ids[1]': '4', 'options[0][name]': 'a', wsfunction: 'do_it', wstoken: 'secret' },
            },
        ]);
    });

    // Values are converted to the expected type, so the text "7" becomes the number 7. The rows
    // with 0 and false make sure that falsy answers aren't taken for missing ones. A JSON string
    // is handed over unparsed.
    it.each([
        ['number', '0', 0],
        ['number', '"7"', 7],
        ['boolean', 'false', false],
        ['boolean', '1', true],
        ['string', '"yes"', 'yes'],
        ['jsonstring', '"{\\"a\\":1}"', '{"a":1}'],
        ['jsonstring', 'null', undefined],
        ['object', '[]', []],
    ] as const)('reads an answer of the type %s: %s', async (typeExpected, body, expected) => {
        network.answer = () => ({ body });

        await expect(CoreWS.call('read', {}, preSets({ typeExpected }))).resolves.toEqual(expected);
    });

    // The same null body resolves with undefined or fails with "invalidresponse", depending on
    // responseExpected alone.
    it('takes an empty answer only where none is promised', async () => {
        network.answer = () => ({ body: 'null' });

        await expect(CoreWS.call('write', {}, preSets({ responseExpected: false }))).resolves.toBeUndefined();
        expect((await fail(CoreWS.call('read', {}, preSets()))).errorcode).toBe('invalidresponse');
    });

    // Such networks answer in place of the site, with status 200. The type string matters most
    // here, because a page is a text too and would otherwise pass as the answer.
    it.each(['object', 'boolean', 'string'] as const)(
        'takes no page of a Wi-Fi log-in for an answer: %s',
        async typeExpected => {
            network.answer = () => ({ body: '<html><body>Accept our terms</body></html>' });

            expect((await fail(CoreWS.call('read', {}, preSets({ typeExpected })))).errorcode).toBe('invalidresponse');
        },
    );

    it("passes the site's refusal on", async () => {
        const refusal = { exception: 'orvela_exception', errorcode: 'nopermission', message: 'No.' };
        // Sent with a normal status and to a call that expects a boolean: the refusal has to be
        // noticed before the answer is converted.
        network.answer = () => ({ body: refusal });

        expect(await fail(CoreWS.call('read', {}, preSets({ typeExpected: 'boolean' })))).toMatchObject(refusal);

        // A readable refusal counts more than the status. Compare the next test, where 503 comes
        // with a plain page and the error has no code.
        network.answer = () => ({ status: 503, body: { ...refusal, errorcode: 'sitemaintenance' } });
        const error = await fail(CoreWS.call('read', {}, preSets()));

        expect(error).toBeInstanceOf(CoreWSError);
        expect(error.errorcode).toBe('sitemaintenance');
    });

    // These statuses tell of a passing trouble, not of a decision by the site. The error therefore
    // has no code and isn't a web service error, which is how callers know that they may send the
    // work again.
    it.each([0, 408, 429, 502, 503, 504])('keeps unsent work possible after status %i', async status => {
        network.answer = () => ({ status, body: '<html><body>Later</body></html>' });
        const error = await fail(CoreWS.call('write', {}, preSets()));

        expect(error).toBeInstanceOf(CoreSiteError);
        expect(error.errorcode).toBeUndefined();
        expect(CoreUtils.isWebServiceError(error)).toBe(false);
    });

    it('reports other statuses with the text of the error page', async () => {
        network.answer = () => ({
            status: 404,
            body: '<html><head><title>x</title></head><body>Not here</body></html>',
        });
        const error = await fail(CoreWS.call('write', {}, preSets()));

        expect(error).toBeInstanceOf(CoreHttpError);
        expect(error.status).toBe(404);
        // The message takes the text of the body, without the markup of the page around it.
        expect(error.message).toContain('Not here');
        expect(error.message).not.toContain('<title>');
    });

    it('does not try without a connection', async () => {
        const online = vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);

        expect(await fail(CoreWS.call('read', {}, preSets()))).toBeInstanceOf(CoreNetworkError);
        expect(await fail(CoreWS.callAjax('read', {}, preSets()))).toBeInstanceOf(CoreAjaxError);
        // The blocking call throws directly instead of rejecting, so it needs a function to wrap
        // it.
        expect(() => CoreWS.syncCall('write', {}, preSets())).toThrow(CoreNetworkError);
        expect(network.requests).toEqual([]);
        online.mockRestore();
    });

    it('splits a long list and joins the answers in order', async () => {
        const ids = Array.from({ length: 25 }, (_, index) => String(index));
        // Echoes the ids of the request it answers, so the joined list shows both the number of
        // parts and their order.
        network.answer = ({ body }) => {
            const items = Object.entries(body).flatMap(([name, value]) => (name.startsWith('ids') ? value : []));

            return { body: { items, warnings: [], total: items.length } };
        };

        const answer = await CoreWS.call('list', { ids }, preSets({ splitRequest: { param: 'ids', maxLength: 10 } }));

        // 25 ids in parts of at most 10 make requests of 10, 10 and 5.
        expect(network.requests).toHaveLength(3);
        // Lists are joined, other values are not added up: the total is 10, neither the sum 25 nor
        // the 5 of the last part.
        expect(answer).toEqual({ items: ids, warnings: [], total: 10 });
    });

    it('waits when a busy site asks for it, and lets later calls of that site queue behind', async () => {
        // Makes the very first request fail, whichever it is, and all later ones succeed.
        let isBusy = true;
        network.answer = ({ body }) => {
            if (isBusy) {
                isBusy = false;

                return { status: 429, headers: { 'Retry-After': '0.1' } };
            }

            return { body: [body.wsfunction] };
        };

        // Only the timeouts are faked. The pause then lasts until the test lets time pass, while
        // promises go on as usual.
        vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
        onTestFinished(() => void vi.useRealTimers());
        const pause = vi.spyOn(RetryQueue.prototype, 'pause');
        const first = CoreWS.call('first', {}, preSets());
        // The second call must start after the pause has begun, or it could be sent at once and
        // the order below would prove nothing.
        await expect.poll(() => pause.mock.calls).toEqual([[0.1]]);
        const second = CoreWS.call('second', {}, preSets());
        const other = CoreWS.call('other', {}, { ...preSets(), siteUrl: 'https://other.example' });

        // Resolves while the first site is still paused, so the pause holds for one site and not
        // for the whole app.
        expect(await other).toEqual(['other']);
        // Each look lets some time pass.
        await vi.waitFor(() => expect(network.requests).toHaveLength(4));
        expect(await Promise.all([first, second])).toEqual([['first'], ['second']]);
        // The refused call is sent again before the one that queued behind it.
        expect(network.requests.map(({ body }) => body.wsfunction)).toEqual(['first', 'other', 'first', 'second']);
    });

    it('waits for a long answer as long as parts of it arrive', async () => {
        // Intervals are faked as well, so that all time in this test moves by the steps below.
        vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
        onTestFinished(() => void vi.useRealTimers());
        // Lets the test send progress and the final response by hand, at the moment it chooses.
        const events = new Subject<HttpEvent<unknown>>();
        const handle = vi
            .spyOn(network, 'handle')
            .mockImplementation(({ reportProgress }) =>
                events.pipe(filter(({ type }) => reportProgress || type === HttpEventType.Response)),
            );
        onTestFinished(() => handle.mockRestore());

        const call = CoreWS.call('read', {}, preSets());
        for (const loaded of [1, 2, 3]) {
            // Stops one millisecond short of the timeout, three times. Together that is nearly
            // three timeouts, so the call survives only if each part that arrives starts the wait
            // anew.
            await vi.advanceTimersByTimeAsync(CoreWS.getRequestTimeout() - 1);
            events.next({ type: HttpEventType.DownloadProgress, loaded });
        }
        events.next(new HttpResponse({ body: { ok: 1 } }));
        events.complete();

        expect(await call).toEqual({ ok: 1 });
    });

    describe('ajax', () => {
        it('calls a function without token, identical calls once', async () => {
            network.answer = () => ({ body: [{ error: false, data: { name: 'Site' } }] });
            const call = () => CoreWS.callAjax('get_config', { deep: true }, { siteUrl });

            // Both calls start before either is answered, which is when they can share a request.
            // The single request below proves that they did.
            expect(await Promise.all([call(), call()])).toEqual([{ name: 'Site' }, { name: 'Site' }]);
            expect(network.requests).toEqual([
                {
                    method: 'POST',
                    url: `${siteUrl}/lib/ajax/service.php?info=get_config&lang=en`,
                    body: [{ index: 0, methodname: 'get_config', args: { deep: '1' } }],
                },
            ]);
        });

        // In a GET request the arguments are part of the URL. Asking for one without noLogin has
        // no effect: the second call goes out as a POST to the other script.
        it('sends a GET request only where nobody signs in', async () => {
            network.answer = () => ({ body: [{ error: false }] });
            await CoreWS.callAjax('a', {}, { siteUrl, noLogin: true, useGet: true });
            await CoreWS.callAjax('a', {}, { siteUrl, useGet: true });

            const args = encodeURIComponent('[{"index":0,"methodname":"a","args":{}}]');
            expect(network.requests.map(({ method, url }) => [method, url.replace(siteUrl, '')])).toEqual([
                ['GET', `/lib/ajax/service-nologin.php?info=a&lang=en&args=${args}`],
                ['POST', '/lib/ajax/service.php?info=a&lang=en'],
            ]);
        });

        // Refusals from the site keep their own code, be it for one function or for the request as
        // a whole. Anything that lacks the agreed shape becomes "invalidresponse", in the other
        // error class.
        it.each([
            [
                'a refused function',
                [{ error: true, exception: { errorcode: 'invalidrecord', message: 'Unknown' } }],
                CoreAjaxWSError,
                'invalidrecord',
            ],
            ['a refused request', { error: 'Broken', errorcode: 'codingerror' }, CoreAjaxWSError, 'codingerror'],
            ['an empty list', [], CoreAjaxError, 'invalidresponse'],
            ['a record without error', { hello: 1 }, CoreAjaxError, 'invalidresponse'],
            ['nothing', '', CoreAjaxError, 'invalidresponse'],
            ['a web page', '<html></html>', CoreAjaxError, 'invalidresponse'],
        ])('fails on %s', async (_, body, errorClass, errorcode) => {
            // The body goes to the function under test alone; a request for any other function
            // gets no answer.
            network.answer = request => (isFunction('read')(request) ? { body } : undefined);
            const error = await fail(CoreWS.callAjax('read', {}, { siteUrl }));

            expect(error).toBeInstanceOf(errorClass);
            expect(error.errorcode).toBe(errorcode);
        });

        // A failed AJAX call can lead to a look at the public configuration. When that very
        // function fails, another look would wait for the call it is part of, so there has to be
        // exactly one request.
        it('does not wait for itself when the public configuration cannot be read', async () => {
            const error = await fail(CoreWS.callAjax('tool_mobile_get_public_config', {}, { siteUrl }));

            expect(error).toBeInstanceOf(CoreAjaxError);
            expect(network.requests).toHaveLength(1);
        });
    });

    describe('files', () => {
        const file = (name: string): string => `${siteUrl}/pluginfile.php/${name}`;

        it('asks once for a type, and again after a failure', async () => {
            // Nothing answers yet, so the type is unknown. This failure must not be remembered for
            // the calls below.
            expect(await CoreWS.getRemoteFileMimeType(file('a'))).toBe('');

            network.answer = () => ({ headers: { 'Content-Type': 'text/html; charset=utf-8' } });
            const both = [CoreWS.getRemoteFileMimeType(file('a')), CoreWS.getRemoteFileMimeType(file('a'))];

            expect(await Promise.all(both)).toEqual(['text/html', 'text/html']);
            expect(await CoreWS.getRemoteFileMimeType(file('a'))).toBe('text/html');
            // One request for the failure and one for the three calls after it: two at the same
            // time share it, and the third takes the remembered type. The charset is cut off.
            expect(network.requests).toHaveLength(2);
        });

        // A size of -1 means unknown, which includes a length of 0 and a response without the
        // header. An unknown size doesn't make the URL broken: with status 204 it still works.
        it.each([
            [{ headers: { 'Content-Length': '2048' } }, 2048, true],
            [{ headers: { 'Content-Length': '0' } }, -1, true],
            [{ status: 204 }, -1, true],
            [{ status: 404 }, -1, false],
            [undefined, -1, false],
        ])('reads the size and the state behind %j', async (answer, size, works) => {
            network.answer = () => answer;

            expect(await CoreWS.getRemoteFileSize(file('b'))).toBe(size);
            expect(await CoreWS.urlWorks(file('b'))).toBe(works);
        });

        it('puts a file into the draft area', async () => {
            // The site answers with a list, of which the upload returns the entry for the file.
            const upload = vi.fn().mockResolvedValue({ response: JSON.stringify([{ itemid: 12, filename: 'a.txt' }]) });
            // Replaces the native plugin, so nothing is sent and each case below chooses what the
            // transfer reports.
            FileTransfer.setInstance({
                create: () => ({ upload, onProgress: vi.fn(), download: vi.fn(), abort: vi.fn() }),
            });

            const options = { fileName: 'a.txt', mimeType: 'text/plain' };
            await expect(CoreWS.uploadFile('file:///a.txt', options, preSets())).resolves.toMatchObject({ itemid: 12 });
            // The token goes along as a parameter, and the file lands in the draft area with the
            // item id "0" unless the caller says otherwise.
            expect(upload).toHaveBeenCalledWith('file:///a.txt', `${siteUrl}/webservice/upload.php`, {
                ...options,
                params: { token: 'secret', filearea: 'draft', itemid: '0' },
            });

            // An upload can succeed as a transfer and still carry a refusal in its response, which
            // has to reject with the site's message and code.
            upload.mockResolvedValue({ response: '{"error":"Too large","errorcode":"maxbytes"}' });
            expect(await fail(CoreWS.uploadFile('a', options, preSets()))).toMatchObject({
                message: 'Too large',
                errorcode: 'maxbytes',
            });

            // No receipt: whoever took it for one would send his work without the file.
            upload.mockResolvedValue({ response: '{"hello":"guest"}' });
            expect((await fail(CoreWS.uploadFile('a', options, preSets()))).errorcode).toBe('invalidresponse');

            // The fourth argument is the HTTP status. As with other calls, 503 is no refusal, so
            // the work can be sent later.
            upload.mockRejectedValue(new FileTransferError(-1, '', '', 503, '', ''));
            expect(CoreUtils.isWebServiceError(await fail(CoreWS.uploadFile('a', options, preSets())))).toBe(false);

            // Servers have limits of their own, and would refuse the file for ever.
            upload.mockRejectedValue(new FileTransferError(-1, '', '', 413, '', ''));
            const tooLarge = await fail(CoreWS.uploadFile('a', options, preSets()));
            // Unlike 503, status 413 counts as a refusal, with a message that names the file so
            // the user knows which one to replace.
            expect(isRefusedBySite(tooLarge)).toBe(true);
            expect(tooLarge.message).toBe('The file "a.txt" is too large.');

            // Here the device fails, not the network: the file is gone before it can be sent, and
            // the user gets a readable message.
            upload.mockRejectedValue(new FileError(FileErrorCode.NOT_FOUND, 'Not found'));
            expect(await fail(CoreWS.uploadFile('a', options, preSets()))).toMatchObject({
                message: 'The file was not found.',
            });
        });
    });

    describe('blocking calls', () => {
        // Holds the answer for the next blocking call at index 0. A test has to set it before the
        // call, because the fake request below reads it while it is created.
        const answers: { status: number; responseText: string }[] = [];

        beforeEach(() => {
            vi.stubGlobal(
                'XMLHttpRequest',
                class {
                    status = answers[0].status;
                    responseText = answers[0].responseText;
                    open = vi.fn();
                    setRequestHeader = vi.fn();
                    send = vi.fn();
                },
            );
        });

        // Gives the real XMLHttpRequest back to the tests that follow.
        afterEach(() => vi.unstubAllGlobals());

        it('answer at once or throw', () => {
            answers[0] = { status: 200, responseText: '{"trackids":[1]}' };
            expect(CoreWS.syncCall('save', { tracks: [{ value: 1 }] }, preSets())).toEqual({ trackids: [1] });

            // The same three outcomes as for calls that don't block: a refusal keeps its code, a
            // page is an invalid response, and a passing failure has no code.
            const failures = [
                {
                    status: 200,
                    responseText: '{"exception":"x","errorcode":"nopermission"}',
                    errorcode: 'nopermission',
                },
                { status: 200, responseText: '<html></html>', errorcode: 'invalidresponse' },
                { status: 503, responseText: '', errorcode: undefined },
            ];

            // Takes the expected code out, so that what remains is just the answer to give.
            for (const { errorcode, ...answer } of failures) {
                answers[0] = answer;
                expect(() => CoreWS.syncCall('save', {}, preSets())).toThrow(expect.objectContaining({ errorcode }));
            }
        });
    });

    // The message of the site's warning goes before the caller's own text, which serves when the
    // list of warnings is empty.
    it('reads the warning of a failed write', () => {
        const warnings = [{ warningcode: 'full', message: 'The list is full' }];

        expect(() => CoreWS.throwOnFailedStatus({ status: true }, 'Failed')).not.toThrow();
        expect(() => CoreWS.throwOnFailedStatus({ status: false, warnings }, 'Failed')).toThrow('The list is full');
        expect(() => CoreWS.throwOnFailedStatus({ status: false, warnings: [] }, 'Failed')).toThrow('Failed');
    });

    it('gives responses of a phone the shape of the framework', () => {
        // No standard text belongs to 599, so the status text stays empty instead of undefined.
        // For 404 it is filled in, although the phone reports none.
        const response = new CoreNativeToAngularHttpResponse({ status: 599, headers: { 'x-a': '1' }, data: 'body' });

        expect(response).toMatchObject({ status: 599, statusText: '', url: '', body: 'body' });
        // Header names are found whatever their letter case, as in the framework's own responses.
        expect(response.headers.get('X-A')).toBe('1');
        expect(new CoreNativeToAngularHttpResponse({ status: 404, headers: {} }).statusText).toBe('Not Found');
    });
});
