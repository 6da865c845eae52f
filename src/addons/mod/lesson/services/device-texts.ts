/*
 * Works out on the device the texts that go with playing a lesson: the running score, the notices
 * beside a page, the feedback after an answer and the summary at the end. The exported functions
 * take a `LessonRetakeState`, read the lesson's settings from it and, except for the feedback on
 * an answer, ask its `getGrade()` for the figures. They change nothing in the state and send
 * nothing. Small helpers at the bottom turn translation keys into messages and percentages into
 * grades.
 */
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreUtils } from '@core/services/utils/utils';
import { LESSON_CLUSTERJUMP, LESSON_UNSEENBRANCHPAGE } from '@core/site-protocol/lesson';
import { Translate } from '@core/singletons/translate';
import { round } from '../judge/grade';
import type { JudgedAnswer } from '../judge/tries';
import type { LessonRetakeState } from './retake-state';
import type { LessonFinishResult, LessonMessage, LessonPage, LessonPossibleJumps, LessonRecord } from './types';

// What the site would say, for when it can't be asked.

/** How the learner does so far, where the lesson tells it. */
export function getOngoingScoreMessage(state: LessonRetakeState): string {
    const { access, lesson } = state;
    // An empty string stands for no message: the lesson doesn't tell a running score, or the user
    // manages it and has none.
    if (!lesson.ongoing || access.canmanage) {
        return '';
    }

    const { attempts, earned, total } = state.getGrade();

    // `earned` has two readings. With custom scoring it is shown as points beside `total`,
    // otherwise as the number of correct answers beside the number of attempts.
    return lesson.custom
        ? Translate.instant('addon.mod_lesson.ongoingcustom', { $a: { score: earned, currenthigh: total } })
        : Translate.instant('addon.mod_lesson.ongoingnormal', { $a: { correct: earned, viewed: attempts } });
}

/**
 * Managers get warnings about the lesson's settings and nothing else. Learners get their figures,
 * provided that the state tells the grade on this page and at least one question has been
 * attempted.
 */
export function getPageViewMessages(state: LessonRetakeState, page: LessonPage): LessonMessage[] {
    const { access, jumps, lesson } = state;
    if (access.canmanage) {
        return getTeacherWarnings(lesson, jumps);
    }
    if (!state.tellsGrade(page)) {
        return [];
    }

    const { attempts, earned, grade, nquestions } = state.getGrade();
    const { minquestions = 0 } = lesson;
    if (!attempts) {
        return [];
    }

    // With `minquestions` 5 and 3 questions seen, the first notice appears with both numbers; from
    // 5 on it is gone. The count of correct answers and the grade are left out where the lesson
    // can be retaken.
    return [
        ...(nquestions < minquestions ? [say('numberofpagesviewednotice', { nquestions, minquestions })] : []),
        ...(lesson.retake ? [] : [say('numberofcorrectanswers', earned), ...sayGrade(lesson, grade)]),
    ];
}

/** What follows a judged answer, as markup, and what stands beside it. */
export function describeJudgement(
    state: LessonRetakeState,
    judged: JudgedAnswer,
): { feedback: string; hasNoResponse: boolean; messages: LessonMessage[] } {
    const { lesson } = state;
    const { attemptsremaining, correctanswer, isessayquestion, isTyped, maxattemptsreached, noanswer } = judged;
    const messages = attemptsremaining && lesson.review ? [say('attemptsremaining', attemptsremaining)] : [];
    const tell = (key: string): string => Translate.instant(`addon.mod_lesson.${key}`);

    // These cases end early, without a verdict on the answer. A missing answer takes precedence
    // over used-up tries. If the answer that reached the maximum was still recorded, it gets the
    // normal feedback below.
    if (noanswer || (maxattemptsreached && !judged.isRecorded)) {
        const text = tell(noanswer ? 'noanswer' : 'maximumnumberofattemptsreached');

        return { feedback: `<p>${text}</p>`, hasNoResponse: false, messages };
    }

    // An essay counts as neither wrong nor right at this point, so it gets its own sentence and,
    // unless `correctanswer` is set, no class for its response.
    const isWrong = !correctanswer && !isessayquestion;
    const usual = isessayquestion ? 'defaultessayresponse' : isWrong ? 'thatsthewronganswer' : 'thatsthecorrectanswer';
    // The response written for the answer wins. The usual sentence stands in for it if the lesson
    // gives feedback, or if it offers a review and the answer is wrong. Otherwise the response
    // stays empty.
    const response = judged.response || (lesson.feedback || (lesson.review && isWrong) ? tell(usual) : '');
    // Typed text goes into the markup below, so a `<` in it has to be escaped to be shown as
    // typed. Other answers are inserted as they are.
    const answer = isTyped ? CoreTextUtils.escapeHTML(judged.studentanswer) : judged.studentanswer;

    // Without a response the whole feedback is an empty string, even the line with the learner's
    // answer, and `hasNoResponse` tells the caller so.
    return {
        feedback:
            response &&
            `<p>${tell('youranswer')}: ${answer}</p>
            <div class="response ${isWrong ? 'incorrect' : correctanswer ? 'correct' : ''}">
                <em>${tell('response')}:</em> ${response}
            </div>`,
        hasNoResponse: !response,
        messages,
    };
}

/** The end of an attempt that was made on the device. */
export function describeEnd(state: LessonRetakeState, outOfTime: boolean): LessonFinishResult {
    const result: LessonFinishResult = { data: {}, messages: [], offline: true };
    const { lesson } = state;
    const grade = state.getGrade();
    const progress = state.getProgress();
    // Keeps the raw value beside the finished text, under the translation key, so that a caller
    // can look up a single result by its name.
    const addResultValueEolPage = (name: string, value: unknown): void => {
        const message = Translate.instant(`addon.mod_lesson.${name}`, { $a: value });
        result.data[name] = { name, value, message };
    };

    if (outOfTime) {
        addResultValueEolPage(grade.attempts ? 'eolstudentoutoftime' : 'eolstudentoutoftimenoanswers', true);
    }
    // Without an attempt the figures would say nothing, so just the time-out and the progress can
    // be told then.
    if (grade.attempts) {
        addResultValueEolPage('numberofpagesviewed', grade.nquestions);
        // With a minimum of 5 and 3 questions seen, the learner is told the 5; at 5 or more
        // nothing is said.
        if (lesson.minquestions && grade.nquestions < lesson.minquestions) {
            addResultValueEolPage('youshouldview', lesson.minquestions);
        }
        if (!lesson.custom) {
            addResultValueEolPage('numberofcorrectanswers', grade.earned);
        }
        if (lesson.grade) {
            addResultValueEolPage('yourcurrentgradeisoutof', formatGrade(lesson, grade.grade));
        }
        if (grade.nmanual) {
            addResultValueEolPage('essaysnotgraded', grade.nmanual);
        }
    }
    // A progress of 0 is still told; `undefined` alone means that there is none to tell.
    if (progress !== undefined) {
        addResultValueEolPage('progresscompleted', progress);
    }

    return result;
}

/** Jumps to what a learner hasn't seen are jumps to the next page for teachers, and time doesn't run for them. */
function getTeacherWarnings(lesson: LessonRecord, jumps: LessonPossibleJumps): LessonMessage[] {
    // The jumps are keyed by page and then by target. Object keys are strings, so they become
    // numbers here, or `includes` below would never find them.
    const all = Object.values(jumps).flatMap(ofPage => Object.keys(ofPage).map(Number));

    return [
        ...(lesson.timelimit ? [say('teachertimerwarning')] : []),
        ...(all.some(jump => [LESSON_CLUSTERJUMP, LESSON_UNSEENBRANCHPAGE].includes(jump))
            ? [say('teacherjumpwarning')]
            : []),
    ];
}

const sayGrade = (lesson: LessonRecord, grade: number): LessonMessage[] =>
    lesson.grade ? [say('yourcurrentgradeisoutof', formatGrade(lesson, grade))] : [];

/**
 * Turns a percentage into points of the lesson's highest grade: 85 percent of 20 is 85 * 20 / 100
 * = 17, shown beside the total of 20. A lesson without a highest grade counts as 0.
 */
function formatGrade({ grade: highest = 0 }: LessonRecord, percent: number): { grade: string; total: string } {
    return {
        grade: CoreUtils.formatFloat(round((percent * highest) / 100, 1)),
        total: CoreUtils.formatFloat(highest),
    };
}

const say = (key: string, $a?: unknown): LessonMessage => ({
    message: Translate.instant(`addon.mod_lesson.${key}`, { $a }),
    type: '',
});
