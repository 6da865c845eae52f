/*
 * Checks how the summary keeps its download state in step with the stored files, and when it asks
 * for grades. One module record serves all the tests, while each opens a component of its own and
 * waits until it has loaded. The package status is written to and read from the file pool itself,
 * and the dialogs are mocked, so no test waits for a user.
 */
import type { ComponentRef } from '@angular/core';
import { Subject } from 'rxjs';
import { CoreConstants } from '@core/constants';
import { CoreGradesHelper } from '@core/features/grades/services/grades-helper';
import { CoreFilepool } from '@core/services/filepool';
import { CoreNetwork } from '@core/services/network';
import { CoreDomUtils } from '@core/services/utils/dom';
import { COURSE_ID, useCourse } from '../../../../../testing/unit/course';
import { render } from '../../../../../testing/unit/render';
import { CoreCourseModuleDelegate } from '../../services/module-delegate';
import type { CourseModuleRecord } from '../../services/types';
import { CoreCourseModuleSummaryComponent } from './module-summary';

describe("an activity's summary", () => {
    const { app, server, notes, setModules, enter } = useCourse();
    // Made once for the whole group, so its calls are cleared before each test.
    const readGrades = vi.fn(async () => []);
    let component: ComponentRef<CoreCourseModuleSummaryComponent>;
    let siteId: string;
    let module: CourseModuleRecord;

    const open = async (): Promise<CoreCourseModuleSummaryComponent> => {
        // Neither courseId nor moduleId is given, so the component has to take both from the
        // module.
        component = render(app, CoreCourseModuleSummaryComponent, { module, component: notes.component });
        await vi.waitFor(() => expect(component.instance.loaded).toBe(true));

        return component.instance;
    };

    beforeAll(async () => {
        server.functions['core_enrol_get_users_courses'] = () => [{ id: COURSE_ID, fullname: 'Botany' }];
        siteId = await enter();
        [module] = await setModules(1);
    });

    beforeEach(() => {
        vi.restoreAllMocks();
        vi.spyOn(CoreGradesHelper.instance, 'getModuleGrades').mockImplementation(readGrades);
        readGrades.mockClear();
    });

    afterEach(() => component.destroy());

    test('Its files come and go, but not at the same time', async () => {
        const refuse = vi.spyOn(CoreDomUtils.instance, 'showAlertTranslated').mockResolvedValue(null as never);
        const ask = vi.spyOn(CoreDomUtils.instance, 'showDeleteConfirm').mockResolvedValue();
        vi.spyOn(CoreDomUtils.instance, 'confirmDownloadSize').mockResolvedValue();
        // Does nothing until the download starts and puts the promise's resolve here. From then on
        // the test decides when the download ends.
        let finish = (): void => undefined;
        notes.run = () => new Promise<void>(resolve => (finish = resolve));
        const summary = await open();
        const getStatus = () => CoreFilepool.getPackageStatus(siteId, notes.component, module.id);

        const download = summary.prefetch();
        await vi.waitFor(() => expect(notes.started).toEqual([1]));
        // The download is under way and can't end by itself, so the removal has to be refused
        // before the user is asked anything.
        await summary.removeFiles();
        expect(refuse).toHaveBeenCalledWith(undefined, 'core.course.cannotdeletewhiledownloading');
        expect(ask).not.toHaveBeenCalled();

        finish();
        await download;
        // The status is read again after the download: it is now downloaded, so nothing is loading
        // and the button is disabled.
        expect([summary.prefetchLoading, summary.prefetchDisabled]).toEqual([false, true]);
        expect(await getStatus()).toBe(CoreConstants.DOWNLOADED);

        // The question must name the activity in one language and as plain text: of the two spans
        // the English one is left, and the entity becomes an ampersand.
        module.name =
            '<span lang="en" class="multilang">Mud &amp; reeds</span><span lang="fr" class="multilang">Vase</span>';
        await summary.removeFiles();
        expect(ask).toHaveBeenCalledExactlyOnceWith(expect.anything(), { name: 'Mud & reeds' });
        expect(summary.prefetchDisabled).toBe(false);
        expect(await getStatus()).toBe(CoreConstants.NOT_DOWNLOADED);
    });

    test('A download that the end of the app cut short keeps nobody without a connection from removing its files', async () => {
        // The stored status says downloading although nothing is running.
        await CoreFilepool.storePackageStatus(siteId, CoreConstants.DOWNLOADING, notes.component, module.id);
        const isOnline = vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
        const changes = new Subject<void>();
        // Has to be in place before the component is created, as its field initializers read the
        // connection and subscribe to its changes.
        vi.spyOn(CoreNetwork.instance, 'onChange').mockReturnValue(changes);
        const summary = await open();
        // Downloading without a connection doesn't count as loading, so removeFiles would not
        // refuse.
        expect(summary.prefetchLoading).toBe(false);

        isOnline.mockReturnValue(true);
        // The stored status is still the same; only the connection differs, and that alone turns
        // the flag to true.
        changes.next();
        await vi.waitFor(() => expect(summary.prefetchLoading).toBe(true));
    });

    test('Grades are read only of types that have some', async () => {
        await open();
        expect(readGrades).toHaveBeenCalledWith(COURSE_ID, 1);
        // The first component is destroyed here, as afterEach reaches only the one rendered last.
        component.destroy();
        readGrades.mockClear();

        const supports = vi.spyOn(CoreCourseModuleDelegate.instance, 'supportsFeature');
        // Says yes to all other features, so it is the grades feature alone that keeps the grades
        // from being read.
        supports.mockImplementation((_, feature) => feature !== CoreConstants.FEATURE_GRADE_HAS_GRADE);
        await open();
        expect(readGrades).not.toHaveBeenCalled();
    });
});
