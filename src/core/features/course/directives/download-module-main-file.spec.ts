/*
 * Checks the click directive from a template, the way a site plug-in's markup would use it. A
 * small host component binds the inputs, a real click sets off the download, and spies on the
 * helper and on the error dialogue show what came of it. Both ways of naming the activity go
 * through the same steps: first a success, then a failure.
 */
import { Component } from '@angular/core';
import { CoreDomUtils } from '@core/services/utils/dom';
import { COURSE_ID, useCourse } from '../../../../testing/unit/course';
import { render } from '../../../../testing/unit/render';
import { CoreCourseHelper } from '../services/course-helper';
import type { CourseModuleRecord, CourseSectionRecord, ModuleContentFile } from '../services/types';
import { CoreCourseDirectivesModule } from './directives.module';

/**
 * The directive has to find this file by itself, since the template passes no files.
 */
const FILE = { type: 'file', filename: 'reed.pdf', fileurl: 'https://campus.example/reed.pdf' } as ModuleContentFile;

/**
 * The moduleId is a plain attribute and so arrives as the string "1", which the directive has to
 * turn into a number. The component and its id are left out to test their fallbacks.
 */
@Component({
    selector: 'test-template',
    imports: [CoreCourseDirectivesModule],
    template: `<button core-course-download-module-main-file [module]="module" moduleId="1" [courseId]="courseId">
        Open
    </button>`,
})
class TestTemplate {
    courseId = COURSE_ID;
    module?: CourseModuleRecord;
}

describe("a button that opens an activity's file", () => {
    const { app, setSections, enter } = useCourse();

    // In the first case module stays undefined, so moduleId decides. In the second the record
    // wins, though moduleId is set as well.
    test.each([
        ['its id', undefined],
        // Courses list their modules without files.
        ['its record', { id: 1, modname: 'notes', course: COURSE_ID } as CourseModuleRecord],
    ])('It finds the file by %s, and tells when that fails', async (_, module) => {
        await enter();
        const modules = [{ id: 1, name: 'Notes', modname: 'notes', contents: [FILE] }];
        await setSections({ id: 1, name: '', summary: '', summaryformat: 1, modules } as CourseSectionRecord);
        // Nothing is downloaded: the spy only records the arguments.
        const open = vi.spyOn(CoreCourseHelper.instance, 'downloadModuleAndOpenFile').mockResolvedValue();
        const error = vi.spyOn(CoreDomUtils.instance, 'showErrorModalDefault').mockResolvedValue(null);
        const component = render(app, TestTemplate, { module });
        const button = (component.location.nativeElement as HTMLElement).querySelector('button');

        button?.click();
        // The click handler doesn't wait for its work, so the call comes some time after click()
        // has returned.
        await vi.waitFor(() => expect(open).toHaveBeenCalledTimes(1));
        // 'Notes' is the component of the prefetch handler for "notes", not the activity's name:
        // the record of the second case has no name at all. The 1 after it is the module's id,
        // standing in for the missing componentId.
        expect(open.mock.calls[0].slice(0, 5)).toEqual([
            expect.objectContaining({ id: 1 }),
            COURSE_ID,
            'Notes',
            1,
            [FILE],
        ]);
        expect(error).not.toHaveBeenCalled();

        open.mockRejectedValue(new Error('No space left'));
        button?.click();
        await vi.waitFor(() => expect(error).toHaveBeenCalledTimes(1));
        component.destroy();
        // Without this the second case would go on counting calls on the first one's spies, and
        // "once" would fail.
        vi.restoreAllMocks();
    });
});
