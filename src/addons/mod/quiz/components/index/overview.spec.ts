/*
 * Checks the two functions of the overview that need no reading from the site: getButtonText, by a
 * table of situations, and readFact, by rules in several languages. The helper `read` describes a
 * quiz that may be begun for the first time, and a row names only what differs from that.
 */
import { useApp } from '../../../../../testing/unit/app';
import { offline } from '../../../../../testing/unit/offline';
import type { QuizAccessInfo, QuizAttempt, QuizRecord } from '../../services/types';
import { getButtonText, readFact, type QuizOverview } from './overview';

/**
 * Only the state matters for the button; the rest of an attempt is left out.
 */
const OPEN = [{ id: 1, state: 'inprogress' }] as QuizAttempt[];
const OVER = [{ id: 1, state: 'finished' }] as QuizAttempt[];

describe('the button that leads into a quiz', () => {
    useApp();

    // `access` is merged into the default access information and `reasons` goes into the attempt
    // information. Other fields replace their defaults as a whole.
    const read = ({
        access,
        reasons = [],
        ...overview
    }: Partial<QuizOverview> & { access?: Partial<QuizAccessInfo>; reasons?: string[] }) =>
        getButtonText({
            quiz: {} as QuizRecord,
            attempts: [],
            moreAttempts: true,
            hasSupportedQuestions: true,
            behaviourSupported: true,
            unsupportedRules: [],
            quizAccessInfo: { canattempt: true, preventaccessreasons: [], ...access } as unknown as QuizAccessInfo,
            attemptAccessInfo: { isfinished: false, preventnewattemptreasons: reasons },
            ...overview,
        } as QuizOverview);

    // A row holds the situation, what differs, the language key without its prefix and the
    // messages, none if left out. Reasons against a new attempt don't stop one that is open, and a
    // teacher's button stays beside the message that the quiz is closed.
    test.each<[string, Parameters<typeof read>[0], string, string[]?]>([
        ['nobody has begun', {}, 'attemptquiznow'],
        ['an attempt is open', { attempts: OPEN, reasons: ['No more'] }, 'continueattemptquiz'],
        ['it was handed in without a connection', { attempts: [{ ...OPEN[0], finishedOffline: true }] }, ''],
        ['the last one is over', { attempts: OVER }, 'reattemptquiz'],
        ['no more are allowed', { attempts: OVER, reasons: ['No more'] }, '', ['No more']],
        ['the quiz is closed', { access: { preventaccessreasons: ['Closed'] } }, '', ['Closed']],
        [
            'teachers look at a closed one',
            { access: { canattempt: false, canpreview: true, preventaccessreasons: ['Closed'] } },
            'previewquiznow',
            ['Closed'],
        ],
        ['teachers go on', { attempts: OPEN, access: { canattempt: false, canpreview: true } }, 'continuepreview'],
        ['it has no questions', { quiz: { hasquestions: 0 } as QuizRecord }, ''],
        ['the app knows none of its questions', { hasSupportedQuestions: false }, ''],
        ['the app doesn’t know a rule', { unsupportedRules: ['quizaccess_face'] }, ''],
        ['guests only look', { access: { canattempt: false } }, ''],
    ])('When %s', (_, overview, key, preventMessages = []) => {
        // An empty key stays empty here instead of becoming the bare prefix.
        expect(read(overview)).toEqual({ buttonText: key && `addon.mod_quiz.${key}`, preventMessages });
    });

    test('When the quiz has closed while there is no connection, it leads only to what was begun', async () => {
        // 1000 seconds after the start of 1970, so the closing date lies in the past and its year
        // can be found in the message.
        const quiz = { timeclose: 1000 } as QuizRecord;

        await offline(async () => {
            expect(read({ quiz })).toEqual({ buttonText: '', preventMessages: [expect.stringContaining('1970')] });
            // An open attempt passes the check for reasons, which concerns new attempts only.
            expect(read({ quiz, attempts: OPEN }).buttonText).toBe('addon.mod_quiz.continueattemptquiz');
        });
    });
});

// Rows without a second entry are whole sentences. The colon in 13:58 has no space after it, and
// markup is refused in a value.
test.each<[string, string[]?]>([
    ['Time limit: 20 mins', ['Time limit', '20 mins']],
    ['Durée : 20 min', ['Durée', '20 min']],
    ['时间限制：20分钟', ['时间限制', '20分钟']],
    ['This quiz will close at Thursday, 14 January 2027 at 13:58.'],
    ['Bring: <em>a pencil</em>'],
])('The rule “%s” becomes a fact only where it has a name', (rule, fact) => {
    // Object.values gives the name and then the value, and an empty list where there is no fact.
    expect(Object.values(readFact(rule) ?? {})).toEqual(fact ?? []);
});
