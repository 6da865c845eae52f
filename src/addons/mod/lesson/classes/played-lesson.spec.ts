/*
 * Plays lessons against a simulated site and checks that an answer arrives once, in order, and in
 * the attempt it belongs to, or stays readable on the device. The tests replace the network's
 * answer function to lose receipts, cut the connection or delay a reply, and change the simulated
 * site's state to refuse work or finish attempts elsewhere. A test typically stores a place, opens
 * and launches an attempt, answers pages, and then compares the log of what arrived with what the
 * device still holds. Signed-in site and database are shared between the tests, so the setup
 * before each test empties the tables and starts a new simulated lesson.
 */
import { NgZone } from '@angular/core';
import { provideRouter } from '@angular/router';
import { ReadingStrategy } from '@core/classes/site/types';
import type { SQLiteDB } from '@core/classes/sqlitedb';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { REFUSED_WORK_TABLE } from '@core/services/database/refused-work';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreOutboxJob } from '@core/services/outbox-job';
import { CoreRefusedWork } from '@core/services/refused-work';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { MISSING_RECORD_ERROR_CODE } from '@core/site-protocol/errors';
import {
    LESSON_ACCESS_REASONS,
    LESSON_EOL,
    LESSON_NEXTPAGE,
    LESSON_PAGE_ESSAY,
    LESSON_PAGE_MULTICHOICE,
    LESSON_PAGE_NUMERICAL,
    LESSON_RESULTS,
    TYPE_QUESTION,
} from '@core/site-protocol/lesson';
import { Router } from '@core/singletons/angular';
import { CorePromisedValue } from '@core/utils/promised-value';
import { useAccounts } from '../../../../testing/unit/account';
import type { FakeAnswer } from '../../../../testing/unit/network';
import { render } from '../../../../testing/unit/render';
import { AddonModLessonIndexComponent } from '../components/index/index';
import { AddonModLessonPlayerPage } from '../pages/player/player';
import { SITE_SCHEMA } from '../services/database/offline';
import { AddonModLesson } from '../services/lesson';
import { AddonModLessonOffline } from '../services/lesson-offline';
import { AddonModLessonSync, describeDrafts } from '../services/lesson-sync';
import { PlayedLesson } from './played-lesson';

/**
 * The helper that opens the player passes course 7 and module 50, so the simulated lesson has to
 * carry these same numbers to be found.
 */
const LESSON = 5;
const CHOICE = 51;
const ESSAY = 52;
const NUMBER = 53;
/**
 * The ids are part of the field names: choosing the fish posts a field called answer[511].
 */
const [FISH, REEDS] = [511, 512];
/**
 * Leads on to the essay, while the wrong choice has a jump of 0 and keeps the learner on the same
 * page.
 */
const RIGHT = { [`answer[${FISH}]`]: true };
const WRONG = { [`answer[${REEDS}]`]: true };
/**
 * The field name matches the textarea in the simulated page. The escaped ampersand shows whether
 * the text still reads correctly when it is described later.
 */
const WORDS = { 'answer[text]': '<p>Cold &amp; wonderful</p>' };

/** The site's side of a lesson: a choice of several, and an essay. */
class River {
    /**
     * Given out as the lesson's own setting. When false, the device can't say what comes next, so
     * processing a page without the site rejects and the answer waits.
     */
    isPlayableOffline = true;
    /**
     * Doubles as the number of the current attempt: with 0 finished, the device stores its steps
     * under retake 0. Raising it from a test plays the part of another device that ends the
     * attempt.
     */
    finished = 0;
    lastPage = CHOICE;

    /** Answers and ends, as they came. */
    log: (number | string)[] = [];
    /**
     * The site's count of tries. An answer stored with tries 1 is the second one to its page,
     * which is how it is told from one that has already arrived.
     */
    attempts: { pageid: number; correct: number; answerid: number }[] = [];
    /**
     * While set, answers and ends get this object back and nothing is logged, and the access
     * information reports the lesson as closed.
     */
    refusal?: object;

    /**
     * The choice leads to the essay, and the essay ends the lesson. No page leads to the numerical
     * one, so a test has to read it by its id.
     */
    readonly pages = [
        {
            page: {
                id: CHOICE,
                title: 'What it eats',
                qtype: LESSON_PAGE_MULTICHOICE,
                qoption: true,
                nextpageid: ESSAY,
            },
            answers: [
                { id: FISH, answer: 'Fish', jumpto: LESSON_NEXTPAGE },
                { id: REEDS, answer: '<b>Reeds</b>', jumpto: 0 },
            ],
        },
        {
            page: { id: ESSAY, title: 'Your morning', qtype: LESSON_PAGE_ESSAY, qoption: false, nextpageid: 0 },
            answers: [{ id: 521, answer: '', jumpto: LESSON_EOL }],
        },
        {
            page: { id: NUMBER, title: 'Its length', qtype: LESSON_PAGE_NUMERICAL, qoption: false, nextpageid: 0 },
            answers: [{ id: 531, answer: '1', jumpto: LESSON_EOL }],
        },
    ].map(({ page, answers }) => ({ answers, page: { ...page, type: TYPE_QUESTION, contents: '' } }));

    /**
     * Looks at the name of the first posted field only. An answer with both boxes ticked therefore
     * counts as right when the fish comes first.
     */
    process(parameters: Record<string, string>): object {
        if (this.refusal) {
            return this.refusal;
        }

        // Parameters arrive as strings, while page ids are compared as numbers.
        const pageid = Number(parameters['pageid']);
        const isRight = parameters['data[0][name]'] === `answer[${FISH}]`;
        // An essay ends the lesson whatever it says. Otherwise the right choice goes from 51 to
        // 52, and a wrong one stays at 51.
        this.lastPage = pageid === ESSAY ? LESSON_EOL : isRight ? ESSAY : CHOICE;
        this.log.push(pageid);
        this.attempts.push({ pageid, correct: Number(isRight), answerid: isRight ? FISH : 0 });

        return { newpageid: this.lastPage, inmediatejump: true, messages: [] };
    }

    /**
     * Looking back at a finished attempt must leave no trace, so only a real end is logged and
     * counted.
     */
    finish(isReview: boolean): object {
        if (this.refusal) {
            return this.refusal;
        }
        if (!isReview) {
            this.log.push('end');
            this.finished++;
        }

        // The page id in this address is where looking back begins. One test expects to find page
        // 51 stored for that.
        return { data: [{ name: LESSON_RESULTS.REVIEW, value: `view.php?pageid=${CHOICE}` }], messages: [] };
    }
}

describe('Somebody who plays a lesson', () => {
    const { app, network, server, signIn } = useAccounts([
        { provide: CORE_SITE_SCHEMAS, useValue: [SITE_SCHEMA], multi: true },
        provideRouter([{ path: '**', children: [] }]),
    ]);
    // The simulated functions read this variable at the time of each call, so they can be
    // registered once although every test gets a new instance.
    let river: River;
    let siteId: string;
    let db: SQLiteDB;
    // Collects the attempts so that they are closed after a test even if it fails halfway.
    let opened: PlayedLesson[] = [];

    /** Opens the player, also after the app has ended. */
    const open = async (): Promise<PlayedLesson> => {
        // Nothing is carried over from an earlier instance: what the new one knows comes from the
        // device's storage and the site, as after a restart.
        const played = new PlayedLesson(7, 50, siteId);
        opened.push(played);
        await played.fetchData();

        return played;
    };
    // Page 0 means starting from the beginning, and null leaves it to the launch to find the page.
    const begin = async (pageid: number | null = CHOICE): Promise<PlayedLesson> => {
        // Launching yields nothing unless the stored retake equals the site's number of finished
        // attempts, so the place takes its number from there. Drafts are null, which also wipes
        // those of an earlier place.
        const place = { lessonid: LESSON, retake: river.finished, timestart: 0, pageid, drafts: null };
        await AddonModLessonOffline.setPlace(place, siteId);
        const played = await open();
        await played.launch();

        return played;
    };
    // Reads the page first, as a learner would see it. Tests that cut the connection between
    // seeing and answering call the two steps themselves.
    const answer = async (played: PlayedLesson, pageId: number, fields: object) =>
        played.process(await played.readPage(pageId), { ...fields });
    const loseReceipts = (functionName = 'mod_lesson_process_page'): void => {
        // The site handles the request before its response is dropped, so the answer is in the log
        // although the device hears nothing. Returning undefined stands for a connection that
        // gives no reply.
        network.answer = (request): FakeAnswer | undefined => {
            const response = server.answer(request);

            return request.body['wsfunction'] === functionName ? undefined : response;
        };
    };
    // Undoes any replaced network behaviour. What the simulated site has recorded so far stays.
    const connect = (): void => void (network.answer = server.answer);

    beforeAll(async () => {
        Object.assign(server.functions, {
            mod_lesson_get_lessons_by_courses: () => ({
                lessons: [
                    {
                        id: LESSON,
                        course: 7,
                        coursemodule: 50,
                        name: 'River',
                        allowofflineattempts: river.isPlayableOffline,
                    },
                ],
            }),
            // The number of finished attempts decides which attempt the device believes it is in.
            // A refusal shows up here too, so the lesson looks closed before anything is sent.
            mod_lesson_get_lesson_access_information: () => ({
                attemptscount: river.finished,
                firstpageid: CHOICE,
                lastpageseen: Math.max(river.lastPage, 0),
                leftduringtimedsession: river.attempts.length > 0,
                preventaccessreasons: river.refusal
                    ? [{ reason: LESSON_ACCESS_REASONS.CLOSED, message: 'Closed' }]
                    : [],
            }),
            mod_lesson_get_pages: () => ({ pages: river.pages }),
            // Each page gets the essay's form, whatever its type, since the tests pass the fields
            // themselves.
            mod_lesson_get_page_data: ({ pageid }: Record<string, string>) => ({
                ...river.pages.find(({ page }) => page.id === Number(pageid)),
                pagecontent: '<form><div class="fcontainer"><textarea name="answer[text]"></textarea></div></form>',
                messages: [],
            }),
            // Without this the device couldn't work out where "next page" leads: for page 51 it is
            // 52.
            mod_lesson_get_pages_possible_jumps: () => ({
                jumps: [{ pageid: CHOICE, jumpto: LESSON_NEXTPAGE, calculatedjump: ESSAY }],
            }),
            mod_lesson_get_questions_attempts: () => ({ attempts: river.attempts }),
            mod_lesson_get_content_pages_viewed: () => ({ pages: [] }),
            mod_lesson_launch_attempt: () => ({ messages: [] }),
            mod_lesson_process_page: (parameters: Record<string, string>) => river.process(parameters),
            mod_lesson_finish_attempt: ({ review }: Record<string, string>) => river.finish(review === '1'),
        });
        const site = await signIn();
        [siteId, db] = [site.getId(), site.getDb()];
    });

    beforeEach(async () => {
        // Has to come before the sign-in below, because the simulated functions read from it.
        river = new River();
        connect();
        // Cached replies of the previous test would otherwise tell of attempts that the new site
        // side has never seen.
        await (await signIn()).invalidateWsCache();
        // The sync times and the refused work are not among the lesson's own tables, so they are
        // named separately.
        await Promise.all(
            [...SITE_SCHEMA.tables!, { name: 'sync' }, { name: REFUSED_WORK_TABLE }].map(({ name }) =>
                db.deleteRecords(name),
            ),
        );
    });

    afterEach(() => {
        // Has to be in place before the attempts are closed, so that closing them can't send
        // anything through the outbox into the next test. Restoring the mocks comes last because
        // it removes this one as well.
        vi.spyOn(CoreOutboxJob.instance, 'sendAtOnce').mockReturnValue();
        opened.forEach(played => played.close());
        opened = [];
        vi.restoreAllMocks();
    });

    test.each([
        [true, CHOICE, RIGHT, ESSAY],
        [false, CHOICE, RIGHT, ESSAY],
        [false, ESSAY, WORDS, LESSON_EOL],
    ])(
        'answers once when the receipt got lost and the app has ended, and goes on behind that (without a connection: %s, page %d)',
        async (isPlayableOffline, pageId, fields, nextPageId) => {
            // In the first row the device judges the answer itself and goes on. In the other two
            // only the site can say what comes next.
            river.isPlayableOffline = isPlayableOffline;
            const played = await begin(pageId);
            loseReceipts();
            const answered = answer(played, pageId, fields);
            // The same loss has two outcomes: a lesson that can be played on the device resolves,
            // and the other one rejects but keeps the answer.
            await (isPlayableOffline ? answered : expect(answered).rejects.toThrow());
            played.close();

            connect();
            // Opening sends what waits before it asks where the learner stands. The right choice
            // on 51 therefore continues at 52, and the answered essay at the end of the lesson.
            expect((await (await open()).launch())?.pageId).toBe(nextPageId);
            // A second entry would mean that the waiting answer was counted twice.
            expect(river.log).toEqual([pageId]);
        },
    );

    test('goes on with what the device has while the site is in trouble', async () => {
        const before = await begin();
        await answer(before, CHOICE, WRONG);
        before.close();

        // The site is reachable but gives only errors, which must not be taken for a refusal: the
        // attempt continues on the device with what was stored before.
        network.answer = () => ({ status: 503 });
        const played = await begin();
        expect(await answer(played, CHOICE, RIGHT)).toMatchObject({ newpageid: ESSAY });

        connect();
        played.close();
        await AddonModLessonSync.syncLesson(LESSON, false, siteId);
        // The first entry is the wrong try from before the trouble, the second the right one that
        // was made on the device.
        expect(river.log).toEqual([CHOICE, CHOICE]);
    });

    test('hears what became of an answer whose receipt got lost', async () => {
        river.isPlayableOffline = false;
        const played = await begin();
        loseReceipts();
        await expect(answer(played, CHOICE, WRONG)).rejects.toThrow();

        connect();
        // The answer went through the first time, so it isn't posted again. The device judges it
        // afterwards with the number of tries known then, and the wrong choice gives back page 51.
        expect(await answer(played, CHOICE, WRONG)).toMatchObject({ correctanswer: false, newpageid: CHOICE });
        expect(river.log).toEqual([CHOICE]);
        // A different answer to the same page must still go out as a new try once the earlier one
        // is settled.
        expect(await answer(played, CHOICE, RIGHT)).toMatchObject({ newpageid: ESSAY });
    });

    test('has the next try counted when the connection ended right after the one before', async () => {
        const first = await begin();
        // Fills the cache while the site still answers. The second visit has nothing else to count
        // tries from.
        await AddonModLesson.readRetake(LESSON, 0, { siteId });
        let isCut = false;
        network.answer = request => {
            // The flag is read before it is set, so the first processed page still gets its reply
            // and only later requests fail. The device thus knows that its answer arrived, but
            // can't fetch the new list of attempts.
            const response = isCut ? undefined : server.answer(request);
            isCut ||= request.body['wsfunction'] === 'mod_lesson_process_page';

            return response;
        };
        await answer(first, CHOICE, WRONG);
        first.close();

        const second = await begin();
        await answer(second, CHOICE, WRONG);
        // By this number it is told from the one that has arrived.
        expect(await AddonModLessonOffline.getRetakeAttempts(LESSON, 0, siteId)).toMatchObject([{ tries: 1 }]);
        second.close();
        connect();
        await AddonModLessonSync.syncLesson(LESSON, false, siteId);
        // Had the second try also been stored with tries 0, it would look like the one the site
        // already has and would never be sent.
        expect(river.log).toEqual([CHOICE, CHOICE]);
    });

    test('has a try counted once when an answer from before comes late and tells of it already', async () => {
        const played = await begin();
        // Holds back a reply that was requested before the answer was given.
        const late = new CorePromisedValue<FakeAnswer>();
        let isCut = false;
        network.answer = request => {
            if (request.body['wsfunction'] === 'mod_lesson_get_questions_attempts' && !isCut) {
                return late;
            }

            const response = isCut ? undefined : server.answer(request);
            isCut ||= request.body['wsfunction'] === 'mod_lesson_process_page';

            return response;
        };
        const options = { siteId, readingStrategy: ReadingStrategy.ONLY_NETWORK };
        // Started on purpose without waiting, so that this read overlaps with the answer below.
        const read = AddonModLesson.getQuestionsAttemptsOnline(LESSON, 0, options);
        await answer(played, CHOICE, WRONG);
        // By now the list already contains the answer. The device has counted the same try itself,
        // so adding its own to this late reply would give 2.
        late.resolve({ body: { attempts: river.attempts } });
        await read;

        // The connection is cut since the answer, so this can only come from what the device has
        // stored.
        expect(await AddonModLesson.getQuestionsAttemptsOnline(LESSON, 0, { siteId })).toHaveLength(1);
    });

    test('keeps an answer to which the site has said nothing that means anything', async () => {
        river.isPlayableOffline = false;
        const played = await begin();
        // The request never gets to the simulated lesson, and an empty object comes back with a
        // success status. Taking that for a receipt would lose the answer.
        network.answer = request =>
            request.body['wsfunction'] === 'mod_lesson_process_page'
                ? { status: 200, body: '{}' }
                : server.answer(request);
        await expect(answer(played, CHOICE, RIGHT)).rejects.toThrow();

        connect();
        expect(await answer(played, CHOICE, RIGHT)).toMatchObject({ newpageid: ESSAY });
        expect(river.log).toEqual([CHOICE]);
    });

    test('finds what stands half-written, also after a look at another page', async () => {
        const played = await begin();
        await played.keepDraft(ESSAY, WORDS);
        // Changes only the page of the stored place. The drafts are written along with it, so the
        // essay's text has to survive.
        await played.keepPlace(CHOICE);
        played.close();

        const again = await open();
        expect((await again.launch())?.pageId).toBe(CHOICE);
        expect(again.getDraft(ESSAY)).toEqual(WORDS);
        await answer(again, ESSAY, WORDS);
        // Storing an answer removes its draft, or the learner would find the text again on a page
        // that is done.
        expect(again.getDraft(ESSAY)).toBeUndefined();
    });

    test('has the essay handed in that stands there when the time is up, and begins no other attempt', async () => {
        const played = await begin(ESSAY);
        // Nobody has tapped the button, so the text is passed along with the end and has to be
        // sent before it.
        await played.finish(true, { data: await played.readPage(ESSAY), fields: WORDS });
        expect(river.log).toEqual([ESSAY, 'end']);

        // No draft is left, so the place is deleted, and without a place the launch leaves the
        // decision about another attempt to the learner.
        expect(await (await open()).launch()).toBeUndefined();
    });

    test('has what stood half-written on another page when the attempt ended: in the next one, or where it can be read', async () => {
        const played = await begin();
        await played.keepDraft(ESSAY, WORDS);
        await answer(played, CHOICE, RIGHT);
        await played.finish();

        // The leftover draft is kept under a retake number that matches no attempt, so launching
        // gives nothing although a place exists.
        expect(await (await open()).launch()).toBeUndefined();
        const place = (await AddonModLessonOffline.getPlace(LESSON, siteId))!;
        expect(await describeDrafts(place, siteId)).toMatch(/Your morning.*Cold &amp; wonderful/);
    });

    test('can look at an attempt again when the receipt for its end got lost', async () => {
        const played = await begin();
        loseReceipts('mod_lesson_finish_attempt');
        // The site has ended the attempt, but without its reply the device can only report the end
        // as one that still waits.
        expect(await played.finish()).toMatchObject({ offline: true });
        played.close();

        connect();
        await AddonModLessonSync.syncLesson(LESSON, false, siteId);
        // The later sync must recognise that the attempt has already ended, since a second end
        // would be logged as well.
        expect(river.log).toEqual(['end']);
        expect(await AddonModLessonOffline.getRetakeFinishedInSync(LESSON, siteId)).toMatchObject({ pageid: CHOICE });
    });

    test('can begin the next attempt without a connection, though the app was closed at the end of this one', async () => {
        const played = await begin();
        await answer(played, CHOICE, RIGHT);
        await played.finish();
        const options = { siteId, readingStrategy: ReadingStrategy.ONLY_CACHE };
        // Finishing doesn't wait for the new access information to be stored, hence the polling.
        // Reading only from the cache proves that the device has it before the connection goes.
        await expect
            .poll(async () => (await AddonModLesson.getAccessInformation(LESSON, options)).attemptscount)
            .toBe(1);

        vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
        network.answer = () => undefined;

        // The place now belongs to retake 1, so this works only if the cached number of finished
        // attempts is 1 too.
        expect((await (await begin()).readPage(CHOICE)).page?.id).toBe(CHOICE);
    });

    test.each([
        { minutes: 5, what: 'a pause' },
        { minutes: -55, what: 'one in which the clock was put back' },
    ])('begins no other attempt with an answer after this one was finished elsewhere: $what', async ({ minutes }) => {
        const played = await begin();
        const page = await played.readPage(CHOICE);
        // Happens after the page was read, so the attempt still believes that it is number 0.
        river.finished++;
        const now = Date.now();
        vi.spyOn(Date, 'now').mockReturnValue(now + minutes * 60_000);

        await expect(played.process(page, RIGHT)).rejects.toThrow('finished on another device');
        await played.finish();
        // Neither the answer nor the end may go out, because the site would count them towards a
        // new attempt.
        expect(river.log).toEqual([]);
        // The rejected answer is back on its page as a draft.
        expect(played.getDraft(CHOICE)).toEqual(RIGHT);
    });

    test('goes on with what was written in another tab of the menu since the door was opened', async () => {
        river.isPlayableOffline = false;
        await begin(ESSAY);
        const module = { id: 50, instance: LESSON, modname: 'lesson', name: 'River' } as CourseModuleRecord;
        const door = app.injector
            .get(NgZone)
            .run(() => render(app, AddonModLessonIndexComponent, { module, courseId: 7 }));
        const goOn = await vi.waitFor(() => {
            const button = door.location.nativeElement.querySelector('core-tab ion-button');
            expect(button).not.toBeNull();

            return button as HTMLElement;
        });
        // The entry page was rendered before this was written and still knows the older place.
        // Continuing from there must not overwrite the draft.
        await (await begin(ESSAY)).keepDraft(ESSAY, WORDS);

        vi.spyOn(CoreNavigator.instance, 'isStaying').mockReturnValue(true);
        const openPlayer = vi.spyOn(CoreNavigator.instance, 'navigateToSitePath').mockResolvedValue(true);
        goOn.click();
        await vi.waitFor(() => expect(openPlayer).toHaveBeenCalled());
        const again = await open();
        expect((await again.launch())?.pageId).toBe(ESSAY);
        expect(again.getDraft(ESSAY)).toEqual(WORDS);
        door.destroy();
    });

    test('has an essay once that was refused on its page: where it can be read, and then on the page again', async () => {
        const played = await begin(ESSAY);
        river.refusal = { exception: 'core_exception', errorcode: LESSON_ACCESS_REASONS.CLOSED, message: 'Closed' };
        // A refusal on the page gives the answer back as a draft instead of moving it to the
        // refused work, so the essay exists in one place only.
        await expect(answer(played, ESSAY, WORDS)).rejects.toThrow('Closed');
        await played.keepDraft(CHOICE, RIGHT);
        await played.keepPlace(ESSAY);
        played.close();
        const place = (await AddonModLessonOffline.getPlace(LESSON, siteId))!;
        // A ticked choice is no written text, so the fish must not show up beside the essay.
        expect(await describeDrafts(place, siteId)).toMatch(/^(?!.*Fish).*Your morning.*Cold &amp; wonderful/);

        river.refusal = undefined;
        const again = await open();
        expect((await again.launch())?.pageId).toBe(ESSAY);
        await answer(again, ESSAY, again.getDraft(ESSAY)!);
        expect(river.log).toEqual([ESSAY]);
        expect(await CoreRefusedWork.getAll(siteId)).toEqual([]);
    });

    test('leaves the page when the lesson has closed before the time was up: what stood there is kept once', async () => {
        // Leaves a place on the device for the page to continue from. Without it, launching would
        // find no attempt.
        (await begin(ESSAY)).close();
        await Router.navigateByUrl('/player?courseId=7&cmId=50');
        const page = app.injector.get(NgZone).run(() => render(app, AddonModLessonPlayerPage));
        const { instance } = page;
        // The editor appears only once the question has been loaded, and before that there is no
        // form to fill in.
        await vi.waitFor(() => expect(page.location.nativeElement.querySelector('[contenteditable]')).not.toBeNull());
        instance['questionForm'].setValue(WORDS as object);
        river.refusal = { exception: 'core_exception', errorcode: LESSON_ACCESS_REASONS.CLOSED, message: 'Closed' };
        const openPage = vi.spyOn(CoreNavigator.instance, 'navigateToSitePath').mockResolvedValue(true);

        expect(await instance.end()).toBe(true);
        expect(openPage).toHaveBeenCalledWith('mod_lesson/7/50');
        page.destroy();
        expect(await CoreRefusedWork.getAll(siteId)).toMatchObject([{ text: expect.stringContaining('wonderful') }]);
        // The text has moved to the refused work. A place that remained would keep it a second
        // time.
        expect(await AddonModLessonOffline.getPlace(LESSON, siteId)).toBeUndefined();
    });

    test('keeps an attempt that was made without a connection while another device has finished it', async () => {
        const connection = vi.spyOn(CoreNetwork.instance, 'isOnline');
        const played = await begin();
        // Read while there is still a connection, so that only the answer and the end are made
        // without one.
        const page = await played.readPage(CHOICE);
        connection.mockReturnValue(false);
        await played.process(page, RIGHT);
        await played.finish();
        played.close();

        connection.mockReturnValue(true);
        // The device's steps belong to retake 0, which is now closed on the site. They would fit
        // into no attempt but a new one.
        river.finished++;
        await AddonModLessonSync.syncLesson(LESSON, false, siteId);
        expect(river.log).toEqual([]);
        expect(await CoreRefusedWork.getAll(siteId)).toMatchObject([{ text: expect.stringContaining('Fish') }]);
        // The end never reached the site, so there is nothing to offer for looking back.
        expect(await AddonModLessonOffline.getRetakeFinishedInSync(LESSON, siteId)).toBeUndefined();
    });

    test('has an answer sent that waits before the attempt ends', async () => {
        river.isPlayableOffline = false;
        const played = await begin();
        const page = await played.readPage(CHOICE);
        network.answer = () => undefined;
        // The answer stays on the device as unsent, and the attempt doesn't switch to playing
        // without the site.
        await expect(played.process(page, RIGHT)).rejects.toThrow();

        connect();
        // Finishing sees the waiting answer and lets the sync send both. Had the end gone first,
        // the answer would fall into the next attempt.
        await played.finish(true);
        // On a slow site, the learner doesn't wait for that.
        await expect.poll(() => river.log, { timeout: 10_000 }).toEqual([CHOICE, 'end']);
    });

    test.each([
        { isAnswered: true, pageId: ESSAY, fields: WORDS, text: /Your morning.*wonderful/ },
        { isAnswered: false, pageId: ESSAY, fields: WORDS, text: /Your morning.*wonderful/ },
        { isAnswered: false, pageId: NUMBER, fields: { answer: '<1 m?' }, text: /Its length.*&lt;1 m\?/ },
    ])(
        'can read and copy what was written in a lesson that was deleted since: page $pageId (answered: $isAnswered)',
        async ({ isAnswered, pageId, fields, text }) => {
            const connection = vi.spyOn(CoreNetwork.instance, 'isOnline');
            const played = await begin();
            const page = await played.readPage(pageId);
            connection.mockReturnValue(false);
            // Covers both forms in which words can wait: as a stored step, or as a draft within
            // the place.
            await (isAnswered ? played.process(page, fields) : played.keepDraft(pageId, fields));
            played.close();

            connection.mockReturnValue(true);
            const record = { exception: 'dml_missing_record_exception', errorcode: MISSING_RECORD_ERROR_CODE };
            const { functions } = server;
            // Only the lesson functions report that the record is gone. The rest of the site keeps
            // working, so this isn't taken for a site in trouble.
            server.functions = Object.fromEntries(
                Object.entries(functions).map(([name, answer]) => [
                    name,
                    name.startsWith('mod_lesson_') ? () => ({ ...record, message: 'Gone' }) : answer,
                ]),
            );
            // The functions are registered once for all tests, so they are put back even if the
            // sync fails.
            await AddonModLessonSync.syncSite(siteId, true).finally(() => (server.functions = functions));

            expect(await CoreRefusedWork.getAll(siteId)).toMatchObject([
                { text: expect.stringMatching(text), reason: 'Gone', page: null },
            ]);
            // What was moved to the refused work must not also stay among the lesson's own texts.
            expect(await AddonModLessonOffline.getWritten(siteId)).toEqual([]);
        },
    );

    test('keeps no other work waiting, in however many lessons something stands half-written', async () => {
        const place = { retake: 0, timestart: 0, pageid: ESSAY, drafts: JSON.stringify({ [ESSAY]: WORDS }) };
        await AddonModLessonOffline.setPlace({ ...place, lessonid: LESSON }, siteId);
        await AddonModLessonOffline.setPlace({ ...place, lessonid: LESSON + 1 }, siteId);
        const asked: string[] = [];
        // Replaced at once, since the function given to a promise runs immediately. The first
        // value only satisfies the type.
        let goOn = (): void => undefined;
        const isSlow = new Promise<void>(resolve => (goOn = resolve));
        network.answer = async request => {
            asked.push(request.body['lessonid']);
            await isSlow;

            return server.answer(request);
        };

        const syncing = AddonModLessonSync.syncSite(siteId, true);
        // Both lessons must have asked before either gets a reply, so one slow lesson can't hold
        // up the next. The replies are released even if this fails, or the sync would never end.
        await vi.waitFor(() => expect(asked).toEqual([`${LESSON}`, `${LESSON + 1}`])).finally(goOn);
        await syncing;
    });

    describe('whose answer was refused in the middle of an attempt', () => {
        const closed = { exception: 'core_exception', errorcode: LESSON_ACCESS_REASONS.CLOSED, message: 'Closed' };
        const goOn = async (): Promise<number | undefined> => (await (await open()).launch())?.pageId;

        // Runs after the outer setup and leaves one refused answer to page 51, while the stored
        // place is already at page 52. The refusal is lifted at the end, so each test decides
        // whether the site accepts it now.
        beforeEach(async () => {
            const played = await begin();
            const page = await played.readPage(CHOICE);
            const connection = vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
            await played.process(page, RIGHT);
            played.close();

            connection.mockRestore();
            river.refusal = closed;
            await AddonModLessonSync.syncLesson(LESSON, false, siteId);
            river.refusal = undefined;
        });

        // With a connection the refused answer goes out on opening. Without one it is only queued,
        // and the essay has to line up behind it.
        test.each([true, false])('has it sent before the later answers (with a connection: %s)', async isOnline => {
            const connection = vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(isOnline);
            const played = await open();
            expect((await played.launch())?.pageId).toBe(ESSAY);
            await answer(played, ESSAY, WORDS);
            played.close();

            connection.mockRestore();
            await AddonModLessonSync.syncLesson(LESSON, false, siteId);
            expect(river.log).toEqual([CHOICE, ESSAY]);
            expect(await CoreRefusedWork.getAll(siteId)).toEqual([]);
        });

        test('gets the question again when the site refuses the answer once more', async () => {
            river.refusal = closed;

            // The stored place said page 52, but the site has no answer to 51. The place is reset,
            // or the learner would skip a question.
            expect(await goOn()).toBe(CHOICE);
            expect(await CoreRefusedWork.getAll(siteId)).toHaveLength(1);
        });

        test('gets the question again after deleting the answer', async () => {
            const [{ source, row }] = await CoreRefusedWork.getAll(siteId);
            // With the answer gone for good, the place must fall back as well, since page 51 is
            // open again.
            await AddonModLessonSync.discard(source, JSON.parse(row) as object, siteId);

            expect(await goOn()).toBe(CHOICE);
        });

        test('does not have it sent after starting again and answering anew', async () => {
            // Page 0 marks a new start, so the refused answer is set aside rather than queued. It
            // is left behind for good with the first new answer to a question.
            const played = await begin(0);
            await answer(played, CHOICE, RIGHT);
            played.close();

            expect(await goOn()).toBe(ESSAY);
            expect(river.log).toEqual([CHOICE]);
        });

        test('can read it, but not add it to answers that were given since', async () => {
            const played = await begin(0);
            await answer(played, ESSAY, WORDS);
            played.close();

            const [refused] = await CoreRefusedWork.getAll(siteId);
            // Whether this rejects doesn't matter here. What counts is that neither it nor
            // reopening the lesson sends the old answer.
            await AddonModLessonSync.sendAgain(refused.rows, siteId).catch(() => undefined);
            await goOn();
            expect(river.log).toEqual([ESSAY]);
            expect(await CoreRefusedWork.getAll(siteId)).toMatchObject([
                {
                    text: expect.stringContaining('Fish'),
                    reason: 'You have answered these questions again since then.',
                },
            ]);
        });
    });

    test.each([true, false])(
        'has answers sent to the next attempt after the teacher has deleted one (refused before: %s)',
        async isRefused => {
            // The steps are stored under retake 2. Once the teacher has deleted an attempt, the
            // site counts 1, so they have to move to that number.
            river.finished = 2;
            const played = await begin();
            const page = await played.readPage(CHOICE);
            const connection = vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
            await played.process(page, RIGHT);
            await played.finish();
            played.close();
            connection.mockRestore();

            const closed = { exception: 'core_exception', errorcode: LESSON_ACCESS_REASONS.CLOSED, message: 'Closed' };
            river.refusal = isRefused ? closed : undefined;
            await (isRefused && AddonModLessonSync.syncLesson(LESSON, false, siteId));
            river.refusal = undefined;
            river.finished = 1;
            // Set up after the attempt was begun, so it sees only the launch that the sending
            // itself makes on the site.
            const launch = vi.spyOn(AddonModLesson.instance, 'launchRetake');

            const [refused] = await CoreRefusedWork.getAll(siteId);
            if (isRefused) {
                expect(await AddonModLessonSync.sendAgain(refused.rows, siteId)).toBe(true);
            } else {
                await AddonModLessonSync.syncLesson(LESSON, false, siteId);
            }
            expect(launch).toHaveBeenCalled();
            expect(river.log).toEqual([CHOICE, 'end']);

            // Nothing is left that would begin another attempt.
            launch.mockClear();
            // A forgotten step or end would launch an attempt that the learner never started.
            await AddonModLessonSync.syncSite(siteId, true);
            expect(launch).not.toHaveBeenCalled();
        },
    );

    test.each(['sending it again', 'going on with the lesson'])(
        'can read what the site has refused, and has all of it sent in its order by %s',
        async way => {
            const connection = vi.spyOn(CoreNetwork.instance, 'isOnline');
            const played = await begin();
            // Both pages are read beforehand, while the site can still be reached.
            const pages = [await played.readPage(CHOICE), await played.readPage(ESSAY)];
            connection.mockReturnValue(false);
            // Ticks both boxes, so the description of the refused work has to list two choices for
            // one question.
            await played.process(pages[0], { ...RIGHT, ...WRONG });
            await played.process(pages[1], WORDS);
            await played.finish();
            played.close();

            connection.mockReturnValue(true);
            // The site would take the rest, and grade the attempt without the first answer.
            const closed = { exception: 'core_exception', errorcode: LESSON_ACCESS_REASONS.CLOSED, message: 'Closed' };
            // Refuses a single call and lets later ones through, unlike the lasting refusal used
            // elsewhere. An empty log therefore proves that the essay and the end were held back
            // on the device.
            vi.spyOn(river, 'process').mockReturnValueOnce(closed);
            await AddonModLessonSync.syncLesson(LESSON, false, siteId);
            expect(river.log).toEqual([]);
            const [refused, ...others] = await CoreRefusedWork.getAll(siteId);
            // Both answers and the end form one entry, so they can only be sent again together.
            expect(others).toEqual([]);
            expect(refused.text).toMatch(
                /What it eats.*Fish.*<b>Reeds<\/b>.*Your morning.*Cold &amp; wonderful.*the end/s,
            );

            if (way === 'sending it again') {
                await AddonModLessonSync.sendAgain(refused.rows, siteId);
            } else {
                // There is nothing left to go on with.
                expect(await (await begin(null)).launch()).toBeUndefined();
            }
            expect(river.log).toEqual([CHOICE, ESSAY, 'end']);
            expect(await CoreRefusedWork.getAll(siteId)).toEqual([]);
        },
    );
});
