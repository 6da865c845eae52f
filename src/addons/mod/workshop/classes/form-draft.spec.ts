import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { SITE_SCHEMA } from '@core/features/editor/services/database/editor';
import { CoreDomUtils } from '@core/services/utils/dom';
import { useAccounts } from '../../../../testing/unit/account';
import { FormDraft } from './form-draft';

describe('What is entered into a form of a workshop', () => {
    const { signIn } = useAccounts([{ provide: CORE_SITE_SCHEMAS, useValue: [SITE_SCHEMA], multi: true }]);
    const open = async (title: string, version: string): Promise<FormDraft<{ title: string }>> => {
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

        await expect.poll(async () => (await open('From the desk', '5')).values.title).toBe('Morning');
        const again = await open('From the desk', '5');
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
        const again = await open('Evening', '7');
        expect([again.version, again.hasChanged()]).toEqual(['7', false]);

        again.values.title = 'Night';
        expect(await again.load({ title: 'Night' }, '8')).toBe(true);
        expect([again.version, again.hasChanged()]).toEqual(['8', false]);
    });

    test('Who gives it up, and comes back to the form after all, goes on with it', async () => {
        const form = await open('', '0');
        form.values.title = 'Noon';
        form.check();
        form.giveUp();
        form.check();
        await expect.poll(async () => (await open('', '0')).values.title).toBe('');

        expect([form.hasChanged(), form.original.title, form.version]).toEqual([true, '', '0']);
        form.values.title = 'Late noon';
        form.check();
        form.close();
        await expect.poll(async () => (await open('', '0')).values.title).toBe('Late noon');
        (await open('', '0')).drop();
    });

    test('What the site had when the work was written that it refused is nothing newer', async () => {
        const ask = vi.spyOn(CoreDomUtils.instance, 'openModal').mockResolvedValue(true);
        const form = await open('Refused', '5');
        const known = [{ filename: 'reeds.jpg' }];
        const confirm = (title: string, version: string, files = known): Promise<void> =>
            form.confirmReplacing(
                values => values.title,
                async () => ({ values: { title }, version, files }),
                { known, own: known },
            );
        form.values.title = 'Written again';

        await confirm('Known', '5');
        expect([ask.mock.calls.length, form.version]).toEqual([0, '5']);

        await confirm('From the laptop', '6');
        // The user has seen it: nobody asks again when it is sent later.
        expect([ask.mock.calls.length, form.version]).toEqual([1, '6']);

        await confirm('Refused', '7', [...known, { filename: 'mud.jpg' }]);
        expect([ask.mock.calls.length, form.version]).toEqual([2, '7']);

        // Of what the device has sent itself it knows the text, and not the time. Earlier versions only knew the time.
        await confirm('As it was sent', '7 text');
        await confirm('As it was sent', '8 text');
        expect(ask).toHaveBeenCalledTimes(2);
    });
});
