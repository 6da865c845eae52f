/*
 * Plays attempts through the device's storage and the sync against a site that lives in memory.
 * `onSite` is that site's whole state: tests write to it directly to act as somebody working
 * elsewhere, and compare it after a sync. `connect` and `cut` switch the network, `play` saves as
 * a package would, and `getNumbers` tells what is left on the device. The account and the fake
 * functions are set up once, while the state and the tables are emptied before each test.
 */
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { ReadingStrategy } from '@core/classes/site/types';
import type { SQLiteDB } from '@core/classes/sqlitedb';
import { REFUSED_WORK_TABLE } from '@core/services/database/refused-work';
import { CoreRefusedWork } from '@core/services/refused-work';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreDomUtils } from '@core/services/utils/dom';
import { SCORM_MODES, SCORM_START_TIME } from '@core/site-protocol/scorm';
import { CoreEvents } from '@core/singletons/events';
import { useAccounts } from '../../../../testing/unit/account';
import type { FakeAnswer } from '../../../../testing/unit/network';
import { PlayedPackage } from '../classes/played-package';
import { SITE_SCHEMA } from './database/offline';
import { keepTracks } from './keep-tracks';
import { AddonModScorm } from './scorm';
import { openOnDevice } from './scorm-helper';
import { AddonModScormOffline } from './scorm-offline';
import { AddonModScormSync } from './scorm-sync';
import type { ScormRecord, ScormSco } from './types';

const PART = 72;
const STATUS = 'cmi.core.lesson_status';

describe('Attempts at learning packages that wait for the site', () => {
    const { network, server, signIn } = useAccounts([
        { provide: CORE_SITE_SCHEMAS, useValue: [SITE_SCHEMA], multi: true },
    ]);
    const scorm = { id: 7, course: 3, coursemodule: 50, name: 'Safe on the water' } as ScormRecord;

    /** What the site has, by the numbers of the attempts. */
    let onSite: Record<number, Record<string, string>>;
    // While set, it is the answer to reading user data and to inserting tracks. The list, the
    // parts and the attempt count are still answered as usual.
    let refusal: object | undefined;
    let siteId: string;
    let db: SQLiteDB;

    const connect = (): void => void (network.answer = server.answer);
    // No answer at all, as without a connection. A refusal, by contrast, is an answer.
    const cut = (): void => void (network.answer = () => undefined);

    /** Opens an attempt and saves something in it, as a package does. */
    const play = async (attempt: number, values: Record<string, string>, isNew = false): Promise<void> => {
        // Returns the attempt already on the device if there is one, so playing the same number
        // twice goes on in it and keeps its first snapshot.
        const row = await openOnDevice(scorm, attempt, isNew, siteId);
        const tracks = Object.entries(values).map(([element, value]) => ({ element, value }));
        await AddonModScormOffline.saveTracks(row, PART, tracks, false, siteId);
    };
    const sync = () => AddonModScormSync.syncItem(scorm.id, siteId);
    const getNumbers = async (): Promise<number[]> =>
        (await AddonModScormOffline.getAttempts(scorm.id, siteId)).map(({ attempt }) => attempt);

    beforeAll(async () => {
        Object.assign(server.functions, {
            mod_scorm_get_scorms_by_courses: () => ({ scorms: [scorm], warnings: [] }),
            mod_scorm_get_scorm_scoes: () => ({
                scoes: [
                    { id: PART, identifier: 'A', organization: 'ORG', parent: 'ORG', launch: 'a', scormtype: 'sco' },
                ],
            }),
            // The highest number, not how many there are: with only attempt 2 on the site, the
            // count is 2. The 0 covers a site without attempts.
            mod_scorm_get_scorm_attempt_count: () => ({
                attemptscount: Math.max(0, ...Object.keys(onSite).map(Number)),
            }),
            mod_scorm_get_scorm_user_data: ({ attempt }: Record<string, string>) => {
                if (refusal) {
                    return refusal;
                }
                // An unknown attempt is no error here: its part comes back with an empty status.
                const tracks = onSite[Number(attempt)] ?? {};
                // `status` and `isvisible` have no dot in their names. They reach the device with
                // an attempt but are never sent back, which is why the expected states below don't
                // contain them.
                const userdata = Object.entries({ ...tracks, status: tracks[STATUS] ?? '', isvisible: 'true' });

                return {
                    data: [
                        {
                            scoid: PART,
                            userdata: userdata.map(([element, value]) => ({ element, value })),
                            defaultdata: [],
                        },
                    ],
                };
            },
            mod_scorm_insert_scorm_tracks: (parameters: Record<string, string>) => {
                if (refusal) {
                    return refusal;
                }
                const attempt = (onSite[Number(parameters['attempt'])] ??= {});
                // The request carries its list flattened, as `tracks[0][element]`,
                // `tracks[0][value]` and so on. The first missing index ends it.
                for (let index = 0; `tracks[${index}][element]` in parameters; index++) {
                    // Elements that aren't sent keep their value, so a test can tell a partial
                    // change from a whole replacement.
                    attempt[parameters[`tracks[${index}][element]`]] = parameters[`tracks[${index}][value]`];
                }

                return { trackids: [1] };
            },
        });
        const site = await signIn();
        [siteId, db] = [site.getId(), site.getDb()];
    });

    beforeEach(async () => {
        refusal = undefined;
        onSite = {};
        connect();
        await AddonModScorm.invalidateAllScormData(scorm.id, siteId);
        // An attempt or refused work left over from one test would otherwise be sent or counted in
        // the next.
        await Promise.all(
            [...SITE_SCHEMA.tables!, { name: 'sync' }, { name: REFUSED_WORK_TABLE }].map(({ name }) =>
                db.deleteRecords(name),
            ),
        );
    });

    test('Whoever went on without a connection goes on on the site, where nothing has happened since', async () => {
        onSite[1] = { [STATUS]: 'incomplete', 'cmi.suspend_data': 'page 1' };
        await openOnDevice(scorm, 1, false, siteId);
        cut();
        await play(1, { 'cmi.suspend_data': 'page 2', [STATUS]: 'completed' });
        // Without a connection the sync fails as a whole, and the attempt stays for the next one.
        await expect(sync()).rejects.toThrow();

        connect();
        // Whoever hears of it reads the attempts again.
        const seen: Promise<number[]>[] = [];
        // The listener starts reading at the moment of the event. An attempt deleted only after
        // the last event would still show up in `seen`.
        const listener = CoreEvents.on(AddonModScormSync.syncedEvent, () => seen.push(getNumbers()), siteId);
        expect(await sync()).toMatchObject({ updated: true, attemptFinished: true });
        listener.off();
        expect((await Promise.all(seen)).at(-1)).toEqual([]);
        // The site still had "page 1" and "incomplete", just as the snapshot says, so the changes
        // go into attempt 1 itself.
        expect(onSite).toEqual({ 1: { [STATUS]: 'completed', 'cmi.suspend_data': 'page 2' } });
        expect(await getNumbers()).toEqual([]);
    });

    test('A lost receipt makes no second attempt, even when the package has gone on since', async () => {
        await play(1, { [SCORM_START_TIME]: '1000', [STATUS]: 'incomplete' }, true);
        // The server handles the request first and only its answer is dropped. The site therefore
        // has the tracks while the app can't know it.
        network.answer = (request): FakeAnswer | undefined => {
            const answer = server.answer(request) as FakeAnswer;

            return request.body['wsfunction'] === 'mod_scorm_insert_scorm_tracks' ? undefined : answer;
        };
        await expect(sync()).rejects.toThrow();
        expect(onSite[1]).toMatchObject({ [STATUS]: 'incomplete' });

        // Now the device says "completed" and the site "incomplete", a value that the snapshot
        // lacks. Only the list that beginSending wrote shows that it came from here.
        await play(1, { [STATUS]: 'completed' });
        connect();
        await sync();
        expect(onSite).toEqual({ 1: { [SCORM_START_TIME]: '1000', [STATUS]: 'completed' } });
    });

    test('An attempt whose number was given away becomes the next one, with all that is in it', async () => {
        onSite[1] = { [STATUS]: 'incomplete', 'cmi.suspend_data': 'page 1' };
        await openOnDevice(scorm, 1, false, siteId);
        cut();
        await play(1, { [STATUS]: 'completed' });
        // Cut off, the app can describe the parts of a new attempt only from an answer it got
        // earlier, here the one for attempt 1.
        await play(2, { [SCORM_START_TIME]: '2000', [STATUS]: 'completed' }, true);

        onSite[1] = { [STATUS]: 'passed', 'cmi.suspend_data': 'elsewhere' };
        connect();
        await sync();
        // The own attempt 1 moves to 2, and 2 to 3. "page 1" is in the new 2 although the package
        // didn't save it after opening: under a new number, tracks that the site had already told
        // are sent as well.
        expect(onSite).toEqual({
            1: { [STATUS]: 'passed', 'cmi.suspend_data': 'elsewhere' },
            2: { [STATUS]: 'completed', 'cmi.suspend_data': 'page 1' },
            3: { [SCORM_START_TIME]: '2000', [STATUS]: 'completed' },
        });
    });

    // A mere place in the package isn't worth an attempt of its own once the activity is finished
    // elsewhere, but a score is.
    test.each<{ name: string; values: Record<string, string>; isNew: boolean; attempts: string[] }>([
        { name: 'A place that somebody has left behind', values: {}, isNew: false, attempts: ['1'] },
        { name: 'The same in an attempt begun without a connection', values: {}, isNew: true, attempts: ['1'] },
        { name: 'A score of one’s own', values: { 'cmi.core.score.raw': '60' }, isNew: false, attempts: ['1', '2'] },
    ])('$name is an attempt beside the one finished elsewhere: $attempts', async ({ values, isNew, attempts }) => {
        // Only the continued attempt is known from the site. The new one takes number 1 without
        // knowing that somebody else will use it too.
        if (!isNew) {
            onSite[1] = { [STATUS]: 'incomplete', 'cmi.core.lesson_location': '1' };
            await openOnDevice(scorm, 1, false, siteId);
        }
        cut();
        await play(1, { [STATUS]: 'incomplete', 'cmi.core.lesson_location': '2', ...values }, isNew);

        onSite[1] = { [STATUS]: 'passed', 'cmi.core.lesson_location': '4', 'cmi.core.score.raw': '100' };
        connect();
        await sync();
        expect(Object.keys(onSite)).toEqual(attempts);
        expect(onSite[1]).toMatchObject({ [STATUS]: 'passed', 'cmi.core.lesson_location': '4' });
        // The device is empty in all three cases, so a place that isn't sent is dropped rather
        // than kept waiting.
        expect(await getNumbers()).toEqual([]);
    });

    test('A place left behind in an attempt that goes on elsewhere waits for its reader’s decision', async () => {
        onSite[1] = { [STATUS]: 'incomplete', 'cmi.core.lesson_location': '1' };
        await openOnDevice(scorm, 1, false, siteId);
        await play(1, { 'cmi.core.lesson_location': '2' });
        onSite[1]['cmi.core.lesson_location'] = '3';
        // Three places differ: "1" in the snapshot, "2" on the device and "3" on the site. As the
        // attempt there is unfinished, the sync doesn't choose between them.
        await expect(sync()).rejects.toThrow("isn't finished");

        // A rejected confirmation stands for a user who declines.
        const ask = vi.spyOn(CoreDomUtils.instance, 'showConfirm').mockRejectedValue(new CoreCanceledError());
        const restart = vi.fn();
        const wish = { mode: SCORM_MODES.NORMAL, newAttempt: false, organization: '' };
        const played = new PlayedPackage(scorm.course, scorm.coursemodule, siteId, wish, restart);
        // Registered before the first expectation, so the dialogue is restored and the package
        // closed even when the test fails.
        onTestFinished(async () => {
            ask.mockRestore();
            await played.close();
        });
        await played.begin();
        played.send();
        // `send` isn't awaited, so the test waits for its effect. Having declined, the reader
        // loses the own place "2": the site keeps "3" and the device holds no attempt.
        await vi.waitFor(() => expect(restart).toHaveBeenCalled());
        expect([onSite, await getNumbers()]).toEqual([
            { 1: { [STATUS]: 'incomplete', 'cmi.core.lesson_location': '3' } },
            [],
        ]);
    });

    test('New attempts wait until the last one on the site is finished', async () => {
        onSite[1] = { [STATUS]: 'passed' };
        await play(2, { [SCORM_START_TIME]: '2000', [STATUS]: 'completed' }, true);
        // Somebody else's attempt under the same number: its start time is 1999, the own one's is
        // 2000.
        onSite[2] = { [SCORM_START_TIME]: '1999', [STATUS]: 'incomplete' };
        await expect(sync()).rejects.toThrow("isn't finished");
        // The new number is kept although the sync failed, so the next sync starts from 3.
        expect(await getNumbers()).toEqual([3]);

        onSite[2][STATUS] = 'completed';
        await sync();
        expect(Object.keys(onSite)).toEqual(['1', '2', '3']);
    });

    test('What was done elsewhere while a package is open is replaced whole, if its reader wants that', async () => {
        onSite[1] = { [STATUS]: 'incomplete', 'cmi.suspend_data': 'page 1' };
        await play(1, { 'cmi.suspend_data': 'page 2' });
        // The site still has what the snapshot recorded when the attempt was opened. The own
        // unsent "page 2" doesn't count as something done elsewhere.
        expect(await AddonModScormSync.readIfContinued(scorm.id, 1, siteId)).toBeUndefined();

        onSite[1] = { [STATUS]: 'completed', 'cmi.suspend_data': 'page 9' };
        const newer = await AddonModScormSync.readIfContinued(scorm.id, 1, siteId);
        await AddonModScormOffline.sendAllAgain(scorm.id, 1, newer!, siteId);
        await AddonModScormSync.sendPlayed(scorm.id, 1, siteId);
        // The status goes back to "incomplete" although the package only saved its page.
        // sendAllAgain marks what came with the opening as unsent too, so that no mixture of both
        // versions remains.
        expect(onSite).toEqual({ 1: { [STATUS]: 'incomplete', 'cmi.suspend_data': 'page 2' } });
    });

    test('What was opened as the device remembers it replaces nothing newer, also while the site can’t tell that', async () => {
        onSite[1] = { [STATUS]: 'incomplete', 'cmi.suspend_data': 'page 1' };
        // Leaves "page 1" behind as the answer the device remembers, before the site moves on to
        // "page 9".
        await AddonModScorm.getScormUserDataOnline(scorm.id, 1, { siteId });
        onSite[1] = { [STATUS]: 'incomplete', 'cmi.suspend_data': 'page 9' };
        // Only reading user data fails. Tracks could still be inserted, so nothing but the app's
        // own caution protects "page 9".
        network.answer = request =>
            request.body['wsfunction'] === 'mod_scorm_get_scorm_user_data' ? { status: 500 } : server.answer(request);
        const restart = vi.fn();
        const ask = vi.spyOn(CoreDomUtils.instance, 'showConfirm').mockRejectedValue(new CoreCanceledError());
        const wish = { mode: SCORM_MODES.NORMAL, newAttempt: false, organization: '' };
        const played = new PlayedPackage(scorm.course, scorm.coursemodule, siteId, wish, restart);
        onTestFinished(async () => {
            ask.mockRestore();
            await played.close();
        });
        const see = async (): Promise<void> => {
            await played.opened({ id: PART, scormtype: 'asset' } as ScormSco);
            // The sending goes on after `opened` has returned, and its promise is reached here by
            // name.
            await played['sending'];
        };

        await played.begin();
        await see();
        expect(onSite[1]).toMatchObject({ [STATUS]: 'incomplete' });

        // Now the site can tell its state, and the difference comes to light: the package is
        // restarted, and "page 9" stays.
        connect();
        await see();
        expect(restart).toHaveBeenCalled();
        expect(onSite[1]).toEqual({ [STATUS]: 'incomplete', 'cmi.suspend_data': 'page 9' });
    });

    test('A preview begins no attempt, and opens the parts that follow', async () => {
        const wish = { mode: SCORM_MODES.BROWSE, newAttempt: false, organization: 'ORG' };
        const played = new PlayedPackage(scorm.course, scorm.coursemodule, siteId, wish, vi.fn());
        await played.begin();
        await played.opened({ id: PART, scormtype: 'asset' } as ScormSco);
        // Has to be read before closing. The part counts as browsed in this table of contents, yet
        // neither the site nor the device has an attempt.
        const toc = await played.readToc();
        await played.close();

        expect(toc).toMatchObject([{ id: PART, status: 'browsed' }]);
        expect([onSite, await getNumbers()]).toEqual([{}, []]);
    });

    test.each(['mod_scorm_get_scorm_attempt_count', 'mod_scorm_insert_scorm_tracks'])(
        'Nothing is lost when something on the way answers %s with an empty list',
        async name => {
            const answer = server.functions[name];
            await play(1, { [STATUS]: 'completed' }, true);
            // An empty list lacks both the count and the receipt. Taken for a success, it would
            // have the attempt deleted from the device before it arrived.
            server.functions[name] = () => [];
            await expect(sync()).rejects.toThrow();
            expect(await getNumbers()).toEqual([1]);

            // The functions are set once for all tests, so the usual answer has to be put back
            // here.
            server.functions[name] = answer;
            await sync();
            expect(onSite).toEqual({ 1: { [STATUS]: 'completed' } });
        },
    );

    test('What the site refuses stays, and goes only when the user deletes it', async () => {
        await play(1, { [STATUS]: 'completed' }, true);
        refusal = { exception: 'core_exception', errorcode: 'expired', message: 'This activity is closed.' };
        // Unlike a lost connection, a refusal doesn't make the sync fail. It is recorded with the
        // site's reason, and the attempt remains on the device.
        await sync();
        const [work] = await CoreRefusedWork.getAll(siteId);
        expect(work).toMatchObject({ name: 'Safe on the water, attempt 1', reason: 'This activity is closed.' });
        expect(await getNumbers()).toEqual([1]);

        await AddonModScormSync.discard(work.source, JSON.parse(work.row) as object, siteId);
        expect(await getNumbers()).toEqual([]);
    });

    test('An attempt that the site refuses at first arrives under its own number, also after the next one', async () => {
        await play(1, { [STATUS]: 'passed' }, true);
        await play(2, { [STATUS]: 'completed' }, true);
        const refused = { exception: 'core_exception', errorcode: 'locked', message: 'Not now.' };
        // Only the first insertion is refused, which is that of attempt 1. Later ones reach the
        // fake site as usual.
        const take = vi.spyOn(server.functions, 'mod_scorm_insert_scorm_tracks').mockReturnValueOnce(refused);
        await sync();
        expect(onSite).toEqual({ 2: { [STATUS]: 'completed' } });

        const [work] = await CoreRefusedWork.getAll(siteId);
        expect(await AddonModScormSync.sendAgain(work.rows, siteId)).toBe(true);
        // Attempt 1 fills its gap instead of becoming 3, although the site already counts up to 2.
        expect(onSite).toEqual({ 1: { [STATUS]: 'passed' }, 2: { [STATUS]: 'completed' } });
        take.mockRestore();
    });

    // The cases ask for a new attempt each time. Declining prevents it only when the wish came
    // through a link: the last case begins attempt 2 although a confirmation would be rejected.
    test.each([
        { last: 0, isLinked: true, accepts: false, attempts: [] },
        { last: 1, isLinked: true, accepts: false, attempts: [] },
        { last: 1, isLinked: true, accepts: true, attempts: [2] },
        { last: 1, isLinked: false, accepts: false, attempts: [2] },
    ])('A link begins an attempt only with the user’s consent: %o', async ({ last, isLinked, accepts, attempts }) => {
        if (last) {
            onSite[last] = { [STATUS]: 'passed' };
            // Has the site's finished attempt read over the network first, so that the app has its
            // data when the package begins.
            await AddonModScorm.getScormUserDataOnline(scorm.id, last, {
                siteId,
                readingStrategy: ReadingStrategy.ONLY_NETWORK,
            });
        }
        const ask = vi
            .spyOn(CoreDomUtils.instance, 'showConfirm')
            .mockImplementation(() => (accepts ? Promise.resolve() : Promise.reject(new CoreCanceledError())));
        const wish = { mode: SCORM_MODES.NORMAL, newAttempt: true, organization: '', isLinked };
        const played = new PlayedPackage(scorm.course, scorm.coursemodule, siteId, wish, vi.fn());
        onTestFinished(async () => {
            ask.mockRestore();
            await played.close();
        });

        expect(await played.begin()).toBe(attempts.length > 0);
        expect(await getNumbers()).toEqual(attempts);
    });

    test('A package saves nothing under the id of another part', async () => {
        const row = await openOnDevice(scorm, 1, true, siteId);
        const about = { ...row, cmId: 50, scoId: PART, isForcedComplete: false };
        const save = (scoId: number, element: string): Promise<void> =>
            keepTracks({ id: '', siteId, about, data: { scoId, tracks: [{ element, value: '77' }] } });

        // The data names part 172 while `about` says 72, so keepTracks returns before it reads the
        // tracks. The score is therefore missing from the site at the end, whereas the second call
        // passes.
        await save(PART + 100, 'cmi.core.score.raw');
        await save(PART, 'cmi.suspend_data');
        await sync();
        expect(onSite).toEqual({ 1: { 'cmi.suspend_data': '77' } });
    });

    test('What the app finds after its end belongs to the attempt that was open, though the site had all before', async () => {
        onSite[1] = { [STATUS]: 'incomplete' };
        const row = await openOnDevice(scorm, 1, false, siteId);
        await sync();
        // The sync removes an attempt that has nothing to send. The creation time in `row` now
        // matches nothing on the device.
        expect(await getNumbers()).toEqual([]);

        // Without `scoId` in `about`, the part is taken from the data. As the attempt is gone,
        // keepTracks opens number 1 again from the site's state and saves into that, so no second
        // attempt comes about.
        await keepTracks({
            id: '',
            siteId,
            about: { ...row, cmId: 50, isForcedComplete: false },
            data: { scoId: PART, tracks: [{ element: 'cmi.suspend_data', value: 'the end' }] },
        });
        await sync();
        expect(onSite).toEqual({ 1: { [STATUS]: 'incomplete', 'cmi.suspend_data': 'the end' } });
    });
});
