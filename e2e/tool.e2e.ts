import { COURSES } from '../demo-site/content/courses';
import { getModuleId } from '../demo-site/kit/activities';
import { expect, test } from './kit/test';

for (const [way, switches] of [
    ['by the site', ''],
    ['by a page of the app', 'CoreCourseModuleDelegate_AddonModLti:launchViaSite'],
]) {
    test(`An external tool knows who comes when it is opened ${way}`, async ({ app, site, context }) => {
        const { page } = app;

        site.config['tool_mobile_disabledfeatures'] = switches;
        site.users.first({ username: 'student' })!.lastname = 'Ökafor & <b>';
        await app.open(`/main/home/mod_lti/${COURSES.german}/${getModuleId('lti', 1)}`);
        await app.fillSignIn('student');
        await page.getByRole('button', { name: 'Open the tool' }).click();
        const [tool] = await Promise.all([
            context.waitForEvent('page'),
            page.getByRole('alertdialog').getByRole('button', { name: 'Open in browser' }).click(),
        ]);

        await expect(tool.getByRole('heading', { name: 'Hello, Maya Ökafor & <b>!' })).toBeVisible();
    });
}
