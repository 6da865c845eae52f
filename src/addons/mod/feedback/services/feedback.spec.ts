/*
 * Plays through what becomes of a form's answers that were given without a connection, from the
 * device's tables to the site. A `Form` stands in for the site's side of one feedback, and the
 * server functions look it up on each call, so a new one gives the next test a fresh site while
 * account and database stay. Tests usually store pages with `answerOffline()`, run `sync()`, and
 * compare what the form has received with what is left on the device as refused work. Trouble on
 * the way comes from `network.answer` or `form.refusal`, which have to be put back before a later
 * attempt can succeed.
 */
import { ReadingStrategy } from '@core/classes/site/types';
import type { SQLiteDB } from '@core/classes/sqlitedb';
import { REFUSED_WORK_TABLE } from '@core/services/database/refused-work';
import { CoreNetwork } from '@core/services/network';
import { CoreRefusedWork, type RefusedPiece } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreSync } from '@core/services/sync';
import { ignoreErrors } from '@core/utils/promises';
import { useAccounts } from '../../../../testing/unit/account';
import type { FakeAnswer } from '../../../../testing/unit/network';
import { FEEDBACK_COMPONENT } from '../component';
import { DRAFTS_TABLE, FEEDBACK_TABLE_NAME, OFFLINE_SITE_SCHEMA } from './database/offline';
import { AddonModFeedback } from './feedback';
import { AddonModFeedbackOffline } from './feedback-offline';
import { AddonModFeedbackSync } from './feedback-sync';
import { readSeenAnswers } from './newer-answers';
import type { FeedbackPageResponses, FeedbackProcessPageResult, FeedbackValue } from './types';

const COURSE = 7;
/**
 * Ids of the three questions. 2 and 4 belong to the page breaks, so the questions are on the pages
 * 0, 1 and 2. A field is named by type and id, as in `numeric_5`.
 */
const [COMING, REASON, GUESTS] = [1, 3, 5];
/**
 * Options count from 1: in `Yes|No`, 1 is Yes and 2 is No.
 */
const YES = { multichoice_1: 1 };
const NO = { multichoice_1: 2 };
/**
 * Seconds by which answers from the device are set back. What another device did `AGO / 2` ago is
 * then newer than they are, and what it did `AGO * 2` ago is older.
 */
const AGO = 100;
const PEOPLE = Array.from({ length: 30 }, (_, userid) => ({ userid, fullname: `Person ${userid}` }));

/**
 * An error as the site reports it, in the body of an answer. That differs from a request that
 * fails: `getCurrentCompletedTimeModified()` takes a refusal for "no unfinished answers", but
 * passes other errors on.
 */
const refuse = (errorcode: string): object => ({ exception: 'core_exception', errorcode, message: errorcode });
const getNow = (): number => Math.floor(Date.now() / 1000);

/** "Are you coming?", then "Why not?" on a page for those who aren't, then "How many guests?". */
class Form {
    static count = 0;

    /** Another one for each test: the device remembers forms. */
    readonly id = ++Form.count;
    /**
     * The question on page 1 depends on a No on page 0, so after a Yes the way leads from page 0
     * straight to page 2. `...item` comes last because its own values have to win over the
     * defaults.
     */
    readonly items = [
        { id: COMING, typ: 'multichoice', presentation: 'r>>>>>Yes|No<<<<<1', required: true },
        { id: 2, typ: 'pagebreak' },
        { id: REASON, typ: 'textfield', dependitem: COMING, dependvalue: 'No' },
        { id: 4, typ: 'pagebreak' },
        { id: GUESTS, typ: 'numeric', presentation: '0|9' },
    ].map(item => ({
        ...{ name: `Question ${item.id}`, presentation: '', options: 'h', required: false, itemfiles: [] },
        ...{ dependitem: 0, dependvalue: '', hasvalue: Number(item.typ !== 'pagebreak') },
        ...item,
    }));

    /** Answers that aren't handed in yet, and when the site has got the last of them. */
    values: Record<string, string> = {};
    /**
     * In seconds; 0 while nothing is unfinished, which the site then reports as `invalidrecord`.
     */
    time = 0;
    finished: { time: number; values: Record<string, string> }[] = [];
    /**
     * Refused pages are listed too, so this tells what was sent, not what was accepted. The
     * numbers are strings, as they come out of a request.
     */
    sentPages: string[] = [];
    /**
     * While this isn't empty, `take()` answers with it as an error and stores nothing.
     */
    refusal = '';
    /**
     * Handing in this page completes the response. A test raises it to add a page of which the
     * device doesn't know.
     */
    lastPage = 2;

    describe = (values: Record<string, string>): { responses: FeedbackValue[] } => ({
        responses: Object.entries(values).map(([item, value]) => ({ item: Number(item), value })),
    });

    /**
     * Stores a page in the way of the site. Lists arrive as flat fields: `responses[0][name]` =
     * `multichoice_1` with `responses[0][value]` = `2` becomes `values['1'] = '2'`.
     */
    take({ page, goprevious, ...fields }: Record<string, string>): object {
        this.sentPages.push(page);
        if (this.refusal) {
            return refuse(this.refusal);
        }

        // Looks for the name, not for a value, so that an emptied field is stored as an empty
        // string instead of ending the loop.
        for (let index = 0; `responses[${index}][name]` in fields; index++) {
            this.values[fields[`responses[${index}][name]`].split('_')[1]] = fields[`responses[${index}][value]`];
        }
        this.time = getNow();

        // Going back from the last page stores its answers but doesn't finish the response.
        const completed = Number(page) === this.lastPage && goprevious !== '1';
        if (completed) {
            this.finished.push({ time: this.time, values: this.values });
            // The finished response holds the old object, so the next answers need a new one;
            // emptying it would empty the response as well.
            [this.values, this.time] = [{}, 0];
        }

        // Simply the next page, even if nothing is on it: after a Yes on page 0 this says 1,
        // though page 1 has no question then.
        return { jumpto: Number(page) + 1, completed };
    }
}

describe('The pages of a form', () => {
    const { network, server, signIn } = useAccounts([
        { provide: CORE_SITE_SCHEMAS, useValue: [OFFLINE_SITE_SCHEMA], multi: true },
    ]);
    let form: Form;
    let siteId: string;
    let db: SQLiteDB;

    // Hands in a page together with what the user has seen of the site's answers, which is read
    // before anything is sent. `isLast` is what the device believes: it stays at page 2 even when
    // the site's form has become longer.
    const answer = async (page: number, responses: FeedbackPageResponses, goPrevious = false) =>
        AddonModFeedback.processPage(form.id, page, responses, {
            ...{ courseId: COURSE, siteId, goPrevious, isLast: page === 2 && !goPrevious },
            seen: await readSeenAnswers(form.id, page, siteId),
        });

    /** Answers some pages without a connection, a while ago. */
    const answerOffline = async (
        ...pages: Parameters<typeof answer>[]
    ): Promise<FeedbackProcessPageResult | undefined> => {
        const connection = vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
        let result: FeedbackProcessPageResult | undefined;

        // One after the other, because where a page leads depends on the answers stored before it.
        for (const page of pages) {
            result = await answer(...page);
        }
        // Sets back all rows, not just the new ones: pages from an earlier call in the same test
        // become older by another `AGO`.
        await db.execute(`UPDATE ${FEEDBACK_TABLE_NAME} SET timemodified = timemodified - ${AGO}`);
        connection.mockRestore();

        return result;
    };
    const sync = () => AddonModFeedbackSync.syncFeedback(form.id, siteId);
    const getRefusals = async (): Promise<string[]> =>
        (await CoreRefusedWork.getAll(siteId)).map(({ text, reason }) => `${text} ${reason}`);

    beforeAll(async () => {
        Object.assign(server.functions, {
            // The ids 0 to 19. Each test takes the next id, beginning with 1, so the nineteen
            // cases here use up the list, and more of them need a longer one.
            mod_feedback_get_feedbacks_by_courses: () => ({
                feedbacks: Array.from({ length: 20 }, (_, id) => ({ id, coursemodule: id, name: 'Party' })),
            }),
            mod_feedback_get_items: () => ({ items: form.items, warnings: [] }),
            // When this is empty, `getCurrentValues()` goes on to the finished response.
            mod_feedback_get_unfinished_responses: () => form.describe(form.values),
            mod_feedback_get_finished_responses: () => form.describe(form.finished.at(-1)?.values ?? {}),
            mod_feedback_get_current_completed_tmp: () =>
                form.time ? { feedback: { timemodified: form.time } } : refuse('invalidrecord'),
            mod_feedback_get_last_completed: () =>
                form.finished.length
                    ? { completed: { timemodified: form.finished.at(-1)?.time } }
                    : refuse('invalidrecord'),
            // It counts people whom it doesn't show.
            mod_feedback_get_non_respondents: ({ page, perpage }: Record<string, string>) => ({
                users: PEOPLE.slice(Number(page) * Number(perpage), (Number(page) + 1) * Number(perpage)),
                total: PEOPLE.length * 10,
            }),
            mod_feedback_process_page: (parameters: Record<string, string>) => form.take(parameters),
        });
        const site = await signIn();
        [siteId, db] = [site.getId(), site.getDb()];
    });

    beforeEach(async () => {
        form = new Form();
        network.answer = server.answer;
        // Sync and refused work would otherwise find what an earlier test has left in the shared
        // database.
        await Promise.all(
            [FEEDBACK_TABLE_NAME, DRAFTS_TABLE, REFUSED_WORK_TABLE].map(table => db.deleteRecords(table)),
        );
        // Whoever opens the form has all its questions from then on.
        await AddonModFeedback.getItems(form.id);
    });

    test('All arrive when the receipt of one got lost on the way', async () => {
        await answerOffline([0, NO], [1, { textfield_3: 'Ill' }], [2, { numeric_5: '' }]);
        // The site handles the request and stores the page, but its answer is dropped. At the next
        // attempt the site's answers are newer than the device's, yet the same, so they mustn't
        // count as another device's.
        network.answer = (request): FakeAnswer | undefined => {
            const received = server.answer(request);

            return request.body['wsfunction'] === 'mod_feedback_process_page' ? undefined : received;
        };
        await expect(sync()).rejects.toThrow();
        expect(form.values).toEqual({ [COMING]: '2' });

        network.answer = server.answer;
        expect(await sync()).toMatchObject({ warnings: [] });
        expect(form.finished.map(({ values }) => values)).toEqual([{ [COMING]: '2', [REASON]: 'Ill', [GUESTS]: '' }]);
        expect(await getRefusals()).toEqual([]);
    });

    test('Whoever opens the form again doesn’t wait until it is downloaded again', async () => {
        await answerOffline([0, YES], [2, { numeric_5: 1 }]);
        const service = AddonModFeedbackSync.instance as unknown as { updateDownload(): Promise<void> };
        // This promise never settles, so `sync()` would hang here if it waited for the download.
        const download = vi.spyOn(service, 'updateDownload').mockReturnValue(new Promise(() => undefined));
        onTestFinished(() => download.mockRestore());

        expect(await sync()).toMatchObject({ updated: true });
        expect(download).toHaveBeenCalled();
    });

    test('None goes before one that the site has refused', async () => {
        await answerOffline([0, NO], [1, { textfield_3: 'Ill' }], [2, { numeric_5: 0 }]);
        form.refusal = 'Think again';
        await expect(sync()).rejects.toThrow();
        form.refusal = '';
        // The site would take the page now, but it isn't sent again by itself, and the pages
        // behind it stay too: `sentPages` still has just the first attempt.
        await expect(sync()).rejects.toThrow();
        expect(form.sentPages).toEqual(['0']);
        expect(await getRefusals()).toEqual([expect.stringMatching(/Question 1.*No.*Think again/)]);

        // In the form, whoever goes on takes it along.
        expect(await answer(2, { numeric_5: 0 })).toMatchObject({ completed: true });
        expect(form.finished).toEqual([expect.objectContaining({ values: { 1: '2', 3: 'Ill', 5: '0' } })]);
    });

    describe('that wait behind a refused page', () => {
        const refuseFirst = async (): Promise<RefusedPiece> => {
            form.refusal = 'Think again';
            await expect(sync()).rejects.toThrow();
            form.refusal = '';

            return (await CoreRefusedWork.getAll(siteId))[0];
        };
        // `row` is the stored page as JSON, and `discard()` wants it as an object.
        const discard = ({ source, row }: RefusedPiece): Promise<void> =>
            AddonModFeedbackSync.discard(source, JSON.parse(row) as object, siteId);

        test('are shown and deleted with it', async () => {
            await answerOffline([0, NO], [1, { textfield_3: 'Ill' }], [2, { numeric_5: 4 }]);
            const work = await refuseFirst();
            expect(work.text).toMatch(/Question 1.*No.*Question 3.*Ill.*Question 5.*4/);

            await discard(work);
            await sync();
            expect(form.sentPages).toEqual(['0']);
        });

        // A draft alone is no progress. If the draft on page 2 counted, the user would go on
        // there, past the pages 0 and 1 whose answers are gone.
        test('are not skipped after their deletion because a later page has a draft', async () => {
            await answerOffline([0, NO], [1, { textfield_3: 'Ill' }]);
            await AddonModFeedbackOffline.saveDraft(form.id, 2, { numeric_5: 4 }, COURSE, siteId);
            await discard(await refuseFirst());

            expect(await AddonModFeedbackOffline.getLastPage(form.id, siteId)).toBeUndefined();
            expect(await AddonModFeedbackOffline.hasDraft(form.id, 2, siteId)).toBe(true);
        });
    });

    test('that an earlier answer has hidden aren’t sent, and are there again for who changes his mind', async () => {
        // The No opens page 1, where "Ill" is stored on the way back. The Yes then hides that
        // page, so the user gets from page 0 to page 2.
        expect(await answerOffline([0, NO], [1, { textfield_3: 'Ill' }, true], [0, YES])).toMatchObject({ jumpto: 2 });
        expect(await answerOffline([2, { numeric_5: 3 }, true], [0, NO])).toMatchObject({ jumpto: 1 });
        expect((await AddonModFeedback.getPageItemsWithValues(form.id, 1)).items).toMatchObject([{ rawValue: 'Ill' }]);

        expect(await answerOffline([0, YES], [2, { numeric_5: 3 }])).toMatchObject({ completed: true });
        await sync();
        expect(form.finished).toEqual([expect.objectContaining({ values: { [COMING]: '1', [GUESTS]: '3' } })]);
        expect(await db.countRecords(DRAFTS_TABLE)).toBe(0);
    });

    // The device has 0 guests. If the site's finished response says 4, the device's answer is kept
    // as one piece of refused work; if it says 0 as well, nothing is lost and nothing is kept.
    test.each<[string, string, number]>([
        ['that another device has handed in otherwise stay readable', '4', 1],
        ['that the site has got already are no reason to worry anybody', '0', 0],
    ])('%s', async (_, guests, count) => {
        await answerOffline([2, { numeric_5: 0 }]);
        form.finished.push({ time: getNow(), values: { [COMING]: '1', [GUESTS]: guests } });
        form.refusal = 'You have answered';
        await sync();

        expect(await getRefusals()).toHaveLength(count);
        expect(await AddonModFeedbackSync.hasWork(form.id, siteId)).toBe(false);
    });

    // The device's answer is 100 seconds old. At 50 seconds, the other one is newer. At 200 it is
    // older, but differs from the "Ill" that the user saw, so what was seen has to decide. Without
    // a record of that, only the time is left to compare.
    test.each([
        { title: 'were given since', isOld: false, ago: AGO / 2 },
        { title: 'were given earlier, and not shown here', isOld: false, ago: AGO * 2 },
        { title: 'were given since an earlier version of the app has stored the page', isOld: true, ago: AGO / 2 },
    ])('don’t replace answers from another device that $title', async ({ ago, isOld }) => {
        form.values = { [REASON]: 'Ill' };
        await AddonModFeedback.getCurrentValues(form.id);
        await answerOffline([1, { textfield_3: 'Rain' }]);
        if (isOld) {
            await db.execute(`UPDATE ${FEEDBACK_TABLE_NAME} SET seen = NULL`);
        }
        Object.assign(form, { time: getNow() - ago, values: { [COMING]: '1', [REASON]: 'A long story' } });
        // A screen has read them since, and the user has yet to see them.
        await AddonModFeedback.getCurrentValues(form.id, { readingStrategy: ReadingStrategy.ONLY_NETWORK });
        await sync();

        expect(form.values).toMatchObject({ [REASON]: 'A long story' });
        const [{ reason, rows }] = await CoreRefusedWork.getAll(siteId);
        expect(reason).toContain('on another device');
        const newer = await AddonModFeedbackSync.findNewerWork(rows, siteId);
        expect(newer).toMatchObject({
            onSite: expect.stringContaining('A long story') as string,
            own: expect.stringContaining('Rain') as string,
        });

        // Passing on `newer`, which holds both versions, is what lets the user's answer replace
        // the other one. Just page 1 is sent, so the Yes from the other device stays.
        await AddonModFeedbackSync.sendAgain(rows, siteId, newer);
        expect(form.values).toEqual({ [COMING]: '1', [REASON]: 'Rain' });
    });

    test.each([
        // In this network anybody can answer.
        ['while the site’s answer to them means nothing', 'mod_feedback_process_page', { status: 200, body: '{}' }],
        ['while it isn’t known what others have answered', 'mod_feedback_get_unfinished_responses', { status: 503 }],
    ])('wait %s', async (_, functionName, given) => {
        await answerOffline([0, NO]);
        // The request doesn't get to the form. `{}` comes with status 200 but lacks `completed`,
        // so it is no receipt, and the page has to stay on the device.
        network.answer = request => (request.body['wsfunction'] === functionName ? given : server.answer(request));
        await expect(sync()).rejects.toThrow();
        expect(form.sentPages).toEqual([]);

        network.answer = server.answer;
        await sync();
        expect(form.values).toEqual({ [COMING]: '2' });
    });

    test('replace what the user has seen, wherever it was written', async () => {
        Object.assign(form, { time: getNow() - AGO * 2, values: { [COMING]: '1' } });
        // Reading the answers first makes them part of what was seen, so replacing them needs no
        // question.
        await AddonModFeedback.getCurrentValues(form.id);
        await answerOffline([0, NO]);
        await sync();

        expect(form.values).toEqual({ [COMING]: '2' });
    });

    test('that were finished wait when an earlier answer now asks for more', async () => {
        // The device takes the response for complete, until the No brings back page 1, which has
        // no answer yet. Page 2 is kept meanwhile, and its 3 is there again when the user arrives.
        expect(await answerOffline([0, YES], [2, { numeric_5: 3 }])).toMatchObject({ completed: true });
        expect(await answerOffline([0, NO])).toMatchObject({ jumpto: 1 });
        await sync();
        expect(form.finished).toEqual([]);

        expect(await answer(1, { textfield_3: 'Ill' })).toMatchObject({ jumpto: 2 });
        expect((await AddonModFeedback.getPageItemsWithValues(form.id, 2)).items).toMatchObject([{ rawValue: 3 }]);
    });

    test('are no response yet if the teacher has added a page since: the user hears of it, and goes on there', async () => {
        await AddonModFeedback.getItems(form.id);
        await answerOffline([0, YES], [2, { numeric_5: 3 }]);
        // The site now answers page 2 with `completed: false`, although the device had handed it
        // in as the last one.
        form.lastPage = 3;
        await sync();
        const [refused, ...others] = await CoreRefusedWork.getAll(siteId);
        expect(refused.reason).toContain('new questions');
        expect(others).toEqual([]);

        // Sending it once more changes nothing. Another answer is no reason for a question: the site's is the user's own.
        await expect(AddonModFeedbackSync.sendAgain(refused.rows, siteId)).rejects.toThrow('new questions');
        await AddonModFeedback.getCurrentValues(form.id, { readingStrategy: ReadingStrategy.ONLY_NETWORK });
        CoreSync.blockOperation(FEEDBACK_COMPONENT, form.id, 'form', siteId);
        // Runs even if an expectation fails. The arguments have to match those of the block, or it
        // would outlast the test.
        onTestFinished(() => CoreSync.unblockOperation(FEEDBACK_COMPONENT, form.id, 'form', siteId));
        expect(await answer(2, { numeric_5: 4 })).toMatchObject({ completed: false, jumpto: 3 });
        expect(await answer(3, {})).toMatchObject({ completed: true });
        expect(form.finished).toMatchObject([{ values: { [COMING]: '1', [GUESTS]: '4' } }]);
        expect(await CoreRefusedWork.getAll(siteId)).toEqual([]);
    });

    test('aren’t shown as they were, or as missing, while the site can’t tell them', async () => {
        const read = () => AddonModFeedback.getPageItemsWithValues(form.id, 1).then(({ items }) => items);
        server.functions['mod_feedback_get_page_items'] = () => ({ items: [form.items[2]], warnings: [] });
        onTestFinished(() => void delete server.functions['mod_feedback_get_page_items']);
        form.values = { [REASON]: 'Ill' };
        await AddonModFeedback.getCurrentValues(form.id);

        form.values = { [REASON]: 'A long story' };
        // Searches the whole body, because in a batch the functions' names are among the
        // parameters and `wsfunction` names the batch.
        network.answer = request =>
            JSON.stringify(request.body).includes('unfinished_responses') ? { status: 500 } : server.answer(request);
        // Requests travel together, and after each page the answers are read in the background.
        const batches = vi.spyOn(await CoreSites.getSite(siteId), 'wsAvailable').mockReturnValue(true);
        await AddonModFeedback.invalidateCurrentValuesData(form.id);
        // Puts a failing read of the answers on its way, as after a page was handed in. The page
        // read next must reject: showing "Ill" or an empty field would invite the user to replace
        // "A long story".
        void ignoreErrors(AddonModFeedback.getCurrentValues(form.id));
        await expect(read()).rejects.toThrow();

        batches.mockRestore();
        network.answer = server.answer;
        expect(await read()).toMatchObject([{ rawValue: 'A long story' }]);
    });

    test('go on without the site while it takes no answers and can’t tell any', async () => {
        server.functions['mod_feedback_get_page_items'] = () => ({
            items: [form.items[0]],
            hasnextpage: true,
            warnings: [],
        });
        onTestFinished(() => void delete server.functions['mod_feedback_get_page_items']);
        // The page itself can still be read; just handing in and reading answers fail. The answers
        // then go to the device, which works out the next page, also on the way back.
        network.answer = request =>
            /process_page|unfinished_responses/.test(JSON.stringify(request.body))
                ? { status: 503 }
                : server.answer(request);

        expect(await answer(0, NO)).toMatchObject({ jumpto: 1, offline: true });
        expect(await answer(1, { textfield_3: 'Ill' }, true)).toMatchObject({ jumpto: 0, offline: true });
    });

    // The site counts 300 people but shows 30. At 20 a page that promises 15 pages; after the
    // first, ten are read at once, and the empty ones among them end the reading.
    test('Lists end where the site shows nobody more, whatever it counts', async () => {
        expect((await AddonModFeedback.getAllNonRespondents(form.id)).users).toEqual(PEOPLE);
    });
});
