import { AddonModChoiceOffline } from '@addons/mod/choice/services/choice-offline';
import { AddonModSurveyOffline } from '@addons/mod/survey/services/survey-offline';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { useAccounts } from '../../../../testing/unit/account';
import { ADDON_LIBRARIES } from './addon-libraries';

const COURSE = 7;
const ANSWERS = [{ key: 'q11', value: '3' }];

describe('what plug-ins do with answers, by the names that they have always known', () => {
    const { network, server, signIn } = useAccounts([
        {
            provide: CORE_SITE_SCHEMAS,
            useValue: [AddonModChoiceOffline.schema, AddonModSurveyOffline.schema],
            multi: true,
        },
    ]);
    const libraries = ADDON_LIBRARIES as unknown as Record<
        string,
        Record<string, (...args: unknown[]) => Promise<unknown>>
    >;

    beforeAll(async () => {
        const survey = { id: 5, coursemodule: 50, surveydone: false };
        Object.assign(server.functions, {
            mod_choice_get_choice_options: () => ({ options: [], warnings: [] }),
            mod_choice_submit_choice_response: () => ({ answers: [], warnings: [] }),
            mod_survey_get_surveys_by_courses: () => ({ surveys: [survey], warnings: [] }),
            mod_survey_submit_answers: () => ({ status: true, warnings: [] }),
        });
        await signIn();
    });

    test.each([
        {
            type: 'Choice',
            save: ['saveResponse', 5, 'Which day?', COURSE, [1, 2], false],
            read: 'getResponse',
            waiting: expect.objectContaining({ choiceid: 5, userid: 3, responses: [1, 2], deleting: false }),
            nothing: undefined,
            sync: 'syncChoice',
            sent: { wsfunction: 'mod_choice_submit_choice_response', 'responses[1]': '2' },
        },
        {
            type: 'Survey',
            save: ['saveAnswers', 5, 'Your week', COURSE, ANSWERS],
            read: 'hasAnswers',
            waiting: true,
            nothing: false,
            sync: 'syncSurvey',
            sent: { wsfunction: 'mod_survey_submit_answers', 'answers[0][value]': '3' },
        },
    ])('$type', async ({ type, save: [save, ...work], read, waiting, nothing, sync, sent }) => {
        const offline = libraries[`AddonMod${type}Offline`];
        const sender = libraries[`AddonMod${type}Sync`];

        await offline[String(save)](...work);
        expect(await offline[read](5)).toEqual(waiting);

        await sender[sync](5);
        expect(network.requests.map(({ body }) => body)).toContainEqual(expect.objectContaining(sent));
        expect(await offline[read](5)).toBe(nothing);
        expect(await sender['getSyncId'](5, 3)).toBe('5#3');
    });

    test('Surveys are found', async () => {
        const { AddonModSurvey: surveys } = libraries;

        expect(await surveys['getSurvey'](COURSE, 50)).toMatchObject({ id: 5 });
        expect(await surveys['getSurveyById'](COURSE, 5)).toMatchObject({ coursemodule: 50 });
    });
});
