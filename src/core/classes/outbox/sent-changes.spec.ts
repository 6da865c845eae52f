/*
 * Checks that form fields sent without an acknowledgement are recognised on the site later, and
 * that they are forgotten once the site has answered. One `SentChanges` sends and another one
 * reads, so whatever passes between them has to come from the site's database, as it would after a
 * restart.
 */
import type { RemoteFileInfo } from '@core/services/file-helper';
import { useAccounts } from '../../../testing/unit/account';
import { CoreNetworkError } from '../errors/networkerror';
import { CoreWSError } from '../errors/wserror';
import { SentChanges } from './sent-changes';

interface Entry {
    title: string;
    text: string;
    files: RemoteFileInfo[];
}

/**
 * The time is also part of the address, so `makeFile(7, 1)` and `makeFile(7, 2)` differ in both
 * but are expected to count as the same file. A size of 9 makes it another one.
 */
const makeFile = (filesize: number, timemodified: number): RemoteFileInfo => ({
    filename: 'bog.txt',
    filesize,
    timemodified,
    fileurl: `https://site.test/${timemodified}/bog.txt`,
});

describe('The changes of a form without an outbox', () => {
    const { signIn } = useAccounts();
    const began: Entry = { title: 'Bog', text: '<p>Reeds</p>', files: [] };
    const sent: Entry = { title: 'Bog', text: 'Rushes', files: [makeFile(7, 1)] };
    let siteId: string;
    let record = 0;

    const lose = (): never => {
        throw new CoreNetworkError();
    };
    const refuse = (): never => {
        throw new CoreWSError({ exception: 'core_exception', errorcode: 'toolong', message: 'Too long' });
    };
    const open = (): SentChanges<Entry> => new SentChanges(`entry ${record}`, siteId);

    beforeAll(async () => void (siteId = (await signIn()).getId()));
    // The tests share one account, so a new record name keeps the send attempts of earlier tests
    // out.
    beforeEach(() => record++);

    it.each<{ title: string; onSite: Entry; own: (keyof Entry)[] }>([
        {
            title: 'has all of it',
            onSite: { ...sent, text: '<p>Rushes</p>', files: [makeFile(7, 2)] },
            own: ['text', 'files'],
        },
        { title: 'has nothing of it', onSite: began, own: [] },
        { title: 'has a newer text', onSite: { ...sent, text: 'Herons' }, own: ['files'] },
        { title: 'has a newer file of the same name', onSite: { ...sent, files: [makeFile(9, 2)] }, own: ['text'] },
    ])('go on from what was sent without an acknowledgement if the site $title', async ({ onSite, own }) => {
        await expect(open().send(sent, async () => lose())).rejects.toThrow(CoreNetworkError);

        // The title is the same in all versions, so it matches too but changes nothing, and `own`
        // leaves it out.
        const expected = { ...began, ...Object.fromEntries(own.map(field => [field, onSite[field]])) };
        expect(await open().updateBeginning(began, async () => onSite)).toEqual(expected);
    });

    it.each([
        { title: 'accepted', answer: async (): Promise<void> => undefined },
        { title: 'refused', answer: async () => refuse() },
    ])('are forgotten once the site has $title them', async ({ answer }) => {
        // A refusal is thrown again by `send` after it has deleted the attempt.
        await open()
            .send(sent, answer)
            .catch(() => undefined);
        const read = vi.fn(async () => sent);

        expect(await open().updateBeginning(began, read)).toEqual(began);
        // Without a send attempt, `updateBeginning` returns before it asks the site.
        expect(read).not.toHaveBeenCalled();
    });
});
