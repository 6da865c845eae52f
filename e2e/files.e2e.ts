import { expect, test } from './kit/test';

test('A page with a style sheet and a picture looks the same without a connection', async ({ app }) => {
    const { page } = app;
    const walk = page.frameLocator('core-iframe iframe');
    const expectWalk = async (): Promise<void> => {
        await expect(walk.getByRole('heading', { name: 'A walk along the water' })).toBeVisible();
        await expect(walk.locator('body')).toHaveCSS('background-color', 'rgb(233, 243, 241)');
        await expect
            .poll(() => walk.getByRole('img').evaluate((image: HTMLImageElement) => image.naturalWidth))
            .toBeGreaterThan(0);
    };

    await app.signIn();
    await page.getByText('Wetland Ecology').first().click();
    await page.getByRole('button', { name: 'Course index' }).click();
    await page.getByText('Field day', { exact: true }).last().click();
    await page.getByText('A walk along the water').click();
    await expectWalk();

    await app.setOffline(true);
    await page.reload();
    await expectWalk();
    await walk.getByRole('link', { name: 'On to the second hide' }).click();
    await expect(walk.getByText('Count the coots')).toBeVisible();
});

test('A film that is on the device can be wound forward without a connection', async ({ app }) => {
    const { page } = app;
    const film = page.locator('video');
    const getSource = (): Promise<string> => film.evaluate((video: HTMLVideoElement) => video.currentSrc);

    await app.signIn();
    await page.getByText('Wetland Ecology').first().click();
    await page.getByRole('button', { name: 'Course index' }).click();
    await page.locator('ion-modal').getByText('What makes a wetland').click();
    await page.getByText('Three tests for a wetland').first().click();
    await expect.poll(getSource).toContain('/_fs/');

    await app.setOffline(true);
    const time = await film.evaluate(async (video: HTMLVideoElement) => {
        await new Promise(done => {
            video.onseeked = done;
            video.currentTime = 3;
        });

        return video.currentTime;
    });
    expect(time).toBe(3);

    // Of longer films the browser asks for parts only.
    const parts = await page.evaluate(
        async address => {
            const ask = async (range: string): Promise<string> => {
                const answer = await fetch(address, { headers: { Range: `bytes=${range}` } });

                return `${answer.status} ${answer.headers.get('Content-Range')}: ${(await answer.blob()).size}`;
            };

            return [await ask('100-199'), await ask('50000-'), await ask('-14'), await ask('90000-')];
        },
        await getSource(),
    );
    expect(parts).toEqual([
        '206 bytes 100-199/50414: 100',
        '206 bytes 50000-50413/50414: 414',
        '206 bytes 50400-50413/50414: 14',
        '416 bytes */50414: 0',
    ]);
});
