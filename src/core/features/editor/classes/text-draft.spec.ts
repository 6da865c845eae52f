import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { useAccounts } from '../../../../testing/unit/account';
import { wait } from '@core/utils/timing';
import { SITE_SCHEMA } from '../services/database/editor';
import { TextDraft } from './text-draft';

const { signIn } = useAccounts([{ provide: CORE_SITE_SCHEMAS, multi: true, useValue: [SITE_SCHEMA] }]);

it('What somebody has begun to write is there again until it is sent', async () => {
    const siteId = (await signIn()).getId();
    const open = async (): Promise<TextDraft> => {
        const draft = new TextDraft(['course', 2, 'comment', { itemid: 1 }], siteId);
        await draft.load();

        return draft;
    };

    const draft = await open();
    draft.change('Half a');
    draft.change('Half a sentence');
    draft.save();
    await vi.waitFor(async () => expect((await open()).text).toBe('Half a sentence'));

    // The app may close while somebody still goes on.
    for (const letter of 'without a pause') {
        draft.change(draft.text + letter);
        await wait(50);
    }
    expect((await open()).text).toMatch(/^Half a sentencewith/);
    draft.save();

    // What waits to be sent has a place of its own.
    draft.replace('Waits');
    expect(draft.text).toBe('Waits');
    await vi.waitFor(async () => expect((await open()).text).toBe(''));

    // A whole form, until it is as it was.
    draft.keep({ name: 'Boots', size: 42 });
    draft.save();
    await vi.waitFor(async () => expect((await open()).getValues()).toEqual({ name: 'Boots', size: 42 }));
    draft.keep();
    draft.save();
    await vi.waitFor(async () => expect((await open()).text).toBe(''));
});
