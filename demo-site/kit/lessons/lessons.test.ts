/*
 * Walks through two demo lessons and checks that the site and the app agree on the next page, on
 * what is said of each answer, on the grade and on the progress. Each way becomes one test: the
 * learner launches an attempt, then sends every answer to the site and has the app judge the same
 * fields. Tries and answered pages pile up on both sides, so the steps of a way depend on their
 * order. At the end both are held against the same fixed numbers.
 */
import assert from 'node:assert/strict';
import test from 'node:test';
import { type GradedAttempt, gradeAttempts } from '../../../src/addons/mod/lesson/judge/grade';
import { createPagesIndex } from '../../../src/addons/mod/lesson/judge/jumps';
import { calculateProgress } from '../../../src/addons/mod/lesson/judge/progress';
import { judgePage } from '../../../src/addons/mod/lesson/judge/tries';
import type {
    LessonAccessInfo,
    LessonPageAnswer,
    LessonPageData,
    LessonPageListEntry,
    LessonPossibleJump,
    LessonPossibleJumps,
    LessonProcessResult,
    LessonRecord,
} from '../../../src/addons/mod/lesson/services/types';
import {
    LESSON_EOL,
    LESSON_PAGE_ESSAY,
    LESSON_PAGE_MATCHING,
    LESSON_PAGE_NUMERICAL,
    LESSON_PAGE_SHORTANSWER,
    TYPE_QUESTION,
} from '../../../src/core/site-protocol/lesson';
import { lessonGrades } from '../../content/activities/lesson';
import { STUDENT_ID } from '../../content/people';
import { useSite, type TestSite } from '../../testing';

// The site and the app judge lessons by rules of their own, so that somebody can go on without a connection. Here both take
// the same ways: where they differ, one of them is wrong.

type Given = string | string[] | Record<string, string>;

/** A page, what is answered there, and the page that comes next. Behind it what else is said. */
type Step = [page: string, answer: Given, next: string, said?: string];

/**
 * Stands in the steps for the end of the lesson, which has no page and so no title.
 */
const END = 'END';
const RIVER = 1;
const TEST = 2;
/**
 * Sent with the calls for either lesson, so that no test has to know which one asks for it.
 */
const PASSWORD = 'wading-boots-7';

/**
 * Grades and progress are in percent. The straight way has seven questions and six right tries, as
 * an essay is not right before it is graded: 6 / 7 gives 85.71429. The wrong turns make 11 tries
 * that count, two of them right: 18.18182. The third way has three right ones of five: 60. In the
 * river lesson the cluster with Home and Sleep is one of eight things to see, so missing only the
 * last page gives 87.5, rounded to 88, and seeing two gives 25.
 */
const WAYS: { name: string; lesson: number; steps: Step[]; grade: number; progress: number }[] = [
    {
        name: 'The straight way, with every kind of question',
        lesson: RIVER,
        steps: [
            ['At the bridge', 'Follow the prints', 'Whose prints?'],
            ['Whose prints?', 'An <em>otter</em>’s', 'How far?', 'correct'],
            ['How far?', '0.75', 'Home', 'correct'],
            ['Home', ' The HOLT ', 'Sleep', 'correct'],
            ['Sleep', 'False', 'The otter', 'correct'],
            ['The otter', 'Write it down', 'What it eats'],
            ['What it eats', ['Fish', 'Frogs'], 'Who lives where?', 'correct'],
            [
                'Who lives where?',
                { Otter: 'Holt', Beaver: 'Lodge', Heron: 'Nest &amp; reeds' },
                'Your morning',
                'correct',
            ],
            ['Your morning', '<p>Cold. Wonderful.</p>', END],
        ],
        grade: 85.71429,
        progress: 100,
    },
    {
        name: 'Wrong turns: each question has three tries, and a cluster is left when all is answered',
        lesson: RIVER,
        steps: [
            ['At the bridge', 'Follow the prints', 'Whose prints?'],
            ['Whose prints?', '', 'Whose prints?', 'none'],
            ['Whose prints?', 'A dog’s', 'Whose prints?', '2 left'],
            ['Whose prints?', 'A heron’s', 'Whose prints?', '1 left'],
            ['Whose prints?', 'A dog’s', 'How far?', 'over'],
            ['Whose prints?', 'An <em>otter</em>’s', 'How far?', 'over'],
            ['How far?', 'one', 'How far?', 'none'],
            ['How far?', '1.01', 'Home'],
            ['Home', 'a nest', 'Home', '2 left'],
            ['Home', 'a holt by the river', 'Sleep', 'correct'],
            ['Sleep', 'True', 'Sleep', '2 left'],
            ['Sleep', 'False', 'The otter', 'correct'],
            ['The otter', 'Back to the bridge', 'At the bridge'],
            ['At the bridge', 'Sit down and <em>wait</em>', 'The otter'],
            ['The otter', 'Write it down', 'What it eats'],
            ['What it eats', ['Fish'], 'What it eats', '2 left'],
            ['What it eats', ['Fish', 'Frogs', 'Reeds'], 'What it eats', '1 left'],
            ['Who lives where?', { Otter: 'Holt', Beaver: 'Lodge', Heron: '' }, 'Who lives where?', 'none'],
            ['Who lives where?', { Otter: 'Lodge', Beaver: 'Holt', Heron: 'Holt' }, 'Who lives where?', '2 left'],
            ['Your morning', '  ', 'Your morning', 'none'],
        ],
        grade: 18.18182,
        progress: 88,
    },
    {
        name: 'The next page is a cluster: a learner who comes to it again gets no question twice',
        lesson: RIVER,
        steps: [
            ['How far?', '0.7', 'Home', 'correct'],
            ['Home', 'a nest', 'Home', '2 left'],
            ['How far?', '0.7', 'Sleep', 'correct'],
            ['Sleep', 'True', 'Sleep', '2 left'],
            ['How far?', '0.7', 'The otter', 'correct'],
        ],
        grade: 60,
        progress: 25,
    },
    {
        name: 'Points, expressions, and an answer for all others',
        lesson: TEST,
        steps: [
            ['The gate', 'No', 'The call'],
            ['The gate', 'Yes', 'The call', 'correct'],
            ['The call', 'a LAPWING', END, 'correct'],
            ['The call', 'a bird', END],
            ['The call', 'A bird', END, 'correct'],
        ],
        grade: 50,
        progress: 100,
    },
];

for (const { name, lesson: lessonId, steps, grade, progress } of WAYS) {
    test(name, async () => {
        // Asked for inside the test: attempts and grades left from another way would change the
        // numbers.
        const { call, site } = await useSite();
        const learner = await Learner.begin(call, lessonId);

        // One after the other, as each answer is judged by the tries and answered pages before it.
        // A step may name any page, not just the one to which the last step led. Without a fourth
        // entry nothing else may be said.
        for (const [title, given, next, said = ''] of steps) {
            const { onSite, inApp } = await learner.leave(title, given);

            // The site is compared first, so when both are off only its difference is reported.
            assert.deepEqual(onSite, { next, said }, `on the site: ${title}, ${JSON.stringify(given)}`);
            assert.deepEqual(inApp, { next, said }, `in the app: ${title}, ${JSON.stringify(given)}`);
        }

        // These two are the app's numbers, worked out from what the learner has noted along the
        // way.
        assert.equal(learner.getGrade(), grade);
        assert.equal(learner.getProgress(), progress);
        // The site tells its progress with the data of a page, and this page is in the river
        // lesson only. It has to be read before the attempt ends, because progress belongs to an
        // attempt and the end raises its number.
        if (lessonId === RIVER) {
            assert.equal((await learner.readPage('At the bridge')).progress, progress);
        }
        const end = await call('mod_lesson_finish_attempt', { lessonid: lessonId, password: PASSWORD });
        // A refusal comes back as an answer with an error code rather than as an exception, so it
        // has to be looked for. The whole answer is the message, which shows the reason.
        assert.ok(!end.errorcode, JSON.stringify(end));
        // The site's own grade, read from the row that the end of the attempt adds.
        assert.equal(site.rows(lessonGrades).first({ lesson: lessonId, user: STUDENT_ID })?.grade, grade);
    });
}

/** Takes each step on the site, and has the app judge it with what it knew before the first one. */
class Learner {
    /**
     * Answers to questions alone, in the order given; they count the tries and make the grade.
     * Content pages are noted only as seen.
     */
    private readonly attempts: GradedAttempt[] = [];
    /**
     * The teacher's answers by page id, as the page came with them, for gradeAttempts to look up.
     */
    private readonly answers = new Map<number, LessonPageAnswer[]>();
    private readonly seen = new Set<number>();

    /**
     * Private, because a learner needs a launched attempt and loaded data, which take waiting;
     * begin sees to both.
     */
    private constructor(
        private readonly call: TestSite['call'],
        private readonly lesson: LessonRecord,
        private readonly firstPage: number,
        private readonly entries: LessonPageListEntry[],
        private readonly jumps: LessonPossibleJumps,
    ) {}

    static async begin(call: TestSite['call'], lessonId: number): Promise<Learner> {
        // Adds what the calls have in common. Those with jumps or access in their name go without
        // the password, the others carry it.
        const ask = async <Answer>(name: string): Promise<Answer> =>
            (await call(`mod_lesson_${name}`, {
                lessonid: lessonId,
                ...(/jumps|access/.test(name) ? {} : { password: PASSWORD }),
            })) as Answer;
        // Has to come before any answer, since touchTimer refuses when no timer is running.
        await ask('launch_attempt');
        const { lesson } = await ask<{ lesson: LessonRecord }>('get_lesson');
        const { pages } = await ask<{ pages: LessonPageListEntry[] }>('get_pages');
        const { jumps } = await ask<{ jumps: LessonPossibleJump[] }>('get_pages_possible_jumps');
        const { firstpageid } = await ask<LessonAccessInfo>('get_lesson_access_information');
        // The jumps are looked up by page and then by target, so the flat list becomes an object
        // of objects. The inner one is made at the first jump of its page. The index is built once
        // and stays as it is for the whole way.
        const index: LessonPossibleJumps = {};
        jumps.forEach(jump => ((index[jump.pageid] ??= {})[jump.jumpto] = jump));

        return new Learner(call, lesson, firstpageid, pages, index);
    }

    readPage(title: string): Promise<LessonPageData> {
        // Titles name the pages in the steps, so they have to be unique in a lesson. One that is
        // not in the list fails right here.
        const { page } = this.entries.find(entry => entry.page.title === title)!;

        return this.call('mod_lesson_get_page_data', {
            lessonid: this.lesson.id,
            pageid: page.id,
            password: PASSWORD,
            returncontents: 1,
        }) as Promise<unknown> as Promise<LessonPageData>;
    }

    async leave(title: string, given: Given): Promise<Record<'onSite' | 'inApp', { next: string; said: string }>> {
        const { attempts, jumps, lesson } = this;
        // Read before the answer goes out, since the ids for the fields come from the page's own
        // answers.
        const data = await this.readPage(title);
        const page = data.page!;
        // Made once for both sides, so that a difference in the outcome cannot come from different
        // input.
        const fields = toFields(data, given);
        // The list of fields is flattened into names such as data[0][name] and data[0][value]. An
        // empty form would leave no data at all, so one field is made up that no judge reads; the
        // app gets the fields without it.
        const result = (await this.call('mod_lesson_process_page', {
            lessonid: lesson.id,
            pageid: page.id,
            password: PASSWORD,
            ...Object.fromEntries(
                Object.entries(fields).flatMap(([name, value], index) => [
                    [`data[${index}][name]`, name],
                    [`data[${index}][value]`, value],
                ]),
            ),
            ...(Object.keys(fields).length ? {} : { 'data[0][name]': 'x', 'data[0][value]': '' }),
        })) as unknown as LessonProcessResult;
        // The tries and answered pages are those before this step, so they have to be gathered
        // before the new attempt is pushed below. Only the first page data and the jumps from the
        // start are used, nothing of the site's result.
        const judged = judgePage(
            {
                ...{ lesson, page, jumps },
                answers: data.answers,
                pages: createPagesIndex(this.entries),
                tries: attempts.filter(({ pageid }) => pageid === page.id).length,
                answered: new Set(attempts.map(({ pageid }) => pageid)),
            },
            fields,
        );

        // Without a record the notes stay as they are, so an empty form uses up no try and shows
        // no page as seen.
        if (judged.isRecorded) {
            this.seen.add(page.id);
            this.answers.set(page.id, data.answers);
        }
        // Only questions are graded, so content pages add no attempt.
        if (judged.isRecorded && page.type === TYPE_QUESTION) {
            const { answerid, correctanswer: correct, userresponse } = judged;
            // The response is put into JSON, as the attempt keeps it as text.
            attempts.push({ pageid: page.id, answerid, correct, useranswer: JSON.stringify(userresponse) });
        }

        // Both results pass through the same function, so they can be compared word by word with
        // the step.
        return { onSite: this.describe(result), inApp: this.describe(judged) };
    }

    getGrade(): number {
        // Works from the learner's notes alone and asks the site for nothing.
        return gradeAttempts(this.lesson, this.attempts, createPagesIndex(this.entries), this.answers).grade;
    }

    getProgress(): number {
        // Counts pages that were left with a recorded answer, not those that were merely read.
        return calculateProgress(createPagesIndex(this.entries), this.firstPage, [...this.seen]);
    }

    /**
     * Takes only the fields that the site's result and the app's judgement share, so it serves for
     * both.
     */
    private describe({
        newpageid,
        correctanswer,
        noanswer,
        attemptsremaining,
        maxattemptsreached,
    }: Pick<
        LessonProcessResult,
        'newpageid' | 'correctanswer' | 'noanswer' | 'attemptsremaining' | 'maxattemptsreached'
    >) {
        const next = this.entries.find(({ page }) => page.id === newpageid)?.page.title;
        // The order is fixed and the parts are joined by commas, so several remarks at once give
        // one predictable text. Whatever is false, empty or 0 drops out: two tries left give '2
        // left', while none left gives no such remark.
        const said = [
            correctanswer && 'correct',
            noanswer && 'none',
            attemptsremaining && `${attemptsremaining} left`,
            maxattemptsreached && 'over',
        ];

        // An id without a page in the list is shown as a number, so that a failed comparison still
        // tells where the step led.
        return {
            next: newpageid === LESSON_EOL ? END : (next ?? String(newpageid)),
            said: said.filter(Boolean).join(),
        };
    }
}

/** What the form of the page sends. */
function toFields({ page, answers }: LessonPageData, given: Given): Record<string, string> {
    // The text has to match exactly, with its HTML. The callers below do not expect a miss, so a
    // misspelt answer in a step fails at once instead of being sent as an empty one.
    const find = (text: string): LessonPageAnswer | undefined => answers.find(({ answer }) => answer === text);

    // A list means boxes to tick, each sent under its own name. It has to be told apart before the
    // check for objects, since an array is no string either.
    if (Array.isArray(given)) {
        return Object.fromEntries(given.map(text => [`answer[${find(text)!.id}]`, '1']));
    }
    if (typeof given !== 'string') {
        // A browser sends the plain text of an option while the steps hold its HTML, so the
        // ampersand is turned back. An empty match is still sent and leaves that pair open.
        return Object.fromEntries(
            Object.entries(given).map(([text, match]) => [`response[${find(text)!.id}]`, match.replace('&amp;', '&')]),
        );
    }
    // A content page sends no answer but the jump of the button with this text.
    if (page!.type !== TYPE_QUESTION) {
        return { jumpto: String(find(given)!.jumpto) };
    }

    switch (page!.qtype) {
        case LESSON_PAGE_ESSAY:
            return { 'answer[text]': given };
        case LESSON_PAGE_SHORTANSWER:
        case LESSON_PAGE_NUMERICAL:
            return { answer: given };
        // Pairs were dealt with above, so a plain text here means a form with nothing chosen.
        case LESSON_PAGE_MATCHING:
            return {};
        default:
            // An empty text stands for no choice at all. The field is then missing, as it is when
            // no radio button is set, rather than sent without a value.
            return given ? { answerid: String(find(given)!.id) } : {};
    }
}
