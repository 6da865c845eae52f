/*
 * Tests the quiz access rules, mostly through the delegate that asks each rule in turn. The
 * password, time limit and date rules are registered once, after signing in, while the rule for
 * offline attempts is called directly. The password tests use the real store, so what one step
 * saves or deletes decides what the next one sees. The last test is a table of times around an end
 * at 0.
 */
import { CoreSites } from '@core/services/sites';
import { QUIZ_ACCESS_RULES } from '@core/site-protocol/quiz';
import { useAccounts } from '../../../../testing/unit/account';
import { AddonModQuizAccessRuleDelegate } from '../services/access-rules-delegate';
import { AddonModQuizSync } from '../services/quiz-sync';
import type { QuizAttempt, QuizPreflightData, QuizRecord } from '../services/types';
import { AddonModQuizAccessOfflineAttemptsHandler } from './offline-attempts';
import { AddonModQuizAccessOpenCloseDateHandler, SHOW_TIME_BEFORE_DEADLINE } from './open-close-date';
import { AddonModQuizAccessPasswordHandler } from './password';
import { AddonModQuizAccessTimeLimitHandler } from './time-limit';

const { PASSWORD, TIME_LIMIT, OPEN_CLOSE_DATE } = QUIZ_ACCESS_RULES;

describe('The rules of a quiz', () => {
    const { signIn } = useAccounts();
    const quiz = { id: 5 } as QuizRecord;
    const attempt: QuizAttempt = { id: 31 };
    // The last name has no handler registered here, and the results below have to come out the
    // same in spite of it.
    const rules = [PASSWORD, TIME_LIMIT, 'quizaccess_unknown'];

    const isFormNeeded = (ongoing?: QuizAttempt): Promise<boolean> =>
        AddonModQuizAccessRuleDelegate.isPreflightCheckRequired(rules, quiz, ongoing);
    const getFixedData = async (data: QuizPreflightData = {}): Promise<QuizPreflightData> => {
        // The rules write into the object they are given, so that object is the result.
        await AddonModQuizAccessRuleDelegate.getFixedPreflightData(rules, quiz, data);

        return data;
    };

    beforeAll(async () => {
        await signIn();
        [
            AddonModQuizAccessPasswordHandler.instance,
            AddonModQuizAccessTimeLimitHandler.instance,
            AddonModQuizAccessOpenCloseDateHandler.instance,
        ].forEach(rule => AddonModQuizAccessRuleDelegate.registerHandler(rule));
        await AddonModQuizAccessRuleDelegate.updateHandlers();
    });

    test('A password that was accepted is not asked for again, until the site refuses it', async () => {
        // With an attempt under way the time limit asks nothing, so true can only come from the
        // password that isn't known yet.
        expect([await isFormNeeded(attempt), await getFixedData()]).toEqual([true, {}]);

        const check = [rules, quiz, attempt, { quizpassword: 'cumulus' }] as const;
        await AddonModQuizAccessRuleDelegate.notifyPreflightCheckPassed(...check);
        expect([await isFormNeeded(attempt), await getFixedData()]).toEqual([false, { quizpassword: 'cumulus' }]);
        // An empty password counts as typed, because the rule compares with undefined. The
        // remembered one must not replace it.
        expect(await getFixedData({ quizpassword: '' })).toEqual({ quizpassword: '' });
        // A new attempt still has to be agreed to, for its time.
        expect(await isFormNeeded()).toBe(true);

        await AddonModQuizAccessRuleDelegate.notifyPreflightCheckFailed(...check);
        expect([await isFormNeeded(attempt), await getFixedData()]).toEqual([true, {}]);
    });

    test('The password of one account is not that of another', async () => {
        // Kept before the second account signs in, since calls without a site id go by the current
        // account.
        const siteId = CoreSites.getCurrentSiteId();
        await AddonModQuizAccessPasswordHandler.passwords.set(quiz.id, 'cumulus');
        await signIn('bo');

        expect(await AddonModQuizAccessPasswordHandler.passwords.get(quiz.id)).toBeUndefined();
        expect(await AddonModQuizAccessPasswordHandler.passwords.get(quiz.id, siteId)).toBe('cumulus');
    });

    test('The site has heard of an attempt when it says so, whatever the device’s clock shows since', async () => {
        const now = Date.now();
        const siteTime = vi.spyOn(CoreSites.getRequiredCurrentSite().clock, 'now').mockReturnValue(now);
        // Sets the device 25 hours behind the site. Had the sync time been taken from this clock,
        // the attempt would look older than the limit of 24 hours and the first check would be
        // true.
        const deviceTime = vi.spyOn(Date, 'now').mockReturnValue(now - 90_000_000);
        const isAsked = () => AddonModQuizAccessOfflineAttemptsHandler.isPreflightCheckRequired(quiz, attempt);

        await AddonModQuizSync.setSyncTime(quiz.id);
        deviceTime.mockRestore();
        expect(await isAsked()).toBe(false);
        // Now 25 hours have passed on the site's clock, one more than the limit.
        siteTime.mockReturnValue(now + 90_000_000);
        expect(await isAsked()).toBe(true);
        siteTime.mockRestore();
    });

    // The columns are the title, the rules, whether it is a preview, the time now in seconds and
    // the result. The end is 0, so with SHOW_TIME_BEFORE_DEADLINE at 3600 the first row has -3600,
    // which isn't yet later than the threshold, and the second has -3599, which is. At -90,000
    // only the time limit says yes. In the last row no rule has a say on the time, which gives
    // false.
    test.each<[string, string[], boolean, number, boolean]>([
        ['long before the end', [OPEN_CLOSE_DATE], false, -SHOW_TIME_BEFORE_DEADLINE, false],
        ['near the end', [OPEN_CLOSE_DATE], false, 1 - SHOW_TIME_BEFORE_DEADLINE, true],
        ['from the start on with a limit', [PASSWORD, OPEN_CLOSE_DATE, TIME_LIMIT], false, -90_000, true],
        ['after the end', [OPEN_CLOSE_DATE], false, 1, true],
        ['not to teachers after the end', [OPEN_CLOSE_DATE, TIME_LIMIT], true, 1, false],
        ['without a rule', [PASSWORD], false, 0, false],
    ])('The time left is shown %s', (_, names, preview, now, isShown) => {
        expect(AddonModQuizAccessRuleDelegate.shouldShowTimeLeft(names, { ...attempt, preview }, 0, now)).toBe(isShown);
    });
});
