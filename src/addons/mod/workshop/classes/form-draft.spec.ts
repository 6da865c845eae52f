/*
 * Tests how a form draft outlives closing and reopening the form. Each test fills one, lets
 * check() write it and close() save it, and then builds new instances under the same key to see
 * what comes back. The tests share that key and the signed-in account, so each one ends with the
 * stored draft emptied.
 */
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { SITE_SCHEMA } from '@core/features/editor/services/database/editor';
import { useAccounts } from '../../../../testing/unit/account';
import { FormDraft } from './form-draft';

describe('What is entered into a form of a workshop', () => {
    const { signIn } = useAccounts([{ provide: CORE_SITE_SCHEMAS, useValue: [SITE_SCHEMA], multi: true }]);
    const open = async (title: string, version: string): Promise<FormDraft<{ title: string }>> => {
        // The same ids each time: that is how a new instance finds what an earlier one has stored.
        const form = new FormDraft<{ title: string }>(90, 'submission#2');
        await form.load({ title }, version);

        return form;
    };

    beforeAll(async () => void (await signIn()));

    test('It is in the form again when the app was closed, with the version that it was made of, until it is handed over', async () => {
        const form = await open('', '0');
        form.values.title = 'Morning';
        form.check();
        form.close();

        // close() gives nothing to wait for, so the form is opened anew until the text has
        // arrived.
        await expect.poll(async () => (await open('From the desk', '5')).values.title).toBe('Morning');
        const again = await open('From the desk', '5');
        // Version '0' and the empty title come from the stored beginning, not from the '5' that
        // was just passed.
        expect([again.version, again.original.title, again.hasChanged()]).toEqual(['0', '', true]);

        // What the site has by now doesn't take its place.
        expect(await again.load({ title: 'Other' }, '6')).toBe(false);
        again.drop();
        await expect.poll(async () => (await open('From the desk', '5')).values.title).toBe('From the desk');
    });

    test('It is no change any more when it has been stored elsewhere, also when the app was closed in that moment', async () => {
        const form = await open('', '0');
        form.values.title = 'Evening';
        form.check();
        form.close();

        await expect.poll(async () => (await open('', '0')).hasChanged()).toBe(true);
        // The stored title equals the one passed, so load() drops the draft and begins with
        // version '7'.
        const again = await open('Evening', '7');
        expect([again.version, again.hasChanged()]).toEqual(['7', false]);

        again.values.title = 'Night';
        expect(await again.load({ title: 'Night' }, '8')).toBe(true);
        expect([again.version, again.hasChanged()]).toEqual(['8', false]);
    });

    test('An update of the app that adds a field changes nothing in what was begun before', async () => {
        const form = await open('', '0');
        form.values.title = 'Dawn';
        form.check();
        form.close();
        const update = async (title: string): Promise<FormDraft<{ title: string; weight: number }>> => {
            const updated = new FormDraft<{ title: string; weight: number }>(90, 'submission#2');
            await updated.load({ title, weight: 1 }, '5');

            return updated;
        };

        // The missing weight is taken from the values passed, in the original as well as in the
        // current values.
        await expect.poll(async () => (await update('')).values).toEqual({ title: 'Dawn', weight: 1 });
        expect((await update('')).original).toEqual({ title: '', weight: 1 });
        // It has been handed over.
        expect((await update('Dawn')).version).toBe('5');
    });

    test('Who gives it up, and comes back to the form after all, goes on with it', async () => {
        const form = await open('', '0');
        form.values.title = 'Noon';
        form.check();
        form.giveUp();
        // The values are the same as at the last check, so this doesn't write the draft again.
        // Only a further change does, as 'Late noon' below.
        form.check();
        await expect.poll(async () => (await open('', '0')).values.title).toBe('');

        expect([form.hasChanged(), form.original.title, form.version]).toEqual([true, '', '0']);
        form.values.title = 'Late noon';
        form.check();
        form.close();
        await expect.poll(async () => (await open('', '0')).values.title).toBe('Late noon');
        (await open('', '0')).drop();
    });
});
