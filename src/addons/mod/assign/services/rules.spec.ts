import { useApp } from '../../../../testing/unit/app';
import { getParticipantSubmissions } from './participants';
import { canSubmitOffline, getSubmissionGradingStatusTranslationId, isSubmissionOpen } from './rules';
import type { AssignAttemptRecord, AssignRecord, AssignSubmissionRecord } from './types';

const now = Math.floor(Date.now() / 1000);
const attempt = (values: object): { lastattempt: AssignAttemptRecord } => ({
    lastattempt: { submission: { status: 'draft' }, ...values } as AssignAttemptRecord,
});

describe('Whether something can be handed in', () => {
    useApp();

    test.each([
        ['with no dates', {}, {}, true],
        ['before it opens', { allowsubmissionsfromdate: now + 60 }, {}, false],
        ['after the due date', { duedate: now - 60 }, {}, true],
        ['after the cut-off date', { cutoffdate: now - 60 }, {}, false],
        ['after it, with more time', { cutoffdate: now - 60 }, { extensionduedate: now + 60 }, true],
        ['when it is locked', {}, { locked: true }, false],
        ['when it was submitted', { submissiondrafts: 1 }, { submission: { status: 'submitted' } }, false],
        ['when it was saved without drafts', {}, { submission: { status: 'submitted' } }, true],
    ])('%s', (_, assign, lastattempt, expected) => {
        expect(isSubmissionOpen(assign as AssignRecord, attempt(lastattempt))).toBe(expected);
    });

    test.each([
        ['a draft', {}, {}, true],
        ['a draft of a team', { teamsubmission: 1 }, { teamsubmission: { status: 'draft' } }, true],
        ['one that the team has submitted', { teamsubmission: 1 }, { teamsubmission: { status: 'submitted' } }, false],
        [
            'one of somebody without a team',
            { teamsubmission: 1, preventsubmissionnotingroup: 1 },
            { teamsubmission: { status: 'draft' }, submissiongroup: 0 },
            false,
        ],
        ['nothing', {}, { submission: undefined }, false],
        ['one without drafts', { submissiondrafts: 0 }, {}, false],
    ])('Submitting without a connection: %s', (_, assign, lastattempt, expected) => {
        expect(canSubmitOffline({ submissiondrafts: 1, ...assign }, attempt(lastattempt))).toBe(expected);
    });
});

test('Nothing is said of a grading whose state the site leaves open', () => {
    const states = ['inreview', 'graded', '', null, undefined];

    expect(states.map(getSubmissionGradingStatusTranslationId)).toEqual([
        'addon.mod_assign.markingworkflowstateinreview',
        'addon.mod_assign.graded',
        ...[undefined, undefined, undefined],
    ]);
});

describe('The list of what participants have handed in', () => {
    const submission = (values: object): AssignSubmissionRecord =>
        ({ id: 1, userid: 0, status: 'draft', ...values }) as AssignSubmissionRecord;

    test('Blind marking tells nobody’s name, picture or id', () => {
        const [row] = getParticipantSubmissions(
            { blindmarking: 1, revealidentities: 0 } as AssignRecord,
            [submission({ blindid: 5001 })],
            [{ id: 5001, fullname: 'Ana', profileimageurl: 'https://site/ana.png', submitted: false }],
        );

        expect(row).toMatchObject({ id: 1, submitid: 5001, blindid: 5001, userid: 0 });
        expect(JSON.stringify(row)).not.toMatch(/ana/i);
    });

    test('Everybody in a team has what the team has handed in', () => {
        const rows = getParticipantSubmissions(
            { teamsubmission: 1 } as AssignRecord,
            [submission({ id: 2, userid: 7 }), submission({ id: 3, groupid: 4 })],
            [7, 8, 9, 10].map(id => ({
                id,
                fullname: `User ${id}`,
                submitted: id === 9,
                ...(id < 9 ? { groupid: 4, groupname: 'Herons' } : { groups: id > 9 ? [{ id: 4 }, { id: 5 }] : [] }),
            })),
        );

        expect(rows.map(({ id, status, submitid }) => [submitid, id, status])).toEqual([
            [7, 3, 'draft'],
            [8, 3, 'draft'],
            [9, 0, 'submitted'],
            // Whoever is in several groups is in none of their teams.
            [10, 0, 'new'],
        ]);
        expect(rows[2].noGroups).toBe(true);
    });
});
