/*
 * Checks that the handler returns its display data at once and corrects the same object later,
 * when the link's contents are known.
 */
import { CoreCourse } from '@core/features/course/services/course';
import type { CourseModuleRecord, ModuleContentFile } from '@core/features/course/services/types';
import { CorePromisedValue } from '@core/utils/promised-value';
import { useApp } from '../../../../../testing/unit/app';
import { AddonModUrlModuleHandler } from './module';

describe('AddonModUrlModuleHandler', () => {
    useApp();

    it('lets the course be shown before the site has told where a link leads', async () => {
        const module = { id: 1, modname: 'url', name: 'Tides' } as CourseModuleRecord;
        // Stays pending until it is resolved below, so the first expectations run before the site
        // has answered.
        const answer = new CorePromisedValue<ModuleContentFile[]>();
        vi.spyOn(CoreCourse.instance, 'getModuleContents').mockReturnValue(answer);

        const data = AddonModUrlModuleHandler.getData(module);
        const { icon } = data;
        expect(data).toMatchObject({ title: 'Tides', buttons: [{ hidden: true }] });

        // Set before the promise resolves, because the handler takes the new icon from the module
        // and not from the answer.
        module.contents = [{ fileurl: 'https://tides.example/files/tides.pdf' } as ModuleContentFile];
        answer.resolve(module.contents);
        await vi.waitFor(() => expect(data.buttons?.[0].hidden).toBe(false));
        expect(data.icon).not.toBe(icon);
    });
});
