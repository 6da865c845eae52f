/*
 * Measures for how long typing one character blocks the page when the rich text editor holds a
 * very long text. The text is generated, given to the editor through a form control, and the caret
 * is put into a paragraph near the middle. After a pause for the pictures, characters are inserted
 * one per round, and the median of the longest blocks is set against 50 ms.
 */
import { Component, Input } from '@angular/core';
import { FormControl } from '@angular/forms';
import { CoreEditorRichTextEditorComponent } from '@core/features/editor/components/rich-text-editor/rich-text-editor';
import { getPictureUrl, signIn } from './kit/account';
import { type Benchmark, findLongestBlock, findMedian } from './kit/benchmark';
import { nextFrame, show } from './kit/screen';

@Component({
    selector: 'bench-editor',
    imports: [CoreEditorRichTextEditorComponent],
    template: '<core-rich-text-editor [control]="control" />',
})
class EditorComponent {
    @Input() control?: FormControl<string | null>;
}

/** 300 kB with 50 pictures. */
async function makeText(): Promise<string> {
    // Each call yields a new address, so no picture is there from an earlier use.
    const pictures = await Promise.all(Array.from({ length: 50 }, getPictureUrl));
    // Twelve sentences make about 740 characters; eight such paragraphs for each of 50 pictures
    // come to roughly 296,000.
    const paragraph = `<p>${'The reed warbler <em>weaves</em> its nest between the stems. '.repeat(12)}</p>`;

    return pictures.map(url => `${paragraph.repeat(8)}<p><img src="${url}" alt="A nest"></p>`).join('');
}

const benchmarks: Benchmark[] = [
    {
        name: 'A key is pressed in a text of 300 kB with 50 pictures: longest time that the page stands still / 50 ms',
        limit: 1,
        async measure() {
            await signIn();
            const control = new FormControl(await makeText());
            const screen = show(EditorComponent, { control });
            // The text has 50 times 9 paragraphs, 450 in all, so 400 means that nearly everything
            // is rendered.
            while (screen.element.querySelectorAll('p').length < 400) {
                await nextFrame();
            }
            // Every ninth paragraph holds a picture. Number 200 is 22 * 9 + 2 and so one of text,
            // whose first child is a text node long enough for offset 5.
            getSelection()!.collapse(screen.element.querySelectorAll('p')[200].firstChild, 5);
            screen.element.querySelector<HTMLElement>('[contenteditable]')!.focus();
            // The pictures arrive.
            await new Promise(done => setTimeout(done, 3000));

            const longest = await findMedian(() =>
                findLongestBlock(async () => {
                    document.execCommand('insertText', false, 'x');
                    // Waiting for two frames keeps work that the editor puts off until after the
                    // key within the measured span.
                    await nextFrame();
                    await nextFrame();
                }),
            );
            screen.remove();

            // A block of 40 ms gives 0.8, one of 60 ms gives 1.2.
            return longest / 50;
        },
    },
];

export default benchmarks;
