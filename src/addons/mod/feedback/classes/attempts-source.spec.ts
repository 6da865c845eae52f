/*
 * Loads a feedback's responses page by page from a stubbed site until the source says it is
 * complete, and checks the order of the list. Five named and seven anonymous responses come in
 * pages of two per kind, so the named ones run out first, on the third page.
 */
import { AddonModFeedback } from '../services/feedback';
import { AddonModFeedbackHelper } from '../services/feedback-helper';
import { useAccounts } from '../../../../testing/unit/account';
import type { FeedbackAttempt } from '../services/types';
import { AddonModFeedbackAttemptsSource } from './attempts-source';

useAccounts();

it('lists all responses with names before the anonymous ones', async () => {
    // The user id matters: the source counts a response as named when it has one.
    const named = ['Mia', 'Tom', 'Eva', 'Jon', 'Ida'].map((fullname, index) => ({ id: index, userid: 5, fullname }));
    const anonymous = [1, 2, 3, 4, 5, 6, 7].map(number => ({ id: 100 + number, number }));
    const cut = (list: object[], page = 0): FeedbackAttempt[] =>
        list.slice(page * 2, page * 2 + 2) as FeedbackAttempt[];
    vi.spyOn(AddonModFeedback.instance, 'getFeedback').mockResolvedValue({ id: 1 } as never);
    vi.spyOn(AddonModFeedbackHelper.instance, 'getResponsesAnalysis').mockImplementation(
        async (_id, { page } = {}) => ({
            ...{ attempts: cut(named, page), totalattempts: 5 },
            ...{ anonattempts: cut(anonymous, page), totalanonattempts: 7 },
        }),
    );

    const source = new AddonModFeedbackAttemptsSource(7, 70);
    source.feedback = { id: 1 } as never;
    while (!source.isCompleted()) {
        await source.load();
    }
    expect(source.getItems()).toEqual([...named, ...anonymous]);

    // Starting over gives the first page alone, without anonymous responses that an earlier page
    // held back.
    await source.reload();
    expect(source.getItems()).toEqual(named.slice(0, 2));
});
