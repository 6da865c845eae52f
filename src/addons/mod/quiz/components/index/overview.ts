/*
 * Collects what a quiz's page shows and derives the button, the messages, the facts and the result
 * from it. readOverview asks the site and the device in parallel, builds one overview with empty
 * places and has the other functions fill them in a fixed order, as the result needs what
 * treatAttempts has stored. Question types and the best grade may come too late; the overview then
 * carries their promise, and the caller can read again with it. The quiz and its attempts are
 * changed on the way, not copied, whereas getButtonText and readFact only return what they find.
 */
import { getClosedReason } from '@core/features/course/services/closing-date';
import { CoreQuestionBehaviourDelegate } from '@core/features/question/services/behaviour-delegate';
import { untilSitePluginsLoaded } from '@core/features/siteplugins/loading';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { QUIZ_GRADE_METHODS, QUIZ_MARK_LEVELS, QUIZ_REVIEW_OPTIONS } from '@core/site-protocol/quiz';
import { Translate } from '@core/singletons/translate';
import { formatFloat } from '@core/utils/numbers';
import { ignoreErrors } from '@core/utils/promises';
import { waitBriefly } from '@core/utils/wait-briefly';
import { TYPED_ANSWERS_FINISH, type TypedAnswersRow } from '../../services/database/offline';
import { AddonModQuiz } from '../../services/quiz';
import { AddonModQuizHelper } from '../../services/quiz-helper';
import { AddonModQuizOffline } from '../../services/quiz-offline';
import type {
    AttemptAccessInfo,
    QuizAccessInfo,
    QuizAttempt,
    QuizBestGrade,
    QuizRecord,
    QuizReviewOptions,
} from '../../services/types';

/** What the course's gradebook says about the quiz. */
interface GradebookData {
    /**
     * Missing when the gradebook has an entry without a number. No result is shown then.
     */
    grade?: number;
    feedback?: string;
}

export interface QuizFact {
    name: string;
    value: string;
}

export interface QuizResult {
    /** A sentence. Missing while not all marks may be seen. */
    gradeResult?: string;

    /** A teacher has changed the grade. */
    gradeOverridden: boolean;
    gradebookFeedback?: string;
    overallFeedback?: string;
}

/** Whoever wants to take the quiz can do without these. */
interface QuizExtras {
    /**
     * Empty when they could not be read or are still on their way. Questions then count as
     * supported.
     */
    types: string[];
    bestGrade: QuizBestGrade;
}

/** All that the screen of a quiz shows. */
export interface QuizOverview {
    quiz: QuizRecord;
    quizAccessInfo: QuizAccessInfo;
    attemptAccessInfo: AttemptAccessInfo;
    /**
     * Says that there is no grade as long as the extras are late, so neither a result nor a grade
     * to pass appears before the second reading.
     */
    bestGrade: QuizBestGrade;

    /** For which the site takes long. */
    lateExtras?: Promise<QuizExtras>;
    gradebookData?: GradebookData;
    attempts: QuizAttempt[];
    lastFinished?: QuizAttempt;

    /** How an attempt has ended on the device, as long as the site can't say what follows: one of `TYPED_ANSWERS_FINISH`. */
    endedHere?: number;

    /** Whether the user can begin or continue an attempt. */
    moreAttempts: boolean;

    /** Whether the results of all attempts may be seen. */
    overallStats: boolean;
    /** What the site says in whole sentences of who may begin, when and how. */
    rules: string[];

    /** The same in short, such as "Time limit" and "20 mins". */
    facts: QuizFact[];
    /**
     * True as soon as one type is supported: with three types of which two are unknown the quiz
     * can be taken, with all three unknown it can't.
     */
    hasSupportedQuestions: boolean;
    unsupportedQuestions: string[];
    unsupportedRules: string[];
    behaviourSupported: boolean;

    /** Language key; empty when there is nothing to begin. */
    buttonText: string;

    /** Why not. */
    preventMessages: string[];
    result?: QuizResult;
}

/** Reads everything anew, so that nothing of an earlier state stays. */
export async function readOverview(
    quiz: QuizRecord,
    siteId: string,
    readingExtras = readExtras(quiz, siteId),
): Promise<QuizOverview> {
    const options = { cmId: quiz.coursemodule, siteId };
    // If one of the three readings about access and attempts fails, the whole overview fails.
    // Typed answers that can't be read count as none, and extras that take too long are undefined.
    const [quizAccessInfo, extras, attemptAccessInfo, attempts, typedAnswers] = await Promise.all([
        AddonModQuiz.getQuizAccessInformation(quiz.id, options),
        waitBriefly(readingExtras, await CoreSites.getSite(siteId)),
        AddonModQuiz.getAttemptAccessInformation(quiz.id, 0, options),
        AddonModQuiz.getUserAttempts(quiz.id, options),
        ignoreErrors(AddonModQuizOffline.getTypedAnswers(quiz.id, siteId), []),
    ]);
    const { types, bestGrade } = extras ?? { types: [], bestGrade: { hasgrade: false } };
    // A function because it runs twice: what is supported may change once plug-ins are loaded.
    const findUnsupported = (): Pick<
        QuizOverview,
        'behaviourSupported' | 'unsupportedQuestions' | 'unsupportedRules'
    > => ({
        unsupportedQuestions: AddonModQuiz.getUnsupportedQuestions(types),
        unsupportedRules: AddonModQuiz.getUnsupportedRules(quizAccessInfo.activerulenames),
        behaviourSupported:
            !quiz.preferredbehaviour || CoreQuestionBehaviourDelegate.hasHandler(quiz.preferredbehaviour, true),
    });
    let unsupported = findUnsupported();
    if (
        unsupported.unsupportedQuestions.length ||
        unsupported.unsupportedRules.length ||
        !unsupported.behaviourSupported
    ) {
        // Plug-ins of the site may know it.
        await untilSitePluginsLoaded();
        // Only a quiz with something unknown pays for the wait; one that is fully supported is
        // shown without it.
        unsupported = findUnsupported();
    }
    const lastAttempt = attempts.at(-1);
    // Only the last of the list is looked at. If it is open, moreAttempts is true even where the
    // site allows no new attempt.
    const isLastOpen = !!lastAttempt && !AddonModQuiz.isAttemptFinished(lastAttempt.state);

    const overview: QuizOverview = {
        quiz,
        quizAccessInfo,
        attemptAccessInfo,
        bestGrade,
        lateExtras: extras ? undefined : readingExtras,
        attempts,
        lastFinished: AddonModQuiz.getLastFinishedAttemptFromList(attempts),
        endedHere: findEnd(typedAnswers, attempts),
        moreAttempts: isLastOpen || !attemptAccessInfo.isfinished,
        overallStats: false,
        rules: [],
        facts: [],
        hasSupportedQuestions: !types.length || unsupported.unsupportedQuestions.length < types.length,
        ...unsupported,
        buttonText: '',
        preventMessages: [],
    };

    // Without attempts there is nothing to ask the gradebook or the review options for, and only
    // the quiz's highest grade has to be formatted.
    if (attempts.length) {
        await treatAttempts(overview, siteId);
    } else {
        quiz.gradeFormatted = AddonModQuiz.formatGrade(quiz.grade, quiz.decimalpoints);
    }
    Object.assign(overview, getButtonText(overview));
    // Has to follow treatAttempts, which stores the gradebook's data and overallStats. Without
    // them there would be no result at all.
    overview.result = await getResultInfo(overview, siteId);
    sortRules(overview);

    return overview;
}

async function readExtras({ id, coursemodule }: QuizRecord, siteId: string): Promise<QuizExtras> {
    const options = { cmId: coursemodule, siteId };
    // Each part has its own fallback, so one failure doesn't cost the other part. The promise
    // doesn't reject either, which matters because it may be kept as lateExtras and awaited much
    // later.
    const [types, bestGrade] = await Promise.all([
        ignoreErrors(AddonModQuiz.getQuizRequiredQtypes(id, options), []),
        ignoreErrors(AddonModQuiz.getUserBestGrade(id, options), { hasgrade: false }),
    ]);

    return { types, bestGrade };
}

/** What the site doesn't list began after it was last asked. One that it lists as open can only go on with a connection. */
function findEnd(typedAnswers: TypedAnswersRow[], attempts: QuizAttempt[]): number | undefined {
    // Suppose attempt 9 has ended on the device and the site lists only attempts up to 8: its end
    // is returned. If the site lists 9 as open, the end counts only without a connection, and if
    // it lists 9 as finished, it no longer counts.
    return typedAnswers.find(({ attemptid, finish }) => {
        const attempt = attempts.find(({ id }) => id === attemptid);

        return (
            finish !== TYPED_ANSWERS_FINISH.NO &&
            (!attempt || (!CoreNetwork.isOnline() && !AddonModQuiz.isAttemptFinished(attempt.state)))
        );
    })?.finish;
}

/** Sites write "Time limit: 20 mins" and whole sentences alike; only the first is a fact. */
export function readFact(rule: string): QuizFact | undefined {
    // The name has at most 40 characters and no colon or markup. It must be followed by a colon
    // with a space or by a full-width colon, so 13:58 doesn't split a sentence. In "Durée : 20
    // min" the space before the colon is left out of the name.
    const [, name, value] = /^([^:：<>&]{1,40}?)\s*(?:: |：)([^<>&]+)$/.exec(rule) ?? [];

    return name ? { name, value } : undefined;
}

/**
 * Appends to the lists of the overview, so it may run only once for each overview; a second run
 * would double the entries.
 */
function sortRules(overview: QuizOverview): void {
    const { quiz, bestGrade, quizAccessInfo } = overview;

    for (const rule of quizAccessInfo.accessrules.filter(rule => !!rule)) {
        const fact = readFact(rule);

        if (fact) {
            overview.facts.push(fact);
        } else {
            overview.rules.push(rule);
        }
    }
    const gradeMethod = AddonModQuiz.getQuizGradeMethod(quiz.grademethod);
    // Compared with false on purpose: where the column was never decided on, the grading method is
    // still shown.
    if (gradeMethod && quiz.showAttemptColumn !== false) {
        overview.facts.push({ name: Translate.instant('addon.mod_quiz.grademethod'), value: gradeMethod });
    }
    // A missing grade to pass and one of 0 are both left out.
    if (bestGrade.gradetopass) {
        overview.facts.push({
            name: Translate.instant('addon.mod_quiz.gradetopass'),
            value: formatFloat(bestGrade.gradetopass),
        });
    }
}

/** Gives the attempts what the list shows of them. */
async function treatAttempts(overview: QuizOverview, siteId: string): Promise<void> {
    const { quiz, attempts, bestGrade, lastFinished } = overview;
    // Neither reading needs the other, so they run together; both have to be there before the
    // attempts are treated.
    const [options, gradebookData] = await Promise.all([
        AddonModQuizHelper.getReviewOptions(quiz, siteId),
        getQuizGrade(quiz, bestGrade, siteId),
    ]);
    // The gradebook goes first because a teacher may have changed the grade there. The quiz's own
    // best grade stands in where the gradebook has no number.
    const grade = AddonModQuiz.formatGrade(gradebookData?.grade ?? bestGrade.grade, quiz.decimalpoints);

    overview.gradebookData = gradebookData;
    AddonModQuizHelper.setQuizCalculatedData(quiz, options);
    overview.overallStats = !!lastFinished && mayAllMarksBeSeen(options);
    // Marking the best attempt makes sense only if the highest one counts, there are several to
    // compare and their marks may be seen. The method is converted with Number so that a numeric
    // string matches too.
    const isHighlighted =
        overview.overallStats && Number(quiz.grademethod) === QUIZ_GRADE_METHODS.HIGHEST && attempts.length > 1;

    await Promise.all(
        attempts.map((attempt, position) =>
            AddonModQuizHelper.setAttemptCalculatedData(
                quiz,
                attempt,
                isHighlighted,
                grade,
                position === attempts.length - 1,
                siteId,
            ),
        ),
    );
}

/**
 * Uses the options that hold for all attempts together. Seeing only the highest possible mark is
 * not enough.
 */
const mayAllMarksBeSeen = ({ alloptions }: QuizReviewOptions): boolean =>
    alloptions[QUIZ_REVIEW_OPTIONS.MARKS] >= QUIZ_MARK_LEVELS.MARK_AND_MAX;

/** Nothing when the gradebook has no entry. */
async function getQuizGrade(
    quiz: QuizRecord,
    bestGrade: QuizBestGrade,
    siteId: string,
): Promise<GradebookData | undefined> {
    try {
        const item = await AddonModQuiz.getGradeFromGradebook(quiz.course, quiz.coursemodule, false, siteId);
        if (!item) {
            return undefined;
        }

        // NaN stands for no grade, since Number(null) would give a false 0. A real 0 is kept, and
        // a text that isn't a number also ends as undefined.
        const grade = Number(item.graderaw ?? item.grade ?? NaN);

        return { grade: isNaN(grade) ? undefined : grade, feedback: item.feedback ?? undefined };
    } catch {
        // If the gradebook can't be read, the quiz's own best grade is used, so getResultInfo
        // finds no difference and doesn't report a changed grade.
        return { grade: bestGrade.grade };
    }
}

/** Says what the main button does, or why there is none. */
export function getButtonText(overview: QuizOverview): Pick<QuizOverview, 'buttonText' | 'preventMessages'> {
    // The checks go from the strongest reason to the weakest, and the first that applies decides.
    // Only the last return can give a button and messages together.
    const { attempts, quiz, quizAccessInfo, attemptAccessInfo, endedHere, moreAttempts } = overview;
    const { canattempt, canpreview, preventaccessreasons: accessReasons = [] } = quizAccessInfo;
    const closedReason = getClosedReason(quiz.timeclose);
    // A closing date that has passed replaces the site's own reasons instead of being added to
    // them.
    const attemptReasons = closedReason ? [closedReason] : (attemptAccessInfo.preventnewattemptreasons ?? []);
    const lastAttempt = attempts.at(-1);
    const isLastOpen = !!lastAttempt && !AddonModQuiz.isAttemptFinished(lastAttempt.state);
    // Comes before everything else, because after an end on the device nobody can tell yet whether
    // another attempt is allowed.
    if (endedHere) {
        const isTimeUp = endedHere === TYPED_ANSWERS_FINISH.TIME_UP;
        const end = Translate.instant(`addon.mod_quiz.${isTimeUp ? 'timeupkept' : 'finishnotsynced'}`);

        return {
            buttonText: '',
            preventMessages: [`${end} ${Translate.instant('addon.mod_quiz.nextattemptunknown')}`],
        };
    }
    // The list of attempts says that an attempt that was handed in on the device waits for a connection.
    if (quiz.hasquestions === 0 || lastAttempt?.finishedOffline) {
        // Only an explicit 0 means that there are no questions; a site that doesn't send the field
        // isn't held back.
        return { buttonText: '', preventMessages: [] };
    }
    // These reasons speak against a new attempt. An open one can still be continued, and users who
    // only preview aren't stopped by them.
    if (canattempt && !isLastOpen && attemptReasons.length) {
        return { buttonText: '', preventMessages: attemptReasons };
    }

    // Whoever may both attempt and preview gets the wording for a real attempt. Whoever may do
    // neither gets no button and no messages.
    const buttonText = canattempt
        ? isLastOpen
            ? 'addon.mod_quiz.continueattemptquiz'
            : `addon.mod_quiz.${attempts.length ? 'reattemptquiz' : 'attemptquiznow'}`
        : canpreview
          ? `addon.mod_quiz.${isLastOpen ? 'continuepreview' : 'previewquiznow'}`
          : '';
    if (!buttonText) {
        return { buttonText, preventMessages: [] };
    }

    // Reasons against access take the button only from those who attempt. A teacher who previews a
    // closed quiz keeps the button and reads the reasons beside it.
    const isPrevented =
        !moreAttempts ||
        (canattempt && accessReasons.length > 0) ||
        !overview.hasSupportedQuestions ||
        overview.unsupportedRules.length > 0 ||
        !overview.behaviourSupported;

    return { buttonText: isPrevented ? '' : buttonText, preventMessages: accessReasons };
}

async function getResultInfo(overview: QuizOverview, siteId: string): Promise<QuizResult | undefined> {
    const { quiz, attempts, bestGrade, gradebookData } = overview;
    const gradebookGrade = gradebookData?.grade;
    // A gradebook grade of 0 passes, since only undefined counts as missing.
    if (!attempts.length || !quiz.showGradeColumn || !bestGrade.hasgrade || gradebookGrade === undefined) {
        return undefined;
    }

    const format = (grade?: number): string => AddonModQuiz.formatGrade(grade, quiz.decimalpoints);
    // The gradebook cuts off what lies above its highest grade.
    const isCut = !!bestGrade.grade && bestGrade.grade > gradebookGrade && gradebookGrade === quiz.grade;
    // With a highest grade of 10, a best grade of 10.5 and 10 in the gradebook, 10.5 is shown and
    // not taken for a teacher's change. With 8 in the gradebook, 8 is shown and counts as changed.
    const grade = format(isCut ? bestGrade.grade : gradebookGrade);
    // Asked for by the gradebook's grade, even when a higher one is displayed. If it can't be
    // read, the result is shown without it.
    const feedback = quiz.showFeedbackColumn
        ? await ignoreErrors(
              AddonModQuiz.getFeedbackForGrade(quiz.id, gradebookGrade, { cmId: quiz.coursemodule, siteId }),
          )
        : undefined;
    // Compares the formatted texts, so a difference that rounding hides doesn't count as a change.
    const gradeOverridden = !isCut && grade !== format(bestGrade.grade);
    const gradeResult = overview.overallStats ? getGradeSentence(overview, grade) : undefined;
    const overallFeedback = feedback?.feedbacktext;

    // Feedback from the gradebook alone doesn't make a result; it only accompanies one of the
    // other three.
    return gradeOverridden || gradeResult || overallFeedback
        ? { gradeOverridden, gradeResult, overallFeedback, gradebookFeedback: gradebookData?.feedback }
        : undefined;
}

function getGradeSentence({ quiz, moreAttempts }: QuizOverview, grade: string): string {
    // While more attempts are possible the grade is called provisional and names the grading
    // method; otherwise it is the final one.
    return moreAttempts
        ? Translate.instant('addon.mod_quiz.gradesofar', {
              $a: {
                  method: AddonModQuiz.getQuizGradeMethod(quiz.grademethod),
                  mygrade: grade,
                  quizgrade: quiz.gradeFormatted,
              },
          })
        : Translate.instant('addon.mod_quiz.yourfinalgradeis', {
              $a: Translate.instant('addon.mod_quiz.outofshort', { $a: { grade, maxgrade: quiz.gradeFormatted } }),
          });
}
