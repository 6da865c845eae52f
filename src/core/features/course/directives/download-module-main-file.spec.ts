import { Component } from '@angular/core';
import { CoreDomUtils } from '@core/services/utils/dom';
import { COURSE_ID, useCourse } from '../../../../testing/unit/course';
import { render } from '../../../../testing/unit/render';
import { CoreCourseHelper } from '../services/course-helper';
import { CoreCourseDirectivesModule } from './directives.module';

@Component({
    selector: 'test-template',
    imports: [CoreCourseDirectivesModule],
    template: `<button core-course-download-module-main-file moduleId="1" [courseId]="courseId" component="Notes">
        Open
    </button>`,
})
class TestTemplate {
    courseId = COURSE_ID;
}

describe("a button that opens an activity's file", () => {
    const { app, setModules, enter } = useCourse();

    test('It finds the activity by its id, and tells when that fails', async () => {
        await enter();
        await setModules(1);
        const open = vi.spyOn(CoreCourseHelper.instance, 'downloadModuleAndOpenFile').mockResolvedValue();
        const error = vi.spyOn(CoreDomUtils.instance, 'showErrorModalDefault').mockResolvedValue(null);
        const component = render(app, TestTemplate);
        const button = (component.location.nativeElement as HTMLElement).querySelector('button');

        button?.click();
        await vi.waitFor(() => expect(open).toHaveBeenCalledTimes(1));
        expect(open.mock.calls[0].slice(0, 4)).toEqual([expect.objectContaining({ id: 1 }), COURSE_ID, 'Notes', 1]);
        expect(error).not.toHaveBeenCalled();

        open.mockRejectedValue(new Error('No space left'));
        button?.click();
        await vi.waitFor(() => expect(error).toHaveBeenCalledTimes(1));
        component.destroy();
    });
});
