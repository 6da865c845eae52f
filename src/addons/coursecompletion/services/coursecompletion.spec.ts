/*
 * Checks the completion service against a simulated site, from the wording of a status to what
 * remains known without a connection. One account is signed in for all the tests. `answer` decides
 * what the site replies to a status request, and replacing `network.answer` takes the connection
 * away.
 */
import { CoreCourses } from '@core/features/courses/services/courses';
import { useAccounts } from '../../../testing/unit/account';
import { AddonCourseCompletion, type CourseCompletionStatus } from './coursecompletion';

const COURSE = { id: 5, fullname: 'Wetlands' };

/**
 * Builds a status from partial criteria; the cast lets a case give just the fields that matter to
 * it.
 */
const status = (completed: boolean, ...completions: object[]): CourseCompletionStatus =>
    ({ completed, aggregation: 1, completions }) as unknown as CourseCompletionStatus;

describe('The completion of a course', () => {
    const { network, server, signIn } = useAccounts();
    let answer: () => unknown;

    beforeAll(async () => {
        Object.assign(server.functions, {
            core_enrol_get_users_courses: () => [],
            // Calls through the variable, so a test can change the reply after the server has been
            // set up.
            core_completion_get_course_completion_status: () => answer(),
        });
        await signIn();
    });
    beforeEach(() => {
        answer = () => ({ completionstatus: status(false) });
    });
    afterEach(() => vi.restoreAllMocks());

    it.each<[string, CourseCompletionStatus]>([
        ['completed', status(true, { complete: false })],
        ['inprogress', status(false, { complete: false }, { complete: false, timecompleted: 7 })],
        ['inprogress', status(false, { complete: true, timecompleted: 0 })],
        ['notyetstarted', status(false, { complete: false, timecompleted: null })],
        ['notyetstarted', status(false)],
    ])('is said in words: %s', (text, completion) => {
        // A criterion counts as begun through `complete` or a time: `timecompleted: 7` is enough,
        // while 0 or null is not.
        expect(AddonCourseCompletion.getCompletedStatusText(completion)).toBe(`addon.coursecompletion.${text}`);
    });

    it.each<[boolean, number, CourseCompletionStatus]>([
        [true, 3, status(false, { type: 4, complete: true }, { type: 1, complete: false })],
        [false, 4, status(false, { type: 1, complete: false })],
        [false, 3, status(false, { type: 4, complete: false })],
        [false, 3, status(false, { type: 1, complete: true })],
    ])('can be declared by the user alone, once: %s', (can, userId, completion) => {
        // User 3 is the one signed in, so 4 fails for being somebody else. An open criterion of
        // type 4 doesn't make up for a missing one of type 1.
        expect(AddonCourseCompletion.canMarkSelfCompleted(userId, completion)).toBe(can);
    });

    it('stays declared when the connection ends right after it', async () => {
        const { answer: online } = network;
        server.functions['core_completion_mark_course_self_completed'] = () => ({ status: true, warnings: [] });
        answer = () => ({ completionstatus: status(false, { type: 1, complete: false }) });
        expect(AddonCourseCompletion.canMarkSelfCompleted(3, await AddonCourseCompletion.getCompletion(5))).toBe(true);
        await AddonCourseCompletion.markCourseAsSelfCompleted(5);
        await AddonCourseCompletion.invalidateCourseCompletion(5);

        // From here no request is answered, and the result has to come from the stored status that
        // the write has edited.
        network.answer = () => undefined;
        const completion = await AddonCourseCompletion.getCompletion(5);
        // Put back by hand, since `restoreAllMocks` undoes spies and not plain assignments.
        network.answer = online;
        expect(AddonCourseCompletion.canMarkSelfCompleted(3, completion)).toBe(false);
    });

    it('shows where the course tracks it, or nobody knows', async () => {
        const getUserCourse = vi.spyOn(CoreCourses.instance, 'getUserCourse');
        const cases: [object, boolean][] = [
            [{}, true],
            [{ enablecompletion: true, completionhascriteria: false }, false],
            [{ enablecompletion: false }, false],
        ];

        for (const [course, isEnabled] of cases) {
            getUserCourse.mockResolvedValueOnce({ ...COURSE, ...course } as never);
            expect(await AddonCourseCompletion.isPluginViewEnabledForCourse(5)).toBe(isEnabled);
        }
        // Forgets the calls of the loop, so the last check is about course 0 alone.
        getUserCourse.mockClear();
        expect(await AddonCourseCompletion.isPluginViewEnabledForCourse(0)).toBe(false);
        expect(getUserCourse).not.toHaveBeenCalled();
    });

    it('shows for somebody if the site tells it, or once did while there was a connection', async () => {
        const isEnabled = (userId: number): Promise<boolean> =>
            AddonCourseCompletion.isPluginViewEnabledForUser(5, userId);

        vi.spyOn(CoreCourses.instance, 'getUserCourse').mockResolvedValue({
            ...COURSE,
            completionhascriteria: false,
        } as never);
        // Emptied, so the comparison with an empty list proves that the user's own case needs no
        // request.
        network.requests = [];
        expect(await isEnabled(3)).toBe(true);
        expect(network.requests).toEqual([]);

        // Reads and stores the status of user 8, which is then invalidated. Offline, that copy
        // still answers for 8, while 9 has none.
        expect(await isEnabled(8)).toBe(true);
        await AddonCourseCompletion.invalidateCourseCompletion(5, 8);

        const { answer: online } = network;
        network.answer = () => undefined;
        expect([await isEnabled(8), await isEnabled(9)]).toEqual([true, false]);
        network.answer = online;

        // A refusal outweighs the stored copy, unlike a lost connection.
        answer = () => ({ exception: 'core_exception', errorcode: 'nopermission', message: 'Not for you' });
        expect(await isEnabled(8)).toBe(false);
    });

    it('is unknown, and not untracked, when the answer says nothing', async () => {
        // An empty list has no `completionstatus`. No other test reads for user 10, so no stored
        // status can answer instead.
        answer = () => [];
        await expect(AddonCourseCompletion.getCompletion(5, 10)).rejects.toThrow();
    });

    it('is not declared when the site says no', async () => {
        server.functions['core_completion_mark_course_self_completed'] = () => ({ status: false });

        await expect(AddonCourseCompletion.markCourseAsSelfCompleted(5)).rejects.toThrow(
            'Cannot mark course as self completed',
        );
    });
});
