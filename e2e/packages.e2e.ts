import { resources } from '../demo-site/content/activities/resource';
import { getModuleId } from '../demo-site/kit/activities';
import { expect, test } from './kit/test';

test(
    'An old lesson works as in its day, and remembers each of its readers',
    { tag: '@firefox' },
    async ({ app, site }) => {
        const { page } = app;
        const { id, course } = site.rows(resources).first({ name: 'The tides at Büsum' })!;
        const address = `/main/home/mod_resource/${course}/${getModuleId('resource', id)}`;
        const lesson = page.frameLocator('core-iframe iframe').frameLocator('iframe');
        const main = lesson.frameLocator('[name=main]');
        const open = async (timesRead: number): Promise<void> => {
            await page.goto(address);
            await expect(main.getByText(`Read before: ${timesRead}`)).toBeVisible();
        };

        await app.signIn();
        await open(0);
        await expect(main.getByRole('heading', { name: 'Ebb und Flut für Anfänger' })).toBeVisible();
        await expect(main.getByText('High water at 06:42')).toBeVisible();

        const [words] = await Promise.all([
            page.waitForEvent('popup'),
            lesson.frameLocator('[name=menu]').getByText('Words').click(),
        ]);
        await expect(words.getByText('For the lesson: The tides at Büsum')).toBeVisible();
        await words.close();

        // It counts in the moment in which it is left.
        await page.getByRole('button', { name: 'Back' }).click();
        await open(1);
        await app.setOffline(true);
        await open(2);

        await lesson.frameLocator('[name=menu]').getByRole('link', { name: 'Table' }).click();
        await expect(main.getByText('This content is not available without a connection')).toBeVisible();
        await expect(
            main
                .frameLocator('iframe')
                .first()
                .getByRole('img', { name: /reedbed/ }),
        ).toBeVisible();
        await app.takeScreenshot('old-lesson');
        await app.setOffline(false);
        await expect(main.getByTitle('The weather now')).toBeVisible();
        await expect(main.getByText('This content is not available')).toBeHidden();

        await page.goto('/');
        await page.getByRole('button', { name: 'User account' }).click();
        await page.getByText('Add account').click();
        await app.fillSignIn('teacher');
        await open(0);
    },
);
