import { QUIZ_ACCESS_RULES } from '@core/site-protocol/quiz';
import type { QuizAccessRuleHandler } from '../services/access-rules-delegate';

/** Rules that the site sees to by itself. Quizzes that have them can be taken in the app. */
export const UNATTENDED_RULES: readonly QuizAccessRuleHandler[] = [
    { name: 'AddonModQuizAccessDelayBetweenAttempts', ruleName: QUIZ_ACCESS_RULES.DELAY_BETWEEN_ATTEMPTS },
    { name: 'AddonModQuizAccessIpAddress', ruleName: QUIZ_ACCESS_RULES.IP_ADDRESS },
    { name: 'AddonModQuizAccessNumAttempts', ruleName: QUIZ_ACCESS_RULES.NUM_ATTEMPTS },
    { name: 'AddonModQuizAccessSafeBrowser', ruleName: QUIZ_ACCESS_RULES.SAFE_BROWSER },
    { name: 'AddonModQuizAccessSecureWindow', ruleName: QUIZ_ACCESS_RULES.SECURE_WINDOW },
].map(rule => ({ ...rule, isEnabled: () => true }));
