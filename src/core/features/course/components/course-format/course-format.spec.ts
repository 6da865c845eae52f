import type { ComponentRef } from '@angular/core';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreEvents } from '@core/singletons/events';
import { useAccounts } from '../../../../../testing/unit/account';
import { render } from '../../../../../testing/unit/render';
import { registerCourseFormats } from '../../format/formats';
import { CoreCourse, CoreCourseProvider } from '../../services/course';
import { CoreCourseHelper } from '../../services/course-helper';
import { SITE_SCHEMA } from '../../services/database/course';
import { CoreCourseFormatDelegate } from '../../services/format-delegate';
import { CoreCourseModuleDelegate } from '../../services/module-delegate';
import type { CourseAnyRecord, CourseModuleRecord, CourseSectionRecord } from '../../services/types';
import { CoreCourseFormatComponent } from './course-format';

const COURSE = 5;

function makeSection(section: number, modules: number, other: Partial<CourseSectionRecord> = {}): CourseSectionRecord {
    const id = 100 + section;

    return {
        id,
        section,
        name: `Section ${section}`,
        summary: '',
        summaryformat: 1,
        modules: Array.from(
            { length: modules },
            (_, index) =>
                ({
                    id: id * 100 + index,
                    name: `Module ${section}.${index}`,
                    modname: 'page',
                    section: id,
                }) as CourseModuleRecord,
        ),
        ...other,
    };
}

describe('the layout of a course', () => {
    const { app, server, signIn } = useAccounts([{ provide: CORE_SITE_SCHEMAS, useValue: [SITE_SCHEMA], multi: true }]);
    const views: (string | undefined)[] = [];
    let component: ComponentRef<CoreCourseFormatComponent>;

    beforeAll(async () => {
        Object.assign(server.functions, {
            core_course_view_course: ({ sectionnumber }: Record<string, string>) => {
                views.push(sectionnumber);

                return { status: true, warnings: [] };
            },
            core_filters_get_available_in_context: () => ({ filters: [], warnings: [] }),
            core_block_get_course_blocks: () => ({ blocks: [], warnings: [] }),
        });
        await signIn();
        registerCourseFormats();
        await Promise.all([CoreCourseFormatDelegate.updateHandlers(), CoreCourseModuleDelegate.updateHandlers()]);
    });

    beforeEach(() => {
        views.length = 0;
    });

    afterEach(() => component.destroy());

    /** Shows the sections with the entry for all in front, as the course's page does. */
    const show = async (
        sections: CourseSectionRecord[],
        inputs: Partial<CoreCourseFormatComponent> = {},
        course: Partial<CourseAnyRecord> = {},
    ): Promise<CoreCourseFormatComponent> => {
        const record = { id: COURSE, fullname: 'Course', format: 'topics', ...course };
        component = render(app, CoreCourseFormatComponent, { course: record, ...inputs });
        component.setInput('course', record);
        await setSections(sections);

        return component.instance;
    };

    const setSections = async (sections: CourseSectionRecord[]): Promise<void> => {
        const prepared = await CoreCourseHelper.addHandlerDataForModules(sections, COURSE);
        component.setInput('sections', [CoreCourseHelper.createAllSectionsSection(), ...prepared.sections]);
        component.changeDetectorRef.detectChanges();
        await vi.waitFor(() => expect(component.instance.loaded).toBe(true));
    };

    const getShown = (): string[] =>
        [...component.location.nativeElement.querySelectorAll('.core-course-module-list-wrapper')].map(
            (element: HTMLElement) => element.id,
        );

    it('draws a long course in steps, and keeps them when the course is read again', async () => {
        const makeSections = (): CourseSectionRecord[] => [
            makeSection(0, 0),
            makeSection(1, 4),
            makeSection(2, 8),
            makeSection(3, 30),
            makeSection(4, 1),
        ];
        const format = await show(makeSections());
        expect(getShown()).toEqual(['101', '102']);
        expect(format.canLoadMore).toBe(true);

        const done = vi.fn();
        format.showMoreActivities(done);
        component.changeDetectorRef.detectChanges();
        expect(done).toHaveBeenCalled();
        expect(getShown()).toEqual(['101', '102', '103']);

        await setSections(makeSections());
        expect(getShown()).toEqual(['101', '102', '103']);

        format.showMoreActivities();
        expect(format.canLoadMore).toBe(false);
        await vi.waitFor(() => expect(views).toEqual([undefined]));
    });

    it('leads from section to section past those that are locked or empty', async () => {
        const locked = makeSection(2, 1, { uservisible: false });
        const format = await show(
            [makeSection(0, 1), makeSection(1, 1), locked, makeSection(3, 0), makeSection(4, 1)],
            { requestedSectionNumber: 1 },
        );
        expect(getShown()).toEqual(['101']);
        expect([format.previousSection?.id, format.nextSection?.id]).toEqual([100, 104]);

        format.sectionChanged(format.sections[5]);
        format.sectionChanged(format.sections[5]);
        expect([format.previousSection?.id, format.nextSection?.id]).toEqual([101, undefined]);
        await vi.waitFor(() => expect(views).toEqual(['1', '4']));
    });

    it('opens where the user left off, and follows him to other sections', async () => {
        const sections = [makeSection(0, 1), makeSection(1, 2), makeSection(2, 2), makeSection(3, 2)];
        await CoreCourse.storeModuleViewed(COURSE, 10_101, { timeaccess: 1000, sectionId: 101 });
        await CoreCourse.storeModuleViewed(COURSE, 10_200, { timeaccess: 2000, sectionId: 102 });

        const format = await show(sections, {}, { marker: 3 });
        expect(format.selectedSection?.id).toBe(102);
        expect(format.highlightedSectionId).toBe(103);

        const view = (cmId: number, sectionId: number, timeaccess: number): void =>
            CoreEvents.trigger(CoreEvents.COURSE_MODULE_VIEWED, { courseId: COURSE, cmId, sectionId, timeaccess });
        view(10_100, 101, 1500);
        expect(format.selectedSection?.id).toBe(102);
        view(10_300, 103, 3000);
        expect(format.selectedSection?.id).toBe(103);

        CoreEvents.trigger(CoreEvents.SELECT_COURSE_TAB, { name: 'grades', sectionId: 101 });
        expect(format.selectedSection?.id).toBe(103);
        CoreEvents.trigger(CoreEvents.SELECT_COURSE_TAB, { sectionId: 101, sectionNumber: 2 });
        expect(format.selectedSection?.id).toBe(101);

        // The activity that a link has led away from tells late that it was seen.
        view(10_301, 103, 4000);
        expect(format.selectedSection?.id).toBe(101);
        format.ionViewDidLeave();
        view(10_300, 103, 5000);
        expect(format.selectedSection?.id).toBe(103);
    });

    it('has no place for activities that stand in no list', async () => {
        const others = makeSection(9, 1, { id: CoreCourseProvider.STEALTH_MODULES_SECTION_ID });
        await CoreCourse.storeModuleViewed(COURSE, 10_900, { timeaccess: 9000, sectionId: others.id });

        await show([makeSection(1, 2), others]);
        expect(getShown()).toEqual(['101']);

        component.destroy();
        await show([makeSection(1, 2), others], { requestedSectionId: others.id });
        expect(getShown()).toEqual(['101']);
    });

    it('draws as much of all sections as it takes to show an activity', async () => {
        const format = await show([makeSection(1, 12), makeSection(2, 12), makeSection(3, 12), makeSection(4, 12)]);
        expect(getShown()).toEqual(['101']);

        CoreEvents.trigger(CoreEvents.SELECT_COURSE_TAB, { courseId: COURSE, moduleId: 10_301 });

        expect(getShown()).toEqual(['101', '102', '103']);
        expect(format.canLoadMore).toBe(true);
    });

    it('says that there is nothing in a course', async () => {
        await show([makeSection(0, 0), makeSection(1, 0)]);

        expect(getShown()).toEqual([]);
        expect(component.location.nativeElement.querySelector('core-empty-box')).not.toBeNull();
    });
});
