/*
 * Measures three things that take long when there is much of them: a large formatted text, a
 * thousand short texts that are cleaned, and a long list that is scrolled. Each case puts its
 * content into the document and takes it out again, so that no round meets the elements of the one
 * before. The text and the list give a longest time divided by the allowed one, while the short
 * texts give the ratio of two ways to show them.
 */
import { Component, Input } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { CoreFaIconDirective } from '@core/directives/fa-icon';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { cleanHtml } from '@core/utils/clean-html';
import { getPictureUrl, signIn } from './kit/account';
import { type Benchmark, compare, findLongestBlock, findMedian } from './kit/benchmark';
import { nextFrame, show } from './kit/screen';

@Component({
    selector: 'bench-text',
    imports: [CoreFormatTextDirective],
    template: '<core-format-text [text]="text" [siteId]="siteId" [filter]="true" />',
})
class TextComponent {
    @Input() text = '';
    @Input() siteId = '';
}

@Component({
    selector: 'bench-list',
    imports: [CoreFaIconDirective, IonContent, IonIcon, IonItem, IonLabel, IonList],
    template: `
        <ion-content>
            <ion-list>
                @for (number of numbers; track number) {
                    <ion-item button>
                        <ion-icon name="fas-user" slot="start" aria-hidden="true" />
                        <ion-label>
                            <p class="item-heading">Person {{ number }}</p>
                            <p>Was here yesterday</p>
                        </ion-label>
                    </ion-item>
                }
            </ion-list>
        </ion-content>
    `,
})
class ListComponent {
    /**
     * From 1 to 1,000 without a repetition, as the template tracks the items by these numbers.
     */
    readonly numbers = Array.from({ length: 1000 }, (_, index) => index + 1);
}

/** 300 kB with 200 pictures. */
async function makeText(): Promise<string> {
    // `Array.from` calls the function with an undefined element and the index, so the index is its
    // second argument.
    const pictures = await Promise.all(Array.from({ length: 200 }, getPictureUrl));
    // The sentence has 52 characters with its space, so 26 of them make 1,352. In 200 paragraphs
    // that is about 270 kB, to which the markup and the addresses of the pictures are added.
    const words = 'The reed warbler weaves its nest between the stems. '.repeat(26);

    return pictures.map(url => `<p>${words}</p><p><img src="${url}" alt="A nest"></p>`).join('');
}

async function showText(text: string, siteId: string): Promise<void> {
    const screen = show(TextComponent, { text, siteId });
    // Ready when all 200 pictures are in the document and no sign of loading is left. The picture
    // files themselves need not have arrived.
    while (screen.element.querySelectorAll('img').length < 200 || screen.element.querySelector('.core-loading')) {
        await nextFrame();
    }
    screen.remove();
}

/** A thousand names and lines, one in ten with markup. */
const SHORT_TEXTS = Array.from({ length: 1000 }, (_, index) =>
    index % 10
        ? `Reeds and rushes, week ${index}`
        : `<b>Week ${index}</b>: <span class="note" style="color: teal">the reed warbler</span>`,
);

/**
 * Only `fill` differs between the two sides; creating the elements, laying them out and removing
 * them is the same for both. All texts are started at once and awaited together.
 */
async function showShortTexts(fill: (element: HTMLElement, text: string) => Promise<void>): Promise<void> {
    const list = document.body.appendChild(document.createElement('div'));
    await Promise.all(
        SHORT_TEXTS.map(text => fill(list.appendChild(document.createElement('core-format-text')), text)),
    );
    // Reading it lays the texts out.
    void list.offsetHeight;
    list.remove();
}

/** The longest time, in milliseconds, that a frame takes on the way from the first item to the last. */
async function scroll(): Promise<number> {
    const screen = show(ListComponent);
    const content = screen.element.querySelector('ion-content')!;
    const scrolled = await content.getScrollElement();
    // A thousand items of at least 40 pixels make 40,000. Below that, the list does not have its
    // full height yet, and scrolling would end too early.
    while (scrolled.scrollHeight < 1000 * 40) {
        await nextFrame();
    }

    let longest = 0;
    let last = await nextFrame();
    // One pixel is allowed for, because a scroll position can be a fraction and may stop just
    // short of the computed end.
    while (scrolled.scrollTop < scrolled.scrollHeight - scrolled.clientHeight - 1) {
        // At 400 pixels a frame, a list of 40,000 pixels takes about 100 frames, each of which is
        // measured against the one before.
        scrolled.scrollTop += 400;
        const now = await nextFrame();
        longest = Math.max(longest, now - last);
        last = now;
    }
    screen.remove();

    return longest;
}

const benchmarks: Benchmark[] = [
    {
        name: 'A text of 300 kB with 200 pictures is shown: longest time that the page stands still / 100 ms',
        limit: 1,
        async measure() {
            const siteId = (await signIn()).getId();
            const text = await makeText();

            // The text is made once, outside the measured work. A median of 80 ms gives 0.8.
            return findMedian(async () => (await findLongestBlock(() => showText(text, siteId))) / 100);
        },
    },
    {
        name: '1,000 short texts, most without markup, are cleaned and shown / shown as they come',
        limit: 2,
        // The first side cleans each text and appends the result, the second assigns the text as
        // it is. The texts are the fixed ones from above, so a result of 1.5 means that cleaning
        // adds half of the plain time.
        measure: () =>
            compare(
                () => showShortTexts(async (element, text) => element.append(await cleanHtml(text))),
                () => showShortTexts(async (element, text) => void (element.innerHTML = text)),
            ),
    },
    {
        name: 'A list of 1,000 items is scrolled from end to end: longest frame / 50 ms',
        limit: 1,
        measure: () => findMedian(async () => (await scroll()) / 50),
    },
];

export default benchmarks;
