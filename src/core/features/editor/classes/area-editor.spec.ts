/*
 * Runs `AreaEditor` on an element in the document and compares what `toFormHtml` makes of its
 * content, since the markup being edited may differ from what is saved. Pasted text has to
 * continue the caret's line, and a frame has to survive saving without being live in the editor.
 */
import { AreaEditor } from './area-editor';
import { toFormHtml } from './editable-html';
import { cleanPasted } from './pasted';

it.each([
    { into: '', pasted: 'p', line: '<p>milk</p>' },
    { into: '<ul><li>tea</li><li></li></ul>', pasted: 'p', line: '<ul><li>tea</li><li>milk</li></ul>' },
    { into: '<ul><li>tea</li><li></li></ul>', pasted: 'h3', line: '<ul><li>tea</li><li>milk</li></ul>' },
    {
        into: '<table><tbody><tr><td>tea</td><td></td></tr></tbody></table>',
        pasted: 'p',
        line: '<table><tbody><tr><td>tea</td><td>milk</td></tr></tbody></table>',
    },
])('What is pasted into an empty line goes on in it: "$into", $pasted', ({ into, pasted, line }) => {
    const area = document.body.appendChild(document.createElement('div'));
    const editor = new AreaEditor(area);
    const paragraph = document.createElement('template');
    // The line break puts a blank text node ahead of the block, which `prepareInsertion` has to
    // skip to find the first line.
    paragraph.innerHTML = `\n<${pasted}>milk</${pasted}>`;

    for (const paste of [
        () => editor.insertPlainText('milk', true),
        () => editor.insertContent(paragraph.content.cloneNode(true) as DocumentFragment),
    ]) {
        editor.setHTML(into);
        // `setHTML` leaves the caret at the start of the first element, so "milk" would otherwise
        // land beside "tea".
        editor.moveCursorToEnd();
        paste();

        expect(toFormHtml(area.innerHTML)).toBe(line);
    }
    editor.destroy();
    area.remove();
});

it('A pasted frame is saved with the text, but not loaded in the editor', async () => {
    const html = '<p>A film:<iframe src="https://film.example/1"></iframe></p>';
    const area = document.body.appendChild(document.createElement('div'));
    const editor = new AreaEditor(area).setHTML('');
    editor.insertContent((await cleanPasted(html)).content);

    expect(area.querySelector('iframe')).toBeNull();
    expect(toFormHtml(area.innerHTML)).toContain(html);
    editor.destroy();
    area.remove();
});
