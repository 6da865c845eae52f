/*
 * Renders texts through the directive in a box 320 pixels wide and checks the elements that come
 * out: filtered, cleaned or highlighted text, and changed links, pictures and frames. One account
 * is signed in for all the tests, and file transfers are replaced by a small write. Several tests
 * hold an answer back in a promise and settle it by hand, which lets them choose what finishes
 * first. Mocks are undone after each test, but nothing here undoes registered filters or
 * downloaded files.
 */
import { Component, ViewChild } from '@angular/core';
import { AddonFilterMultilang2Handler } from '@addons/filter/multilang2/services/handlers/multilang2';
import { FileMock } from '@core/features/emulator/services/file-system';
import { CoreFilter } from '@core/features/filter/services/filter';
import { CoreFilterDelegate } from '@core/features/filter/services/filter-delegate';
import { CoreFilterHelper } from '@core/features/filter/services/filter-helper';
import { CoreFileTransfer } from '@core/native/file-transfer';
import { CoreFile } from '@core/services/file';
import { CoreFilepool } from '@core/services/filepool';
import { CoreSites } from '@core/services/sites';
import { getFrameAddress } from '@core/services/utils/iframe/elements';
import { CoreUrlUtils } from '@core/services/utils/url';
import { CoreUtils } from '@core/services/utils/utils';
import { NgZone } from '@core/singletons/angular';
import { CoreIcons } from '@core/singletons/icons';
import { useAccounts } from '../../testing/unit/account';
import { render } from '../../testing/unit/render';
import { CoreFormatTextDirective } from './format-text';

@Component({
    imports: [CoreFormatTextDirective],
    template: `
        <div style="width: 320px">
            <core-format-text
                style="display: block"
                [text]="text"
                [clean]="clean"
                [highlight]="highlight"
                [filter]="filter"
                [contextLevel]="contextLevel"
                [contextInstanceId]="contextInstanceId"
                [courseId]="courseId"
                [disabled]="disabled"
                [hideIfEmpty]="hideIfEmpty"
            />
        </div>
    `,
})
class TextComponent {
    text = '';
    clean = false;
    highlight = '';
    /**
     * False keeps filtering out of the tests that aren't about it. Those that let the site decide
     * must pass undefined explicitly, since leaving the member out keeps this default.
     */
    filter?: boolean | string = false;
    contextLevel?: string;
    contextInstanceId?: number;
    courseId?: number;
    disabled = false;
    hideIfEmpty = false;

    @ViewChild(CoreFormatTextDirective) directive!: CoreFormatTextDirective;
}

describe('a text of the site', () => {
    const transfer = {
        create: () => ({
            onProgress: () => undefined,
            abort: () => undefined,
            // The target comes with the base path in front, which has to go before writeFile gets
            // it. The content is just three letters, as no test decodes the picture.
            download: (_source: string, target: string) => CoreFile.writeFile(CoreFile.removeBasePath(target), 'PNG'),
        }),
    };
    const { app, server, signIn } = useAccounts([{ provide: CoreFileTransfer, useValue: transfer }]);

    const show = (members: Partial<TextComponent>) => {
        // The members are handed over with the rendering, so the directive's first pass already
        // works with them. Each caller destroys the page itself.
        const page = NgZone.run(() => render(app, TextComponent, members));

        return { page, element: page.location.nativeElement.querySelector('core-format-text') as HTMLElement };
    };

    beforeAll(async () => {
        Object.assign(server.info, { downloadfiles: 1 });
        await CoreFilepool.initializeDatabase();
        CoreFilepool.initialize();
        // A random folder name gives each run an empty store. Files left from an earlier run would
        // otherwise make a picture count as downloaded before its test downloads it.
        CoreFile.setHTMLBasePath(await app.injector.get(FileMock).load(`files-${crypto.randomUUID()}`));
        await signIn();
        CoreFilterDelegate.registerHandler(AddonFilterMultilang2Handler.instance);
    });
    afterEach(() => vi.restoreAllMocks());

    it('is ready when it is shown, and when it has gone before', async () => {
        const { page, element } = show({ text: '<p>Hello <b>you</b></p>' });
        await page.instance.directive.ready();
        expect(element.innerHTML).toBe('<p>Hello <b>you</b></p>');

        // This formatting never ends, so only the destruction of the page can settle ready(). If
        // it didn't, the await below would hang until the test times out. The promise is taken
        // before destroy, as a caller still waiting would have it.
        vi.spyOn(CoreFilter.instance, 'formatText').mockReturnValue(new Promise(() => undefined));
        const { page: slowPage } = show({ text: 'Slow' });
        const ready = slowPage.instance.directive.ready();
        slowPage.destroy();
        await ready;
        page.destroy();
    });

    it.each([
        [false, '&nbsp;'],
        [true, ''],
    ])('holds the place of an empty text (hideIfEmpty: %s)', async (hideIfEmpty, html) => {
        const { page, element } = show({ text: '', hideIfEmpty });
        await page.instance.directive.ready();
        expect(element.innerHTML).toBe(html);
        page.destroy();
    });

    // Each row gives the inputs and the context that filters are asked for, or undefined where
    // they mustn't be asked at all. A module without an instance isn't filtered, nor is a text
    // whose filter is '0'. For a course, an instance of -1 becomes 1, and a missing one is taken
    // from courseId, here 7. With filter set to true, no context is needed: the call gets '' and
    // -1.
    it.each<[Partial<TextComponent>, unknown[] | undefined]>([
        [{ contextLevel: 'module', contextInstanceId: 12 }, ['module', 12]],
        [{ contextLevel: 'module' }, undefined],
        [{ contextLevel: 'module', contextInstanceId: 12, filter: '0' }, undefined],
        [{ contextLevel: 'course', contextInstanceId: -1 }, ['course', 1]],
        [{ contextLevel: 'course', courseId: 7 }, ['course', 7]],
        [{ filter: true }, ['', -1]],
    ])('is filtered where the site filters it: %o', async (members, context) => {
        const filter = vi
            .spyOn(CoreFilterHelper.instance, 'getFiltersAndFormatText')
            .mockImplementation(async (_text, _level, _instance, options) => {
                // The answer travels back through the options object that the caller passed in,
                // not only through the returned value.
                options!.filter = true;

                return { text: 'Filtered', filters: [] };
            });
        // The members come last so that a row's own filter wins over undefined.
        const { page, element } = show({ text: 'Text', filter: undefined, ...members });
        await vi.waitFor(() => expect(element.textContent).toBe(context ? 'Filtered' : 'Text'));

        expect(filter.mock.calls.map(([, level, instance]) => [level, instance])).toEqual(context ? [context] : []);
        page.destroy();
    });

    const TWO_LANGUAGES = '{mlang en}<a href="#a">Art</a>{mlang}{mlang de}Kunst{mlang}';

    // All rows first show the English part, "Art", while the site's answer is pending. If the
    // answer is an empty list with filter true or false, the raw text with its mlang marks takes
    // over. With filter undefined the first result stays, and so it does when the focus is inside
    // the text, because replacing the elements would lose it.
    it.each([
        { answer: 'that none is on', filter: true, isInUse: false, text: TWO_LANGUAGES },
        { answer: 'that it has none for the app', filter: false, isInUse: false, text: TWO_LANGUAGES },
        { answer: 'nothing', filter: undefined, isInUse: false, text: 'Art' },
        {
            answer: 'that none is on, too late for somebody who is in the text',
            filter: true,
            isInUse: true,
            text: 'Art',
        },
    ])('shows as if all filters were on, until the site tells $answer', async ({ filter, isInUse, text }) => {
        // Does nothing until getFilters has been called, which swaps in the function that settles
        // its promise. Calling it too early would leave the answer pending for good.
        let tell = (): void => undefined;
        vi.spyOn(CoreFilterHelper.instance, 'getFilters').mockImplementation((_level, _id, options) => {
            Object.assign(options!, { filter, contextLevel: 'course' });

            return new Promise(resolve => (tell = () => resolve([])));
        });
        const { page, element } = show({
            text: TWO_LANGUAGES,
            filter: undefined,
            contextLevel: 'course',
            contextInstanceId: 7,
        });
        await page.instance.directive.ready();
        expect(element.textContent).toBe('Art');

        if (isInUse) {
            element.querySelector('a')?.focus();
        }
        tell();
        // Two rows expect "Art", which is already there, so waitFor alone would pass at once. The
        // pause gives a wrong late change time to show.
        await new Promise(resolve => setTimeout(resolve, 50));
        // Tags are stripped from the expected text because textContent has none: the raw row
        // becomes "{mlang en}Art{mlang}{mlang de}Kunst{mlang}".
        await vi.waitFor(() => expect(element.textContent).toBe(text.replace(/<.*?>/g, '')));
        page.destroy();
    });

    // The number is how many buttons the picture under test gets. At 400 pixels it doesn't fit
    // into 320, and a width of 100% still shrinks it, so both get one. A width of 250 fits.
    // Pictures inside a link or with the class icon get none, whatever their size.
    it.each([
        ['<img src="WIDE">', 1],
        ['<img src="WIDE" width="100%">', 1],
        ['<img src="WIDE" width="250">', 0],
        ['<a href="#a"><img src="WIDE"></a>', 0],
        ['<img src="WIDE" class="icon">', 0],
    ])('offers the full size of %s, of 400 pixels on a screen of 320: %i', async (html, buttons) => {
        const picture = '<svg xmlns="http://www.w3.org/2000/svg" width="400" height="9"/>';
        const wide = `data:image/svg+xml,${encodeURIComponent(picture)}`;
        await CoreIcons.load();
        // The last picture always gets its button, and gets it last.
        const { page, element } = show({ text: `${html.replace('WIDE', wide)}<p id="last"><img src="${wide}"></p>` });
        // A missing button can't be waited for. Once the last picture has its button, the one
        // under test has had its turn, and the total is its own count plus one.
        await vi.waitFor(() => expect(element.querySelector('#last button')).not.toBeNull());

        expect(element.querySelectorAll('button.core-image-viewer-icon')).toHaveLength(buttons + 1);
        // It needs no connection.
        expect(element.querySelector('#last button ion-icon')?.getAttribute('src')).toMatch(/^data:/);
        page.destroy();
    });

    it('opens windows through the app, and lets no film load before its time', async () => {
        const { page, element } = show({
            text: '<a onclick="window.open(\'/a\')">window.open(1)</a><video><source src="b.webm"></video>',
        });
        await page.instance.directive.ready();

        const open = vi.spyOn(CoreSites.getRequiredCurrentSite(), 'openInBrowserWithAutoLogin').mockResolvedValue();
        element.querySelector('a')?.click();
        // The relative address in the handler has to arrive as a full one of the site.
        expect(open.mock.lastCall?.[0]).toBe(`${server.url}/a`);
        expect(element.querySelector('source[target-src]')?.hasAttribute('src')).toBe(false);
        expect(element.querySelector('video')?.getAttribute('controlsList')).toBe('nodownload');
        page.destroy();
    });

    // The rows put the tapped element deep inside a link, in a link nested within another through
    // a table, in an SVG link, and in one whose data-app-url takes precedence over its href. An
    // empty href opens nothing, yet the browser's own action must still be stopped.
    it.each([
        ['<a href="URL"><video class="tap"></video></a>', 1],
        ['<a href="URL"><table><tr><td><a class="tap">a</a></td></tr></table></a>', 1],
        ['<svg><a xlink:href="URL"><text class="tap">a</text></a></svg>', 1],
        ['<a href="https://unused.example/" data-app-url="URL" class="tap">a</a>', 1],
        ['<a href="" class="tap">a</a>', 0],
    ])('never leaves a link to the browser: %s', async (html, times) => {
        const url = 'https://other.example/';
        const open = vi.spyOn(CoreUtils.instance, 'openInBrowser').mockResolvedValue();
        const { page, element } = show({ text: html.replace('URL', url) });
        await page.instance.directive.ready();

        const click = new MouseEvent('click', { bubbles: true, cancelable: true });
        element.querySelector('.tap')!.dispatchEvent(click);

        // dispatchEvent runs its listeners before it returns, so the default must be prevented
        // synchronously. The opening itself may come later and is waited for.
        expect(click.defaultPrevented).toBe(true);
        await vi.waitFor(() => expect(open.mock.calls.map(([address]) => address)).toEqual(Array(times).fill(url)));
        page.destroy();
    });

    it("opens a file of the site with the user's key, which isn't in the page", async () => {
        const open = vi.spyOn(CoreUtils.instance, 'openInBrowser').mockResolvedValue();
        const file = `${server.url}/pluginfile.php/5/mod_page/content/0/notes.pdf`;
        // The second link already carries the key in its path. Both must end up with the plain
        // address in the page, and gain the key only when they are clicked.
        const { page, element } = show({
            text: `<a href="${file}">Notes</a><a href="${file.replace('pluginfile.php', 'tokenpluginfile.php/ana-access-key')}">Again</a>`,
        });
        await page.instance.directive.ready();
        await vi.waitFor(() => expect(element.querySelectorAll('[data-original-href]')).toHaveLength(2));

        expect(element.innerHTML).not.toContain('ana-access-key');
        for (const link of element.querySelectorAll('a')) {
            expect(link.href).toBe(file);
            link.click();
            await vi.waitFor(() => expect(open.mock.lastCall?.[0]).toContain('ana-access-key'));
            // Without this the second link would pass on the call that the first one made.
            open.mockClear();
        }
        page.destroy();
    });

    it('takes its frames away while it is off', async () => {
        const { page, element } = show({ text: '<iframe src="https://film.example/"></iframe>' });
        await page.instance.directive.ready();
        expect(element.querySelector('iframe')).not.toBeNull();

        // Off removes the frame from the page, and on again brings it back without a new text. The
        // check runs right after change detection, so neither step may be put off.
        for (const disabled of [true, false]) {
            page.instance.disabled = disabled;
            page.changeDetectorRef.detectChanges();
            expect(!element.querySelector('iframe')).toBe(disabled);
        }
        page.destroy();
    });

    it('signs in to a page of the site each time that it comes into sight', async () => {
        // Counts the sign-in addresses handed out. A text that starts disabled must not ask for
        // one, so it is still 0 after ready().
        let key = 0;
        const src = `${server.url}/plan.php`;
        vi.spyOn(CoreSites.getRequiredCurrentSite(), 'getAutoLoginUrl').mockImplementation(
            async url => `${url}?key=${++key}`,
        );
        const { page, element } = show({ text: '<iframe src="/plan.php"></iframe>', disabled: true });
        await page.instance.directive.ready();
        expect(key).toBe(0);

        // Each round switches the text on and expects a newly made address: key 1 first, then key
        // 2. Reusing the first one would fail the second round.
        for (const url of [`${src}?key=1`, `${src}?key=2`]) {
            page.instance.disabled = false;
            page.changeDetectorRef.detectChanges();
            const frame = element.querySelector('iframe')!;
            await vi.waitFor(() => expect(getFrameAddress(frame)).toBe(url));
            // The address with the key is known to getFrameAddress but must not be readable in the
            // frame's markup.
            expect(frame.outerHTML).not.toContain('key');
            frame.dispatchEvent(new Event('load'));

            page.instance.disabled = true;
            page.changeDetectorRef.detectChanges();
        }
        page.destroy();
    });

    it('shows the newest text, however long an older one takes', async () => {
        // Holds the resolver of each formatting under its text, so the test can finish them in any
        // order.
        const finish = new Map<string, (text: string) => void>();
        vi.spyOn(CoreFilter.instance, 'formatText').mockImplementation(
            text => new Promise(resolve => finish.set(text ?? '', resolve)),
        );
        const { page, element } = show({ text: 'old' });
        await vi.waitFor(() => expect(finish.has('old')).toBe(true));
        NgZone.run(() => (page.instance.text = 'new'));
        page.changeDetectorRef.detectChanges();
        // Both formattings must be under way before either ends, otherwise they wouldn't compete.
        await vi.waitFor(() => expect(finish.has('new')).toBe(true));

        finish.get('new')!('new');
        await page.instance.directive.ready();
        // The older result arrives last. The short wait after it gives a wrong overwrite time to
        // happen before the text is checked.
        finish.get('old')!('old');
        await new Promise(resolve => setTimeout(resolve, 20));

        expect(element.textContent).toBe('new');
        page.destroy();
    });

    it('lets only the filters work on it that are on in its context', async () => {
        const handleHtml = vi.fn();
        CoreFilterDelegate.registerHandler({
            name: 'Stars',
            filterName: 'stars',
            isEnabled: async () => true,
            shouldBeApplied: () => true,
            filter: text => text,
            handleHtml,
        });
        await CoreFilterDelegate.updateHandlers();
        const context = { contextid: 30, contextlevel: 'user', instanceid: 3, filter: 'stars', inheritedstate: 1 };
        const getFilters = vi.spyOn(CoreFilterHelper.instance, 'getFilters');

        // The inherited state is 1 in both rounds. With a local state of -1 the filter is off,
        // while 0 leaves it on, so only the second round may reach handleHtml.
        for (const localstate of [-1, 0]) {
            getFilters.mockImplementation(async (_level, _id, options = {}) => {
                options.filter = true;

                return [{ ...context, localstate }];
            });
            const { page, element } = show({
                text: 'A star',
                contextLevel: 'user',
                contextInstanceId: 3,
                filter: undefined,
            });
            await vi.waitFor(() => expect(element.textContent).toBe('A star'));
            // The text looks the same whether or not the handler runs, so the test allows it some
            // time before the page goes.
            await new Promise(resolve => setTimeout(resolve, 50));
            page.destroy();
        }

        // The calls of both rounds are collected in one mock, so exactly one entry proves that the
        // first round made none.
        expect(handleHtml.mock.calls.map(([, filter]) => filter)).toEqual([{ ...context, localstate: 0 }]);
    });

    it('keeps what somebody typed as text where tags are left out', async () => {
        // The escaped tag is text that somebody wrote. Leaving out tags removes the paragraph but
        // must keep this as characters: if the decoded text were parsed as HTML again, a real
        // picture would appear and its onerror would run.
        const { page, element } = show({
            text: '<p>One &lt;img src=x onerror="window.wasRun = true"&gt; tag</p>',
            clean: true,
            highlight: 'tag',
        });
        await page.instance.directive.ready();

        expect(element.textContent).toBe('One <img src=x onerror="window.wasRun = true"> tag');
        // The mark of the highlight is the only element allowed, which rules out a picture made
        // from the typed text.
        expect([...element.querySelectorAll('*')].map(({ outerHTML }) => outerHTML)).toEqual([
            '<mark class="matchtext">tag</mark>',
        ]);

        // The next search.
        page.instance.highlight = 'One';
        page.changeDetectorRef.detectChanges();
        await vi.waitFor(() => expect(element.querySelector('mark')?.textContent).toBe('One'));
        page.destroy();
    });

    it("shows the site's pictures, and from the device once they are there", async () => {
        const url = `${server.url}/pluginfile.php/5/course/summary/leaf.png`;
        // Takes the address in the form the text should use, while srcset keeps the full one. The
        // original address must be recorded on the picture in either case. The values are read
        // before the page is destroyed.
        const showImage = async (address = url) => {
            const { page, element } = show({ text: `<img src="${address}" srcset="${url} 2x" alt="A leaf">` });
            await vi.waitFor(() => expect(element.querySelector('img')?.dataset['originalSrc']).toBe(url));
            const { src, srcset } = element.querySelector('img')!;
            page.destroy();

            return { src, srcset };
        };

        expect((await showImage()).src).toContain('ana-access-key');
        // A path without the server resolves to the same file and gets the key too.
        expect((await showImage(new URL(url).pathname)).src).toContain('ana-access-key');
        await CoreFilepool.downloadUrl(CoreSites.getCurrentSiteId(), url);
        const { src, srcset } = await showImage();
        expect(CoreUrlUtils.isLocalFileUrl(src)).toBe(true);
        // A srcset left in place could make a browser on a dense screen choose the 2x address and
        // load it from the site instead of the device.
        expect(srcset).toBe('');
    });
});
