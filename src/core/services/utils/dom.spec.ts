/*
 * Checks in a browser page what the dialogs of CoreDomUtils leave in the document and how the
 * promises of its calls settle. The tests find Ionic's overlays by selector, press buttons through
 * the DOM, and compare what the caller gets with what the user would see. Overlays sit in one
 * document that the tests share, so a test has to close what it opens before the next one starts.
 * The debug display is shared as well, and tests that set it put it back to false. The tests at
 * the end open no dialog and look at the text made from an error.
 */
import { Component } from '@angular/core';
import { userEvent } from 'vitest/browser';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreError } from '@core/classes/errors/error';
import { CoreWSError } from '@core/classes/errors/wserror';
import { DatabaseError, DatabaseErrorCode } from '@core/native/database';
import { FileError, FileErrorCode } from '@core/native/file-system';
import { Router } from '@core/singletons/angular';
import { ModalController } from '@core/singletons/ionic';
import { addTitleToError } from '@core/utils/error-texts';
import { nextTicks, wait } from '@core/utils/timing';
import { useApp } from '../../../testing/unit/app';
import { CoreDomUtils } from './dom';
import { CoreUtils } from './utils';

/**
 * Has no way to close itself: the tests dismiss it through ModalController or by navigating.
 */
@Component({ template: 'Choose' })
class ModalComponent {}

describe('dialogs', () => {
    useApp();

    const findAll = (selector: string): Element[] => [...document.querySelectorAll(selector)];
    // Clicks the button with exactly this text in a visible alert, then waits until no alert is
    // left. It therefore suits only a click after which none stays open.
    const press = async (text: string): Promise<void> => {
        // A function and not a value, so that each retry of the wait queries the document anew:
        // the alert may still be hidden at first.
        const find = () =>
            findAll('ion-alert:not(.overlay-hidden) button').find(button => button.textContent?.trim() === text) as
                HTMLElement | undefined;

        await vi.waitFor(() => expect(find()).toBeDefined());
        find()!.click();
        await vi.waitFor(() => expect(findAll('ion-alert')).toEqual([]));
    };

    // Overlays leave the document some time after they are dismissed. A dialog that a test forgot
    // fails here, before it can be counted by the next test.
    afterEach(() => vi.waitFor(() => expect(findAll('ion-alert, ion-modal, ion-loading')).toEqual([])));

    it('shows one alert for the same texts, and another once it has closed', async () => {
        // Both calls start before either alert is open, so the second has to find the first by its
        // texts while that is still being made.
        const [first, second] = await Promise.all([
            CoreDomUtils.showAlert('Title', 'Text'),
            CoreDomUtils.showAlert('Title', 'Text'),
        ]);
        expect(second).toBe(first);
        expect(findAll('ion-alert')).toHaveLength(1);
        await press('OK');

        expect(await CoreDomUtils.showAlert('Title', 'Text')).not.toBe(first);
        await press('OK');
    });

    it.each([
        { tag: 'textarea', key: 'Escape' },
        // The key that has sent the field.
        { tag: 'input', key: 'Enter' },
    ])(
        'stays open for who writes in the field "$tag", whose next space was meant for the text, until $key',
        async ({ tag, key }) => {
            const field = document.body.appendChild(document.createElement(tag));
            field.focus();

            const alert = await CoreDomUtils.showErrorModal('The site is busy');
            await vi.waitFor(() => expect(alert?.contains(document.activeElement)).toBe(true));
            await nextTicks(5);
            // Taken before the key is pressed, so that a dismissal by that key cannot be missed.
            const closing = alert?.onWillDismiss();
            await userEvent.keyboard('{Space}');
            // An alert that closes gives Ionic's detail object and fails this; undefined means
            // that the wait of 100 ms ended first.
            expect(await Promise.race([closing, wait(100)])).toBeUndefined();

            await userEvent.keyboard(`{${key}}`);
            // Focus has to come back to the field, which is why it is removed only afterwards.
            await vi.waitFor(() => expect(document.activeElement).toBe(field));
            field.remove();
        },
    );

    it('leaves no link of an alert to the browser', async () => {
        const open = vi.spyOn(CoreUtils.instance, 'openInBrowser').mockResolvedValue();
        // Three shapes of link: an empty address, a link nested in another through a table cell,
        // where the inner one has no address, and an SVG link, whose address is in "xlink:href".
        await CoreDomUtils.showAlert(
            'Links',
            `<a href="" class="tap">a</a>
            <a href="https://a.example/"><table><tr><td><a class="tap">b</a></td></tr></table></a>
            <svg><a xlink:href="https://b.example/"><text class="tap">c</text></a></svg>`,
        );
        // dispatchEvent returns false once a handler has prevented the default, so what stays in
        // the list are the clicks that the browser itself would follow.
        const followed = findAll('ion-alert .tap').filter(part =>
            part.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true })),
        );

        expect(followed).toEqual([]);
        // Three clicks give two calls: the empty address opens nothing, and the click on "b"
        // counts for the outer link.
        expect(open.mock.calls).toEqual([['https://a.example/'], ['https://b.example/']]);
        open.mockRestore();
        await press('OK');
    });

    it('tells whether the user agreed', async () => {
        // An error other than a cancellation is kept as the value, so that it shows up in the
        // comparison at the end instead of passing for "no".
        const answers = [CoreDomUtils.showConfirm('Go on?'), CoreDomUtils.showDeleteConfirm()].map(answer =>
            answer.then(
                () => 'yes',
                error => (CoreDomUtils.isCanceledError(error) ? 'no' : error),
            ),
        );

        await vi.waitFor(() => expect(findAll('ion-alert:not(.overlay-hidden)')).toHaveLength(2));
        const [goOn, remove] = findAll('ion-alert');
        // Clicked directly, since "press" would wait for the other question to close too.
        [...goOn.querySelectorAll('button')].find(button => button.textContent?.trim() === 'OK')!.click();
        [...remove.querySelectorAll('button')].find(button => button.textContent?.trim() === 'Cancel')!.click();

        expect(await Promise.all(answers)).toEqual(['yes', 'no']);
    });

    it('shows markup in the names of a question as text', async () => {
        // Were the grade taken as markup, the text would read "9 out of 10", without the tags.
        const names = { $a: { grade: '<i>9</i>', maxgrade: 10 } };
        // Cancel rejects the question, so the rejection is handled from the start.
        const answer = CoreDomUtils.showDeleteConfirm('addon.mod_quiz.outofshort', names).catch(() => undefined);

        await vi.waitFor(() => expect(findAll('ion-alert')[0]?.textContent).toContain('<i>9</i> out of 10'));
        await press('Cancel');
        await answer;
    });

    // Both calls ask the same thing. One click on OK answers the first, and the second rejects
    // rather than staying pending.
    it('settles each question, also one that was open already', async () => {
        const answers = [1, 2].map(() =>
            CoreDomUtils.showPrompt('Your name?', undefined, 'Name', 'text').then(
                () => 'answered',
                () => 'given up',
            ),
        );
        await press('OK');

        expect(await Promise.all(answers)).toEqual(['answered', 'given up']);
    });

    it.each([
        { debug: false, text: 'Try again later' },
        { debug: true, text: 'a is undefined' },
    ])(
        'says "$text" of an error in the code (for developers: $debug), which is in the log',
        async ({ debug, text }) => {
            // Keeps the expected error out of the test output and records it for the check below.
            const log = vi.spyOn(console, 'error').mockImplementation(() => undefined);
            CoreDomUtils.setDebugDisplay(debug);

            const alert = await CoreDomUtils.showErrorModalDefault(new TypeError('a is undefined'), 'Try again later');
            expect(alert?.textContent).toContain(text);
            expect(String(log.mock.calls)).toContain('a is undefined');

            CoreDomUtils.setDebugDisplay(false);
            log.mockRestore();
            await press('OK');
        },
    );

    it.each([new Error('The site is busy'), 'The site is busy'])(
        'heads an alert with the title that %s has got',
        async error => {
            // A plain string cannot carry a title, so what counts is the value that
            // addTitleToError returns, not the error passed to it.
            const alert = await CoreDomUtils.showErrorModalDefault(
                addTitleToError(error, 'Not saved'),
                'Try again later',
            );
            expect(alert).toMatchObject({ header: 'Not saved', message: 'The site is busy' });
            await press('OK');
        },
    );

    // Unlike the TypeError above, a plain Error has its own message shown and not the default
    // text.
    it('shows what a script of a plug-in throws', async () => {
        const alert = await CoreDomUtils.showErrorModalDefault(new Error('Choose a colour first'), 'Try again later');
        expect(alert?.textContent).toContain('Choose a colour first');
        await press('OK');
    });

    it.each([
        new DatabaseError('database or disk is full', DatabaseErrorCode.QUOTA),
        new FileError(FileErrorCode.QUOTA_EXCEEDED, 'Full'),
    ])('tells who can free some space that the disk is full: $name', async error => {
        const alert = await CoreDomUtils.showErrorModalDefault(error, 'Try again later');

        expect(alert?.textContent).toContain('There is not enough free space');
        await press('OK');
    });

    it('opens one modal of a component, whose result reaches all who asked', async () => {
        const results = [1, 2].map(() => CoreDomUtils.openModal({ component: ModalComponent }));
        await vi.waitFor(() => expect(findAll('ion-modal.show-modal, ion-modal:not(.overlay-hidden)')).toHaveLength(1));
        // One dismissal settles both promises with the same value.
        await ModalController.dismiss('chosen');
        expect(await Promise.all(results)).toEqual(['chosen', 'chosen']);
    });

    it('closes a modal when the app goes to another page, and not when the page opens its first tab', async () => {
        // The wildcard matches any address, so the navigations below succeed without real pages.
        Router.resetConfig([{ path: '**', children: [] }]);
        await Router.navigateByUrl('/menu?from=here');
        const result = CoreDomUtils.openModal({ component: ModalComponent });
        await vi.waitFor(() => expect(findAll('ion-modal:not(.overlay-hidden)')).toHaveLength(1));

        // From "/menu" to "/menu/tab" the app stays within the same page. Both navigations replace
        // the address, so the path alone makes the difference.
        await Router.navigateByUrl('/menu/tab', { replaceUrl: true });
        // Gives a wrongly started dismissal time to show.
        await nextTicks(3);
        expect(findAll('ion-modal:not(.overlay-hidden)')).toHaveLength(1);

        await Router.navigateByUrl('/other', { replaceUrl: true });

        // A modal closed by navigation resolves with undefined and does not reject.
        expect(await result).toBeUndefined();
    });

    it.each([
        new FileError(FileErrorCode.QUOTA_EXCEEDED, 'Full'),
        new DatabaseError('database or disk is full', DatabaseErrorCode.QUOTA),
    ])('lets people know that the device has no room left', error => {
        expect(CoreDomUtils.getFailureText(error, 'core.errordownloading')).toContain('not enough free space');
    });

    it('keeps the sentences of a failure apart where there is no dialog', () => {
        // Ends of paragraphs and "br" become line breaks, while inline tags vanish without a gap:
        // "<b>5</b>00" gives "500".
        const error = new CoreError('<p>The site is busy.</p><p><b>5</b>00</p>Later<br>is better');

        expect(CoreDomUtils.getFailureText(error, '')).toBe('The site is busy.\n500\nLater\nis better');
    });

    // Has a "<", a token and a line break in its debugging details, to show how these are escaped,
    // masked and turned into "br".
    const failure = new CoreWSError({ message: 'No', errorcode: 'x', debuginfo: 'a<b token=abc1', backtrace: '1\n2' });

    // Null means that there is nothing to tell, as for a cancellation. Values of tokens become
    // "secret", also where one turns up again by itself: "ab12" is masked at the end because
    // "wstoken=ab12" came before. The mere word "token" in a sentence changes nothing.
    test.each([
        { error: null, text: null },
        { error: new CoreCanceledError('Stop'), text: null },
        { error: new CoreError('Fish &amp; chips'), text: 'Fish & chips' },
        { error: { content: 'From a record' }, text: 'From a record' },
        { error: { code: 5 }, text: '{"code":5}' },
        { error: 'Invalid token: the session is over', text: 'Invalid token: the session is over' },
        { error: new CoreError('?wstoken=ab12&token=cd34, ab12'), text: '?wstoken=secret&token=secret, secret' },
        {
            error: 'Sent "privatetoken": "0123456789abcdef0123456789abcdef"',
            text: 'Sent "privatetoken": "secret"',
        },
        {
            error: { url: 'https://school.example/tokenpluginfile.php/ab12cd/5/user/icon', next: '{"token":"ef34"}' },
            text: '{"url":"https://school.example/tokenpluginfile.php/secret/5/user/icon","next":"{\\"token\\":\\"secret\\"}"}',
        },
        { error: failure, text: 'No' },
        { error: failure, debug: true, text: 'No<br><br>a&lt;b token=secret<br><br>1<br>2' },
    ])('says "$text"', ({ error, text, debug = false }) => {
        CoreDomUtils.setDebugDisplay(debug);
        expect(CoreDomUtils.getErrorMessage(error)).toBe(text);
        CoreDomUtils.setDebugDisplay(false);
    });
});
