/*
 * Tests the way of an answer from the form or the service to a site that functions in memory stand
 * for. `answers`, `allowsUpdates` and `updates` are the state of that site, and network.answer
 * decides what comes back for a request, so a test can lose a reply or put an error in its place.
 * The account is signed in once for all tests; before each one the state is reset and the offline
 * table emptied. Functions of the server are not reset there, so a test that replaces one may have
 * to put the old one back.
 */
import { NgZone } from '@angular/core';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourse } from '@core/features/course/services/course';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreNetwork } from '@core/services/network';
import { CoreOutboxJob } from '@core/services/outbox-job';
import { CoreRefusedWork } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreWS } from '@core/services/ws';
import { CoreEvents } from '@core/singletons/events';
import { CHOICE_SHOW_RESULTS } from '@core/site-protocol/choice';
import { useAccounts } from '../../../../testing/unit/account';
import type { FakeAnswer, SentRequest } from '../../../../testing/unit/network';
import { render } from '../../../../testing/unit/render';
import { AddonModChoiceIndexComponent } from '../components/index/index';
import { AddonModChoice, type ChoiceRecord } from './choice';
import { AddonModChoiceOffline, mergeOfflineAnswer } from './choice-offline';
import { AddonModChoiceSync } from './choice-sync';

const CHOICE = 5;
const COURSE = 7;
/** What waits of the user. */
const OWN = `${CHOICE}#3`;
/**
 * The ids rise with the days. Merged options are sorted by id, so expected counts are listed as
 * Friday, Saturday, Sunday.
 */
const FRIDAY = 1;
const SATURDAY = 2;
const SUNDAY = 3;
/** The teacher has taken it out. */
const REMOVED = 4;
const SUBMIT = 'mod_choice_submit_choice_response';
const REMOVE = 'mod_choice_delete_choice_responses';

describe('an answer to a choice', () => {
    const { app, network, server, signIn } = useAccounts([
        { provide: CORE_SITE_SCHEMAS, useValue: [AddonModChoiceOffline.schema], multi: true },
    ]);

    /** What the site holds. */
    let answers: number[];
    // When false, the site refuses a second answer as long as it holds one.
    let allowsUpdates: boolean;
    let siteId: string;
    /** What the site says to have changed since the answer was given. */
    let updates: string[];
    /** The user's answer before, as the screen shows it. */
    let known: number[] | undefined;

    // A list arrives as separate fields: responses[0]=2 and responses[1]=3 give [2, 3].
    const readResponses = (parameters: Record<string, string>): number[] =>
        Object.entries(parameters)
            .filter(([name]) => name.startsWith('responses['))
            .map(([, value]) => Number(value));
    // Counts removals as well as submissions, and leaves out requests that only read.
    const getSent = (): SentRequest[] =>
        network.requests.filter(({ body }) => [SUBMIT, REMOVE].includes(body['wsfunction']));
    // Resolves to true when the site has the answer and to false when it waits on the device.
    // `known` is read at each call, so a test can set it just before.
    const answer = (...options: number[]): Promise<boolean> =>
        AddonModChoice.submitResponse(CHOICE, 'Which day?', COURSE, options, undefined, known);
    // The connection is missing for this one call. It is back before the test goes on, so a
    // following sync can send.
    const answerOffline = async (...options: number[]): Promise<void> => {
        const connection = vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
        expect(await answer(...options)).toBe(false);
        connection.mockRestore();
    };
    /** Answers the next request that changes something in another way. */
    const interfere = (handle: (request: SentRequest) => FakeAnswer | undefined | Promise<FakeAnswer | undefined>) => {
        // Requests that read go on to the server as usual, so the interference is not used up by
        // them.
        network.answer = request => {
            if (![SUBMIT, REMOVE].includes(request.body['wsfunction'])) {
                return server.answer(request);
            }
            // Reset before the handler runs, not after it, because a handler may put its own
            // function here to affect the requests that follow.
            network.answer = server.answer;

            return handle(request);
        };
    };

    beforeAll(async () => {
        Object.assign(server.functions, {
            mod_choice_get_choices_by_courses: () => ({ choices: [{ id: CHOICE, coursemodule: 50 }], warnings: [] }),
            // Reads `updates` when it is called, so a test can still change the list after this
            // setup. The id 50 is the course module of the choice above.
            core_course_check_updates: () => ({
                instances: [{ id: 50, contextlevel: 'module', updates: updates.map(name => ({ name })) }],
                warnings: [],
            }),
            // REMOVED is not among the options, as if the teacher had taken it out.
            mod_choice_get_choice_options: () => ({
                options: [FRIDAY, SATURDAY, SUNDAY].map(id => ({
                    id,
                    text: `Day ${id}`,
                    checked: answers.includes(id),
                })),
                warnings: [],
            }),
            [SUBMIT]: (parameters: Record<string, string>) => {
                // A core_exception stands for a refusal by the site. It comes before `answers`
                // changes, so a refused request leaves the state alone.
                if (answers.length && !allowsUpdates) {
                    return { exception: 'core_exception', errorcode: 'nopermissions', message: 'You have chosen.' };
                }
                if (readResponses(parameters).includes(REMOVED)) {
                    return { exception: 'core_exception', errorcode: 'invalidoption', message: 'No such option.' };
                }
                // A new answer replaces the old one and does not add to it.
                answers = readResponses(parameters);

                return { answers: [], warnings: [] };
            },
            [REMOVE]: () => {
                // Read before the answers are emptied, because it tells whether there was
                // something to remove.
                const status = answers.length > 0;
                answers = [];

                return { status, warnings: [] };
            },
        });
        siteId = (await signIn()).getId();
    });

    beforeEach(async () => {
        answers = [];
        allowsUpdates = true;
        updates = [];
        // The screen has shown no answer. Tests in which the user changes an earlier answer set
        // their own value.
        known = [];
        network.requests = [];
        network.answer = server.answer;
        // A row left by one test would otherwise be sent by the sync of the next.
        await CoreSites.getRequiredCurrentSite().getDb().deleteRecords(AddonModChoiceOffline.table);
    });

    test('A choice that has not opened yet does not request its results', async () => {
        const { functions } = server;
        const getChoices = functions['mod_choice_get_choices_by_courses'];
        // The opening time is in seconds: the current time plus 86,400 is one day ahead.
        functions['mod_choice_get_choices_by_courses'] = () => ({
            choices: [{ id: CHOICE, coursemodule: 50, name: '', intro: '', timeopen: Date.now() / 1000 + 86_400 }],
            warnings: [],
        });
        // Without this the choice could come from the cache, where it has no opening time.
        await AddonModChoice.invalidateContent(50, COURSE);
        const getResults = vi.spyOn(AddonModChoice.instance, 'getResults');
        const module = { id: 50, instance: CHOICE, modname: 'choice', name: 'Which day?' } as CourseModuleRecord;
        // Rendered inside Angular's zone, so that Angular notices what the screen changes once its
        // requests are answered.
        const screen = app.injector
            .get(NgZone)
            .run(() => render(app, AddonModChoiceIndexComponent, { module, courseId: COURSE }));

        // Waits until the choice has been read. Before that the next expectation would hold merely
        // because nothing had happened yet.
        await vi.waitFor(() => expect(screen.instance.choiceNotOpenYet).toBe(true));
        expect(getResults).not.toHaveBeenCalled();

        getResults.mockRestore();
        functions['mod_choice_get_choices_by_courses'] = getChoices;
        // The choice that opens tomorrow must not stay in the cache for the tests that follow.
        await AddonModChoice.invalidateContent(50, COURSE);
    });

    test('A choice can be downloaded although the site still refuses its results', async () => {
        server.functions['mod_choice_get_choice_results'] = () => ({
            exception: 'core_exception',
            errorcode: 'notopenyet',
            message: 'The choice opens tomorrow.',
        });
        // Makes sure that the site is asked and gives the refusal, instead of results from the
        // cache.
        await AddonModChoice.invalidateAnswers(CHOICE);
        const choice = { id: CHOICE, course: COURSE } as ChoiceRecord;

        // The refusal of the results must not come out of readDetails, or the whole download would
        // fail with it.
        await expect(AddonModChoice.readDetails(choice, {})).resolves.toBeUndefined();
    });

    test('Given without a connection, it is sent once, whoever asks for it', async () => {
        const events: unknown[] = [];
        // Collects the events of all the syncs below, so that a second one for the same answer
        // would show up.
        const listener = CoreEvents.on(AddonModChoiceSync.syncedEvent, data => {
            events.push(data);
        });

        await answerOffline(FRIDAY);
        // Takes the place of Friday in the waiting row, so Friday is not expected at the site at
        // any time.
        await answerOffline(SATURDAY, SUNDAY);
        expect(getSent()).toHaveLength(0);

        // A sync of the whole site and one of this item start together and have to share the work.
        await Promise.all([AddonModChoiceSync.syncSite(siteId, true), AddonModChoiceSync.syncItem(OWN)]);
        await AddonModChoiceSync.syncSite(siteId, true);
        listener.off();

        expect(answers).toEqual([SATURDAY, SUNDAY]);
        // Two answers and three syncs end in a single request: the first answer was replaced, and
        // the last sync finds nothing left.
        expect(getSent()).toHaveLength(1);
        expect(events).toMatchObject([{ syncId: OWN, warnings: [] }]);
    });

    test('Sent right before the connection ended, it is known on the device', async () => {
        // Puts the options into the cache, where the sent answer has to be noted.
        await AddonModChoice.getOptions(CHOICE);
        interfere(request => {
            // From here on every request goes unanswered. The submission itself still reaches the
            // server, so Friday can be known afterwards only from what the device has kept.
            network.answer = () => undefined;

            return server.answer(request);
        });
        expect(await answer(FRIDAY)).toBe(true);
        expect((await AddonModChoice.getOptions(CHOICE)).filter(({ checked }) => checked)).toMatchObject([
            { id: FRIDAY },
        ]);
    });

    test('Once it has been sent, its course reads anew what is done', async () => {
        server.functions['core_course_get_contents'] = () => [{ id: 1, modules: [] }];
        // Searches the whole body, so that a call carried inside another request counts too.
        const countReadings = (): number =>
            network.requests.filter(({ body }) => JSON.stringify(body).includes('core_course_get_contents')).length;
        const readCourse = (): Promise<unknown> => CoreCourse.getSections(COURSE);
        await readCourse();
        // Answered from the cache, which is why one request is counted below.
        await readCourse();
        expect(countReadings()).toBe(1);

        // The listener has to be there before the sync starts. The course is read inside the
        // event, which shows that its old contents are no longer used at that moment.
        const reading = new Promise<unknown>(done => {
            const listener = CoreEvents.on(CoreEvents.COMPLETION_MODULE_VIEWED, ({ courseId }) => {
                listener.off();
                expect(courseId).toBe(COURSE);
                done(readCourse());
            });
        });
        await answerOffline(FRIDAY);
        await AddonModChoiceSync.syncItem(OWN);
        await reading;
        // One reading from before the answer and one from the event.
        expect(countReadings()).toBe(2);
    });

    test('On a dead network the person soon hears that it waits, and it goes when the network lives', async () => {
        // A ping that does not settle stands for a network that is connected but dead. It applies
        // to one call.
        vi.spyOn(CoreWS.instance, 'ping').mockReturnValueOnce(new Promise(() => undefined));
        let revive!: () => void;
        interfere(async request => {
            // Holds the submission back until the test calls revive, which is assigned when the
            // request arrives.
            await new Promise<void>(resolve => (revive = resolve));

            return server.answer(request);
        });
        const start = performance.now();
        expect(await answer(FRIDAY)).toBe(false);
        // It takes 0.7 seconds, and more on a machine that is busy with other tests.
        expect(performance.now() - start).toBeLessThan(2_500);
        // The answer has to be stored although its request is still under way, since nobody knows
        // yet how that will end.
        expect(await AddonModChoiceOffline.find({ choiceid: CHOICE })).toBeDefined();

        // The newest answer is sent last, whatever was on its way.
        const newer = answer(SUNDAY);
        // Lets the request with Friday through while Sunday has already been given.
        revive();
        await newer;
        // Friday may reach the site first, but Sunday has to be what stays there.
        await vi.waitFor(() => expect(answers).toEqual([SUNDAY]));
        // With the network alive again, an answer goes straight to the site.
        expect(await answer(SATURDAY)).toBe(true);
    });

    // None of these replies is a decision of the site about the answer, so it has to wait and must
    // not count as refused. The dml_exception is an exception too, but unlike a core_exception it
    // speaks of a fault in the site.
    test.each([
        { fault: 'no answer', given: undefined },
        { fault: 'a site under repair', given: { status: 503 } },
        { fault: 'a fault of the site', given: { status: 500 } },
        { fault: 'a door in front of the site', given: { status: 403, body: 'Forbidden' } },
        {
            fault: 'a broken database of the site',
            given: { body: { exception: 'dml_exception', errorcode: 'dmlreadexception', message: 'Error reading' } },
        },
        { fault: 'the page of a public network', given: { body: '<html>Sign in</html>' } },
    ])('With $fault it stays on the device until the next time', async ({ given }) => {
        interfere(() => given);
        expect(await answer(FRIDAY)).toBe(false);

        // The first interference was used up by the submission, so the sync needs its own to meet
        // the same fault.
        interfere(() => given);
        // The sync fails as a whole and does not report a warning, which would mean that the
        // answer had been dealt with.
        await expect(AddonModChoiceSync.syncItem(OWN)).rejects.toThrow();
        expect(answers).toEqual([]);

        // Nothing interferes any more, so the same row now arrives.
        expect(await AddonModChoiceSync.syncItem(OWN)).toEqual({ updated: true, warnings: [] });
        expect(answers).toEqual([FRIDAY]);
    });

    test.each([
        { minutes: 5, isHurried: true },
        { minutes: 60, isHurried: false },
        { minutes: -5, isHurried: false },
    ])('$minutes minutes before its choice closes, it is tried every few seconds: $isHurried', async change => {
        // In seconds: 5 minutes are 300 seconds ahead, and -5 is a choice that closed 300 seconds
        // ago.
        const timestamp = Date.now() / 1000 + change.minutes * 60;
        const modules = [{ id: 50, instance: CHOICE, modname: 'choice', dates: [{ label: 'Closes:', timestamp }] }];
        server.functions['core_course_get_contents'] = () => [{ id: 1, modules }];
        await CoreCourse.invalidateSections(COURSE);
        // Loads the sections with the closing date into the device, where the code under test
        // looks the date up after the failure.
        await CoreCourse.getSections(COURSE, false, true);
        // Replaced by an empty function: the call is counted, but nothing is sent by it.
        const hurry = vi.spyOn(CoreOutboxJob.instance, 'sendAtOnce').mockReturnValue();
        // Still runs the real method. The spy only tells when the closing date has been looked up.
        const readEnds = vi.spyOn(CoreCourse.instance, 'getSectionsModules');

        await answerOffline(FRIDAY);
        interfere(() => ({ status: 503 }));
        await expect(AddonModChoiceSync.syncItem(OWN)).rejects.toThrow();
        // Has to come first. In the cases without hurry, zero calls would be true at once, before
        // anything was decided.
        await vi.waitFor(() => expect(readEnds).toHaveBeenCalled());
        // True becomes one expected call and false becomes none.
        await vi.waitFor(() => expect(hurry).toHaveBeenCalledTimes(Number(change.isHurried)));
        vi.restoreAllMocks();
    });

    test('If only the receipt got lost, nobody is told that it was refused', async () => {
        // Sending the answer a second time would now be refused with nopermissions, so the sync
        // has to find out that it has already arrived.
        allowsUpdates = false;
        interfere(request => {
            // The site takes the answer, but its reply is thrown away.
            server.answer(request);

            return undefined;
        });
        expect(await answer(FRIDAY)).toBe(false);

        expect(await AddonModChoiceSync.syncItem(OWN)).toEqual({ updated: true, warnings: [] });
        expect(answers).toEqual([FRIDAY]);
        // Once it is found on the site, the row no longer waits.
        expect(await AddonModChoiceOffline.find({ choiceid: CHOICE })).toBeUndefined();
    });

    test.each([{ isReceiptLost: false }, { isReceiptLost: true }])(
        'Sent in the background, it is there without a connection; receipt lost: $isReceiptLost',
        async ({ isReceiptLost }) => {
            // Fills the cache with options as they are before the answer, so that there is
            // something to update.
            await AddonModChoice.getOptions(CHOICE, { readingStrategy: ReadingStrategy.ONLY_NETWORK });
            await answerOffline(FRIDAY);
            if (isReceiptLost) {
                // `void` drops the reply after the server has handled the request: the site has
                // the answer and the device doesn't know.
                interfere(request => void server.answer(request));
                await expect(AddonModChoiceSync.syncSite(siteId, true)).rejects.toThrow();
            }
            // In the case with the lost receipt, this sync finds the answer on the site; in the
            // other it sends it.
            await AddonModChoiceSync.syncSite(siteId, true);

            // Asked repeatedly, as the cache may be updated a little after the sync has ended.
            // Reading from the cache alone shows that no connection is needed.
            await vi.waitFor(async () => {
                const options = await AddonModChoice.getOptions(CHOICE, {
                    readingStrategy: ReadingStrategy.ONLY_CACHE,
                });
                expect(options.filter(({ checked }) => checked)).toMatchObject([{ id: FRIDAY }]);
            });
        },
    );

    test('Taken back before the site ever had it, it is gone without a word', async () => {
        await answerOffline(FRIDAY);
        // False, because the removal waits on the device like the answer before it.
        expect(await AddonModChoice.deleteResponses(CHOICE, 'Which day?', COURSE)).toBe(false);

        // Counts as done without a warning although the site had nothing to remove.
        expect(await AddonModChoiceSync.syncItem(OWN)).toEqual({ updated: true, warnings: [] });
        expect(answers).toEqual([]);
        expect(await AddonModChoiceOffline.find({ choiceid: CHOICE })).toBeUndefined();
    });

    test('Refused in the background, it is kept for the form, with the reason and the way there', async () => {
        // Gives the course module that belongs to the choice, from which the address of the page
        // is made: mod_choice/7/50.
        server.functions['core_course_get_course_module_by_instance'] = () => ({ cm: { id: 50, course: COURSE } });
        await answerOffline(FRIDAY);
        // A core_exception is a decision of the site, so trying again would not help and the
        // answer is set aside.
        interfere(() => ({ body: { exception: 'core_exception', errorcode: 'choicefull', message: 'Full.' } }));
        await AddonModChoiceSync.syncSite(siteId, true);

        expect(await CoreRefusedWork.getAll(siteId)).toMatchObject([
            { name: 'Which day?', reason: 'Full.', page: `mod_choice/${COURSE}/50` },
        ]);
        // It must not wait any more, but findRefused still gives it, which is where the screen
        // gets the selection to fill in again.
        expect(await AddonModChoiceOffline.find({ choiceid: CHOICE })).toBeUndefined();
        expect(await AddonModChoiceOffline.findRefused({ choiceid: CHOICE })).toMatchObject({
            responses: `[${FRIDAY}]`,
        });
    });

    test('Refused because its option is gone, it is not taken for one that has arrived', async () => {
        // The site offers 1, 2 and 3. Applying [4] to them chooses nothing, which equals the empty
        // answer on the site, so a plain comparison would report that it had arrived.
        await answerOffline(REMOVED);
        await AddonModChoiceSync.syncItem(OWN);

        expect(await AddonModChoiceOffline.findRefused({ choiceid: CHOICE })).toMatchObject({
            responses: `[${REMOVED}]`,
        });
        // Given with a connection, the same answer is refused directly and the caller gets the
        // reason from the site.
        await expect(answer(REMOVED)).rejects.toThrow('No such option.');
    });

    test('Refused at once, the person is told by the screen, and nothing is left to send', async () => {
        interfere(() => ({ body: { exception: 'core_exception', errorcode: 'choicefull', message: 'Full.' } }));

        // The caller learns of the refusal through the rejection, so the screen can show it.
        await expect(answer(SATURDAY)).rejects.toThrow('Full.');
        expect(await AddonModChoiceOffline.find({ choiceid: CHOICE })).toBeUndefined();
        // The refusal is listed even so, but marked as one that the person has already been told.
        expect(await CoreRefusedWork.getAll(siteId)).toMatchObject([{ istold: 1 }]);
    });

    test.each([
        { title: 'One that was given elsewhere since stays, and both are shown' },
        { title: 'The same for an answer that an earlier version of the app has stored', isOld: true },
    ])('$title', async ({ isOld }) => {
        // Undefined leaves the row without `seen`, like a row of an earlier version, so the list
        // of updates has to decide. In the other case the row itself tells that Saturday was
        // known.
        known = isOld ? undefined : [SATURDAY];
        await answerOffline(FRIDAY);
        // Changes the site behind the device's back, as an answer from another device would.
        answers = [SUNDAY];
        // Makes the site report newer answers, which counts for the old row because it has no
        // `seen`.
        updates = ['answers'];
        // The screen has meanwhile read the newer one.
        await AddonModChoice.getOptions(CHOICE, { readingStrategy: ReadingStrategy.ONLY_NETWORK });

        await AddonModChoiceSync.syncItem(OWN);
        // The waiting answer has moved to the refused work, with the reason and the rows needed to
        // compare both.
        const [{ reason, rows }] = await CoreRefusedWork.getAll(siteId);
        expect(reason).toContain('another device');
        expect(await AddonModChoiceSync.findNewerWork(rows, siteId)).toMatchObject({
            onSite: `<p>Day ${SUNDAY}</p>`,
            own: `<p>Day ${FRIDAY}</p>`,
        });
        // The newer answer is untouched, as the sync did not send the older one over it.
        expect(answers).toEqual([SUNDAY]);
    });

    test.each([
        { elsewhere: [SATURDAY], isReplaced: false, isAsked: true },
        { elsewhere: [SATURDAY], isReplaced: true, isAsked: true },
        { elsewhere: [FRIDAY], isReplaced: false, isAsked: false },
    ])('Given on an old page, it replaces $elsewhere only with a yes', async ({ elsewhere, isReplaced, isAsked }) => {
        // With allowupdate the form asks for no confirmation of its own, so a modal that opens
        // below can only be about the newer answer.
        server.functions['mod_choice_get_choices_by_courses'] = () => ({
            choices: [{ id: CHOICE, coursemodule: 50, name: 'Which day?', intro: '', allowupdate: true }],
            warnings: [],
        });
        server.functions['mod_choice_get_choice_results'] = () => ({ options: [], warnings: [] });
        // Makes the screen read the choice defined above and not one from an earlier test.
        await AddonModChoice.invalidateContent(50, COURSE);
        answers = [FRIDAY];
        const module = { id: 50, instance: CHOICE, modname: 'choice', name: 'Which day?' } as CourseModuleRecord;
        const screen = app.injector
            .get(NgZone)
            .run(() => render(app, AddonModChoiceIndexComponent, { module, courseId: COURSE }));
        // The screen must have read Friday before the site changes, because that is the answer it
        // will report as known.
        await vi.waitFor(() => expect(screen.instance.selectedOption.id).toBe(FRIDAY));

        answers = elsewhere;
        // Answers the question with yes or no in place of the user, and counts how often it is
        // asked.
        const ask = vi.spyOn(CoreDomUtils.instance, 'openModal').mockResolvedValue(isReplaced);
        screen.instance.selectedOption = { id: SUNDAY };
        // A no may make saving fail. What matters here is the state of the site afterwards, so the
        // error is dropped.
        await screen.instance.save().catch(() => undefined);
        expect(ask).toHaveBeenCalledTimes(Number(isAsked));
        // Asked and declined, Saturday stays. Asked and agreed, Sunday replaces it. In the third
        // case the site still holds Friday, which the screen knew, so Sunday goes through without
        // a question.
        expect(answers).toEqual(isAsked && !isReplaced ? elsewhere : [SUNDAY]);
        screen.destroy();
        vi.restoreAllMocks();
    });

    test('A clock that is wrong makes no newer answer of the one that the person has changed', async () => {
        answers = [SUNDAY];
        // The site claims that answers changed after the row was stored, as it would with clocks
        // that disagree. The row knows the site's answer from `known`, and that has to outweigh
        // the claim.
        updates = ['answers'];
        known = [SUNDAY];
        await answerOffline(FRIDAY);

        await AddonModChoiceSync.syncItem(OWN);
        // Friday has replaced Sunday, so the claim was not taken for a newer answer.
        expect(answers).toEqual([FRIDAY]);
    });

    test('Another user’s answer is neither sent in this one’s name nor lost', async () => {
        const db = CoreSites.getRequiredCurrentSite().getDb();

        await answerOffline(FRIDAY);
        // Hands the stored row to user 4, so that its key is 5#4 while another user is signed in.
        await db.updateRecords(AddonModChoiceOffline.table, { userid: 4 }, { choiceid: CHOICE });
        await AddonModChoiceSync.syncSite(siteId, true);

        // Asking for the row directly changes nothing either: it is neither sent nor reported as a
        // problem.
        expect(await AddonModChoiceSync.syncItem(`${CHOICE}#4`)).toEqual({ updated: false, warnings: [] });
        expect(getSent()).toHaveLength(0);
        // The row is still there for the user it belongs to.
        expect(await db.countRecords(AddonModChoiceOffline.table)).toBe(1);
    });

    // The first case traced: Sunday is named, so Friday falls from 2 to 1, Saturday from 1 to 0,
    // and Sunday rises from 2 to 3. In the second, 99 matches no option and is ignored. A removal
    // that names nothing clears everything, while one that names Saturday leaves Friday chosen.
    test.each([
        { waiting: { responses: [SUNDAY], deleting: 0 }, checked: [SUNDAY], counts: [1, 0, 3] },
        { waiting: { responses: [FRIDAY, 99], deleting: 0 }, checked: [FRIDAY], counts: [2, 0, 2] },
        { waiting: { responses: [], deleting: 1 }, checked: [], counts: [1, 0, 2] },
        { waiting: { responses: [SATURDAY], deleting: 1 }, checked: [FRIDAY], counts: [2, 0, 2] },
    ])('$waiting shows as $checked', ({ waiting, checked, counts }) => {
        // Listed from Sunday back to Friday, so the expected counts also show that the result is
        // sorted by id.
        const options = [
            { id: SUNDAY, checked: false, countanswers: 2 },
            { id: SATURDAY, checked: true, countanswers: 1 },
            { id: FRIDAY, checked: true, countanswers: 2 },
        ].map(option => ({ ...option, text: '', maxanswers: 0, disabled: false }));
        const merged = mergeOfflineAnswer(options, { ...waiting, responses: JSON.stringify(waiting.responses) });

        expect(merged.filter(option => option.checked).map(({ id }) => id)).toEqual(checked);
        expect(merged.map(({ countanswers }) => countanswers)).toEqual(counts);
    });

    // With results after closing, a closing time of 0 means that the choice does not close, so
    // they stay hidden even from those who have answered. A closing time of 1 lies long past, so
    // they are shown even to those who have not.
    test.each([
        { choice: { showresults: CHOICE_SHOW_RESULTS.NOT }, hasAnswered: true, isShown: false },
        { choice: { showresults: CHOICE_SHOW_RESULTS.ALWAYS }, hasAnswered: false, isShown: true },
        { choice: { showresults: CHOICE_SHOW_RESULTS.AFTER_ANSWER }, hasAnswered: false, isShown: false },
        { choice: { showresults: CHOICE_SHOW_RESULTS.AFTER_ANSWER }, hasAnswered: true, isShown: true },
        { choice: { showresults: CHOICE_SHOW_RESULTS.AFTER_CLOSE, timeclose: 0 }, hasAnswered: true, isShown: false },
        { choice: { showresults: CHOICE_SHOW_RESULTS.AFTER_CLOSE, timeclose: 1 }, hasAnswered: false, isShown: true },
    ])('Results of $choice, answered: $hasAnswered → $isShown', ({ choice, hasAnswered, isShown }) => {
        expect(AddonModChoice.canStudentSeeResults(choice as ChoiceRecord, hasAnswered)).toBe(isShown);
    });
});
