/*
 * Checks `sendForm` against a real outbox table and a real draft in the account's database. The
 * first test counts the rows of both tables after a failed and a successful attempt, and the
 * second asks at several moments whether stored work is known.
 */
import { storeWork, consumeStoredForm } from '@core/classes/outbox/store-work';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { useAccounts } from '../../../../testing/unit/account';
import { DRAFT_TABLE, SITE_SCHEMA } from '../services/database/editor';
import { sendForm } from './send-form';
import { TextDraft } from './text-draft';

const COMMENTS = { name: 'Test', version: 1, tables: [{ name: 'comments', columns: [{ name: 'text' }] }] };

const { signIn } = useAccounts([{ provide: CORE_SITE_SCHEMAS, multi: true, useValue: [SITE_SCHEMA, COMMENTS] }]);

it('The draft of a form goes in the step in which its work is stored, and stays when that fails', async () => {
    const site = await signIn();
    const draft = new TextDraft(['course', 3, 'form', undefined], site.getId());
    const countAll = async (): Promise<number[]> => [
        await site.getDb().countRecords(DRAFT_TABLE, { contextinstanceid: 3 }),
        await site.getDb().countRecords('comments', { text: 'Boots' }),
    ];
    const send = (table: string): Promise<void> =>
        sendForm(undefined, draft, site.getId(), async () => {
            await storeWork(site, table, [{ text: 'Boots' }]);
            // The field loses the focus while the request is in progress.
            draft.change('Boots');
            // `change` ignores text that is the same as before, so no save is pending and this
            // call writes nothing. Otherwise the draft would return beside the stored work.
            draft.save();
        });

    draft.change('Boots');
    draft.save();
    await expect(send('not_there')).rejects.toThrow();
    // The table doesn't exist, so storing fails and the draft is the only copy of the text.
    expect(await countAll()).toEqual([1, 0]);
    await send('comments');
    expect(await countAll()).toEqual([0, 1]);
});

it('A form that is loaded again while it is being sent knows that its work is stored', async () => {
    const site = await signIn();
    const known: boolean[] = [];
    const look = (): void => void known.push(consumeStoredForm());

    await sendForm(undefined, undefined, site.getId(), async () => {
        look();
        await storeWork(site, 'comments', [{ text: 'Boots' }]);
        look();
        look();
        await storeWork(site, 'comments', [{ text: 'Coat' }]);
    });
    look();
    // The answer is given once for each stored work: the second look after `Boots` gets `false`.
    // The work stored last, `Coat`, is no longer reported when the sending is over.
    expect(known).toEqual([false, true, false, false]);
});
