/*
 * Follows a set of answers from the form to a simulated site: stored, sent, refused, or with its
 * receipt lost. The variables isDone, doneAt and isOpen are the site's memory, which the server
 * functions read and change at each call. Tests steer the site through them, or replace the
 * network's answer for a while. The beforeEach below resets the flags and the list of requests,
 * but doesn't clear what is stored on the device.
 */
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreNetwork } from '@core/services/network';
import { CoreRefusedWork } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { useAccounts } from '../../../../testing/unit/account';
import { AddonModSurvey } from './survey';
import { formatQuestions } from './questions';
import { AddonModSurveyOffline } from './survey-offline';
import { AddonModSurveySync } from './survey-sync';

const SURVEY = 5;
const COURSE = 7;
/** What waits of the user. */
const OWN = `${SURVEY}#3`;
/**
 * The third option of question 11, "often", which the text of the refused work must show.
 */
const ANSWERS = [{ key: 'q11', value: '3' }];

describe('the answers to a survey', () => {
    const { network, server, signIn } = useAccounts([
        { provide: CORE_SITE_SCHEMAS, useValue: [AddonModSurveyOffline.schema], multi: true },
    ]);
    let isDone: boolean;
    // In seconds, like the time that the check for updates sends.
    let doneAt: number;
    // Whether the site accepts answers; when false, it refuses them with an empty list of
    // warnings.
    let isOpen: boolean;

    // Counts requests made, including those whose reply never arrives.
    const countSent = (): number =>
        network.requests.filter(({ body }) => body['wsfunction'] === 'mod_survey_submit_answers').length;
    // The connection is missing only during the submission, so that the tests can synchronize
    // afterwards. The result false means that the answers wait.
    const answerOffline = async (): Promise<void> => {
        const connection = vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
        expect(await AddonModSurvey.submitAnswers(SURVEY, 'Your week', COURSE, ANSWERS)).toBe(false);
        connection.mockRestore();
    };

    beforeAll(async () => {
        Object.assign(server.functions, {
            mod_survey_get_surveys_by_courses: () => ({
                surveys: [{ id: SURVEY, coursemodule: 50, surveydone: isDone }],
                warnings: [],
            }),
            // Question 10 is only a heading. Question 11 has no options and takes over those of
            // 10.
            mod_survey_get_questions: () => ({
                questions: [
                    { id: 10, parent: 0, text: 'Here…', multi: '11', options: 'never,seldom,often', type: 1 },
                    { id: 11, parent: 10, text: 'I learn.', multi: '', options: '', type: 1 },
                ],
                warnings: [],
            }),
            // Reports answers only if they are later than the time asked about. This is how
            // isOnSite tells the device's own set from an older one.
            core_course_check_updates: (body: Record<string, string>) => ({
                instances: [
                    { updates: isDone && doneAt > Number(body['tocheck[0][since]']) ? [{ name: 'answers' }] : [] },
                ],
                warnings: [],
            }),
            // A second set is refused and changes nothing. The first is accepted only with exactly
            // q11 = 3, so answers sent in a wrong shape show up as a refusal.
            mod_survey_submit_answers: (body: Record<string, string>) => {
                if (isDone) {
                    return { status: false, warnings: [] };
                }
                isDone = isOpen && body['answers[0][key]'] === 'q11' && body['answers[0][value]'] === '3';
                // Also set after a refusal, without effect: the check for updates looks at isDone
                // first.
                doneAt = Date.now() / 1000;

                return { status: isDone, warnings: [] };
            },
        });
        await signIn();
    });

    beforeEach(() => {
        isDone = false;
        isOpen = true;
        network.requests = [];
    });

    test('wait on the device, and are sent once', async () => {
        // Stores the list of surveys on the device, which keepAnswered later corrects.
        await AddonModSurvey.getActivity(COURSE, 50);
        await answerOffline();
        expect(await AddonModSurveyOffline.find({ surveyid: SURVEY })).toBeDefined();

        // Two runs at once and a third afterwards must lead to a single request.
        await Promise.all([AddonModSurveySync.syncItem(OWN), AddonModSurveySync.syncItem(OWN)]);
        await AddonModSurveySync.syncItem(OWN);
        expect(countSent()).toBe(1);
        expect(await AddonModSurveyOffline.find({ surveyid: SURVEY })).toBeUndefined();
        // Also without a connection.
        const readingStrategy = ReadingStrategy.ONLY_CACHE;
        // Reads only what is stored, and tries again until the survey counts as answered or the
        // time is up.
        await vi.waitFor(async () =>
            expect((await AddonModSurvey.getActivity(COURSE, 50, { readingStrategy })).surveydone).toBe(true),
        );
    });

    test('stay for the form when the site says no, with the words for people', async () => {
        await answerOffline();
        // Closed only after the answers were stored, so the refusal comes during the
        // synchronization.
        isOpen = false;

        await AddonModSurveySync.syncItem(OWN);
        expect(await AddonModSurveyOffline.find({ surveyid: SURVEY })).toBeUndefined();
        expect(await AddonModSurveyOffline.findRefused({ surveyid: SURVEY })).toMatchObject({
            answers: JSON.stringify(ANSWERS),
        });
        // The reason is the app's own sentence, because the site gave no warning. The heading has
        // no answer and is missing from the text.
        expect(await CoreRefusedWork.getAll(CoreSites.getCurrentSiteId())).toMatchObject([
            { name: 'Your week', reason: "Your answers couldn't be sent.", text: '<p>I learn.<br>often</p>' },
        ]);

        // With a connection, the refusal reaches the caller as an error, not as the result false.
        await expect(AddonModSurvey.submitAnswers(SURVEY, 'Your week', COURSE, ANSWERS)).rejects.toThrow(
            "Your answers couldn't be sent.",
        );
    });

    test('wait when a site in trouble answers anything, which is no refusal', async () => {
        const answer = server.functions['mod_survey_submit_answers'];
        // An empty list has no status, so submitAnswersOnline throws an error that isn't a
        // refusal.
        server.functions['mod_survey_submit_answers'] = () => [];
        expect(await AddonModSurvey.submitAnswers(SURVEY, 'Your week', COURSE, ANSWERS)).toBe(false);

        server.functions['mod_survey_submit_answers'] = answer;
        expect(await AddonModSurveyOffline.find({ surveyid: SURVEY })).toBeDefined();
        await AddonModSurveySync.syncItem(OWN);
        expect(await AddonModSurveyOffline.find({ surveyid: SURVEY })).toBeUndefined();
        expect(isDone).toBe(true);
    });

    test('are known on the device when they were sent right before the connection ended', async () => {
        await AddonModSurvey.getActivity(COURSE, 50);
        const { answer } = network;
        // The submission still gets its reply through the saved function; each later request gets
        // none.
        network.answer = request => {
            if (request.body['wsfunction'] === 'mod_survey_submit_answers') {
                network.answer = () => undefined;
            }

            return answer(request);
        };
        // The answers count as sent, although nothing can be read from the site afterwards.
        expect(await AddonModSurvey.submitAnswers(SURVEY, 'Your week', COURSE, ANSWERS)).toBe(true);
        expect((await AddonModSurvey.getActivity(COURSE, 50)).surveydone).toBe(true);
        network.answer = answer;
    });

    test('wait for no other answer of a slow site, and are known when their receipt got lost', async () => {
        const { answer } = network;
        // The site handles the submission and notes the answers, but its reply is dropped. The
        // device can't know yet what became of them.
        network.answer = request => {
            const reply = answer(request);

            return request.body['wsfunction'] === 'mod_survey_submit_answers' ? undefined : reply;
        };
        expect(await AddonModSurvey.submitAnswers(SURVEY, 'Your week', COURSE, ANSWERS)).toBe(false);
        // The answers go out first, with no other request to hold them up.
        expect(network.requests[0].body['wsfunction']).toBe('mod_survey_submit_answers');
        network.answer = answer;

        await AddonModSurveySync.syncItem(OWN);
        // Still one: the synchronization finds the answers in the site's updates and doesn't send
        // them again.
        expect(countSent()).toBe(1);
        expect(await AddonModSurveyOffline.find({ surveyid: SURVEY })).toBeUndefined();
        expect(await AddonModSurveyOffline.findRefused({ surveyid: SURVEY })).toBeUndefined();
    });

    test('stay on the device when those of another one came first', async () => {
        isDone = true;
        // A minute old, which is beyond the tolerance for clocks, so isOnSite doesn't take them
        // for the device's own.
        doneAt = Date.now() / 1000 - 60;

        await expect(AddonModSurvey.submitAnswers(SURVEY, 'Your week', COURSE, ANSWERS)).rejects.toThrow();
        expect(await AddonModSurveyOffline.findRefused({ surveyid: SURVEY })).toMatchObject({
            answers: JSON.stringify(ANSWERS),
        });
    });

    test('statements have the options of what they belong to, and must be judged', async () => {
        const question = { multi: '', intro: '', type: 1, options: '', parent: 0 };
        // The statements stand on both sides of their heading, and 12 comes before 11. The result
        // puts them behind the heading in the order of this list, not in that of "multi". The
        // blank in "never, always" must be gone.
        const questions = await formatQuestions([
            { ...question, id: 12, text: 'I have fun.', parent: 10 },
            { ...question, id: 10, text: 'Here…', multi: '11,12', options: 'never, always' },
            { ...question, id: 20, text: 'Anything else?', type: 0 },
            { ...question, id: 11, text: 'I learn.', parent: 10 },
        ]);

        expect(
            questions.map(({ text, name, required, optionsArray }) => [text, name, required, optionsArray.join('|')]),
        ).toEqual([
            ['Here…', undefined, false, 'never|always'],
            ['I have fun.', 'q12', true, 'never|always'],
            ['I learn.', 'q11', true, 'never|always'],
            ['Anything else?', 'q20', false, ''],
        ]);
    });
});
