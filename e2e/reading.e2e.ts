import { expect, test } from './kit/test';

test.use({ contextOptions: { reducedMotion: 'no-preference' } });

test('Somebody reads a book to its end, also without a connection', async ({ app }) => {
    const { page } = app;
    const chapter = (title: string) => page.getByRole('heading', { name: title, exact: true });
    const bar = page.locator('core-navigation-bar');

    await app.openAs('student', '/main/home/mod_book/2/3001');
    await page.getByRole('button', { name: 'Start reading' }).click();
    await expect(chapter('How to use this guide')).toBeInViewport();
    await app.expectAccessible();

    // The text names its picture by its place beside it.
    await bar.getByRole('button', { name: /^Next/ }).click();
    await expect(chapter('Birds of the open water')).toBeInViewport();
    const picture = page.getByRole('img', { name: 'A reedbed in the morning' });
    await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0);

    // The rest of the book follows while somebody reads.
    await app.keep('screens');
    await app.untilStored(3000);
    await app.setOffline(true);
    await page.reload();
    await expect(chapter('Birds of the open water')).toBeInViewport();
    await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0);
    await page.getByRole('button', { name: 'Contents' }).click();
    await page.locator('core-course-toc-panel').getByRole('button', { name: 'Bittern' }).click();
    await expect(chapter('Bittern')).toBeInViewport();

    await page.getByRole('button', { name: 'Back' }).click();
    await expect(page.getByText('To do:')).toBeVisible();
    await app.setOffline(false);
    await page.getByRole('button', { name: 'Go on reading' }).click();
    await expect(chapter('Bittern')).toBeInViewport();
    await bar.getByRole('button', { name: /^Next/ }).click();
    await expect(chapter('What to write down')).toBeInViewport();
    await expect(bar.getByRole('button', { name: /^Next/ })).toBeDisabled();
    await page.getByRole('button', { name: 'Back' }).click();
    await expect(page.getByText('Done:')).toBeVisible();

    // A link leads into the book.
    await page.getByRole('button', { name: 'How to use this guide' }).click();
    // While the page moves in, Playwright scrolls to the link in ever other ways, one of which turns to the next chapter.
    await expect(page.locator('addon-mod-book-index')).toBeHidden();
    await page.getByRole('link', { name: 'moorhen' }).click();
    await expect(chapter('Moorhen')).toBeInViewport();
});

test('A folder opens its folders and files, also without a connection', async ({ app }) => {
    const { page } = app;

    await app.openAs('student', '/main/home/mod_folder/2/8001');
    await expect(page.getByText('Plant list.pdf')).toBeVisible();
    await app.setOffline(true);
    await page.reload();
    await page.getByRole('button', { name: 'Pictures' }).click();
    await expect(page.getByText('Reedbed.jpg')).toBeVisible();
    await page.getByRole('button', { name: 'Maps #1' }).click();
    await expect(page.getByText('The way there.svg')).toBeVisible();

    for (const file of ['Reedbed.jpg', 'Plant list.pdf']) {
        // The page before is still on its way out.
        await expect(page.getByRole('button', { name: 'Back' })).toHaveCount(1);
        await page.getByRole('button', { name: 'Back' }).click();
        await expect(page.getByText(file)).toBeVisible();
    }
});

test('The pages of a package follow one another, also without a connection', async ({ app }) => {
    const { page } = app;
    const shown = page.frameLocator('core-iframe iframe').frameLocator('iframe');
    const heading = (name: string) => shown.getByRole('heading', { name, exact: true });

    await app.openAs('student', '/main/home/mod_imscp/2/12001');
    await page.getByRole('button', { name: 'Open the package' }).click();
    await expect(heading('Two knots and a boat')).toBeVisible();

    await app.setOffline(true);
    // A heading without a page lies between.
    const bar = page.locator('core-navigation-bar');
    await bar.getByRole('button', { name: /^Next/ }).click();
    await expect(heading('Bowline')).toBeVisible();
    await page.getByRole('button', { name: 'Contents' }).click();
    await page.locator('core-course-toc-panel').getByRole('button', { name: 'Cleat hitch' }).click();
    await expect(heading('Cleat hitch')).toBeVisible();

    // The pages in the frame are no steps on the way back.
    await page.goBack();
    // The page before is still on its way out.
    await expect(page.locator('core-iframe')).toHaveCount(0);
    await page.getByRole('button', { name: 'Go on where you stopped' }).click();
    await expect(heading('Cleat hitch')).toBeVisible();

    // The bar goes along when a link leads on.
    await page.getByRole('button', { name: 'Contents' }).click();
    await page.locator('core-course-toc-panel').getByRole('button', { name: 'Two knots and a boat' }).click();
    await expect(heading('Two knots and a boat')).toBeVisible();
    // It lies over the page until it has slid away.
    await expect(page.locator('core-course-toc-panel')).toHaveCount(0);
    await shown.getByRole('link', { name: 'Begin with the bowline' }).click();
    await expect(bar).toContainText('3 / 6');
});
