/*
 * Checks which neighbours the navigation finds in a course and where it leads. Each test starts
 * from the same five sections, renders the component for one activity and waits for its first
 * reading. Two tests then replace the sections, to see that an event or a click reads the course
 * again instead of relying on what was found before.
 */
import type { ComponentRef } from '@angular/core';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreEvents } from '@core/singletons/events';
import { COURSE_ID, useCourse } from '../../../../../testing/unit/course';
import { render } from '../../../../../testing/unit/render';
import { CoreCourseModuleDelegate } from '../../services/module-delegate';
import type { CourseModuleRecord, CourseSectionRecord, ModuleCompletionData } from '../../services/types';
import { CoreCourseModuleNavigationComponent } from './module-navigation';

/**
 * Fills in what the tests don't care about. A module's own fields come last, so an undefined url
 * takes the default one away.
 */
function makeSection(id: number, modules: Partial<CourseModuleRecord>[], other: object = {}): CourseSectionRecord {
    return {
        id,
        name: '',
        summary: '',
        summaryformat: 1,
        modules: modules.map(
            module => ({ name: '', modname: 'notes', url: 'x', visible: 1, ...module }) as CourseModuleRecord,
        ),
        ...other,
    };
}

describe('the way to the neighbouring activities', () => {
    const { app, setSections, enter } = useCourse();
    let ref: ComponentRef<CoreCourseModuleNavigationComponent>;

    const open = async (currentModuleId: number): Promise<CoreCourseModuleNavigationComponent> => {
        ref = render(app, CoreCourseModuleNavigationComponent, { courseId: COURSE_ID, currentModuleId });
        // The first reading is over by then, even if it failed, since loaded is set in both cases.
        await vi.waitFor(() => expect(ref.instance.loaded).toBe(true));

        return ref.instance;
    };

    beforeAll(() => enter());

    beforeEach(async () => {
        vi.restoreAllMocks();
        // Only 1, 5 and 7 can be neighbours here: 2 has no url, 3 is in a section closed to the
        // user, 4 is hidden on the course page, 6 has no link to a view, and 8 is in the section
        // with the id -1. 7 is closed to the user but still counts.
        await setSections(
            makeSection(1, [{ id: 1 }, { id: 2, url: undefined }]),
            makeSection(2, [{ id: 3 }], { uservisible: false }),
            makeSection(3, [{ id: 4, visibleoncoursepage: 0 }, { id: 5 }, { id: 6, noviewlink: true }]),
            makeSection(4, [{ id: 7, uservisible: false }]),
            makeSection(-1, [{ id: 8 }]),
        );
    });

    afterEach(() => ref.destroy());

    // From 1 the search passes over 2, 3 and 4 to reach 5, and from 5 it passes over 6 to reach 7.
    // 8 has no place in the list, so neither side is set.
    test.each([
        { current: 1, previous: undefined, next: 5 },
        { current: 5, previous: 1, next: 7 },
        { current: 7, previous: 5, next: undefined },
        { current: 8, previous: undefined, next: undefined },
    ])('Around $current are $previous and $next', async ({ current, previous, next }) => {
        const { previousModule, nextModule } = await open(current);

        expect([previousModule?.id, nextModule?.id]).toEqual([previous, next]);
    });

    test('The way on is there once something that was ticked off has opened it', async () => {
        const navigation = await open(7);
        expect(navigation.nextModule).toBeUndefined();

        await setSections(makeSection(1, [{ id: 7 }, { id: 9 }]));
        // The course id has to match, or the component ignores the event. 5 is already known as
        // the previous one, so only the way on is looked for.
        const completion = { courseId: COURSE_ID, cmid: 7 } as ModuleCompletionData;
        CoreEvents.trigger(CoreEvents.MANUAL_COMPLETION_CHANGED, { completion });

        await vi.waitFor(() => expect(navigation.nextModule?.id).toBe(9));
    });

    test('An activity that has opened since is found, one that is closed shows why', async () => {
        const openPage = vi.spyOn(CoreCourseModuleDelegate.instance, 'openActivityPage').mockResolvedValue();
        const navigate = vi.spyOn(CoreNavigator.instance, 'navigateToSitePath').mockResolvedValue(true);
        const error = vi.spyOn(CoreDomUtils.instance, 'showErrorModal').mockResolvedValue(null);
        const navigation = await open(5);

        // 7 is found but closed to the user, so the preview opens and not the activity's own page.
        await navigation.goToActivity();
        expect(navigate).toHaveBeenCalledExactlyOnceWith(
            `course/${COURSE_ID}/7/module-preview`,
            expect.objectContaining({ replace: true, animationDirection: 'forward' }),
        );

        // The navigation is mocked, so the component still stands at 5, and the click finds 9 in
        // the new list.
        await setSections(makeSection(1, [{ id: 5 }, { id: 9 }]));
        await navigation.goToActivity();
        expect(openPage.mock.calls.map(([, module]) => module.id)).toEqual([9]);

        // 5 now comes first in the course, so the 1 found earlier gives way to nothing and the
        // message appears.
        await navigation.goToActivity(false);
        expect(error).toHaveBeenCalledExactlyOnceWith('core.course.previousactivitynotfound', true);
    });
});
