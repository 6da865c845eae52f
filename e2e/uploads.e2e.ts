import type { Page } from '@playwright/test';
import { files } from '../demo-site/content/files';
import { STUDENT_ID } from '../demo-site/content/people';
import { getPrivateArea } from '../demo-site/kit/private-files';
import { expect, test } from './kit/test';

const add = async (page: Page, choice: string): Promise<void> => {
    await page.getByRole('button', { name: 'Add a file' }).click();
    await page.getByRole('button', { name: choice }).click();
};

const choose = async (page: Page, name: string, content: string): Promise<void> => {
    const chooser = page.waitForEvent('filechooser');
    await add(page, 'Choose a file');
    await (await chooser).setFiles({ name, mimeType: 'text/plain', buffer: Buffer.from(content) });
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

    await app.openAs('student');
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
    await expect(page.getByText('Not sent yet')).toBeVisible();
    site.faults.clear();
    // Nobody has to do anything.
    await expect(page.locator('core-file', { hasText: /image_\d{14}\.jpg/ })).toBeVisible({ timeout: 20_000 });
    await expect(page.locator('addon-private-files-uploads li')).toHaveCount(0);
    expect(getNames()).toEqual([expect.stringMatching(/^image_\d{14}\.jpg$/)]);

    await add(page, 'Record sound');
    await page.getByRole('button', { name: 'Record', exact: true }).click();
    await expect(page.getByRole('timer')).toHaveText('00:01');
    // The way back leads out of the recording, and not out of the page below it.
    await page.goBack({ timeout: 500 }).catch(() => undefined);
    await page.getByRole('alertdialog').getByRole('button', { name: 'Cancel' }).click();
    await page.getByRole('button', { name: 'Pause' }).click();
    await page.getByRole('button', { name: 'Go on' }).click();
    await expect(page.getByRole('timer')).toHaveText('00:02');
    await page.getByRole('button', { name: 'Stop' }).click();
    await expect
        .poll(() => page.locator('audio').evaluate((audio: HTMLAudioElement) => audio.duration))
        .toBeGreaterThan(1);
    await app.expectAccessible();
    await page.getByRole('button', { name: 'Use recording' }).click();
    await expect(page.locator('core-file', { hasText: /recording_\d{14}\.mp3/ })).toBeVisible();
    expect(getNames()).toHaveLength(2);

    const areDevicesOff = await page.evaluate(() =>
        (window as unknown as { streams: MediaStream[] }).streams.every(stream => !stream.active),
    );
    expect(areDevicesOff).toBe(true);
});

test('A file that is added without a connection arrives after the app was closed, and is sent once', async ({
    app,
    site,
}) => {
    await app.openAs('student', '/main/home/private/root');
    await expect(app.page.getByText('Reading plan.txt')).toBeVisible();
    await app.setOffline(true);
    await choose(app.page, 'Film.txt', 'A heron');
    await expect(app.page.getByText('Not sent yet')).toBeVisible();
    await app.takeScreenshot('private-files-waiting');

    await app.kill();
    await app.open();
    // The site takes the file, but not the step that follows.
    site.faults.set('core_user_add_user_private_files', { status: 503 });
    await app.page.context().setOffline(false);
    await expect.poll(() => site.rows(files).where({ filename: 'Film.txt' }).length, { timeout: 40_000 }).toBe(1);
    site.faults.clear();

    await expect
        .poll(
            () =>
                site
                    .rows(files)
                    .where({ filename: 'Film.txt' })
                    .map(({ filearea }) => filearea),
            { timeout: 40_000 },
        )
        .toEqual(['draft', 'private']);
});

test('A file with the name of another asks before it takes its place, and can be taken back', async ({ app, site }) => {
    const { page } = app;
    await app.openAs('student', '/main/home/private/root');

    await choose(page, 'Reading plan.txt', 'mine');
    await page.getByRole('button', { name: 'Keep both' }).click();
    await expect(page.locator('core-file', { hasText: 'Reading plan(1).txt' })).toBeVisible();

    site.faults.set('webservice/upload.php', { status: 503 });
    await choose(page, 'Reading plan.txt', 'newer');
    await page.getByRole('button', { name: 'Replace', exact: true }).click();
    await page.getByRole('button', { name: "Don't send Reading plan.txt" }).click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
    await expect(page.locator('addon-private-files-uploads li')).toHaveCount(0);
    await expect(page.locator('core-file', { hasText: 'Reading plan.txt' })).toBeVisible();
});

test('People find what their courses share, place by place, also after the page was loaded anew', async ({ app }) => {
    const { page } = app;
    await app.openAs('student', '/main/home/private/root');

    await page.getByText('Site files').click();
    await page.getByRole('button', { name: 'Earth and weather' }).click();
    await page.getByRole('button', { name: 'Climate and Weather' }).click();
    await expect(page.getByText('Clouds.txt')).toBeVisible();
    await page.reload();
    await expect(page.getByText('Clouds.txt')).toBeVisible();
    await expect(page.getByRole('heading', { name: 'Climate and Weather' })).toBeVisible();
    await page.getByRole('button', { name: 'Back' }).last().click();
    await expect(page.getByRole('button', { name: 'Earth and weather' })).toBeVisible();
});

test('A film is lost neither by a slip nor when the camera goes', async ({ app }) => {
    const { page } = app;
    const trigger = page.locator('.core-capture-trigger');
    await app.openAs('student', '/main/home/private/root');
    await add(page, 'Record a video');
    await trigger.click();
    await expect(page.getByRole('timer')).toHaveText('00:01');
    await page.getByRole('button', { name: 'Cancel' }).click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'Cancel' }).click();

    // As for a call.
    await page
        .locator('video')
        .first()
        .evaluate((video: HTMLVideoElement) =>
            (video.srcObject as MediaStream).getTracks().forEach(track => track.stop()),
        );
    await expect(page.getByRole('button', { name: 'Done' })).toBeVisible();
    await page.getByRole('button', { name: 'Discard' }).click();
    await trigger.click();
    await expect(page.getByRole('timer')).toHaveText('00:01');
    await page.getByRole('button', { name: 'Stop' }).click();
    // The film itself comes a moment later.
    await page.getByRole('button', { name: 'Done' }).click();
    await expect(page.locator('core-file', { hasText: /video_\d{14}/ })).toBeVisible();
});
