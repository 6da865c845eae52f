import type { Locator } from '@playwright/test';
import { quizzes } from '../demo-site/content/activities/quiz';
import { getModuleId } from '../demo-site/kit/activities';
import { attempts } from '../demo-site/kit/quizzes/attempts';
import { expect, test } from './kit/test';

const ALL_KINDS = 11;

test('Words, pictures and markers lie where they were dropped, outside too, until they are marked', async ({
    app,
    site,
}) => {
    const { page } = app;
    const player = page.locator('page-addon-mod-quiz-player');
    const turn = (name: string): Promise<void> => player.getByRole('button', { name, exact: true }).click();

    /** To a point of the target, in pixels from its middle. */
    const drag = async (item: Locator, target: Locator, x = 0, y = 0): Promise<void> => {
        const { width, height } = (await target.boundingBox())!;

        await item.dragTo(target, { targetPosition: { x: width / 2 + x, y: height / 2 + y } });
    };

    Object.assign(site.rows(quizzes).get(ALL_KINDS), {
        allowofflineattempts: true,
        preferredbehaviour: 'deferredfeedback',
    });
    await app.openAs('student', `/main/home/mod_quiz/3/${getModuleId('quiz', ALL_KINDS)}`);
    await page.getByRole('button', { name: 'Start the quiz' }).click();
    await turn('Next');
    await turn('Next');
    const boils = player.locator('core-question').filter({ hasText: 'Water boils at' });
    await boils.getByRole('textbox').first().fill('100');
    await boils.getByRole('combobox').selectOption('earlier');
    await boils.getByRole('radio', { name: 'No' }).check();

    await app.setOffline(true);
    await turn('Next');
    const words = player.locator('addon-qtype-ddwtos');
    const picture = player.locator('addon-qtype-ddimageortext');
    const markers = player.locator('addon-qtype-ddmarker');
    await drag(words.getByRole('button', { name: 'high', exact: true }), words.getByRole('button', { name: 'Gap 1' }));
    await drag(words.getByRole('button', { name: 'low', exact: true }), words.getByRole('button', { name: 'Gap 2' }));
    // The same by taps.
    await words.getByRole('button', { name: 'wind', exact: true }).click();
    await words.getByRole('button', { name: 'Gap 3' }).click();
    await drag(picture.getByRole('button', { name: 'sun', exact: true }), picture.getByText('Under the sun'));
    await drag(markers.getByRole('button', { name: 'warm' }), markers.getByRole('img').first(), -100, -50);
    await app.expectAccessible();
    await app.takeScreenshot('questions-dragging');

    await turn('Previous');
    await expect(boils.getByRole('textbox').first()).toHaveValue('100');
    await expect(boils.getByRole('radio', { name: 'No' })).toBeChecked();
    await turn('Next');
    await expect(words).toContainText('Gap 1: high');
    await expect(words).toContainText('Gap 3: wind');
    await expect(picture).toContainText('Under the sun: sun');
    await expect(markers.getByRole('button', { name: /^warm .* from the left/ })).toBeVisible();

    await turn('Finish');
    await turn('Hand in');
    await page.getByRole('alertdialog').getByRole('button', { name: 'Hand in' }).click();
    await expect(page.getByText('Handed in on this device').first()).toBeVisible();
    await app.setOffline(false);

    const getStates = (): unknown[] =>
        site
            .rows(attempts)
            .where({ quiz: ALL_KINDS })
            .flatMap(({ slots }) => slots)
            .filter(({ question }) => /^(multianswer|dd)/.test(question.type))
            .map(({ question, steps }) => [question.type, steps.at(-1)?.state]);
    await expect.poll(getStates, { timeout: 60_000 }).toEqual([
        ['multianswer', 'gradedpartial'],
        ['ddwtos', 'gradedright'],
        ['ddimageortext', 'gradedpartial'],
        ['ddmarker', 'gradedpartial'],
    ]);
});
