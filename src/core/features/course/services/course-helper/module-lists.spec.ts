/*
 * Checks how ticks made by hand are merged and changed, against a simulated site. The completion
 * function of the site is registered once and hands each request to the update variable, which a
 * test has to set before it taps. One table compares times of the device and the site, the other
 * goes through the states a tap can start from. Spies are restored before each test, so each test
 * sets up its own.
 */
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { COURSE_ID, useCourse } from '../../../../../testing/unit/course';
import { CoreCourseHelper } from '../course-helper';
import { CoreCourseOffline } from '../course-offline';
import {
    CoreCourseModuleCompletionStatus,
    CoreCourseModuleCompletionTracking,
    type CourseModuleRecord,
    type CourseSectionRecord,
    type ModuleCompletionData,
} from '../types';

const { COMPLETION_COMPLETE, COMPLETION_COMPLETE_PASS, COMPLETION_INCOMPLETE } = CoreCourseModuleCompletionStatus;
const { COMPLETION_TRACKING_AUTOMATIC, COMPLETION_TRACKING_MANUAL } = CoreCourseModuleCompletionTracking;

describe('lists of modules', () => {
    const { server, enter } = useCourse();
    let update: (parameters: Record<string, string>) => unknown;

    // An activity ticked by hand and not yet completed; a test overrides just the fields it is
    // about.
    const getCompletion = (other: Partial<ModuleCompletionData>): ModuleCompletionData => ({
        state: COMPLETION_INCOMPLETE,
        timecompleted: 0,
        overrideby: null,
        tracking: COMPLETION_TRACKING_MANUAL,
        courseId: COURSE_ID,
        cmid: 1,
        ...other,
    });

    beforeAll(async () => {
        // The arrow function looks up update at the time of the request, so that a test can
        // replace it after this registration.
        server.functions['core_completion_update_activity_completion_status_manually'] = parameters =>
            update(parameters);
        await enter();
    });

    beforeEach(() => vi.restoreAllMocks());

    test.each([
        { name: 'never completed', timecompleted: 0, expected: COMPLETION_COMPLETE },
        { name: 'changed in the same second', timecompleted: 5000, expected: COMPLETION_COMPLETE },
        { name: 'changed later on the site', timecompleted: 5001, expected: COMPLETION_INCOMPLETE },
    ])('A tick on the device shows on an activity $name: $expected', async ({ timecompleted, expected }) => {
        // The device's clock counts milliseconds, the site's timecompleted seconds. 5,000,000 on
        // the device equals 5000 on the site, so 5001 is the first value that is newer than the
        // tick.
        const clock = vi.spyOn(CoreSites.getRequiredCurrentSite().clock, 'now').mockReturnValue(5_000_000);
        await CoreCourseOffline.markCompletedManually(1, true, COURSE_ID);
        // Restored at once, so that only the stored tick gets the fixed time.
        clock.mockRestore();
        const completiondata = getCompletion({ timecompleted });
        // The second module has no completion data, and loading must pass over it without an
        // error.
        const modules = [{ id: 1, completiondata }, { id: 2 }] as CourseModuleRecord[];

        await CoreCourseHelper.loadOfflineCompletion(COURSE_ID, [{ modules } as CourseSectionRecord]);

        // The record is changed in place, so the object made above shows the result.
        expect(completiondata.state).toBe(expected);
        expect(!!completiondata.offline).toBe(expected === COMPLETION_COMPLETE);
    });

    // A row without "sent" expects no request at all. A passed activity counts as not simply
    // complete, so a tap sends 1 and not 0. In the refused row the passed state must come back
    // afterwards.
    test.each([
        { state: COMPLETION_INCOMPLETE, sent: '1', expected: COMPLETION_COMPLETE },
        { state: COMPLETION_COMPLETE, sent: '0', expected: COMPLETION_INCOMPLETE },
        { state: COMPLETION_COMPLETE_PASS, sent: '1', expected: COMPLETION_COMPLETE },
        { state: COMPLETION_INCOMPLETE, tracking: COMPLETION_TRACKING_AUTOMATIC, expected: COMPLETION_INCOMPLETE },
        { state: COMPLETION_COMPLETE_PASS, sent: '1', isRefused: true, expected: COMPLETION_COMPLETE_PASS },
    ])('A tap on %o', async ({ sent, expected, isRefused = false, ...other }) => {
        const error = vi.spyOn(CoreDomUtils.instance, 'showErrorModalDefault').mockResolvedValue(null);
        const requests: string[] = [];
        update = ({ completed }) => {
            requests.push(completed);

            // A refusal is an answer with a false status and not a failing request; it still has
            // to end in the error message and the old state.
            return { status: !isRefused, warnings: [] };
        };
        // Starts as unsent, so that the last check can tell a cleared flag from one that was never
        // touched.
        const completion = getCompletion({ offline: true, ...other });

        const result = await CoreCourseHelper.changeManualCompletion(completion);

        expect(completion.state).toBe(expected);
        expect(requests).toEqual(sent === undefined ? [] : [sent]);
        expect(error).toHaveBeenCalledTimes(Number(isRefused));
        expect(!!result).toBe(sent !== undefined && !isRefused);
        // What has reached the site is not unsent any more.
        expect(completion.offline).toBe(!result);
    });
});
