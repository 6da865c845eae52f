/*
 * Pins down what CoreTextUtils does with HTML, plain text, error messages, addresses of files,
 * names of features and map links. Most cases are pairs of input and exact output, chosen at the
 * edges: empty or absent values, text that looks like markup or a placeholder, and names that
 * begin alike. Conversions with a way back are run in both directions. The platform comes from one
 * plain object shared by the whole suite, which the last test changes and sets back.
 */
import { SecurityContext } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreDevice } from '@core/native/device';
import { DomSanitizer } from '@core/singletons/angular';
import { useApp } from '../../../testing/unit/app';
import { CoreTextUtils } from './text';

describe('CoreTextUtils', () => {
    // Injected as it is, not copied, so changing its platform later changes what the code under
    // test sees.
    const device = { platform: 'browser' };
    useApp([{ provide: CoreDevice, useValue: device }]);

    describe('HTML', () => {
        it('escapes each character once, and decodes it again', () => {
            const text = `<a href="?a=1&b=2">it's</a> &nbsp;`;
            const escaped = '&lt;a href=&quot;?a=1&amp;b=2&quot;&gt;it&#039;s&lt;/a&gt; &amp;nbsp;';

            expect(CoreTextUtils.escapeHTML(text)).toBe(escaped);
            expect(CoreTextUtils.decodeHTML(escaped)).toBe(text);
            // Decoding goes one level deep: the result is the text "&lt;", not "<". A second pass
            // would turn text that was escaped on purpose into markup.
            expect(CoreTextUtils.decodeHTML('&amp;lt;')).toBe('&lt;');
            // With false, "&lt;" is kept as already escaped, but a lone "&" and the one in
            // "&nbsp;" are still replaced.
            expect(CoreTextUtils.escapeHTML('&lt; & &nbsp;', false)).toBe('&lt; &amp; &amp;nbsp;');
            // Numbers become text, while NaN, null and undefined become an empty string instead of
            // their names.
            expect([5, NaN, null, undefined].map(value => CoreTextUtils.escapeHTML(value))).toEqual(['5', '', '', '']);
        });

        it('decodes named and numeric entities, but no parameters of addresses', () => {
            // An HTML parser would read "&sect" as the section sign even without a semicolon,
            // which would spoil an address with a parameter of that name. Unknown entities and
            // tags stay as they are too.
            expect(CoreTextUtils.decodeHTMLEntities('&eacute;&#233;&#xe9;&nbsp;&unknown; a&sect=1 <b>')).toBe(
                'ééé\u00a0&unknown; a&sect=1 <b>',
            );
        });

        // Two paragraphs become two lines with one break between them, and the line feed in the
        // source adds no other. With singleLine a space takes the place of the break.
        it.each([
            ['<p>Salt &amp; pepper</p>\n<p>Oil</p>', {}, 'Salt & pepper<br>Oil'],
            ['<p>Salt &amp; pepper</p>\r\n<p>Oil</p>\n', { singleLine: true, trim: true }, 'Salt & pepper Oil'],
            ['<img src="x" onerror="window.stolen = 1">', {}, ''],
            [undefined, {}, ''],
        ])('removes the tags of "%s"', (text, options, clean) => {
            expect(CoreTextUtils.cleanTags(text, options)).toBe(clean);
            expect('stolen' in window).toBe(false);
        });

        it('makes paragraphs and lines', () => {
            expect(CoreTextUtils.formatHtmlLines('one\ntwo')).toBe('<p>one<br>two</p>');
            // Text that already has tags keeps its line feed. It is only wrapped in a paragraph,
            // and text that has one is left alone.
            expect(CoreTextUtils.formatHtmlLines('<b>one</b>\ntwo')).toBe('<p><b>one</b>\ntwo</p>');
            expect(CoreTextUtils.formatHtmlLines('<p>one</p>')).toBe('<p>one</p>');
        });

        // Paragraphs, headings, line breaks, hard spaces and dashes divide words, but inline tags
        // don't, so "un<b>believ</b>able" is one. Japanese is divided only at spaces here, which
        // makes two.
        it.each([
            ['<p>one</p><p>two</p>', 2],
            ['un<b>believ</b>able', 1],
            ['one—two', 2],
            ['one<BR/>two&nbsp;three <h2>four</h2>five', 5],
            ['日本語 テスト', 2],
            ['', 0],
            [null, 0],
        ])('counts the words of "%s"', (text, count) => {
            expect(CoreTextUtils.countWords(text)).toBe(count);
        });

        // The search text is taken literally, so "c++" and "(" are no patterns, and capitals don't
        // matter. Letters inside tags and entities are not marked: searching for "a" leaves the
        // attribute, "&amp;" and "&aacute;" whole.
        it.each([
            ['C++ and c++', 'c++', '[C++] and [c++]'],
            ['f(x) = (y)', '(', 'f[(]x) = [(]y)'],
            ['<a href="/a?x=\'>\'">A &amp; an &aacute;</a>', 'a', '<a href="/a?x=\'>\'">[A] &amp; [a]n &aacute;</a>'],
            ['1 < 2 & 3 > 2', '2', '1 < [2] & 3 > [2]'],
            ['text', '', 'text'],
            [undefined, 'text', ''],
        ])('marks in "%s" what was searched for: "%s"', (text, search, marked) => {
            // Square brackets in the table stand for the mark element, to keep the rows readable.
            // A row therefore can't contain brackets of its own.
            expect(CoreTextUtils.highlightText(text, search)).toBe(
                marked.replaceAll('[', '<mark class="matchtext">').replaceAll(']', '</mark>'),
            );
        });

        it('finds the body of a page', () => {
            // The tag is found in capitals and with attributes, and the line feed after it is
            // kept. Text without a body comes back unchanged.
            expect(CoreTextUtils.getHTMLBodyContent('<html><BODY class="x">\n<p>Error</p></body></html>')).toBe(
                '\n<p>Error</p>',
            );
            expect(CoreTextUtils.getHTMLBodyContent('Error')).toBe('Error');
        });
    });

    describe('plain text', () => {
        // The first 12 characters of the first text are "abcde fghi j", which are cut back to the
        // last space. Without a space the cut is at 12 exactly, and a text of just that length
        // gets no ellipsis. An emoji takes two units, so a limit of 4 would halve it, and it is
        // left out altogether.
        it.each([
            ['abcde fghi jklmn', 12, 'abcde fghi&hellip;'],
            ['abcdefghijklmnop', 12, 'abcdefghijkl&hellip;'],
            ['abcdefghijkl', 12, 'abcdefghijkl'],
            ['abc😀def', 4, 'abc&hellip;'],
        ])('shortens "%s" to %i', (text, length, short) => {
            expect(CoreTextUtils.shortenText(text, length)).toBe(short);
        });

        // One asterisk stops at a slash and two go past it. A question mark stands for one
        // character other than a slash, and a dot only for itself.
        it.each([
            ['main/course/1/grades', 'main/course/**', true],
            ['main/course/1/grades', 'main/course/*', false],
            ['main/course/1', 'main/course/*', true],
            ['main/course', 'main/c?urse', true],
            ['main/course', 'main?course', false],
            ['mainXcourse', 'main.course', false],
        ])('compares "%s" with the pattern "%s"', (text, pattern, matches) => {
            expect(CoreTextUtils.matchesGlob(text, pattern)).toBe(matches);
        });

        it('fills placeholders once', () => {
            const values = { name: 'Ana {{id}}', id: 5, none: null };

            // The name contains "{{id}}" itself, which must not be filled in a second time. Null
            // and unknown names both leave nothing behind.
            expect(CoreTextUtils.replaceArguments('{{ name }}|{{id}}|{{none}}|{{other}}', values)).toBe(
                'Ana {{id}}|5||',
            );
            expect(CoreTextUtils.replaceArguments('?n={{ name }}', values, 'uri')).toBe('?n=Ana%20%7B%7Bid%7D%7D');
        });

        it.each([undefined, null])('takes %s for an empty text, as plug-ins pass what a site leaves out', text => {
            expect([
                CoreTextUtils.decodeURI(text),
                CoreTextUtils.decodeURIComponent(text),
                CoreTextUtils.replaceNewLines(text, '<br>'),
                CoreTextUtils.shortenText(text, 5),
                CoreTextUtils.ucFirst(text),
                CoreTextUtils.convertToElement(text).innerHTML,
            ]).toEqual(['', '', '', '', '', '']);
        });

        it('decodes addresses, and keeps wrong ones', () => {
            expect(CoreTextUtils.decodeURIComponent('a%20b%2Fc')).toBe('a b/c');
            // "%2F" stays because decodeURI leaves characters with a meaning in addresses encoded,
            // unlike decodeURIComponent above.
            expect(CoreTextUtils.decodeURI('a%20b%2Fc')).toBe('a b%2Fc');
            // The built-in function throws on a lone percent sign; here the text comes back as it
            // was.
            expect(CoreTextUtils.decodeURIComponent('100%')).toBe('100%');
        });

        it('rounds without the errors of binary fractions', () => {
            // 1.005 * 100 gives 100.49999999999999, so plain rounding would end at 1 instead of
            // 1.01. 1e-7 is written with an exponent, which breaks methods that shift the decimal
            // point in the number's text.
            expect([1.005, 2.5, 1e-7, 1234.5678].map(value => CoreTextUtils.roundToDecimals(value, 2))).toEqual([
                1.01, 2.5, 0, 1234.57,
            ]);
        });

        // The unit is chosen before rounding: one byte less than a megabyte is 1023.999 KB and is
        // shown as 1024 KB. TB is the largest unit, so 5000 of them stay TB.
        it.each([
            [0, '0 bytes'],
            [1023, '1023 bytes'],
            [1536, '1.5 KB'],
            [1024 * 1024 - 1, '1024 KB'],
            [5000 * 1024 ** 4, '5000 TB'],
            [-1, 'n/a'],
            [undefined, 'n/a'],
        ])('makes the size %s readable', (bytes, size) => {
            expect(CoreTextUtils.bytesToSize(bytes)).toBe(size);
        });

        it('reads JSON, or gives the default for a broken text', () => {
            const logError = vi.fn();

            // "null" is valid JSON, so its value is returned and not the default.
            expect(CoreTextUtils.parseJSON('null', 'default')).toBeNull();
            expect(CoreTextUtils.parseJSON('{', null, logError)).toBeNull();
            expect(logError).toHaveBeenCalledWith(expect.any(SyntaxError));
            // An undefined default counts as none, so a broken text throws. The null given above
            // is a real default and is returned.
            expect(() => CoreTextUtils.parseJSON('{', undefined)).toThrow(CoreError);
        });

        it('finds and removes the characters that some sites can not store', () => {
            // The emoji lies beyond U+FFFF and needs four bytes in UTF-8. The accented letter and
            // the Japanese characters need fewer and stay.
            expect(CoreTextUtils.stripUnicode('año 😀日本')).toBe('año 日本');
            // The search goes through nested arrays and objects and has to get past null on its
            // way.
            expect(CoreTextUtils.hasUnicodeData({ a: null, b: [{ c: 1 }, { d: '😀' }] })).toBe(true);
            expect(CoreTextUtils.hasUnicodeData({ a: 'año', b: ['日本'] })).toBe(false);
        });
    });

    describe('messages of failures', () => {
        // An empty message in a plain object is passed over for the next field, but a CoreError
        // keeps its empty one. An error field that is an object and no text, such as an event,
        // gives way to the body. Undefined means that no text was found.
        it.each([
            ['text', 'text'],
            [new CoreError(''), ''],
            [{ message: '', error: 'from the site' }, 'from the site'],
            [{ error: { isTrusted: true }, body: 'page' }, 'page'],
            [{ code: 5 }, undefined],
            [0, undefined],
        ])('reads %o', (error, message) => {
            expect(CoreTextUtils.getErrorMessageFromError(error)).toBe(message);
        });

        it('adds texts and titles', () => {
            const error = new CoreError('No.');
            // The error itself is changed and returned, so its class and identity survive. A plain
            // text gives a new text instead.
            expect(CoreTextUtils.addTextToError(error, ' Sorry.')).toBe(error);
            expect(error.message).toBe('No. Sorry.');

            expect(CoreTextUtils.addTextToError('No.', ' Sorry.')).toBe('No. Sorry.');
            expect(CoreTextUtils.addTextToError(undefined, 'Sorry.')).toBe('Sorry.');
            // The addition goes to the field that holds the text, here "error", because the
            // message is a number.
            expect(CoreTextUtils.addTextToError({ message: 4, error: 'No.' }, '!')).toEqual({
                message: 4,
                error: 'No.!',
            });

            expect(CoreTextUtils.addTitleToError(error, 'Sync')).toBe(error);
            expect(CoreTextUtils.addTitleToError('No.', 'Sync')).toEqual({ message: 'No.', title: 'Sync' });
            // A title that is already there wins over the new one.
            expect(CoreTextUtils.addTitleToError({ message: 'No.', title: 'Own' }, 'Sync').title).toBe('Own');
            expect(CoreTextUtils.addTitleToError({ code: 5 }, 'Sync')).toEqual({ title: 'Sync' });
        });

        it('joins paragraphs that say something', () => {
            // Empty texts and errors without a message are left out together with their breaks,
            // and "{{p1}}" in a text isn't taken for a placeholder.
            expect(CoreTextUtils.buildSeveralParagraphsMessage(['A', '', new CoreError('B'), {}, 'C {{p1}}'])).toBe(
                'A<br><br>B<br><br>C {{p1}}',
            );
            expect(CoreTextUtils.buildMessage([])).toBe('');
        });
    });

    describe('files in texts', () => {
        const site = 'https://school.example';
        const draft = `${site}/draftfile.php/5/user/draft/77`;
        // The first name is the beginning of the second, so replacing "a.png" wherever it occurs
        // would damage the address of "a.png.txt".
        const files = ['a.png', 'a.png.txt'].map(filename => ({
            filename,
            fileurl: `${site}/pluginfile.php/9/x/${filename}`,
        }));

        it('are shown from their folder, and named by the placeholder again', () => {
            // In the replacement string of String.replace, "$&" stands for the match. It has to
            // come through both directions as plain text.
            const text = '<img src="@@PLUGINFILE@@/a.png">$&';
            const shown = CoreTextUtils.replacePluginfileUrls(text, files);

            expect(shown).toBe(`<img src="${site}/pluginfile.php/9/x/a.png">$&`);
            expect(CoreTextUtils.restorePluginfileUrls(shown, files)).toBe(text);
            expect(CoreTextUtils.replacePluginfileUrls(text, [])).toBe(text);
            // The folder is also found when the path is an encoded parameter: only the last
            // "%2Fa.png" is cut off.
            expect(
                CoreTextUtils.getTextPluginfileUrl([{ fileurl: `${site}/pluginfile.php?file=%2F9%2Fx%2Fa.png` }]),
            ).toBe(`${site}/pluginfile.php?file=%2F9%2Fx`);
        });

        it('of a draft get their draft addresses back', () => {
            // The addresses end at a double quote, a single quote, a tag or the end of the text.
            // No file is called b.png, so its address must stay.
            const text = `<a href="${draft}/a.png.txt">x</a><img src='${draft}/a.png?t=1'><p>${draft}/a.png</p> ${draft}/b.png`;
            const { text: shown, replaceMap } = CoreTextUtils.replaceDraftfileUrls(`${site}/`, text, files);

            expect(shown).toBe(
                `<a href="${files[1].fileurl}">x</a><img src='${files[0].fileurl}'><p>${files[0].fileurl}</p> ${draft}/b.png`,
            );
            // The keys are the addresses as they stood in the text, parameters included, so two of
            // them lead to the same file.
            expect(replaceMap).toEqual({
                [`${draft}/a.png.txt`]: files[1].fileurl,
                [`${draft}/a.png?t=1`]: files[0].fileurl,
                [`${draft}/a.png`]: files[0].fileurl,
            });

            const original = `<a href="${draft}/a.png.txt">x</a><img src="${draft}/a.png">`;
            // The two files have changed places since the original, so they have to be matched by
            // file and not by position.
            const edited = `<b>New</b> <img src="${files[0].fileurl}"> <a href="${files[1].fileurl}">x</a>`;
            expect(CoreTextUtils.restoreDraftfileUrls(site, edited, original, files)).toBe(
                `<b>New</b> <img src="${draft}/a.png"> <a href="${draft}/a.png.txt">x</a>`,
            );
            // The draft's address is taken from the original text. Where that has none, the edited
            // text stays as it is.
            expect(CoreTextUtils.restoreDraftfileUrls(site, edited, 'nothing', files)).toBe(edited);
            expect(CoreTextUtils.replaceDraftfileUrls(site, 'nothing', files)).toEqual({ text: 'nothing' });
        });

        // Encoders differ over round brackets, so both spellings have to lead to the same file.
        it.each(['photo%20%281%29.png', 'photo%20(1).png'])('of a draft can be written as %j', name => {
            const photo = { filename: 'photo (1).png', fileurl: `${site}/pluginfile.php/9/x/photo%20%281%29.png` };
            const text = `<img src="${draft}/${name}">`;
            const { text: shown } = CoreTextUtils.replaceDraftfileUrls(site, text, [photo]);

            expect(shown).toBe(`<img src="${photo.fileurl}">`);
            // The way back gives the spelling that the original text used, not a uniform one.
            expect(CoreTextUtils.restoreDraftfileUrls(site, shown, text, [photo])).toBe(text);
        });
    });

    it("knows the names of features from the app's older generation", () => {
        // The same old prefix turns into "Addon" for one name and "Core" for another, so swapping
        // prefixes alone wouldn't do. Unknown names pass through.
        expect(
            CoreTextUtils.treatDisabledFeatures('$zqSideMenuDelegate_zqaMessages,$zqCoursesDelegate_zqaGrades,own'),
        ).toBe('CoreMainMenuDelegate_AddonMessages,CoreCourseOptionsDelegate_CoreGrades,own');
        expect(CoreTextUtils.treatDisabledFeatures('remoteAddOn_a,files_upload,AddonNotes:addNote')).toBe(
            'sitePlugin_a,AddonPrivateFilesUpload,AddonNotes:notes',
        );
        expect(CoreTextUtils.treatDisabledFeatures(undefined)).toBe('');
    });

    it('links addresses to a map', () => {
        // The sanitizer takes the address out of a value marked as a URL, but puts "unsafe:"
        // before a plain javascript string. The third expectation thus shows that such an address
        // was not marked.
        const getUrl = (address: string): string | null =>
            DomSanitizer.sanitize(SecurityContext.URL, CoreTextUtils.buildAddressURL(address));

        expect(getUrl('Main Street 5')).toBe('https://maps.google.com/maps?q=Main%20Street%205');
        // Text that is already a web address is linked directly instead of being searched for on
        // the map.
        expect(getUrl('https://map.example/?x=1')).toBe('https://map.example/?x=1');
        expect(getUrl('javascript:alert(1)')).toContain('unsafe:');

        device.platform = 'android';
        expect(getUrl('Main Street 5')).toBe('geo:0,0?q=Main%20Street%205');
        // The object outlives this test, so the platform is set back for whatever runs after it.
        device.platform = 'browser';
    });
});
