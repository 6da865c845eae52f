/*
 * Checks what authors' markup turns into and how long texts reach the page. The first group reads
 * the marks for colours and font icons off a single created element. The second places texts above
 * the length limit and compares the result with the markup, then lets a newer text take over
 * halfway.
 */
import { createContent, showInParts } from './content';

const create = async (markup: string): Promise<HTMLElement> =>
    (await createContent(markup)).firstElementChild as HTMLElement;

describe('what authors wrote for another page', () => {
    test.each([
        { markup: '<p style="color: black">', color: 'black' },
        { markup: '<font color="#000080">', color: '#000080' },
        { markup: '<p style="color: inherit; background: transparent">' },
        { markup: '<p style="background: #ff0">', ground: 'core-author-ground' },
        { markup: '<table bgcolor="yellow">', ground: 'core-author-ground' },
        {
            markup: '<p style="background-color: rgb(255, 255, 255); color: #000">',
            ground: 'core-author-paper',
            color: 'rgb(0, 0, 0)',
        },
        { markup: '<p style="background: white url(https://campus.example/a.png)">', ground: 'core-author-ground' },
        { markup: '<p style="background: rgba(0, 0, 0, 0)">' },
    ])('marks the colours of $markup', async ({ markup, color = '', ground = '' }) => {
        // CSS colours come back as the browser writes them, so `#000` in a style is expected as
        // `rgb(0, 0, 0)`, while the `color` attribute keeps its spelling. An empty default asserts
        // that no mark was set.
        const element = await create(markup);

        expect(element.style.getPropertyValue('--core-author-color')).toBe(color);
        expect(element.className).toBe(ground);
    });

    test.each([
        { markup: '<i class="icon fa fa-fw fa-question-circle fa-2x">', icon: 'solid/question-circle.svg' },
        { markup: '<span class="fa-brands fa-android">', icon: 'brands/android.svg' },
        { markup: '<i class="far fa-calendar">', icon: 'regular/calendar.svg' },
        { markup: '<i class="fa fa-fw">' },
        { markup: '<span class="fa-stack">two</span>' },
    ])('shows the icon of $markup', async ({ markup, icon }) => {
        expect((await create(markup)).style.getPropertyValue('--core-font-icon')).toEqual(
            icon ? expect.stringContaining(`/${icon}"`) : '',
        );
    });
});

describe('a long text', () => {
    // 34 characters a hundred times make 3400 for each paragraph, so thirty of them far exceed the
    // limit of 30,000. The first part ends with the ninth paragraph, at 30,689 characters.
    const paragraph = `<p>${'The reed warbler weaves its nest. '.repeat(100)}</p>`;
    const long = Array.from({ length: 30 }, (_, index) => `<h4>${index}</h4>${paragraph} and <b>so</b> on`).join('');

    // The boxes make the code descend two levels before it splits. The flowing lines offer no
    // block to end a part, so their 150,000 characters go in at once.
    test.each([
        { name: 'blocks', markup: long },
        { name: 'blocks in boxes', markup: `<div class="no-overflow"><div>${long}</div></div>` },
        { name: 'lines that flow on', markup: `${'word '.repeat(10_000)}<br>`.repeat(3) },
    ])('is shown whole and in order: $name', async ({ markup }) => {
        const element = document.createElement('div');
        element.innerHTML = 'The text before';

        expect(await showInParts(element, await createContent(markup), () => true)).toBe(true);
        expect(element.innerHTML).toBe(markup);
    });

    test('leaves the place to a newer one', async () => {
        const element = document.createElement('div');
        let isWanted = true;
        const isShown = showInParts(element, await createContent(long), () => isWanted);

        // By now the first part is in the page and `showInParts` waits for its tick, so this
        // change has to come before its promise is awaited.
        isWanted = false;
        element.textContent = 'The newer text';

        expect(await isShown).toBe(false);
        expect(element.textContent).toBe('The newer text');
    });
});
