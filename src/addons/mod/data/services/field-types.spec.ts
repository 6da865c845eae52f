import { useApp } from '../../../../testing/unit/app';
import { getEmptyFieldForm } from '../classes/field-form';
import { getContentHtml } from './content-html';
import { describeContents, getContents, getEmptyContent, getFormValues } from './contents';
import { findFieldErrors } from './field-errors';
import { FIELD_TYPES, getOptions } from './field-types';
import type { DatabaseEntryContent, DatabaseField } from './types';

const FOLDER = 'https://campus.example/webservice/pluginfile.php/9/mod_data/content/5';
const FILES = [{ filename: 'leaf.png', fileurl: `${FOLDER}/leaf.png` }];

const createField = (type: string, param1 = ''): DatabaseField => ({ id: 1, name: 'x', description: '', type, param1 });

describe('Fields of databases', () => {
    useApp();

    it.each([
        ['number', '7,5', '', ['7.5'], '7.5'],
        ['number', '0', '', ['0'], '0'],
        ['latlong', '52,516', '-13.4', ['52.516', '-13.4'], '52.516, -13.4'],
        ['date', '2026-02-28', '', ['28', '2', '2026'], 'Saturday, 28 February 2026'],
        ['date', '', '', ['', '', ''], ''],
    ])('A %s "%s" is sent and shown', async (type, text, extra, sent, shown) => {
        const field = createField(type);
        const values = await getFormValues({ 1: { ...getEmptyFieldForm(), text, extra } }, [field], () =>
            Promise.resolve(),
        );

        expect(values.map(({ value }) => value)).toEqual(sent);
        expect(describeContents([field], getContents([field], values))).toBe(
            shown && `<p><strong>x</strong><br>${shown}</p>`,
        );
    });

    it.each([
        ['http://pond.example/newt', 'http://pond.example/newt'],
        ['pond.example/newt', 'https://pond.example/newt'],
        ['pond.example:8080/newt', 'https://pond.example:8080/newt'],
        ['javascript:alert(1)', 'https://alert(1)'],
    ])('The address "%s" leads to "%s"', (content, href) => {
        expect(getContentHtml(createField('url'), { ...getEmptyContent(1), content })).toBe(
            `<a href="${href}">${content}</a>`,
        );
    });

    it('keeps the pictures of a long text where everybody finds them', async () => {
        const content = '<p><img src="@@PLUGINFILE@@/leaf.png"></p>';
        const form = FIELD_TYPES['textarea']!.toForm({ ...getEmptyContent(1), content, files: FILES }, createField(''));
        expect(form.text).toContain(`"${FOLDER}/leaf.png"`);

        const values = await getFormValues({ 1: { ...getEmptyFieldForm(), ...form } }, [createField('textarea')], () =>
            Promise.resolve(),
        );
        expect(JSON.parse(values[0].value)).toBe(content);
    });

    it.each([
        ['12.5 kg', '12.5'],
        ['kg', ''],
    ])('begins the form of a number "%s" with "%s"', (content, text) => {
        expect(FIELD_TYPES['number']!.toForm({ ...getEmptyContent(1), content }, createField('number'))).toEqual({
            text,
        });
    });

    it.each([
        ['a##z##b', 'a\r\nb', ['a', 'b']],
        ['', 'a\nb\n', []],
    ])('begins the form of the choices "%s" with those that there still are', (stored, options, chosen) => {
        const content: DatabaseEntryContent = { ...getEmptyContent(1), content: stored };

        expect(FIELD_TYPES['checkbox']!.toForm(content, createField('checkbox', options))).toEqual({ chosen });
    });

    it.each([
        ['number', 'about 3', 1],
        ['number', '', 0],
        ['latlong', '52.5', 1],
        ['text', '  ', 1],
    ])('finds what is wrong with a %s "%s"', (type, text, count) => {
        const field = { ...createField(type), required: type === 'text' };

        expect(findFieldErrors([field], { 1: { ...getEmptyFieldForm(), text } })).toHaveLength(count);
    });

    it('takes the lines of a list for options, whatever system it was written on', () => {
        const frog = '<span lang="en" class="multilang">Frog</span><span lang="de" class="multilang">Frosch</span>';
        const field = createField('menu', `${frog}\r\n \r\nNewt < 5 cm\r\n`);
        const show = (content: string): string => getContentHtml(field, { ...getEmptyContent(1), content });

        expect(getOptions(field)).toEqual([frog, 'Newt < 5 cm']);
        // The filters of the page choose the language. What the teacher hasn't written is no markup.
        expect([frog, 'Newt < 5 cm', `${frog}!`].map(show)).toEqual([
            frog,
            'Newt &lt; 5 cm',
            expect.stringMatching(/^&lt;span/),
        ]);
        // Earlier versions of the app have stored the end of the line, too.
        const stored = { ...getEmptyContent(1), content: 'Newt < 5 cm\r' };
        expect(FIELD_TYPES['menu']!.toForm(stored, field)).toEqual({ text: 'Newt < 5 cm' });
    });
});
