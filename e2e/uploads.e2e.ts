import type { Page } from '@playwright/test';
import { files } from '../demo-site/content/files';
import { STUDENT_ID } from '../demo-site/content/people';
import { getPrivateArea } from '../demo-site/kit/private-files';
import { expect, test } from './kit/test';

const add = async (page: Page, choice: string): Promise<void> => {
    await page.getByRole('button', { name: 'Add a file' }).click();
    await page.getByRole('button', { name: choice }).click();
};

test('People keep a picture and a recording on the site, which arrive once whatever the connection does', async ({
    app,
    site,
}) => {
    const { page } = app;
    const getNames = (): string[] =>
        site
            .rows(files)
            .where(getPrivateArea(site.users.get(STUDENT_ID)))
            .map(({ filename }) => filename)
            .slice(3);

    // The microphone must be off when nobody records.
    await page.addInitScript(() => {
        const devices = navigator.mediaDevices;
        const getUserMedia = devices.getUserMedia.bind(devices);
        const streams: MediaStream[] = [];
        Object.assign(window, { streams });
        devices.getUserMedia = async constraints => {
            const stream = await getUserMedia(constraints);
            streams.push(stream);

            return stream;
        };
    });

    await app.signIn();
    await expect(page.getByText('German for Beginners')).toBeVisible();
    await page.getByRole('button', { name: 'User account' }).first().click();
    await page.getByRole('button', { name: 'Files' }).click();
    await expect(page.getByText('Reading plan.txt')).toBeVisible();
    await expect(page.getByText(/of 100 MB used/)).toBeVisible();
    await app.expectAccessible();
    await app.takeScreenshot('private-files');

    await page.getByText('Field trip').click();
    await page.getByText('Photos & maps').click();
    await expect(page.getByText('Meeting point.txt')).toBeVisible();
    await page.getByRole('button', { name: 'Back' }).last().click();
    await expect(page.getByText('Meeting point.txt')).toHaveCount(0);
    await page.getByRole('button', { name: 'Back' }).last().click();
    await expect(page.getByText('Packing list.txt')).toHaveCount(0);

    // The picture arrives, but the app doesn't learn of it. The browser itself tries again, too.
    site.faults.set('webservice/upload.php', { cut: 'after' });
    await add(page, 'Take a picture');
    await app.expectAccessible();
    await page.getByRole('button', { name: 'Take a picture' }).last().click();
    await page.getByRole('button', { name: 'Done' }).click();
    await expect(page.getByRole('button', { name: 'Try again' })).toBeVisible();
    site.faults.clear();
    await page.getByRole('button', { name: 'Try again' }).click();
    await expect(page.getByText(/^image_\d{14}\.jpg$/)).toBeVisible();
    expect(getNames()).toEqual([expect.stringMatching(/^image_\d{14}\.jpg$/)]);

    await add(page, 'Record sound');
    await page.getByRole('button', { name: 'Record', exact: true }).click();
    await expect(page.getByRole('timer')).toHaveText('00:01');
    await page.getByRole('button', { name: 'Pause' }).click();
    await page.getByRole('button', { name: 'Go on' }).click();
    await expect(page.getByRole('timer')).toHaveText('00:02');
    await page.getByRole('button', { name: 'Stop' }).click();
    await expect
        .poll(() => page.locator('audio').evaluate((audio: HTMLAudioElement) => audio.duration))
        .toBeGreaterThan(1);
    await app.expectAccessible();
    await page.getByRole('button', { name: 'Use recording' }).click();
    await expect(page.getByText(/^recording_\d{14}\.mp3$/)).toBeVisible();
    expect(getNames()).toHaveLength(2);

    const areDevicesOff = await page.evaluate(() =>
        (window as unknown as { streams: MediaStream[] }).streams.every(stream => !stream.active),
    );
    expect(areDevicesOff).toBe(true);

    await app.setOffline(true);
    await page.getByRole('button', { name: 'Add a file' }).click();
    await expect(page.getByText('You have to be online to upload files.')).toBeVisible();
});
