import { lastValueFrom, type Observable, toArray } from 'rxjs';
import { CoreApp } from '@core/services/app';
import { CoreConfig } from '@core/services/config';
import { CoreLang } from '@core/services/lang';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreWS } from '@core/services/ws';
import { BATCH_FUNCTION, type BatchAnswer } from '@core/site-protocol/batch';
import { CoreEvents } from '@core/singletons/events';
import { wait } from '@core/utils/timing';
import { useAccounts } from '../../../testing/unit/account';
import { CoreNetworkError } from '../errors/networkerror';
import { CoreSite } from './site';
import { ReadingStrategy, type WSPreSets } from './types';

interface Answer {
    count: number;
    users: string[];
}

describe('requests of a site', () => {
    const { network, server, signIn } = useAccounts();
    let site: CoreSite;
    let language: string;
    /** How often the function "get" was called. */
    let count: number;
    /** A parameter that makes a test's requests its own. */
    let test: number;

    const refuse = (errorcode: string) => ({
        exception: 'site_exception',
        errorcode,
        message: `Refused: ${errorcode}`,
    });
    const getAll = <T>(stream: Observable<T>): Promise<T[]> => lastValueFrom(stream.pipe(toArray()));
    const get = (preSets?: WSPreSets): Promise<Answer> => site.read<Answer>('get', { test }, { cacheKey, ...preSets });
    const using = (strategy: ReadingStrategy): WSPreSets => CoreSites.getReadingStrategyPreSets(strategy);
    const cacheKey = 'Test:get';

    beforeAll(async () => {
        server.functions.get = () => ({ count: ++count, users: ['ana'] });
        site = await signIn();
        language = await CoreLang.getCurrentLanguage('lms');
    });
    beforeEach(() => {
        count = 0;
        test = Math.random();
        vi.restoreAllMocks();
    });

    const goOffline = () => vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
    const sentFunctions = (): string[] => network.requests.map(({ body }) => body.wsfunction);

    it('are answered once for all who ask at once, each with a copy of its own', async () => {
        const answers = await Promise.all([get(), get(), site.read<Answer>('get', { test: String(test) })]);
        answers[0].users.push('bo');

        expect(answers.map(({ count }) => count)).toEqual([1, 1, 1]);
        expect(answers[1].users).toEqual(['ana']);
        expect(answers[2].users).toEqual(['ana']);
        expect((await get()).users).toEqual(['ana']);
        expect(count).toBe(1);
    });

    it('use a fresh answer, and an old one when the site gives none', async () => {
        await get();
        expect((await get()).count).toBe(1);

        await site.invalidateWsCacheForKey(cacheKey);
        expect((await get()).count).toBe(2);

        const { oldAnswers } = site;
        await site.invalidateWsCacheForKey(cacheKey);
        goOffline();
        expect((await get()).count).toBe(2);
        expect(site.oldAnswers).toBe(oldAnswers + 1);
        await expect(get(using(ReadingStrategy.ONLY_NETWORK))).rejects.toBeInstanceOf(CoreNetworkError);
        expect(count).toBe(2);
    });

    it('ask again for what was stored while the clock of the device was a month ahead', async () => {
        const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 30 * 86_400_000);
        await get();
        clock.mockRestore();
        expect((await get()).count).toBe(2);
    });

    it.each([
        { seconds: 90, answer: { quizzes: [{ timeopen: 60 }] }, what: 'a quiz has opened', asks: true },
        { seconds: 90, answer: { quizzes: [{ timeopen: 600 }] }, what: 'a quiz opens later', asks: false },
        { seconds: 90, answer: { quizzes: [{ timeopen: -60 }] }, what: 'a quiz was open before', asks: false },
        { seconds: 90, answer: { quizzes: [{ attempts: 60 }] }, what: 'a number is no date', asks: false },
        { seconds: 90, answer: [{ modules: [{ uservisible: false }] }], what: 'an activity is closed', asks: true },
        { seconds: 9, answer: [{ modules: [{ uservisible: false }] }], what: 'it was closed just now', asks: false },
        { seconds: 90, answer: { preventaccessreasons: ['Wait.'] }, what: 'nobody may enter', asks: true },
        { seconds: 90, answer: { preventaccessreasons: [] }, what: 'everybody may enter', asks: false },
    ])('ask again after $seconds seconds if $what: $asks', async ({ seconds, answer, asks }) => {
        const start = Date.now();
        const dates = JSON.stringify(answer, (name, value) =>
            name === 'timeopen' || name === 'attempts' ? Math.round(start / 1000) + value : value,
        );
        server.functions.timed = () => (count++, JSON.parse(dates));
        const read = () => site.read('timed', { test }, { updateFrequency: CoreSite.FREQUENCY_RARELY });

        await read();
        vi.spyOn(Date, 'now').mockReturnValue(start + seconds * 1000);
        expect(await read()).toEqual(JSON.parse(dates));
        expect(count).toBe(asks ? 2 : 1);

        vi.mocked(Date.now).mockReturnValue(start + seconds * 1000 + 5000);
        goOffline();
        expect(await read()).toEqual(JSON.parse(dates));
    });

    it.each([10, -10])('ask again once a date has passed on the site, on a device %i minutes ahead', async minutes => {
        const start = Date.now();
        vi.spyOn(site.clock, 'now').mockImplementation(() => Date.now() - minutes * 60_000);
        const timeclose = Math.round(site.clock.now() / 1000) + 60;
        server.functions.closing = () => ({ count: ++count, timeclose });
        const read = () => site.read('closing', { test }, { updateFrequency: CoreSite.FREQUENCY_RARELY });

        await read();
        vi.spyOn(Date, 'now').mockReturnValue(start + 30_000);
        expect(await read()).toMatchObject({ count: 1 });
        vi.mocked(Date.now).mockReturnValue(start + 90_000);
        expect(await read()).toMatchObject({ count: 2 });
    });

    it("ask again about an activity once a date of the activity's record has passed", async () => {
        const start = Date.now();
        server.functions.lessons = () => ({ lessons: [{ deadline: Math.round(start / 1000) + 60 }] });
        await site.read('lessons', { test }, { component: 'lesson' });
        await get({ component: 'lesson', componentId: 1 });
        await site.read('get', { test, other: 1 }, { component: 'quiz', componentId: 2 });

        vi.spyOn(Date, 'now').mockReturnValue(start + 90_000);
        expect((await get({ component: 'lesson', componentId: 1 })).count).toBe(3);
        await site.read('get', { test, other: 1 }, { component: 'quiz', componentId: 2 });
        expect(count).toBe(3);
    });

    it.each([
        { strategy: ReadingStrategy.ONLY_CACHE, fresh: [1], expired: [1], none: 'fails' },
        { strategy: ReadingStrategy.PREFER_CACHE, fresh: [1], expired: [1], none: [1] },
        { strategy: ReadingStrategy.ONLY_NETWORK, fresh: [2], expired: [2], none: [1] },
        { strategy: ReadingStrategy.PREFER_NETWORK, fresh: [2], expired: [2], none: [1] },
        { strategy: ReadingStrategy.STALE_WHILE_REVALIDATE, fresh: [1], expired: [1, 2], none: [1] },
        { strategy: ReadingStrategy.RENEW, fresh: [2], expired: [2], none: 'fails' },
        { strategy: undefined, fresh: [1], expired: [2], none: [1] },
    ])('follow the reading strategy $strategy', async ({ strategy, fresh, expired, none }) => {
        const preSets = { cacheKey, ...CoreSites.getReadingStrategyPreSets(strategy) };
        const read = async () => {
            try {
                return (await getAll(site.readObservable<Answer>('get', { test }, preSets))).map(({ count }) => count);
            } catch {
                return 'fails';
            }
        };

        expect(await read()).toEqual(none);

        for (const [isInvalidated, result] of [
            [false, fresh],
            [true, expired],
        ]) {
            count = 0;
            await get(using(ReadingStrategy.PREFER_NETWORK));
            if (isInvalidated) {
                await site.invalidateWsCacheForKey(cacheKey);
            }
            expect(await read()).toEqual(result);
        }
    });

    it('leave what they renew with the activity that it belongs to', async () => {
        const owner = { component: `Test ${test}`, componentId: 5 };
        await get(owner);
        await site.invalidateWsCacheForKey(cacheKey);
        expect((await get(using(ReadingStrategy.RENEW))).count).toBe(2);

        await site.deleteComponentFromCache(owner.component, owner.componentId);
        await expect(get(using(ReadingStrategy.ONLY_CACHE))).rejects.toThrow();
    });

    it('give those who join a background update the stored answer too', async () => {
        await get();
        await site.invalidateWsCacheForKey(cacheKey);
        const preSets = using(ReadingStrategy.STALE_WHILE_REVALIDATE);

        const counts: number[] = [];
        await new Promise<void>(complete =>
            site.readObservable<Answer>('get', { test }, preSets).subscribe({
                next: async answer => {
                    counts.push(answer.count);
                    if (counts.length === 1) {
                        const joined = await getAll(site.readObservable<Answer>('get', { test }, preSets));
                        counts.push(...joined.map(({ count }) => count));
                        complete();
                    }
                },
            }),
        );

        expect(counts).toEqual([1, 2, 1, 2]);
        expect(count).toBe(2);
    });

    describe('to a site in trouble, which answers with an empty list', () => {
        const record = { count: 1 };
        const read = async (answer: unknown, preSets?: WSPreSets): Promise<unknown> => {
            server.functions.find = () => answer;

            return site.read('find', { test }, { cacheKey, ...preSets }).catch(() => 'fails');
        };

        it.each([
            { stored: record, answer: [], options: {}, given: record },
            { stored: record, answer: {}, options: {}, given: record },
            { stored: record, answer: [], options: { emergencyCache: false }, given: 'fails' },
            { stored: record, answer: [], options: { mayBeEmpty: true }, given: [] },
            { stored: [1], answer: [], options: {}, given: [] },
            { stored: [1], answer: [], options: { mayBeEmpty: false }, given: [1] },
            { stored: [1], answer: [], options: { mayBeEmpty: async () => false }, given: [1] },
            { stored: [1], answer: [], options: { mayBeEmpty: async () => true }, given: [] },
            { stored: undefined, answer: [], options: { mayBeEmpty: async () => false }, given: 'fails' },
            { stored: undefined, answer: [], options: { mayBeEmpty: false }, given: 'fails' },
            { stored: refuse('closed'), answer: [], options: { cacheErrors: ['closed'] }, given: [] },
            { stored: undefined, answer: [], options: {}, given: [] },
            { stored: undefined, answer: [], options: { typeExpected: 'record' } as const, given: 'fails' },
        ])('give $given after $stored, with $options', async ({ stored, answer, options, given }) => {
            if (stored) {
                await read(stored, options);
                await site.invalidateWsCacheForKey(cacheKey);
            }

            expect(await read(answer, options)).toEqual(given);
            // Nor is it kept.
            const kept = given === 'fails' ? (stored ?? 'fails') : given;
            expect(await read(undefined, { omitExpires: true, forceOffline: true })).toEqual(kept);
        });

        it('keep a list as well when it says nothing to any question', async () => {
            await read([1]);
            await site.invalidateWsCacheForKey(cacheKey);

            const answers = vi.spyOn(network, 'answer').mockReturnValue({ body: [] });
            expect(await read([])).toEqual([1]);
            answers.mockRestore();
            expect(await read([])).toEqual([]);
        });

        it('soon ask again for a list that seldom changes', async () => {
            const preSets = { updateFrequency: CoreSite.FREQUENCY_RARELY };
            expect(await read([], preSets)).toEqual([]);
            expect(await read([1], preSets)).toEqual([]);

            const later = Date.now() + 20 * 60_000;
            vi.spyOn(Date, 'now').mockReturnValue(later);
            expect(await read([1], preSets)).toEqual([1]);
            vi.mocked(Date.now).mockReturnValue(later + 20 * 60_000);
            expect(await read([2], preSets)).toEqual([1]);
        });

        it('take what is written for sent only when it answers something else', async () => {
            server.functions.save = () => [];
            expect(await site.write('save', { test })).toEqual([]);

            const answers = vi.spyOn(network, 'answer').mockReturnValue({ body: [] });
            await expect(site.write('save', { test })).rejects.toMatchObject({ errorcode: 'invalidresponse' });
            answers.mockRestore();
        });
    });

    it('give no empty list for a record, even if an older version of the app has kept one', async () => {
        await site.saveToCache('get', { test }, []);
        expect((await get({ typeExpected: 'record' })).count).toBe(1);

        await site.saveToCache('get', { test }, []);
        goOffline();
        await expect(get({ typeExpected: 'record' })).rejects.toBeInstanceOf(CoreNetworkError);
    });

    it('ask the site for somebody who tries again, and give what is stored when it says nothing', async () => {
        await get();
        await wait(2);
        const tryAgain = async () => {
            // Another part of the page retries too, and finishes first.
            await site.readAnew(() => wait(1));

            return get();
        };
        expect((await site.readAnew(tryAgain)).count).toBe(2);
        expect((await get()).count).toBe(2);

        const answer = vi.spyOn(network, 'answer').mockReturnValue({ status: 503 });
        await wait(2);
        const { oldAnswers } = site;
        expect((await site.readAnew(() => get())).count).toBe(2);
        expect(site.oldAnswers).toBe(oldAnswers + 1);
        answer.mockRestore();

        goOffline();
        await site.readAnew(() => get());
        expect(site.oldAnswers).toBe(oldAnswers + 1);
    });

    it('share only with those who accept the same answers', async () => {
        await get();
        await site.invalidateWsCacheForKey(cacheKey);
        const [old, current] = await Promise.all([get(using(ReadingStrategy.PREFER_CACHE)), get()]);
        expect([old.count, current.count]).toEqual([1, 2]);

        test = Math.random();
        const [missing, found] = await Promise.allSettled([get(using(ReadingStrategy.ONLY_CACHE)), get()]);
        expect([missing.status, found.status]).toEqual(['rejected', 'fulfilled']);
    });

    describe('with an answer that comes late', () => {
        let answerFirst: () => void;
        let answer: typeof network.answer;

        beforeEach(() => {
            answer = network.answer;
            network.answer = async request => {
                const response = server.answer(request);
                if (count === 1) {
                    await new Promise<void>(resolve => (answerFirst = resolve));
                }

                return response;
            };
        });
        afterEach(() => (network.answer = answer));

        /** The site has taken the request, and its answer is on the way. */
        const askFirst = async (): Promise<{ first: Promise<Answer> }> => {
            const first = get();
            await vi.waitFor(() => expect(count).toBe(1));
            count++;

            return { first };
        };

        it("don't let it take the place of a newer one", async () => {
            const { first } = await askFirst();
            expect((await get(using(ReadingStrategy.PREFER_NETWORK))).count).toBe(3);
            answerFirst();
            expect((await first).count).toBe(1);

            expect((await get()).count).toBe(3);
        });

        it.each<[string, () => Promise<void>]>([
            ['that key', () => site.invalidateWsCacheForKey(cacheKey)],
            ['several keys', () => site.invalidateMultipleWsCacheForKey(['Test:other', cacheKey])],
            ['all that begin so', () => site.invalidateWsCacheForKeyStartingWith('Test:')],
            ['everything', () => site.invalidateWsCache()],
        ])("don't take it for what they find after a change: %s", async (_, invalidate) => {
            const { first } = await askFirst();
            await invalidate();
            expect((await get()).count).toBe(3);
            answerFirst();
            expect((await first).count).toBe(1);

            expect((await get()).count).toBe(3);
        });

        it.each<[string, () => Promise<void>, unknown]>([
            [
                'that key',
                () => site.editWsCacheForKey<Answer>(cacheKey, answer => (answer.users = ['bo'])),
                { count: 1, users: ['bo'] },
            ],
            [
                'all that begin so',
                () => site.editWsCacheForKeyStartingWith<Answer>('Test:', answer => (answer.users = ['bo'])),
                { count: 1, users: ['bo'] },
            ],
            ['a whole text', () => site.replaceWsCacheForKey(cacheKey, 'bo'), 'bo'],
        ])('keep it with what the user has changed meanwhile: %s', async (_, edit, kept) => {
            const { first } = await askFirst();
            await edit();
            answerFirst();
            expect(await first).toEqual({ count: 1, users: ['ana'] });

            goOffline();
            expect(await get()).toEqual(kept);
        });

        it('keep it for times without a connection, and ask again before', async () => {
            const { first } = await askFirst();
            await site.invalidateWsCacheForKey(cacheKey);
            answerFirst();
            await first;
            const online = goOffline();
            expect((await get()).count).toBe(1);

            online.mockRestore();
            await vi.waitFor(async () => expect((await get()).count).toBe(3));
        });
    });

    it('of a thousand readers at once are one call, and the page goes on meanwhile', async () => {
        const texts = Array.from({ length: 2000 }, (_, index) => `Text number ${index}`);
        server.functions.long = () => (count++, { texts });
        let turns = 0;
        let firstTurn: number | undefined;
        const read = async (): Promise<object> => {
            const answer = await site.read<object>('long', { test });
            firstTurn ??= turns;

            return answer;
        };
        const watch = setInterval(() => turns++);
        const answers = await Promise.all(Array.from({ length: 1000 }, read));
        clearInterval(watch);

        expect(count).toBe(1);
        expect(new Set(answers).size).toBe(1000);
        // Copying all responses in one task would block the page.
        expect(turns - (firstTurn ?? turns)).toBeGreaterThan(5);
    });

    it('write without looking at stored answers or at reads under way', async () => {
        const [, written] = await Promise.all([get(), site.write<Answer>('get', { test })]);
        expect(written.count + (await site.write<Answer>('get', { test })).count).toBeGreaterThan(3);

        goOffline();
        await expect(site.write('get', { test })).rejects.toBeInstanceOf(CoreNetworkError);
    });

    it('keep the refusals that the reader wants to keep', async () => {
        server.functions.review = () => (count++ ? { open: true } : refuse('noreview'));
        const read = () => site.read('review', { test }, { cacheKey, cacheErrors: ['noreview'] });

        for (let i = 0; i < 2; i++) {
            await expect(read()).rejects.toMatchObject({ errorcode: 'noreview', message: 'Refused: noreview' });
        }
        expect(count).toBe(1);
        await site.invalidateWsCacheForKey(cacheKey);
        expect(await read()).toEqual({ open: true });
    });

    it('forget the stored answer of what the site refuses by now, if the reader wants that', async () => {
        const preSets = { cacheKey, getFromCache: false };
        server.functions.unstable = () => (count++ ? refuse('nopermission') : { open: true });
        const read = (options: WSPreSets) => site.read('unstable', { test }, { ...preSets, ...options });

        expect(await read({})).toEqual({ open: true });
        expect(await read({})).toEqual({ open: true });
        await expect(read({ emergencyCache: false })).rejects.toMatchObject({ errorcode: 'nopermission' });

        network.answer = async () => ({ status: 500 });
        expect(await read({ deleteCacheIfWSError: true })).toEqual({ open: true });
        network.answer = server.answer;
        await expect(read({ deleteCacheIfWSError: true })).rejects.toMatchObject({ errorcode: 'nopermission' });
        await expect(read({})).rejects.toMatchObject({ errorcode: 'nopermission' });
    });

    it("carry the app's language, which doesn't matter to stored answers, and the site's settings", async () => {
        server.functions.get_text = parameters => ({ ...parameters });
        const read = (lang?: string) => site.read('get_text', { test: 1, flag: true }, { lang, filter: false });

        const sent = { test: '1', flag: '1', orvelawssettingfilter: 'false', orvelawssettinglang: 'de_du' };
        expect(await read('de-du')).toEqual(sent);
        expect(await read('en')).toEqual(sent);
    });

    it('go without the language when an old site refuses that to tell about itself', async () => {
        const visitor = new CoreSite(undefined, server.url, site.token);
        network.answer = request =>
            'orvelawssettinglang' in request.body ? { body: refuse('invalidparameter') } : server.answer(request);
        network.requests = [];

        expect(await visitor.fetchSiteInfo()).toMatchObject({ username: 'ana' });
        await expect(visitor.read('get')).rejects.toMatchObject({ errorcode: 'invalidparameter' });
        expect(network.requests).toHaveLength(3);
        network.answer = server.answer;
    });

    it('leave out emoji for a site that has no room for them, and say so', async () => {
        server.functions.add_note = ({ text }) =>
            /\p{Extended_Pictographic}/u.test(text) ? refuse('dmlwriteexception') : { text };
        const write = (text: string) => site.write('add_note', { text });

        expect(await write('Good morning 🌞')).toEqual({ text: 'Good morning ' });
        await vi.waitFor(() => expect(document.querySelector('ion-toast')).not.toBeNull());
        await expect(write('🌞')).rejects.toMatchObject({ errorcode: 'dmlwriteexception' });

        site.cleanUnicode = false;
    });

    describe('with a site that answers several calls in one', () => {
        const times: number[] = [];

        beforeAll(async () => {
            server.functions[BATCH_FUNCTION] = (parameters, user) => ({
                responses: readRequests(parameters).map(({ function: name, arguments: json, settinglang }) => {
                    const answer = server.functions[name]({ ...JSON.parse(json), settinglang }, user) as object;

                    return 'exception' in answer
                        ? { error: true, exception: JSON.stringify(answer) }
                        : { error: false, data: JSON.stringify(answer) };
                }),
            });
            server.functions.double = ({ value, settinglang }) =>
                value === '5' ? refuse('five') : { double: 2 * Number(value), settinglang };
            site.setInfo(await site.fetchSiteInfo());
        });
        beforeEach(() => (network.requests = []));

        /** Sends three calls as one batch, however busy the machine is. */
        const sendTogether = async (begin: () => Promise<unknown>[]): Promise<PromiseSettledResult<unknown>[]> => {
            CoreConfig.patchEnvironment({ wsrequestqueuelimit: 3, wsrequestqueuedelay: 10_000 });
            const results = await Promise.allSettled(begin());
            CoreConfig.resetEnvironment();

            return results;
        };

        afterAll(async () => {
            delete server.functions[BATCH_FUNCTION];
            site.setInfo(await site.fetchSiteInfo());
        });

        it('send ten at once, and the others a moment later; a refused one fails alone', async () => {
            // Long enough for a busy machine to answer the first ten before.
            const delay = 1000;
            CoreConfig.patchEnvironment({ wsrequestqueuedelay: delay });
            const start = performance.now();
            const calls = Array.from({ length: 12 }, (_, value) => site.read('double', { test, value }));
            calls.forEach(call =>
                call.then(
                    () => times.push(performance.now() - start),
                    () => undefined,
                ),
            );
            const results = await Promise.allSettled(calls);
            CoreConfig.resetEnvironment();

            expect(network.requests.map(({ body }) => readRequests(body).length)).toEqual([10, 2]);
            expect(results.map(result => result.status === 'fulfilled' && result.value)).toEqual(
                results.map((_, value) => value !== 5 && { double: 2 * value, settinglang: language }),
            );
            expect(results[5]).toMatchObject({ reason: { errorcode: 'five', name: 'CoreWSError' } });
            expect(times[8]).toBeLessThan(delay);
            expect(times.at(-1)).toBeGreaterThan(delay - 1);
        });

        it('send a single one as it is, and urgent ones at once', async () => {
            await site.read('double', { test, value: 1 });
            await Promise.all([1, 2].map(value => site.write('double', { test, value }, { skipQueue: true })));

            expect(sentFunctions()).toEqual(['double', 'double', 'double']);
        });

        it.each([
            ['crashes', { status: 500 }, 'rejected'],
            ['prints a warning', { body: '<br>Warning {}' }, 'rejected'],
            ['empties the answer', { body: [] }, 'fulfilled'],
        ])('are read one by one when one of them %s, and never written twice', async (_, failure, its) => {
            const answer = network.answer;
            network.answer = request =>
                request.body.wsfunction === BATCH_FUNCTION || request.body.value === '5' ? failure : answer(request);
            const results = await sendTogether(() => [
                ...[5, 6].map(value => site.read('double', { test, value })),
                site.write('double', { test, value: 7 }),
            ]);
            network.answer = answer;

            expect(results.map(({ status }) => status)).toEqual([its, 'fulfilled', 'rejected']);
            expect(sentFunctions().filter(Boolean)).toEqual([BATCH_FUNCTION, 'double', 'double']);
        });

        it.each([
            ['slow', false, 'fulfilled'],
            ['unreachable', true, 'rejected'],
        ])('are read one by one after a timeout only if that can help: the site is %s', async (_, isSilent, read) => {
            const answer = network.answer;
            const clock = vi.spyOn(performance, 'now').mockReturnValue(0);
            const silence = vi.spyOn(site, 'isSilent').mockReturnValue(isSilent);
            network.answer = request => {
                clock.mockReturnValue(CoreWS.getRequestTimeout());

                return request.body.wsfunction === BATCH_FUNCTION ? undefined : answer(request);
            };
            const results = await sendTogether(() => [
                ...[1, 2].map(value => site.read('double', { test, value })),
                site.write('double', { test, value: 7 }),
            ]);
            network.answer = answer;
            clock.mockRestore();
            silence.mockRestore();

            expect(results.map(({ status }) => status)).toEqual([read, read, 'rejected']);
        });

        it('are sent by themselves when the site stops at one that fails', async () => {
            const runAll = server.functions[BATCH_FUNCTION];
            server.functions[BATCH_FUNCTION] = (parameters, user) => {
                const { responses } = runAll(parameters, user) as BatchAnswer;

                return { responses: responses.slice(0, responses.findIndex(({ error }) => error) + 1) };
            };
            const results = await sendTogether(() => [
                ...[5, 6].map(value => site.write('double', { test, value })),
                site.write('double', { test, value: 7 }, { responseExpected: false }),
            ]);
            server.functions[BATCH_FUNCTION] = runAll;

            expect(results.map(({ status }) => status)).toEqual(['rejected', 'fulfilled', 'fulfilled']);
            expect(sentFunctions()).toEqual([BATCH_FUNCTION, 'double', 'double']);
        });

        it('all fail with the call that carries them', async () => {
            const answer = network.answer;
            network.answer = () => undefined;
            const results = await Promise.allSettled([1, 2].map(value => site.read('double', { test, value })));
            network.answer = answer;

            expect(results).toMatchObject(
                [1, 2].map(() => ({ reason: { name: 'CoreSiteError', errorcode: undefined } })),
            );
        });
    });

    describe('with a token that has ended', () => {
        const expired = vi.fn();
        let listener: { off(): void };

        beforeEach(async () => {
            expired.mockClear();
            listener = CoreEvents.on(CoreEvents.SESSION_EXPIRED, expired);
            await get();
            await site.invalidateWsCacheForKey(cacheKey);
        });
        afterEach(async () => {
            listener.off();
            site = await signIn();
        });

        it('go on with a token that came meanwhile', async () => {
            const call = get();
            server.session++;
            site.token = `ana-token-${server.session}`;

            expect((await call).count).toBe(2);
            expect(site.isLoggedOut()).toBe(false);
        });

        it('wait for the sign-in in the browser that brings a new one, but not those of the sign-in itself', async () => {
            server.session++;
            CoreApp.startSSOAuthentication();
            const call = get();
            const visitor = new CoreSite(undefined, server.url, 'refused');
            await expect(visitor.fetchSiteInfo()).rejects.toMatchObject({ errorcode: 'invalidtoken' });

            site.token = `ana-token-${server.session}`;
            CoreApp.finishSSOAuthentication();
            expect((await call).count).toBe(2);
        });

        it('end the session once, though readers get stored answers', async () => {
            server.session++;
            const answers = await Promise.all([get(), get(using(ReadingStrategy.PREFER_NETWORK))]);

            expect(answers.map(({ count }) => count)).toEqual([1, 1]);
            expect(site.isLoggedOut()).toBe(true);
            expect(expired).toHaveBeenCalledExactlyOnceWith({ siteId: site.getId() });
            expect(await CoreSites.getLoggedInSitesIds()).not.toContain(site.getId());
        });

        it("don't end the session of another account, which stays the current one", async () => {
            const other = await signIn('bo');
            server.session++;
            other.token = `bo-token-${server.session}`;
            await get();

            expect([site.isLoggedOut(), other.isLoggedOut()]).toEqual([true, false]);
            expect(expired).not.toHaveBeenCalled();
        });
    });

    it.each([
        ['userdeleted', CoreEvents.USER_DELETED, true],
        ['wsaccessusersuspended', CoreEvents.USER_SUSPENDED, true],
        ['usernotfullysetup', CoreEvents.USER_NOT_FULLY_SETUP, false],
        ['forcepasswordchangenotice', CoreEvents.PASSWORD_CHANGE_FORCED, false],
    ])('tell the app when the site answers "%s"', async (errorcode, event, hasParams) => {
        server.functions.refused = () => refuse(errorcode);
        const received = vi.fn();
        const listener = CoreEvents.on(event, received);
        await site.write('refused', { userid: 8 }).catch(() => undefined);
        listener.off();

        expect(received).toHaveBeenCalledExactlyOnceWith({
            siteId: site.getId(),
            ...(hasParams && { params: { userid: '8', orvelawssettinglang: language } }),
        });
    });

    it('of two accounts never mix', async () => {
        server.functions.whoami = (_, { username }) => ({ username });
        const other = await signIn('bo');
        const read = (account: CoreSite) => account.read('whoami', { test });

        const expected = [{ username: 'ana' }, { username: 'bo' }];
        expect(await Promise.all([read(site), read(other)])).toEqual(expected);
        expect(await Promise.all([read(site), read(other)])).toEqual(expected);
    });
});

/** The calls that one call carries: `requests[0][function]` and so on. */
function readRequests(parameters: Record<string, string>): Record<string, string>[] {
    const requests: Record<string, string>[] = [];

    for (const [name, value] of Object.entries(parameters)) {
        const [, index, member] = /^requests\[(\d+)\]\[(\w+)\]$/.exec(name) ?? [];

        if (index) {
            (requests[Number(index)] ??= {})[member] = value;
        }
    }

    return requests;
}
