/*
 * Runs an outbox with `versions` against a page held in memory, to check when stored work may
 * replace what the site has. Each write raises the page's version, and a row carries the version
 * its author saw in `seen`. If the two differ, the sync has to tell the device's own earlier saves
 * from the work of others, and ask the user about the latter. The tests steer this through
 * `isCut`, `readVersion` and `decide`, and then compare the page, the stored rows and the
 * questions shown. `outbox` must be set before an `EditSync` is created.
 */
import { CoreRefusedWork } from '@core/services/refused-work';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { useAccounts } from '../../../testing/unit/account';
import { CoreCanceledError } from '../errors/cancelederror';
import { CoreSiteError } from '../errors/siteerror';
import { CoreWSError } from '../errors/wserror';
import type { SQLiteDB } from '../sqlitedb';
import type { Outbox } from './outbox';
import { CoreOutboxSyncProvider } from './outbox-sync';

interface Edit {
    page: number;

    /** Empty to delete the page. */
    text: string;
    /**
     * The version of the page that the author had in view. It is null in rows from an earlier
     * version of the app, which are judged by `isSeenByOldRow` instead.
     */
    seen: number | null;
}

describe('Work that replaces something on the site', () => {
    const table = {
        name: 'edits',
        columns: ['page', 'text', 'seen'].map(name => ({ name })),
        primaryKeys: ['page'],
    };
    const { signIn } = useAccounts([
        { provide: CORE_SITE_SCHEMAS, useValue: [{ name: 'Test', version: 1, tables: [table] }], multi: true },
    ]);

    /** The site's page: each save makes a new version. */
    let onSite: { version: number; text: string };
    // Makes `send` fail after it has written the page, so the site has the text but the device
    // gets no acknowledgement.
    let isCut: boolean;
    // Runs before the page is read. Tests replace it to make the reading fail.
    let readVersion: () => Promise<void>;
    // The version rises even if the text stays the same, so two versions can differ in nothing but
    // their number.
    const write = (text: string): void => void (onSite = { version: onSite.version + 1, text });

    const edits: Outbox<Edit> = {
        table: 'edits',
        // An empty text gives the row a label, which marks it as an action rather than as text to
        // keep. Declining such a row deletes it.
        getItem: ({ page, text }) => ({ syncId: page, name: 'Page', text, label: text ? '' : 'Delete' }),
        async send({ text }) {
            write(text);
            if (isCut) {
                throw new CoreSiteError({ message: 'Cut off' });
            }
        },
        isOnSite: async ({ text }) => onSite.text === text,
        versions: {
            column: 'seen',
            async read({ text: own }) {
                await readVersion();
                // Read after the hook, so a change that the hook makes would be included.
                const { text, version } = onSite;

                return {
                    id: version,
                    reason: 'Changed since',
                    // Compares texts alone, so a version by somebody else with the same text
                    // passes for the device's own. `editsWithFiles` covers that case.
                    isWrittenBy: sent => sent.text === text,
                    isSeenByOldRow: version === 1,
                    compare: () => ({ onSite: text, own: own || undefined }),
                };
            },
        },
    };

    /** Versions with the same text can differ in what else the site has. */
    const editsWithFiles: Outbox<Edit> = { ...edits, versions: { ...edits.versions!, isReadBack: true } };
    let outbox: Outbox<Edit>;

    class EditSync extends CoreOutboxSyncProvider {
        /**
         * Evaluated when an instance is created, so a later change of `outbox` doesn't reach an
         * existing `EditSync`.
         */
        protected override readonly outboxes = [outbox];

        constructor() {
            super('EditSync');
        }
    }

    let sync: EditSync;
    let db: SQLiteDB;
    let siteId: string;

    /** What was shown to the user. */
    let questions: (string | undefined)[];

    /** Answers the questions in turn. What the function does happens while the question is open. */
    const decide = (...answers: (() => boolean)[]): void => {
        // Once the answers are used up, `shift` returns undefined and the modal resolves with
        // that, which counts as declining.
        vi.spyOn(CoreDomUtils.instance, 'openModal').mockImplementation(async ({ componentProps }) => {
            questions.push(componentProps?.['onSite'] as string);

            return answers.shift()?.() as never;
        });
    };
    // By default, the author has seen version 1, the one that `beforeEach` puts on the site.
    const store = async (text: string, seen: number | null = 1): Promise<Edit> => {
        const row = { page: 1, text, seen };
        await db.insertRecord('edits', { ...row });

        return row;
    };
    const getStored = async (): Promise<string[]> => (await db.getAllRecords<Edit>('edits')).map(({ text }) => text);

    beforeAll(async () => {
        const account = await signIn();
        [siteId, db] = [account.getId(), account.getDb()];
    });

    beforeEach(async () => {
        vi.restoreAllMocks();
        vi.spyOn(CoreDomUtils.instance, 'showAlertWithOptions').mockResolvedValue({
            onDidDismiss: async () => undefined,
        } as never);
        const account = await CoreSites.getSite(siteId);
        // The account outlives the single tests, and some of them end with failed requests, so
        // wait until the site counts as reachable again.
        await vi.waitFor(async () => expect(await account.isReachable(1_000)).toBe(true));
        // Besides the rows themselves, this clears what the sync remembers about versions and the
        // work that was refused.
        await Promise.all(['edits', 'sync', 'refused_work'].map(name => db.deleteRecords(name)));
        [onSite, isCut, questions, readVersion] = [{ version: 1, text: 'First' }, false, [], async () => undefined];
        outbox = edits;
        sync = new EditSync();
        // With no answers, a question is still recorded in `questions` but is declined.
        decide();
    });

    test('is sent at once if the site still has the version that its author has seen', async () => {
        expect(await sync.deliver(edits, await store('Mine'))).toBe(true);
        expect([onSite.text, questions]).toEqual(['Mine', []]);
    });

    test.each<[string, (row: Edit) => Promise<unknown>]>([
        ['saved in a form', row => sync.deliver(edits, row)],
        ['sent after waiting', () => sync.syncItem(1)],
        [
            'sent again',
            async () => {
                // The first sync moves the row to the refused work. It is then sent again without
                // a newer version to confirm, so nothing has been decided yet.
                await sync.syncItem(1);
                const [{ rows }] = await CoreRefusedWork.getAll(siteId);
                await sync.sendAgain(rows, siteId);
            },
        ],
    ])('does not replace newer work unseen when it is %s', async (_, send) => {
        const row = await store('Mine');
        write('Theirs');

        // `deliver` asks the user, gets no answer and rejects as canceled. The other two ways
        // needn't reject, so the error is checked only if there is one.
        await send(row).catch((error: unknown) => expect(error).toBeInstanceOf(CoreCanceledError));
        expect(onSite.text).toBe('Theirs');
        expect(await getStored()).toEqual(['Mine']);
        expect(await CoreRefusedWork.getAll(siteId)).toMatchObject([{ text: 'Mine', reason: 'Changed since' }]);
    });

    test('replaces only the version that the user has seen when deciding', async () => {
        const row = await store('Mine');
        write('One act');
        decide(
            () => {
                // The page goes from version 2 to 3 while the question about version 2 is open.
                // The consent doesn't cover version 3, so a second question has to follow before
                // `Mine` is sent.
                write('Four acts');

                return true;
            },
            () => true,
        );

        expect(await sync.deliver(edits, row)).toBe(true);
        expect([onSite.text, questions]).toEqual(['Mine', ['One act', 'Four acts']]);
    });

    test('keeps the decision when it can’t be sent at once', async () => {
        await store('Mine');
        write('Theirs');
        await sync.syncItem(1);
        const [{ rows }] = await CoreRefusedWork.getAll(siteId);
        const newer = await sync.findNewerWork(rows, siteId);
        expect(newer).toMatchObject({ onSite: 'Theirs', own: 'Mine' });

        // The decision is made, but the page can't be read, so nothing is sent yet.
        readVersion = async () => {
            throw new CoreSiteError({ message: 'Cut off' });
        };
        expect(await sync.sendAgain(rows, siteId, newer)).toBe(false);
        readVersion = async () => undefined;
        // A new instance has nothing in memory, so the decision must have been stored for the row
        // to go out without a question.
        await new EditSync().syncItem(1);
        expect([onSite.text, questions]).toEqual(['Mine', []]);
    });

    test.each([
        { isAcknowledged: true, title: 'while its form was open' },
        { isAcknowledged: false, title: 'without an acknowledgement' },
    ])('takes what this device has sent $title for no newer work', async ({ isAcknowledged }) => {
        // In both cases the site is at version 2 afterwards, while the next row still says 1. The
        // row is sent because version 2 has the text that this device sent before.
        isCut = !isAcknowledged;
        await sync.deliver(edits, await store('Mine'));
        isCut = false;

        // The form began with the first version.
        expect(await sync.deliver(edits, await store('Mine, corrected'))).toBe(true);
        expect([onSite.text, questions]).toEqual(['Mine, corrected', []]);
    });

    test.each([
        { title: 'after an accepted save', isAcknowledged: true, seen: 1, asked: ['Mine'] },
        { title: 'after a save without an acknowledgement that the form knows', seen: 2, asked: ['Mine'] },
        // Nobody can tell whose version it is.
        { title: 'after one that the form doesn’t know', seen: 1, asked: [] },
    ])(
        'asks about a newer version that only looks like the user’s own: $title',
        async ({ asked, isAcknowledged, seen }) => {
            outbox = editsWithFiles;
            sync = new EditSync();
            isCut = !isAcknowledged;
            await sync.deliver(outbox, await store('Mine'));
            isCut = false;
            // The unacknowledged row may still be waiting, so remove it. What remains are the
            // records of the sending.
            await db.deleteRecords('edits');
            if (isAcknowledged) {
                // The app reads its own version in the background.
                const readSync = async (): Promise<string> => JSON.stringify(await db.getAllRecords('sync'));
                // Version 2 must be noted as the device's own before version 3 is written.
                // Otherwise the background reading could take version 3 for it.
                await vi.waitFor(async () => expect(await readSync()).toContain('madeversion'));
            }
            // Somebody has added a file.
            write('Mine');

            // The site is now at version 3 with the text `Mine`. It is known to be foreign if
            // version 2 was noted as own or is the one in `seen`. With `seen` at 1 and no
            // acknowledgement, version 3 could be the lost save itself, so no question is
            // expected.
            const row = await store('Mine, corrected', seen);
            await sync.deliver(outbox, row).catch((error: unknown) => expect(error).toBeInstanceOf(CoreCanceledError));
            expect(questions).toEqual(asked);
        },
    );

    test('takes its own versions for no newer work, however many there are', async () => {
        outbox = editsWithFiles;
        sync = new EditSync();
        // Every row says 1 in `seen`, while the site moves from version 1 to 5. The repeated texts
        // check that equal content doesn't confuse the device's own versions.
        for (const text of ['Mine', 'Mine, corrected', 'Mine', 'Mine']) {
            expect(await sync.deliver(outbox, await store(text))).toBe(true);
        }
        expect(questions).toEqual([]);
    });

    test('is forgotten if it was an action that the user no longer wants', async () => {
        const row = await store('');
        write('Theirs');

        await expect(sync.deliver(edits, row)).rejects.toBeInstanceOf(CoreCanceledError);
        // Unlike a declined text, the declined deletion isn't kept on the device.
        expect([onSite.text, await getStored()]).toEqual(['Theirs', []]);
    });

    test('of an earlier version of the app is compared by what it has', async () => {
        await store('Mine', null);
        // The site is at version 1, so `isSeenByOldRow` is true and the row is sent.
        await sync.syncItem(1);
        expect(onSite.text).toBe('Mine');

        await db.deleteRecords('sync');
        await store('Mine again', null);
        // This is version 3, for which `isSeenByOldRow` is false, so the row without a seen
        // version must not replace it.
        write('Theirs');
        await sync.syncItem(1);
        expect(onSite.text).toBe('Theirs');
    });

    test('is sent without a comparison if the site refuses to say what it has', async () => {
        write('Theirs');
        // An error code means that the site has answered and refuses the reading. Waiting wouldn't
        // help, so the row is sent although the page is at version 2. A reading that is cut off
        // holds the row back instead.
        readVersion = async () => {
            throw new CoreWSError({ exception: 'core_exception', errorcode: 'nopermission', message: 'No' });
        };
        await sync.deliver(edits, await store('Mine'));
        expect(onSite.text).toBe('Mine');
    });
});
