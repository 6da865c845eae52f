/*
 * Tests quiz downloads through the prefetch handler, against a site whose functions are replaced.
 * Those functions read `quiz`, `rules` and `attempts` at the time of each call, so a test sets the
 * scene by changing these variables. Starting an attempt adds to `attempts`, whose length
 * therefore tells whether a download started one. Before each test the variables, the network, the
 * stored status and the cached quiz data are reset.
 */
import { CoreConstants } from '@core/constants';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreFilepool } from '@core/services/filepool';
import { QUIZ_ACCESS_RULES, QUIZ_ATTEMPT_STATES } from '@core/site-protocol/quiz';
import { COURSE_ID, useCourse } from '../../../../testing/unit/course';
import { AddonModQuizAccessTimeLimitHandler } from '../accessrules/time-limit';
import { QUIZ_COMPONENT } from '../component';
import { AddonModQuizAccessRuleDelegate } from './access-rules-delegate';
import { AddonModQuizPrefetchHandler } from './handlers/prefetch';
import { AddonModQuiz } from './quiz';
import type { QuizAttempt, QuizRecord } from './types';

const { IN_PROGRESS, FINISHED } = QUIZ_ATTEMPT_STATES;

describe('Downloads of quizzes', () => {
    const { network, server, enter, setSections } = useCourse();
    // 50 is the course module and 5 the quiz itself. The record made in `beforeEach` has to repeat
    // both.
    const module = { id: 50, instance: 5, modname: 'quiz', name: 'Clouds' } as CourseModuleRecord;
    let quiz: Partial<QuizRecord>;
    let rules: string[];
    let attempts: QuizAttempt[];
    let siteId: string;

    const getStatus = (): Promise<string> => CoreFilepool.getPackageStatus(siteId, QUIZ_COMPONENT, module.id);
    // Ids follow the length of the list: the first attempt gets 1, the second 2. The offline test
    // counts on that when it asks for attempt 1.
    const addAttempt = (state: string): QuizAttempt => {
        attempts.push({ id: attempts.length + 1, state, layout: '1,0', currentpage: 0, sumgrades: 1 });

        return attempts.at(-1)!;
    };

    beforeAll(async () => {
        const questions = [{ slot: 1, page: 0, type: 'shortanswer', html: '<input name="q8:1_answer">' }];

        Object.assign(server.functions, {
            mod_quiz_get_quizzes_by_courses: () => ({ quizzes: [quiz], warnings: [] }),
            // Without `canattempt` the download code assumes true, and no reasons are given
            // against access. That leaves the attempt limit and the rules to decide whether an
            // attempt may start.
            mod_quiz_get_quiz_access_information: () => ({ activerulenames: rules, preventaccessreasons: [] }),
            mod_quiz_get_user_attempts: () => ({ attempts, warnings: [] }),
            mod_quiz_get_quiz_required_qtypes: () => ({ questiontypes: ['shortanswer'] }),
            mod_quiz_get_combined_review_options: () => ({ someoptions: [], alloptions: [] }),
            mod_quiz_get_user_best_grade: () => ({ hasgrade: false }),
            mod_quiz_get_quiz_feedback_for_grade: () => ({ feedbacktext: '' }),
            mod_quiz_get_attempt_access_information: () => ({ isfinished: false, preventnewattemptreasons: [] }),
            // The new attempt has to join the list, because the download reads the user's attempts
            // again after a start and fetches what it finds there.
            mod_quiz_start_attempt: () => ({ attempt: addAttempt(IN_PROGRESS), warnings: [] }),
            mod_quiz_get_attempt_data: () => ({ attempt: attempts.at(-1), nextpage: -1, questions }),
            mod_quiz_get_attempt_summary: () => ({ questions }),
            mod_quiz_get_attempt_review: () => ({ grade: '', attempt: attempts[0], additionaldata: [], questions }),
        });
        siteId = await enter();
        await setSections({ id: 1, name: 'Week 1', summary: '', summaryformat: 1, modules: [module] });
        // The exam test depends on this handler, which answers for the time limit rule.
        AddonModQuizAccessRuleDelegate.registerHandler(AddonModQuizAccessTimeLimitHandler.instance);
        await AddonModQuizAccessRuleDelegate.updateHandlers();
    });

    beforeEach(async () => {
        quiz = { id: 5, course: COURSE_ID, coursemodule: module.id, intro: '', allowofflineattempts: 1, attempts: 2 };
        // New arrays keep attempts of earlier tests from counting towards the limit. The network
        // is restored because the first test cuts it off.
        [rules, attempts, network.answer] = [[], [], server.answer];
        await CoreFilepool.storePackageStatus(siteId, CoreConstants.NOT_DOWNLOADED, QUIZ_COMPONENT, module.id);
        // `isDownloadable` doesn't insist on the network, so a quiz or list of attempts cached by
        // the previous test could answer in place of the new one.
        await AddonModQuizPrefetchHandler.invalidateModule(module, COURSE_ID);
    });

    test('A quiz comes with an attempt that can be taken without a connection', async () => {
        await AddonModQuizPrefetchHandler.prefetch(module, COURSE_ID);
        expect(attempts).toHaveLength(1);
        expect(await getStatus()).toBe(CoreConstants.DOWNLOADED);

        // From here on the network gives no answers, so both reads below have to be served from
        // what the download stored.
        network.answer = () => undefined;
        const options = { cmId: module.id, readingStrategy: ReadingStrategy.PREFER_CACHE };
        expect(await AddonModQuiz.getAttemptData(1, 0, {}, options)).toMatchObject({ questions: [{ slot: 1 }] });
        expect(await AddonModQuiz.getAttemptSummary(1, {}, options)).toHaveLength(1);
    });

    test('The clock of an exam does not start with the download of its course', async () => {
        // The limit makes the rule ask for the user's consent. `prefetch` is called without
        // `single`, so nobody can be asked and no attempt starts. With no open attempt, the quiz
        // isn't shown as downloaded either.
        [quiz.timelimit, rules] = [600, [QUIZ_ACCESS_RULES.TIME_LIMIT]];
        await AddonModQuizPrefetchHandler.prefetch(module, COURSE_ID);

        expect(attempts).toEqual([]);
        expect(await getStatus()).toBe(CoreConstants.NOT_DOWNLOADED);
        // Its learner is told that.
        expect(await AddonModQuizPrefetchHandler.needsOwnDownload(module, COURSE_ID)).toBe(true);
    });

    test('No attempt starts in the wake of one that was just handed in', async () => {
        addAttempt(FINISHED);
        // A copy, because `prefetch` deletes the flag from the object it is given and the other
        // tests share `module`.
        const synced = { ...module, attemptFinished: true };
        await AddonModQuizPrefetchHandler.prefetch(synced, COURSE_ID);
        expect(attempts).toHaveLength(1);

        // The flag is gone after the first call, so this one goes through. One of two attempts is
        // used, and a second one starts.
        await AddonModQuizPrefetchHandler.prefetch(synced, COURSE_ID);
        expect(attempts).toHaveLength(2);
    });

    // The limit is 2 unless a row changes it. Two finished attempts give 2 > 2, which is false,
    // but an open last attempt still allows the download. A limit of 0 means no limit. The last
    // two rows are refused before attempts are even read.
    test.each<[string, Partial<QuizRecord>, string[], boolean]>([
        ['with an attempt left', {}, [FINISHED], true],
        ['with none left', {}, [FINISHED, FINISHED], false],
        ['with its last one open', {}, [FINISHED, IN_PROGRESS], true],
        ['with any number of them', { attempts: 0 }, [FINISHED, FINISHED], true],
        ['without questions', { hasquestions: 0 }, [], false],
        ['that is for the site only', { allowofflineattempts: 0 }, [], false],
    ])('Whether a quiz can be downloaded: one %s', async (_, change, states, expected) => {
        Object.assign(quiz, change);
        // `forEach` also passes the index and the array, which `addAttempt` ignores.
        states.forEach(addAttempt);

        expect(await AddonModQuizPrefetchHandler.isDownloadable(module, COURSE_ID)).toBe(expected);
    });
});
