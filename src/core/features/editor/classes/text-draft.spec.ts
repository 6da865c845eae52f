/*
 * Follows a `TextDraft` through typing, saving, sending and loading, with the account's database
 * in between. `open` makes a new object for the same field each time, so what it shows comes from
 * the database and not from memory. Saving runs in the background, which is why the results are
 * polled.
 */
import type { Outbox } from '@core/classes/outbox/outbox';
import { CoreOutboxSyncProvider } from '@core/classes/outbox/outbox-sync';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { useAccounts } from '../../../../testing/unit/account';
import { SITE_SCHEMA } from '../services/database/editor';
import { TextDraft } from './text-draft';

const COMMENTS = { name: 'Test', version: 1, tables: [{ name: 'comments', columns: [{ name: 'text' }] }] };

const { signIn } = useAccounts([{ provide: CORE_SITE_SCHEMAS, multi: true, useValue: [SITE_SCHEMA, COMMENTS] }]);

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

    // The draft is saved even while the user keeps typing.
    await vi.waitFor(async () => {
        // Each attempt adds a full stop, so the text keeps changing. A timer that started anew
        // with each change might not fire before the polling ends.
        draft.change(`${draft.text}.`);
        expect((await open()).text).toMatch(/^Half a sentence\.+$/);
    });
    draft.save();

    // Text that waits in an outbox needs no draft.
    draft.replace('Waits');
    expect(draft.text).toBe('Waits');
    // `replace` keeps `Waits` in the object only. A form opened now finds no stored draft.
    await vi.waitFor(async () => expect((await open()).text).toBe(''));

    // The draft of a whole form is kept until the form is back to its original values.
    draft.keep({ name: 'Boots', size: 42 });
    draft.save();
    await vi.waitFor(async () => expect((await open()).getValues()).toEqual({ name: 'Boots', size: 42 }));
    // Without values the text becomes empty, and saving an empty text deletes the stored draft.
    draft.keep();
    draft.save();
    await vi.waitFor(async () => expect((await open()).text).toBe(''));
});

it('What was sent is no draft beside it when the app ends in that moment', async () => {
    const site = await signIn();
    const open = async (): Promise<TextDraft> => {
        const draft = new TextDraft(['course', 2, 'comment', { itemid: 2 }], site.getId());
        await draft.load();

        return draft;
    };
    const comments: Outbox<{ text: string }> = {
        table: 'comments',
        getItem: () => ({ syncId: 2 }),
        send: async () => undefined,
    };
    // The provider gets its list of outboxes from here, as no subclass defines one.
    const sync = Object.assign(new CoreOutboxSyncProvider('Comments'), { outboxes: [comments] });

    const draft = await open();
    draft.change('Hello');
    draft.save();
    await vi.waitFor(async () => expect((await open()).text).toBe('Hello'));

    // The delayed save never runs, as if the app had closed.
    vi.spyOn(globalThis, 'setTimeout').mockReturnValueOnce(-1 as never);
    // The mocked timer's id, -1, is truthy, so the draft still counts a save as pending. As the
    // timer never fires, only the `work_stored` event can make `save` delete the draft.
    draft.change('');
    await site.getDb().insertRecord('comments', { text: 'Hello' });
    await sync.deliver(comments, { text: 'Hello' }, site.getId());
    await vi.waitFor(async () => expect((await open()).text).toBe(''));
});
